import type { GeneratedPlanRecord } from '@/lib/api/generated-plans'
import { trimmedText } from '@/lib/api/records'
import { isRecord, sumOf } from '@/lib/checks'
import { daysBetween, isDateKey, mondayOf, type DateKey } from '@/lib/time'
import { formatWeekdayShortDate, slashDate, weekdayName } from '@/training/format'
import { readAdjustable, type Adjustable } from './adjustments'
import { readDayChanges, SCOPE_TEXTS, type DayChanges } from './day-changes'
import { readSessions, type DraftSession } from './draft-session'
import { readProposal, type Proposal } from './team/participants'

/** What stands in a drafted plan. Coaches write drafts: whatever is missing or mistaken reads as nothing. */

export interface DraftDay {
  /** 周六 12/26 */
  label: string
  date: DateKey | null
  /** None on a day of rest */
  sessions: readonly DraftSession[]
}

export interface DraftWeek {
  key: string
  /** 12/28–1/3 */
  span: string
  km: number
  days: readonly DraftDay[]
}

/** A plan for a team */
export interface TeamPlan {
  id: number
  name: string
  mayDecide: boolean
  proposal: Proposal
}

export interface PlanDraft {
  title: string
  /** What it is called once it is no draft any more */
  appliedTitle: string
  texts: PlanTexts
  summary: string
  warnings: readonly string[]
  weeks: readonly DraftWeek[]
  /** Made from what the runner or their coach wrote: it takes no other session out of the calendar. */
  isTranscribed: boolean
  /** 按教练原文录入；应用只加不删。 */
  origin: string
  /** Days that are planned already, where it changes those */
  changes: DayChanges | null
  /** One session by itself: it stands beside what is planned for its day, or replaces that. */
  single: DraftSession | null
  adjustable: Adjustable | null
  /** Null where it is for the runner alone */
  team: TeamPlan | null
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

// ---- Days ----

function readDay(value: unknown, place: number): DraftDay {
  const day = isRecord(value) ? value : {}
  const date = isDateKey(day.date) ? day.date : null
  const isResting = day.isRestDay === true || day.is_rest_day === true
  return {
    label: date ? formatWeekdayShortDate(date) : trimmedText(day.date) || `第 ${place + 1} 天`,
    date,
    sessions: isResting ? [] : readSessions(day.sessions, date),
  }
}

// ---- Weeks ----

function toWeeks(days: readonly DraftDay[]): DraftWeek[] {
  const weeks = new Map<string, DraftDay[]>()
  const first = days[0]?.date
  const isShort = first && days.every(({ date }) => date && daysBetween(first, date) < 7)
  for (const day of days) {
    const key = isShort || !day.date ? '' : mondayOf(day.date)
    weeks.set(key, [...(weeks.get(key) ?? []), day])
  }
  return [...weeks].map(([key, own]) => ({
    key,
    span: [...new Set([own[0]!, own.at(-1)!].flatMap(({ date }) => (date ? slashDate(date) : [])))].join('–'),
    km: sumOf(own.flatMap(({ sessions }) => sessions.map(({ km }) => km))),
    days: own,
  }))
}

// ---- The whole ----

/** What the card says, by where the plan goes */
interface PlanTexts {
  apply: string
  done: string
  /** Leads to where it stands */
  link: string
}
const PLAN_TEXTS: PlanTexts = { apply: '应用到课表', done: '可在日历和记录中查看。', link: '去日历查看' }
const TEAM_TEXTS: PlanTexts = {
  apply: '应用到团队日历',
  done: '已同步至群组与队员计划。',
  link: '去日历查看',
}

/** Words between the coach's own tools */
const INTERNAL = /adjust_plan|origin plan context/i
const STRUCTURES = ['planStructured', 'plan_structured', 'structuredPlan', 'plan'] as const

function readTeam(record: GeneratedPlanRecord, plan: Record<string, unknown>): TeamPlan | null {
  const { scopeType, teamId, teamName, canManage } = record
  if (scopeType?.toUpperCase() !== 'TEAM' || !teamId) return null
  const name = teamName || `团队 ${teamId}`
  return { id: teamId, name, mayDecide: canManage === true, proposal: readProposal(plan) }
}

export function readPlanDraft(record: GeneratedPlanRecord): PlanDraft {
  const draft = record.planResultJson ?? {}
  const structure = STRUCTURES.map((key) => draft[key]).find(isRecord) ?? draft
  const days = listOf(structure.days).map(readDay)
  const warnings = listOf(draft.warnings)
    .map(trimmedText)
    .filter((text) => text && !INTERNAL.test(text))
  const source = trimmedText(draft.source).toUpperCase()
  const isTranscribed = draft.transcribed === true || source === 'COACH' || source === 'SELF'
  const changes = readDayChanges(draft.dayChanges)
  const [only, another] = days
  const team = readTeam(record, structure)
  const isSingle = draft.transcribed === false && !isTranscribed && !changes && !another && !team
  const single = (isSingle && only?.sessions[0]) || null
  const ofWhat = team?.name ?? (single && only?.date && weekdayName(only.date))
  const name = changes ? SCOPE_TEXTS[changes.scope].title(changes.days.length) : nameOf(source, isTranscribed)
  return {
    title: changes ? name : `${name}草案`,
    appliedTitle: ofWhat ? `${ofWhat}的课` : name,
    texts: changes ? SCOPE_TEXTS[changes.scope] : team ? TEAM_TEXTS : PLAN_TEXTS,
    summary: trimmedText(draft.summary) || summaryOf(days, warnings.length),
    warnings,
    weeks: toWeeks(days),
    isTranscribed,
    origin: isTranscribed ? originOf(source, trimmedText(draft.sourceNote)) : '',
    changes,
    single,
    adjustable: readAdjustable(draft.adjustable),
    team,
  }
}

const nameOf = (source: string, isTranscribed: boolean) =>
  source === 'COACH' ? '教练课表' : isTranscribed ? '录入的课表' : '计划'

const originOf = (source: string, note: string) =>
  `${source === 'COACH' ? '按教练原文录入' : '照你发的内容录入'}${note && `（${note}）`}；应用只加不删。`

/** 5 天训练，周一 3/9 – 周五 3/13，2 条注意。 */
function summaryOf(days: readonly DraftDay[], warnings: number): string {
  const [first, last] = [days[0], days.at(-1)]
  const isSpan = first?.date && last?.date && first !== last
  const parts = [
    days.length ? `${days.length} 天训练` : '训练计划草案',
    isSpan && `${first.label} – ${last.label}`,
    warnings > 0 && `${warnings} 条注意`,
  ]
  return `${parts.filter(Boolean).join('，')}。`
}
