import {
  finiteNumberOrNull,
  isRecord,
  parseJson,
  positiveNumberOrNull,
  trimmedText,
  trimmedTextOrNull,
} from '../checks'
import {
  normalizePlanWeeks,
  toReferencedCases,
  type AiPlanSession,
  type CasebookSource,
} from './plan-sessions'

/** A plan as views read it: its weeks with their days and sessions, and the coach's notes. */

export interface PlanDay {
  date: string
  isRestDay?: boolean | null
  sessions?: AiPlanSession[] | null
  /** The last change of the day by the coach or in the calendar */
  adjustment?: { source?: string | null; at?: string | null; reason?: string | null } | null
  /** If the day was adjusted: as it was planned */
  originalDay?: PlanDay | null
}

/** What one of the week's hard sessions is for; the session refers to it by `designKeyId`. */
interface PlanKeySession {
  id: string
  purpose?: string | null
  note?: string | null
  /** required or optional */
  priority?: string | null
  /** Compared with the weeks before */
  progression?: string | null
}

export interface PlanWeek {
  /** From 1 */
  week: number
  block?: string | null
  theme?: string | null
  targetKm?: number | null
  keySession?: string | null
  intensityKeySessions?: PlanKeySession[] | null
  loadPerception?: {
    weekTotalLoad?: number | null
    weekPlannedLoad?: number | null
    weekRaceLoad?: number | null
    /** The runner's usual weekly load before the plan */
    baselineLoad?: number | null
  } | null
  /** Why the week has this much training */
  weekDoseNote?: string | null
  days: PlanDay[]
  [more: string]: unknown
}

/** `fast` and `slow` in seconds per km; null if the band has no limit on that side */
export interface PaceBandRow {
  key: string
  zone: string
  name: string
  fast: number | null
  slow: number | null
  text: string
}

export interface PlanNote {
  code: string
  text: string
  week: number | null
  date: string | null
  editable: boolean
}

const TIERS = ['race_or_test', 'daily_only', 'insufficient'] as const

/** What the plan's paces are based on */
export interface PaceAnchor {
  tier: (typeof TIERS)[number]
  tierLabel: string
  source: string
  z2Text: string | null
  habitEasyText: string | null
  habitFasterSec: number | null
  reminder: string | null
}

/** The parts of a race, with paces and demands; `raceSplits` reads them. */
export type RaceModelRecord = Record<string, unknown> & { segments: unknown[] }

export interface PlanSkeleton {
  weeks: PlanWeek[]
  raceDate?: string
  raceProject?: string
  goal: string | null
  goalWeeks: number | null
  targetPaceSecPerKm?: number
  raceModel: RaceModelRecord | null
  paceAnchor: PaceAnchor | null
  paceBandTable: PaceBandRow[]
  planNotes: PlanNote[]
  referencedCases: CasebookSource[]
  /** The changes since the plan was made; `planHistory` reads them. */
  adjustments: unknown[]
}

const recordsOf = (value: unknown) => (Array.isArray(value) ? value : []).filter(isRecord)

const firstText = (...values: unknown[]) => values.map(trimmedText).find(Boolean) ?? ''
const firstNumber = (...values: unknown[]) =>
  values.map(finiteNumberOrNull).find((value) => value !== null) ?? null

/** The fields have had several names. */
export const readPaceBands = (rows: unknown): PaceBandRow[] =>
  recordsOf(rows).flatMap((row) => {
    const key = firstText(row.key, row.zone)
    if (!key) return []
    const zone = firstText(row.zone, key)
    return {
      key,
      zone,
      name: firstText(row.name, row.label, zone),
      fast: firstNumber(row.fast, row.fastSecPerKm, row.fast_sec_per_km),
      slow: firstNumber(row.slow, row.slowSecPerKm, row.slow_sec_per_km),
      text: firstText(row.text, row.paceText, row.pace_text),
    }
  })

const readNotes = (notes: unknown): PlanNote[] =>
  recordsOf(notes).flatMap((note) => {
    const [code, text] = [trimmedText(note.code), trimmedText(note.text)]
    if (!code || !text) return []
    const date = trimmedText(note.date) || null
    return [{ code, text, week: finiteNumberOrNull(note.week), date, editable: note.editable === true }]
  })

function readAnchor(value: unknown): PaceAnchor | null {
  if (!isRecord(value)) return null
  const tier = TIERS.find((known) => known === value.tier)
  if (!tier) return null
  return {
    tier,
    tierLabel: trimmedText(value.tierLabel),
    source: trimmedText(value.source),
    z2Text: trimmedTextOrNull(value.z2Text),
    habitEasyText: trimmedTextOrNull(value.habitEasyText),
    habitFasterSec: finiteNumberOrNull(value.habitFasterSec),
    reminder: trimmedTextOrNull(value.reminder),
  }
}

/**
 * Returns null without a list of weeks. Any other invalid field gets its default. `result` may be JSON text, as after
 * an edit.
 */
export function parsePlanSkeleton(result: unknown): PlanSkeleton | null {
  const plan = typeof result === 'string' ? parseJson(result) : result
  if (!isRecord(plan)) return null
  const weeks = [plan.weeks, plan.plan_skeleton, plan.planSkeleton].find(Array.isArray)
  if (!weeks) return null
  const { raceDate, raceProject, raceModel } = plan
  const targetPaceSecPerKm = positiveNumberOrNull(plan.targetPaceSecPerKm)
  return {
    weeks: normalizePlanWeeks(weeks) as PlanWeek[],
    ...(typeof raceDate === 'string' && { raceDate }),
    ...(typeof raceProject === 'string' && { raceProject }),
    ...(targetPaceSecPerKm && { targetPaceSecPerKm }),
    goal: trimmedText(plan.goal) || null,
    goalWeeks: positiveNumberOrNull(plan.goalWeeks),
    raceModel:
      isRecord(raceModel) && Array.isArray(raceModel.segments) ? (raceModel as RaceModelRecord) : null,
    paceAnchor: readAnchor(plan.paceAnchor),
    paceBandTable: readPaceBands(plan.paceBandTable),
    planNotes: readNotes(plan.planNotes),
    referencedCases: toReferencedCases(plan.referencedCases ?? plan.referenced_cases),
    adjustments: Array.isArray(plan.adjustments) ? plan.adjustments : [],
  }
}
