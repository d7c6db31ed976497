import { isRecord } from '@/lib/checks'
import { arcParts, readPhases, type ArcPart } from './arc'
import {
  countIn,
  latest,
  numberIn,
  textIn,
  type PlanEvent,
  type PlanEventName,
  type StageKey,
} from './plan-events'

/** How far the coach is with a plan, as his events tell it. */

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
  /** What was said of it last */
  detail: string
  facts: ProfileFact[]
  /** How many weeks stand, how many have their key sessions, and of how many; null while nobody knows */
  draftedWeeks: number | null
  structuredWeeks: number | null
  totalWeeks: number | null
}

export interface PlanArc {
  arcWeeks: number
  scopeWeeks: number
  firstWeek: number
  /** The phases stand. */
  isSettled: boolean
  parts: ArcPart[]
}

export interface PlanProgress {
  stages: PlanStage[]
  /** It never falls. */
  percent: number | null
  arc: PlanArc | null
  /** Items of training literature that were consulted */
  knowledgeCount: number | null
}

/** They come before the phases stand. */
const BEFORE_PHASES: ReadonlySet<PlanEventName> = new Set([
  'profile_ready',
  'period_computed',
  'knowledge_ready',
  'periodization_started',
])

function readFacts(list: unknown): ProfileFact[] | null {
  const facts = (Array.isArray(list) ? list : []).filter(isRecord).flatMap((fact) => {
    const [label, value] = [textIn(fact, 'label'), textIn(fact, 'value')]
    return label && value ? [{ label, value }] : []
  })
  return facts.length ? facts : null
}

export function planProgress(events: readonly PlanEvent[]): PlanProgress {
  const places = events.map(({ stage }) => STAGES.findIndex(({ key }) => key === stage))
  const reached = Math.max(-1, ...places)
  const hasFailed = events.some((event, at) => event.hasFailed && places[at] === reached)
  const stateAt = (place: number) => {
    if (place !== reached) return place > reached ? 'pending' : 'done'
    return hasFailed ? 'failed' : 'active'
  }

  const stages = STAGES.map(({ key, title }, place): PlanStage => {
    const own = events.filter(({ stage }) => stage === key).map(({ payload }) => payload)
    return {
      key,
      title,
      state: stateAt(place),
      detail: latest(own, (payload) => textIn(payload, 'summary', 'message') || null) ?? '',
      facts: latest(own, ({ profileFacts, profile_facts }) => readFacts(profileFacts ?? profile_facts)) ?? [],
      draftedWeeks: latest(own, (payload) => numberIn(payload, 'week')),
      structuredWeeks: latest(own, (payload) => numberIn(payload, 'structuredWeeks')),
      totalWeeks: latest(own, (payload) => numberIn(payload, 'weeks')),
    }
  })

  const payloads = events.map(({ payload }) => payload)
  const percents = payloads.flatMap((payload) => numberIn(payload, 'progress') ?? [])
  return {
    stages,
    percent: percents.length ? Math.max(...percents) : null,
    arc: readArc(events),
    knowledgeCount: latest(payloads, (payload) => numberIn(payload, 'knowledgeCount', 'knowledge_count')),
  }
}

function readArc(events: readonly PlanEvent[]): PlanArc | null {
  const payloads = events.map(({ payload }) => payload)
  const planned = latest(payloads, (payload) => countIn(payload, 'weeks'))
  const arcWeeks = latest(payloads, (payload) => countIn(payload, 'arcWeeks', 'arc_weeks')) ?? planned
  if (!arcWeeks) return null
  const scopeWeeks = Math.min(planned ?? arcWeeks, arcWeeks)
  const firstWeek =
    latest(payloads, (payload) => countIn(payload, 'firstWeekNumber', 'first_week_number')) ?? 1
  const phases = latest(payloads, ({ phases: own, arcPhases, arc_phases }) =>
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

// ---- In the coach's words ----

export interface PlanMessage {
  key: PlanEventName
  text: string
  at: string
  isOngoing: boolean
}

/** A new one takes the place of the last. */
const REPLACES: ReadonlySet<PlanEventName> = new Set(['drafting', 'week_ready', 'structure_week_ready'])
/** Of no interest once all key sessions stand */
const OUTDATED: ReadonlySet<PlanEventName> = new Set(['structure_table_ready', 'structure_week_ready'])
const ONGOING: ReadonlySet<PlanEventName> = new Set([
  'periodization_started',
  'intensity_started',
  'drafting_started',
])

export function planMessages(events: readonly PlanEvent[]): PlanMessage[] {
  const told = events.filter(({ text }) => text)
  const areKeysSet = told.some(({ name }) => name === 'intensity_ready')
  return told
    .filter(({ name }, at) => {
      if (areKeysSet && OUTDATED.has(name)) return false
      return !REPLACES.has(name) || !told.slice(at + 1).some((later) => later.name === name)
    })
    .map(({ name, text, at }) => ({ key: name, text, at, isOngoing: ONGOING.has(name) }))
    .filter(({ isOngoing }, at, all) => !isOngoing || at === all.length - 1)
}
