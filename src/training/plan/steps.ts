import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import type { PaceBandRow } from '@/lib/api/plan-skeleton'
import { formatDistanceKm, formatSecondsText } from '@/lib/durations'
import { rowPaceText } from '@/training/quantities'
import {
  firstRepPaces,
  paceOutsideBandNote,
  recoveryStepText,
  warmupDrillsText,
} from '@/training/session/texts'
import { buildSetMetronome, formatAuxDose, type SetMetronome } from '@/training/strength/dose'
import { paceFromText } from '@/training/workout/coach-words'
import { mentionsHill } from '@/training/workout/hills'
import { normalizeSportType } from '@/training/workout/sport'
import { describePacePosition, firstPaceRange } from './pace-ruler'
import { repeatsOf, segmentsOfRun, stretchRoles, type StretchRole } from './segments'
import { paceZoneName } from './zone'

/** One step of a planned run, as it is shown */
export interface RunStep {
  role: StretchRole
  /** 有氧基础 */
  name: string
  zone: string | null
  /** 3 × 2.5 公里 */
  amount: string
  pace: string
  /** Its repeats and recoveries, to be drawn; null without repeats */
  strip: SetMetronome | null
  /** Such as recoveries, drills and the paces of single repeats */
  notes: string[]
}

/** 4'08"–4'14" /公里 */
export function rowPaceFromText(text: string | null | undefined): string {
  const pace = paceFromText(text)
  return pace ? rowPaceText(pace) : ''
}

/** In kilometres; shorter repeats are shown in metres. */
const REPEATS_IN_METRES = 3

export function amountText(segment: PlanSegment): string {
  const { distanceKm, durationS } = segment
  const isInMetres = repeatsOf(segment) > 1 && distanceKm && distanceKm < REPEATS_IN_METRES
  return isInMetres
    ? `${Math.round(distanceKm * 1000)} 米`
    : formatDistanceKm(distanceKm) || formatSecondsText(durationS)
}

/**
 * The segment's own pace; for repeats without one, the session's; or else that of its zone, if the zone has a
 * single band. Uphill repeats get no pace from their zone, and only runs have a pace at all.
 */
function paceOf(segment: PlanSegment, session: AiPlanSession, table: readonly PaceBandRow[]): string {
  if (normalizeSportType(session.activityType || 'RUN') !== 'RUN') return ''
  const { pace, workPaceRange, paceBand, zone } = segment
  const isRepeated = repeatsOf(segment) > 1
  const ofWork = isRepeated ? session.pace : null
  const own = [pace, workPaceRange?.text, paceBand, ofWork].find((text) => text?.trim())
  if (!own && isRepeated && mentionsHill(session.purpose)) return ''
  const bands = table.filter((band) => zone && band.zone.toUpperCase() === zone.toUpperCase())
  return rowPaceFromText(own ?? (bands.length === 1 ? bands[0]!.text : null))
}

/** The segment's zone; if it names none, a zone in or beside which its pace lies */
const zoneOf = (segment: PlanSegment, table: readonly PaceBandRow[]) =>
  segment.zone?.trim() || describePacePosition(firstPaceRange([segment]), table)?.related[0]?.zone || null

/** 每组 3'50" if all repeats have the same target, otherwise 逐组 3'50" · 3'45" */
function repTargets(segment: PlanSegment, repPaces: PlanSegment['repPaces']): string {
  const texts = Array.from(
    { length: repeatsOf(segment) },
    (_, index) => repPaces?.find(({ rep }) => rep === index + 1)?.repText ?? '',
  )
  const [first] = texts
  if (first && texts.every((text) => text === first)) return `每组 ${first}`
  const known = texts.filter(Boolean)
  return known.length ? `逐组 ${known.join(' · ')}` : ''
}

function notesOf(segment: PlanSegment, session: AiPlanSession, isFirstBlock: boolean, repsDone: number) {
  if (repeatsOf(segment) > 1) {
    const repPaces = segment.repPaces?.length ? segment.repPaces : isFirstBlock && firstRepPaces(session)
    return [
      recoveryStepText(segment.recovery, session.activityType),
      repTargets(segment, repPaces || null),
      isFirstBlock && repsDone > 0 ? `已跑 ${repsDone}/${repeatsOf(segment)} 组` : '',
    ]
  }
  const drills = warmupDrillsText(session, segment)
  return [drills.text, ...drills.cues.map(({ name, cue }) => `${name}：${cue}`)]
}

export function stepsOfRun(
  session: AiPlanSession,
  {
    table = [],
    isRace = false,
    repsDone = 0,
  }: { table?: readonly PaceBandRow[]; isRace?: boolean; repsDone?: number } = {},
): RunStep[] {
  const segments = segmentsOfRun(session)
  const roles = stretchRoles(segments)
  const firstBlock = segments.findIndex((segment) => repeatsOf(segment) > 1)
  return segments.map((segment, index) => {
    const repeats = repeatsOf(segment)
    const amount = amountText(segment)
    const known = segment.name?.trim() || paceZoneName(segment.zone) || '训练'
    const notes = notesOf(segment, session, index === firstBlock, repsDone)
    return {
      role: roles[index]!,
      name: segment.kind === 'recovery' ? '恢复' : isRace ? '比赛配速' : known,
      zone: zoneOf(segment, table),
      amount: repeats > 1 ? `${repeats} × ${amount}` : amount,
      pace: paceOf(segment, session, table),
      strip: buildSetMetronome(repeats, formatAuxDose(segment.recovery)),
      notes: [...notes, paceOutsideBandNote(segment)].filter(Boolean),
    }
  })
}
