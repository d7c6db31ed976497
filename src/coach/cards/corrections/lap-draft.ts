/*
 * Builds the rows and warnings of a lap correction, first from the coach's tool and then, if there
 * is one, from the service's newer preview. The two sources name and format their fields
 * differently: the tool sends paces as text, the preview as seconds per kilometre. Each has its
 * own row builder, but both use `rowOf` for the label, lengths and deviation. A row can stand for
 * one lap or a group, so warnings are matched by lap number and not by row.
 */
import { lapDeviationPercentText, lapPaceText } from '@/activity/corrections/laps/lap-correction'
import type { LapCorrectionPreview } from '@/lib/api/corrections'
import { finiteNumberOrNull, listOrEmpty, positiveNumberOrNull, recordsIn, trimmedText } from '@/lib/checks'
import { formatDecimal1 } from '@/lib/durations'
import type { ToolResult } from '../../process/tool-result'

/** Laps that the watch measured wrong, with the lengths that the coach proposes */

export interface LapRow {
  /** 4–6 */
  label: string
  lapNumbers: readonly number[]
  recorded: string
  corrected: string
  paceBefore: string
  paceAfter: string
  /** +2.6% */
  deviation: string
}

export interface LapDraft {
  correctionId: number
  activityId: number | null
  plan: string
  rows: readonly LapRow[]
  isGrouped: boolean
  lapCount: number
  /** How much longer the whole run becomes; negative if it becomes shorter */
  deltaMeters: number
  /** The numbers of the laps that the runner has to confirm */
  warned: readonly number[]
  streamAligned: boolean
  /** Says that the run may not have been on a track (疑似非田径场), or is empty. */
  offTrack: string
}

type Fields = Record<string, unknown>
/**
 * Text such as "4" becomes 4. Zero, negative numbers and NaN all fail the comparison and drop out.
 */
const numbersIn = (value: unknown): number[] =>
  listOrEmpty(value)
    .map(Number)
    .filter((number) => number > 0)

const metresText = (value: unknown) => {
  const metres = positiveNumberOrNull(value)
  return metres ? formatDecimal1(metres) : '-'
}
/**
 * Both 4:05/km and 4:05/公里 become 4:05, and an empty pace becomes a dash.
 */
const paceText = (value: unknown) => trimmedText(value).replace(/\/(km|公里)$/, '') || '-'

function rowOf(lapNumbers: readonly number[], recorded: unknown, corrected: unknown, factor: unknown) {
  // The set merges equal ends: laps 4, 5 and 6 are labelled 4–6, but lap 4 alone is just 4.
  const ends = [...new Set([lapNumbers[0], lapNumbers.at(-1)])]
  return {
    label: ends.join('–'),
    lapNumbers,
    recorded: metresText(recorded),
    corrected: metresText(corrected),
    deviation: lapDeviationPercentText(positiveNumberOrNull(factor)),
  }
}

/** From what the coach's tool returned */
const draftedRow = (lap: Fields): LapRow[] => {
  const { recordedMeters, correctedMeters, originalPace, correctedPace, alreadyAccurate } = lap
  const numbers = Array.isArray(lap.lapNumbers) ? numbersIn(lap.lapNumbers) : numbersIn([lap.lap])
  // Laps that need no correction get no row, nor do those without a usable number, which couldn't
  // be labelled.
  if (alreadyAccurate === true || !numbers.length) return []
  const recorded = positiveNumberOrNull(recordedMeters)
  // If the tool sent no factor, it follows from the lengths: 400 m corrected over 390 m recorded
  // is about 1.026, or 2.6% longer. Without a recorded length, 1 avoids the division and means no
  // change.
  const factor = lap.factor ?? (recorded ? Number(correctedMeters) / recorded : 1)
  return [
    {
      ...rowOf(numbers, recordedMeters, correctedMeters, factor),
      paceBefore: paceText(originalPace),
      paceAfter: paceText(correctedPace),
    },
  ]
}

/** From the service's latest calculation */
function currentRows({ groups, matches }: LapCorrectionPreview): LapRow[] {
  // Groups take precedence over single matches. Each match is reshaped into a group of one lap, so
  // that the same steps below serve both.
  const changes = groups?.length
    ? groups.map((group) => ({ ...group, metres: group.distanceMeters }))
    : (matches ?? []).map((match) => ({
        ...match,
        lapNumbers: [match.lapNumber],
        metres: match.nominalMeters,
      }))
  return changes
    .filter(({ noop }) => !noop)
    .map((change) => ({
      ...rowOf(change.lapNumbers, change.recordedMeters, change.metres, change.factor),
      paceBefore: lapPaceText(change.originalPaceSecPerKm),
      paceAfter: lapPaceText(change.correctedPaceSecPerKm),
    }))
}

function offTrackText(looksLikeTrack: unknown, extent: unknown): string {
  // Only an explicit false leads to the warning; a missing value says nothing about the place.
  if (looksLikeTrack !== false) return ''
  const metres = positiveNumberOrNull(extent)
  const span = metres ? `轨迹跨度约 ${Math.round(metres)} m，` : ''
  return `${span}疑似非田径场；请确认场地已丈量后再应用。`
}

export function readLapDraft({ record }: ToolResult, tool: string): LapDraft | null {
  const correctionId = positiveNumberOrNull(Number(record.correctionId))
  if (tool !== 'proposeLapCorrection' || !correctionId) return null
  // If there are any groups, the rows come from them alone and the single laps are ignored.
  const groups = recordsIn(record.groups)
  return {
    correctionId,
    activityId: positiveNumberOrNull(Number(record.activityId)),
    plan: trimmedText(record.plan),
    rows: (groups.length ? groups : recordsIn(record.laps)).flatMap(draftedRow),
    isGrouped: groups.length > 0,
    lapCount: finiteNumberOrNull(Number(record.correctableLapCount)) ?? 0,
    deltaMeters: finiteNumberOrNull(Number(record.deltaMeters)) ?? 0,
    warned: numbersIn(record.warningLapNumbers),
    streamAligned: record.streamAligned !== false,
    offTrack: offTrackText(record.looksLikeTrack, record.lapExtentMeters),
  }
}

export function withLapPreview(draft: LapDraft, preview: LapCorrectionPreview | null | undefined): LapDraft {
  if (!preview) return draft
  const { groups, matches, correctableLapCount, deltaMeters, warningLapNumbers, streamAligned } = preview
  // Where the preview lacks a value, the draft's is kept; `??` lets a real 0 or an empty list
  // replace it. An empty `matches` therefore clears the rows, while empty groups without `matches`
  // keep them. The off-track text has no such fallback and always follows the preview.
  return {
    ...draft,
    rows: groups?.length || matches ? currentRows(preview) : draft.rows,
    isGrouped: groups ? groups.length > 0 : draft.isGrouped,
    lapCount: correctableLapCount ?? draft.lapCount,
    deltaMeters: deltaMeters ?? draft.deltaMeters,
    warned: warningLapNumbers ?? draft.warned,
    streamAligned: streamAligned ?? draft.streamAligned,
    offTrack: offTrackText(preview.looksLikeTrack, preview.lapExtentMeters),
  }
}

/** Which laps of a row the runner has to confirm */
export const warnedLapsIn = ({ lapNumbers }: LapRow, warned: readonly number[]) =>
  lapNumbers.filter((number) => warned.includes(number))
