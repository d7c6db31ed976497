import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { isRecord, recordsIn, trimmedText } from '@/lib/checks'
import { todayKey, type DateKey } from '@/lib/time'
import { plannedSession, sessionColors, sessionShapeOf } from '@/training/days/sessions'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { buildSessionDisplay } from '@/training/session/display'
import { sessionRowOf, type SessionRow } from '@/training/session/row'

/** A session in the coach's cards: drafted, or in the calendar already */
export interface DraftSession extends SessionRow {
  /** Null if the coach has only described the session in words */
  workout: AiPlanSession | null
}

type Fields = Record<string, unknown>

/** Not 组间完全休息 3 分钟, which is part of a session */
const REST = /(^|[^间歇]|(^|[^间])歇)完全休息|完整休息|不安排训练|无需训练|complete rest|no training/i
const TEXTS = ['detail', 'description', 'content', 'plan', 'name', 'type'] as const
const ANY_SESSION = '训练安排'

const textOf = (session: Fields) => TEXTS.map((key) => trimmedText(session[key])).find(Boolean) ?? ANY_SESSION
const isRest = ({ session, purpose, detail, display_description: shown }: Fields) =>
  REST.test([session, purpose, detail, shown].map(trimmedText).join(' '))

/** As the calendar shows it */
export function sessionOfPlan(plan: TrainSet): DraftSession {
  const planned = plannedSession(planEntryFromSchedule(plan, todayKey()))
  const { name, target: amount, km, effort } = planned
  const workout = buildSessionDisplay(plan.details)
  return { name, amount, km, effort, zone: sessionColors(planned), bars: sessionShapeOf(planned), workout }
}

function asWritten(session: Fields): DraftSession {
  const workout = Array.isArray(session.segments) ? (session as AiPlanSession) : null
  const label = workout ? undefined : textOf(session)
  return { ...sessionRowOf(session as AiPlanSession, label), workout }
}

/** Leaves out entries with words for a rest day (`REST`). */
export const readSessions = (list: unknown, date: DateKey | null): DraftSession[] =>
  recordsIn(list)
    .filter((session) => !isRest(session))
    .map((session) =>
      isRecord(session.trainTask)
        ? sessionOfPlan({ id: 0, date: date ?? todayKey(), details: session as TrainSetDetails })
        : asWritten(session),
    )

/** If the name has a figure, as in 5 × 1600 米, the amount is marked as the total (共). */
export const sessionText = ({ name, amount }: DraftSession) =>
  amount && /\d/.test(name) ? `${name}（共 ${amount}）` : [name, amount].filter(Boolean).join(' ')

/** 长距离 24 公里 · 力量; 5 × 1600 米（共 14.5 公里）; 休息 */
export const sessionsText = (sessions: readonly DraftSession[]): string =>
  sessions.map(sessionText).join(' · ') || '休息'
