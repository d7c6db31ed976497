/*
 * Turns the result of the heart rate tool into a draft that the card can show, and words its
 * reason and its confirmation. Values from the tool are unchecked, so each passes through a reader
 * that replaces what is unusable by null, zero or an empty list. A later preview from the service
 * is laid over the draft and gives the same type, so the texts work with either.
 */
import type { CorrectionWindow, HeartRateCorrectionRecord } from '@/lib/api/corrections'
import { finiteNumberOrNull, isRecord, positiveNumberOrNull, recordsIn } from '@/lib/checks'
import type { ToolResult } from '../../process/tool-result'

/** A draft that corrects the heart rate in parts of a run */

interface Change {
  before: number | null
  after: number | null
}

export interface HeartRateDraft {
  correctionId: number
  activityId: number | null
  windows: readonly CorrectionWindow[]
  minutes: number
  average: Change
  highest: Change
  laps: readonly (Change & { lap: number })[]
  /** Whether the figures of the laps are corrected, too */
  lapsUpdated: boolean
}

const change = (before: unknown, after: unknown): Change => ({
  before: positiveNumberOrNull(before),
  after: positiveNumberOrNull(after),
})
const changeIn = (value: unknown) =>
  isRecord(value) ? change(value.before, value.after) : change(null, null)

/** `clock` is the time since the start, such as 13:05 or 1:02:05. */
const secondsIn = (clock: string) =>
  clock.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0)

/**
 * Gives a list so that `flatMap` drops a window that lacks one of its times.
 */
function windowIn(value: Record<string, unknown>): CorrectionWindow[] {
  const { from, to } = value
  if (typeof from !== 'string' || typeof to !== 'string') return []
  // The clock text is also kept as seconds: 13:05 becomes 13 * 60 + 5 = 785, and 1:02:05 becomes
  // 3725.
  return [
    {
      from,
      to,
      fromSecond: secondsIn(from),
      toSecond: secondsIn(to),
      heartRate: positiveNumberOrNull(value.heartRate),
      stepRate: positiveNumberOrNull(value.stepRate),
      referenceHeartRate: positiveNumberOrNull(value.referenceHeartRate),
    },
  ]
}

export function readHeartRateDraft({ record }: ToolResult, tool: string): HeartRateDraft | null {
  // `Number` also accepts an id that was sent as text. A missing id becomes NaN and ends in null
  // on the next line.
  const correctionId = positiveNumberOrNull(Number(record.correctionId))
  if (tool !== 'proposeHeartRateCorrection' || !correctionId) return null
  return {
    correctionId,
    activityId: positiveNumberOrNull(Number(record.activityId)),
    windows: recordsIn(record.windows).flatMap(windowIn),
    minutes: finiteNumberOrNull(record.excludedMinutes) ?? 0,
    average: changeIn(record.avgBpm),
    highest: changeIn(record.maxBpm),
    laps: recordsIn(record.laps).flatMap(({ lap, avgBpmBefore, avgBpmAfter }) => {
      // A lap without a usable number is dropped, while one that only lacks a heart rate stays
      // with null in its place.
      const number = positiveNumberOrNull(lap)
      return number ? { lap: number, ...change(avgBpmBefore, avgBpmAfter) } : []
    }),
    lapsUpdated: record.lapsUpdated !== false,
  }
}

/** The draft with the service's latest calculation, if there is one */
export function withHeartRatePreview(
  draft: HeartRateDraft,
  { preview }: Pick<HeartRateCorrectionRecord, 'preview'> = {},
): HeartRateDraft {
  // With a preview, only the windows and `lapsUpdated` can fall back to the draft. Missing seconds
  // or laps count as none, and 90 excluded seconds become 1.5 minutes.
  if (!preview) return draft
  return {
    ...draft,
    windows: preview.windows ?? draft.windows,
    minutes: (preview.excludedSeconds ?? 0) / 60,
    average: change(preview.avgBpmBefore, preview.avgBpmAfter),
    highest: change(preview.maxBpmBefore, preview.maxBpmAfter),
    laps: (preview.laps ?? []).map(({ lapNumber, avgBpmBefore, avgBpmAfter }) => ({
      lap: lapNumber,
      ...change(avgBpmBefore, avgBpmAfter),
    })),
    lapsUpdated: preview.lapsUpdated ?? draft.lapsUpdated,
  }
}

export const appliedText = ({ lapsUpdated, laps }: Pick<HeartRateDraft, 'lapsUpdated' | 'laps'>) =>
  `已修正，${lapsUpdated && laps.length ? '均值、峰值与圈表' : '均值与峰值'}已更新，可在训练页撤销`

export function reasonText(windows: readonly CorrectionWindow[]): string {
  // The sentence describes one window, so two or more give no text. An empty list leaves `only`
  // undefined, and the empty object below then makes all three rates missing.
  const [only, another] = windows
  const { heartRate, stepRate, referenceHeartRate } = only ?? {}
  if (another || !heartRate || !stepRate || !referenceHeartRate) return ''
  const [heart, steps, usual] = [heartRate, stepRate, referenceHeartRate].map(Math.round)
  return `心率约 ${heart}，接近步频 ${steps}（同配速参考约 ${usual}）。`
}
