import { isRecord, recordsIn, trimmedText } from '@/lib/checks'
import { isSame } from '@/lib/form/changes'
import { linkedGroups } from '@/lib/linked-groups'
import { isDateKey, type DateKey } from '@/lib/time'
import { weekdayName } from '@/training/format'
import { slotText } from '@/training/plan/words'
import { localizePaces } from '@/training/workout/coach-words'
import { readSessions, sessionText, type DraftSession } from './draft-session'

/** Days of the plan or the calendar that the coach wants to change, each before and after */

export interface ChangedDay {
  date: DateKey
  /** 周六 */
  name: string
  before: readonly DraftSession[]
  /** Empty if the day becomes a rest day */
  after: readonly DraftSession[]
  /** Applying would change nothing, because the day has become like this in the meantime. */
  isSettled: boolean
  /** The days that are changed together, itself among them: 周三 and 周六, if a session moves from one to the other */
  together: readonly DateKey[]
}

type ChangeScope = 'PLAN' | 'CALENDAR' | 'MIXED'
export interface DayChanges {
  scope: ChangeScope
  reason: string
  days: readonly ChangedDay[]
}

/** The card's texts, by where the days are changed */
export const SCOPE_TEXTS: Record<
  ChangeScope,
  {
    title: (days: number) => string
    apply: string
    question: string
    effect: (days: number) => string
    done: string
    link: string
  }
> = {
  PLAN: {
    title: (days) => `改课表里的 ${days} 天`,
    apply: '应用到课表',
    question: '应用到课表？',
    effect: (days) => `将替换所选 ${days} 天（原课可换回），已练课程不变。`,
    done: '课表与日历已同步更新，原课可换回。',
    link: '去课表看',
  },
  CALENDAR: {
    title: (days) => `改日历里的 ${days} 天`,
    apply: '应用到日历',
    question: '应用到日历？',
    effect: (days) => `将更新所选 ${days} 天的未练课程，已练与其余日期不变。`,
    done: '日历上这几天已换成新安排。',
    link: '去日历查看',
  },
  MIXED: {
    title: (days) => `改课表和日历里的 ${days} 天`,
    apply: '应用到课表',
    question: '应用这些调整？',
    effect: (days) => `将更新所选 ${days} 天对应课表与日历，已练与其余日期不变。`,
    done: '多周课表和日历上这几天已同步更新。',
    link: '去日历查看',
  },
}

const scopeOf = (value: unknown): ChangeScope => {
  const scope = trimmedText(value).toUpperCase()
  return scope === 'CALENDAR' || scope === 'MIXED' ? scope : 'PLAN'
}

/** Adds the time of day or the pace to a session that would otherwise look unchanged: 恢复跑 7 公里 · 下午. */
function withDifference(session: DraftSession, others: readonly DraftSession[]): DraftSession {
  const factsOf = ({ workout }: DraftSession) => [
    slotText(workout?.slot),
    localizePaces(trimmedText(workout?.pace)),
  ]
  const same = others.find((other) => sessionText(other) === sessionText(session))
  const facts = same ? factsOf(session).filter((fact, index) => fact !== factsOf(same)[index]) : []
  return { ...session, amount: [session.amount, ...facts].filter(Boolean).join(' · ') }
}

const hasSame = (sessions: readonly object[], wanted: object) =>
  sessions.some((session) => isSame(session, wanted))

/** Whether a session leaves the first day and arrives on the second */
function movesBetween(from: unknown, to: unknown): boolean {
  const sessionsOf = (day: unknown) => (isRecord(day) ? recordsIn(day.sessions) : [])
  const beforeOf = (day: unknown) => sessionsOf(isRecord(day) ? day.before : null)
  return beforeOf(from).some(
    (session) =>
      !hasSame(sessionsOf(from), session) &&
      !hasSame(beforeOf(to), session) &&
      hasSame(sessionsOf(to), session),
  )
}

function readDay(value: unknown): Omit<ChangedDay, 'together'>[] {
  const day = isRecord(value) ? value : {}
  const date = trimmedText(day.date).slice(0, 10)
  if (!isDateKey(date)) return []
  const before = readSessions(isRecord(day.before) ? day.before.sessions : [], date)
  const after = readSessions(day.sessions, date)
  return [
    {
      date,
      name: weekdayName(date),
      before: before.map((session) => withDifference(session, after)),
      after: after.map((session) => withDifference(session, before)),
      isSettled: isRecord(day.before) && isSame(day.before.sessions, day.sessions),
    },
  ]
}

/** Null if the draft has no changed days */
export function readDayChanges(value: unknown): DayChanges | null {
  if (!isRecord(value) || !Array.isArray(value.days)) return null
  const groups = linkedGroups<unknown>(
    value.days,
    (one, other) => movesBetween(one, other) || movesBetween(other, one),
  ).map((group) => group.flatMap(readDay).map(({ date }) => date))
  const days = value.days
    .flatMap(readDay)
    .map((day) => ({ ...day, together: groups.find((group) => group.includes(day.date))! }))
  return days.length ? { scope: scopeOf(value.scope), reason: trimmedText(value.reason), days } : null
}
