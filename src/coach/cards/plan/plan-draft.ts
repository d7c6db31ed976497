import type { GeneratedPlanRecord } from '@/lib/api/generated-plans'
import { toReferencedCases } from '@/lib/api/plan-sessions'
import { isRecord, listOrEmpty, trimmedText } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { casebookBadge } from '@/training/session/display'
import { readAdjustable, type AdjustableSessionFields } from './adjustments'
import { readDayChanges, SCOPE_TEXTS, type DayChanges } from './day-changes'
import type { DraftSession } from './draft-session'
import { groupIntoWeeks, readDay, type DraftDay, type DraftWeek } from './draft-weeks'
import { readProposedParticipants, type ProposedParticipants } from './team/participants'

/** Reads a drafted plan. Drafts are written by the coach, so whatever is missing or malformed counts as empty. */

/** The team for which a plan is drafted */
interface TeamPlan {
  id: number
  name: string
  mayDecide: boolean
  proposal: ProposedParticipants
}

export interface PlanDraft {
  title: string
  /** The title once the plan is applied */
  appliedTitle: string
  texts: PlanTexts
  summary: string
  warnings: readonly string[]
  /** The plan's dates, in order */
  dates: readonly DateKey[]
  weeks: readonly DraftWeek[]
  /** Copied from what the runner or a human coach wrote. Applying it removes no other session from the calendar. */
  isTranscribed: boolean
  /** The plan's team and sources, one line for each: 江湾跑团; 按教练原文录入；应用只加不删。 */
  about: readonly string[]
  /** The plan in the coach's words, as Markdown, for drafts whose days can't be read */
  text: string
  /** Set if the draft is a list of changed days instead of a new plan */
  changes: DayChanges | null
  /** Sessions for a single day. The runner chooses whether they replace those that are planned already. */
  single: readonly DraftSession[] | null
  adjustable: AdjustableSessionFields | null
  /** Null if the plan is for the runner alone */
  team: TeamPlan | null
}

/** The card's texts that depend on where the plan goes */
interface PlanTexts {
  apply: string
  done: string
  /** The text of the link to the applied plan */
  link: string
}
const PLAN_TEXTS: PlanTexts = { apply: '应用到课表', done: '可在日历和记录中查看。', link: '去日历查看' }
const TEAM_TEXTS: PlanTexts = {
  apply: '应用到团队日历',
  done: '已同步至群组与队员计划。',
  link: '去团队日历查看',
}

/** Warnings that are meant for the coach's tools, not for the runner */
const INTERNAL = /adjust_plan|origin plan context/i
const STRUCTURES = ['planStructured', 'plan_structured', 'structuredPlan', 'plan'] as const

function readTeam(record: GeneratedPlanRecord, plan: Record<string, unknown>): TeamPlan | null {
  const { scopeType, teamId, teamName, canManage } = record
  if (scopeType?.toUpperCase() !== 'TEAM' || !teamId) return null
  const name = teamName || `团队 ${teamId}`
  return { id: teamId, name, mayDecide: canManage === true, proposal: readProposedParticipants(plan) }
}

export function readPlanDraft(record: GeneratedPlanRecord): PlanDraft {
  const draft = record.planResultJson ?? {}
  const structure = STRUCTURES.map((key) => draft[key]).find(isRecord) ?? draft
  const days = listOrEmpty(structure.days).map(readDay)
  const warnings = listOrEmpty(draft.warnings)
    .map(trimmedText)
    .filter((text) => text && !INTERNAL.test(text))
  const source = trimmedText(draft.source).toUpperCase()
  const isTranscribed = draft.transcribed === true || source === 'COACH' || source === 'SELF'
  const changes = readDayChanges(draft.dayChanges)
  const [only, another] = days
  const team = readTeam(record, structure)
  const dates = (changes?.days ?? days).flatMap(({ date }) => date ?? []).sort()
  const isSingle = draft.transcribed === false && !isTranscribed && !changes && !another && !team
  const single = isSingle && only?.sessions.length ? only.sessions : null
  const ofWhat = team?.name ?? (single && only?.date && weekdayName(only.date))
  const name = changes ? SCOPE_TEXTS[changes.scope].title(changes.days.length) : nameOf(source, isTranscribed)
  return {
    title: changes ? name : `${name}草案`,
    appliedTitle: ofWhat ? `${ofWhat}的课` : name,
    texts: changes ? SCOPE_TEXTS[changes.scope] : team ? TEAM_TEXTS : PLAN_TEXTS,
    summary: trimmedText(draft.summary) || summaryOf(days, warnings.length),
    warnings,
    dates,
    weeks: groupIntoWeeks(days),
    isTranscribed,
    about: [
      team?.name ?? '',
      isTranscribed ? originOf(source, trimmedText(draft.sourceNote)) : '',
      casesText(draft.referencedCases ?? draft.referenced_cases),
    ].filter(Boolean),
    text: trimmedText(draft.planText) || trimmedText(draft.plan_text),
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

/** 案例参考：@李明（全马 2:40）、匿名高水平范式 */
function casesText(list: unknown): string {
  const labels = toReferencedCases(list).flatMap((source) => {
    const badge = casebookBadge(source)
    if (!badge) return []
    const { isNamedPublic, displayName, athleteBadge } = badge
    if (!isNamedPublic) return athleteBadge || '匿名高水平范式'
    return `@${displayName}${athleteBadge && `（${athleteBadge}）`}`
  })
  return labels.length ? `案例参考：${[...new Set(labels)].join('、')}` : ''
}

/** 5 天训练，周一 3/9 – 周五 3/13，2 条注意。 */
function summaryOf(all: readonly DraftDay[], warnings: number): string {
  const days = all.filter(({ sessions }) => sessions.length)
  const [first, last] = [days[0], days.at(-1)]
  const isSpan = first?.date && last?.date && first !== last
  const parts = [
    days.length ? `${days.length} 天训练` : '训练计划草案',
    isSpan && `${first.label} – ${last.label}`,
    warnings > 0 && `${warnings} 条注意`,
  ]
  return `${parts.filter(Boolean).join('，')}。`
}
