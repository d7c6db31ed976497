/*
 * Turns the raw events of a job into typed plan events, and reads from them the drafted weeks and
 * the data needed to show sessions. `payloadOf` flattens what an event carries, and
 * `readPlanEvents` keeps the events whose stage name is in `STAGE_OF`. `draftedWeeks` works on
 * that filtered list, whereas `planContext` takes the raw events, so a race date or pace table
 * counts even if its event has no known stage. In both, a later event wins over an earlier one, so
 * the events must come in the order in which they happened.
 */
import type { JobEvent } from '@/lib/api/jobs'
import { readPaceBands, type PaceBandRow, type PlanWeek, type RaceModelRecord } from '@/lib/api/plan-skeleton'
import { normalizePlanWeeks } from '@/lib/api/plan-sessions'
import { isRecord, parseJson, trimmedText } from '@/lib/checks'

/** The events that arrive while the coach makes a plan */

type Payload = Readonly<Record<string, unknown>>

export type StageKey = 'profile' | 'period' | 'drafting' | 'validate'

/** `readPlanEvents` leaves out all other events. */
const STAGE_OF = {
  profile_ready: 'profile',
  period_computed: 'period',
  stage_window: 'period',
  knowledge_ready: 'period',
  periodization_started: 'period',
  periodization_ready: 'period',
  drafting_started: 'drafting',
  drafting: 'drafting',
  week_ready: 'drafting',
  intensity_started: 'drafting',
  structure_table_ready: 'drafting',
  structure_week_ready: 'drafting',
  intensity_ready: 'drafting',
  validated: 'validate',
} as const satisfies Record<string, StageKey>
/**
 * The union of the exact keys above. `isKnown` checks the same table, so one new line there makes
 * an event both typed and recognized.
 */
export type PlanEventName = keyof typeof STAGE_OF

export interface PlanEvent {
  name: PlanEventName
  stage: StageKey
  hasFailed: boolean
  payload: Payload
  /** When it happened; may be empty */
  at: string
  /** In the coach's words; may be empty */
  text: string
}

/**
 * `Object.hasOwn` ignores inherited names. With `in`, a stage called "constructor" would pass as
 * known.
 */
const isKnown = (name: string): name is PlanEventName => Object.hasOwn(STAGE_OF, name)

/** The text of the first named field that has any; empty if none has */
export const textIn = (record: Payload, ...fields: string[]): string =>
  fields.map((field) => trimmedText(record[field])).find(Boolean) ?? ''

export const numberIn = (record: Payload, ...fields: string[]): number | null =>
  fields.map((field) => record[field]).find((value): value is number => Number.isFinite(value)) ?? null

/**
 * Zero and negative numbers give null. Only the first field that holds a number counts: with 0 in
 * the first and 8 in the second, the result is null, not 8.
 */
export const countIn = (record: Payload, ...fields: string[]): number | null => {
  const count = numberIn(record, ...fields)
  return count && count > 0 ? count : null
}

/**
 * Unlike `textIn`, this accepts empty text and empty lists as values, so callers check the shape
 * themselves.
 */
const firstIn = (record: Payload, ...fields: string[]): unknown =>
  fields.map((field) => record[field]).find((value) => value !== undefined && value !== null)

function payloadOf({ payloadJson, payload }: JobEvent): Payload {
  const sent = payloadJson ?? payload
  const parsed = typeof sent === 'string' ? parseJson(sent) : sent
  if (!isRecord(parsed)) return {}
  // The fields of `rawEvent` are spread last, so they replace fields of the same name in the
  // wrapper.
  return isRecord(parsed.rawEvent) ? { ...parsed, ...parsed.rawEvent } : parsed
}

export function readPlanEvents(events: readonly JobEvent[]): PlanEvent[] {
  return events.flatMap((event) => {
    const payload = payloadOf(event)
    const own = event as unknown as Payload
    const type = textIn(payload, 'eventType', 'event_type') || event.eventType
    // Types look like plan.skeleton.week_ready or plan.skeleton.intensity_started.failed.
    const name = textIn(payload, 'stage') || (type.split('.')[2] ?? '')
    // The type is consulted only if the payload has no `stage`. For
    // plan.skeleton.intensity_started.failed, the third part gives the name, and the ending sets
    // `hasFailed`.
    if (!isKnown(name)) return []
    return {
      name,
      stage: STAGE_OF[name],
      hasFailed: type.endsWith('.failed') || textIn(own, 'stage').toLowerCase() === 'failed',
      payload,
      at: event.createdAt ?? '',
      text: textIn(payload, 'summary', 'message') || textIn(own, 'message'),
    }
  })
}

/** The value from the latest event that has one; null if none has */
export const latestValue = <T>(
  payloads: readonly Payload[],
  read: (payload: Payload) => T | null,
): T | null => payloads.reduce<T | null>((found, payload) => read(payload) ?? found, null)

// ---- The plan so far ----

function weeksIn(payload: Payload): PlanWeek[] {
  const several = firstIn(payload, 'newWeeks', 'new_weeks')
  const one = firstIn(payload, 'weekData', 'week_data', 'week')
  // An empty list counts as no list, so the single week is used instead. If that is absent too,
  // the filter below removes the undefined entry and no weeks result.
  const weeks = Array.isArray(several) && several.length ? several : [one]
  return normalizePlanWeeks(
    weeks.filter((week) => isRecord(week) && Number.isFinite(week.week) && Array.isArray(week.days)),
  ) as PlanWeek[]
}

/** The latest draft of each week */
export function draftedWeeks(events: readonly PlanEvent[]): PlanWeek[] {
  const drafts = events.filter(({ stage }) => stage === 'drafting').flatMap(({ payload }) => weeksIn(payload))
  // A repeated week number replaces the draft but keeps its first place in the map. Drafts 2, 1, 2
  // would come out as 2, 1 without the sort.
  const byNumber = new Map(drafts.map((week) => [week.week, week]))
  return [...byNumber.values()].sort((one, other) => one.week - other.week)
}

/** What is needed to show the plan's sessions */
export interface PlanContext {
  paceBandTable: PaceBandRow[] | null
  raceModel: RaceModelRecord | null
  raceDate: string | null
  raceProject: string | null
}

export function planContext(events: readonly JobEvent[]): PlanContext {
  const payloads = events.map((event) => ({ ...event, ...payloadOf(event) }))
  return {
    paceBandTable: latestValue(payloads, (payload) => {
      // An empty table must become null. Otherwise `latestValue` would let it displace a filled
      // table from an earlier event.
      const bands = readPaceBands(firstIn(payload, 'paceBandTable', 'pace_band_table'))
      return bands.length ? bands : null
    }),
    raceModel: latestValue(payloads, (payload) => {
      const model = firstIn(payload, 'raceModel', 'race_model')
      const hasParts = isRecord(model) && Array.isArray(model.segments) && model.segments.length
      return hasParts ? (model as RaceModelRecord) : null
    }),
    raceDate: latestValue(payloads, (payload) => textIn(payload, 'raceDate', 'race_date') || null),
    raceProject: latestValue(payloads, (payload) => textIn(payload, 'raceProject', 'race_project') || null),
  }
}
