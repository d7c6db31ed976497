/*
 * Turns the events of one plan job into what a page can draw: stages with their state, a
 * percentage, the arc of phases, and the coach's messages. planProgress and planMessages both work
 * from the whole event list and keep nothing between calls, so a caller passes the full list again
 * when an event is added. The furthest stage reached decides the state of every stage, while the
 * figures come from the payloads. Order matters to planMessages, which takes the end of the list
 * as the latest.
 */
import { isRecord } from '@/lib/checks'
import { arcParts, readPhases, type ArcPart } from './arc'
import {
  countIn,
  latestValue,
  numberIn,
  textIn,
  type PlanEvent,
  type PlanEventName,
  type StageKey,
} from './plan-events'

/** Works out from a job's events how far the coach is with a plan. */

const STAGES = [
  { key: 'profile', title: '读画像' },
  { key: 'period', title: '定周期' },
  { key: 'drafting', title: '起草' },
  { key: 'validate', title: '校验' },
] as const satisfies { key: StageKey; title: string }[]

export interface ProfileFact {
  label: string
  value: string
}

export interface PlanStage {
  key: StageKey
  title: string
  state: 'pending' | 'active' | 'done' | 'failed'
  /** The last message about this stage */
  detail: string
  facts: ProfileFact[]
  /** How many weeks are drafted; this and the next two are null if not known yet. */
  draftedWeeks: number | null
  /** How many weeks have their key sessions */
  structuredWeeks: number | null
  /**
   * Read from this stage's own events, so one stage can know it while another has null.
   */
  totalWeeks: number | null
}

export interface PlanArc {
  arcWeeks: number
  scopeWeeks: number
  firstWeek: number
  /** The phases are known for certain. */
  isSettled: boolean
  parts: ArcPart[]
}

export interface PlanProgress {
  stages: PlanStage[]
  /** Never falls; null if not known yet */
  percent: number | null
  arc: PlanArc | null
  /** Items of training literature that were consulted */
  knowledgeCount: number | null
}

/** Events that come before the phases are known for certain */
const BEFORE_PHASES: ReadonlySet<PlanEventName> = new Set([
  'profile_ready',
  'period_computed',
  'knowledge_ready',
  'periodization_started',
])

/**
 * Entries without both a label and a value are dropped. If none is left the result is null, not an
 * empty list, so that it counts as no value.
 */
function readFacts(list: unknown): ProfileFact[] | null {
  const facts = (Array.isArray(list) ? list : []).filter(isRecord).flatMap((fact) => {
    const [label, value] = [textIn(fact, 'label'), textIn(fact, 'value')]
    return label && value ? [{ label, value }] : []
  })
  return facts.length ? facts : null
}

export function planProgress(events: readonly PlanEvent[]): PlanProgress {
  const stageIndexes = events.map(({ stage }) => STAGES.findIndex(({ key }) => key === stage))
  // The furthest stage, so a late event of an earlier one moves nothing back. With 2 reached, 0
  // and 1 are done and 3 is pending. Without events the -1 leaves every stage pending.
  const reached = Math.max(-1, ...stageIndexes)
  // A failure counts only in the furthest stage: one in `period` is passed over once `drafting`
  // has an event.
  const hasFailed = events.some((event, at) => event.hasFailed && stageIndexes[at] === reached)
  const stateAt = (index: number) => {
    if (index !== reached) return index > reached ? 'pending' : 'done'
    return hasFailed ? 'failed' : 'active'
  }

  const stages = STAGES.map(({ key, title }, index): PlanStage => {
    const own = events.filter(({ stage }) => stage === key).map(({ payload }) => payload)
    return {
      key,
      title,
      state: stateAt(index),
      detail: latestValue(own, (payload) => textIn(payload, 'summary', 'message') || null) ?? '',
      facts:
        latestValue(own, ({ profileFacts, profile_facts }) => readFacts(profileFacts ?? profile_facts)) ?? [],
      draftedWeeks: latestValue(own, (payload) => numberIn(payload, 'week')),
      structuredWeeks: latestValue(own, (payload) => numberIn(payload, 'structuredWeeks')),
      totalWeeks: latestValue(own, (payload) => numberIn(payload, 'weeks')),
    }
  })

  const payloads = events.map(({ payload }) => payload)
  const percents = payloads.flatMap((payload) => numberIn(payload, 'progress') ?? [])
  return {
    stages,
    percent: percents.length ? Math.max(...percents) : null,
    arc: readArc(events),
    knowledgeCount: latestValue(payloads, (payload) =>
      numberIn(payload, 'knowledgeCount', 'knowledge_count'),
    ),
  }
}

function readArc(events: readonly PlanEvent[]): PlanArc | null {
  const payloads = events.map(({ payload }) => payload)
  const planned = latestValue(payloads, (payload) => countIn(payload, 'weeks'))
  const arcWeeks = latestValue(payloads, (payload) => countIn(payload, 'arcWeeks', 'arc_weeks')) ?? planned
  if (!arcWeeks) return null
  // 12 weeks of an arc of 18 give 12, 20 are cut to 18, and without a week count the whole arc is
  // in scope.
  const scopeWeeks = Math.min(planned ?? arcWeeks, arcWeeks)
  const firstWeek =
    latestValue(payloads, (payload) => countIn(payload, 'firstWeekNumber', 'first_week_number')) ?? 1
  // `??` passes over only null and undefined, so an empty `phases` still wins over the other two
  // keys.
  const phases = latestValue(payloads, ({ phases: own, arcPhases, arc_phases }) =>
    readPhases(own ?? arcPhases ?? arc_phases),
  )
  return {
    arcWeeks,
    scopeWeeks,
    firstWeek,
    isSettled: events.some(({ name }) => !BEFORE_PHASES.has(name)),
    parts: arcParts({ arcWeeks, scopeWeeks, firstWeek, phases }),
  }
}

// ---- The coach's messages ----

export interface PlanMessage {
  key: PlanEventName
  text: string
  at: string
  isOngoing: boolean
}

/** Of each of these, only the latest message is shown. */
const REPLACES: ReadonlySet<PlanEventName> = new Set(['drafting', 'week_ready', 'structure_week_ready'])
/** Left out once all key sessions are set */
const OUTDATED: ReadonlySet<PlanEventName> = new Set(['structure_table_ready', 'structure_week_ready'])
/**
 * Shown only while it is the last message; the next one ends it.
 */
const ONGOING: ReadonlySet<PlanEventName> = new Set([
  'periodization_started',
  'intensity_started',
  'drafting_started',
])

export function planMessages(events: readonly PlanEvent[]): PlanMessage[] {
  // Events without text go first, so they neither replace a message nor end an ongoing one.
  const withText = events.filter(({ text }) => text)
  const areKeysSet = withText.some(({ name }) => name === 'intensity_ready')
  // The filter for ongoing messages has to come last, since it compares with the end of what is
  // left. `drafting_started`, `week_ready`, `week_ready` leave just the second `week_ready`.
  return withText
    .filter(({ name }, at) => {
      if (areKeysSet && OUTDATED.has(name)) return false
      return !REPLACES.has(name) || !withText.slice(at + 1).some((later) => later.name === name)
    })
    .map(({ name, text, at }) => ({ key: name, text, at, isOngoing: ONGOING.has(name) }))
    .filter(({ isOngoing }, at, all) => !isOngoing || at === all.length - 1)
}
