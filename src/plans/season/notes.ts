import type { CasebookSource } from '@/lib/api/plan-sessions'
import type { PlanNote } from '@/lib/api/plan-skeleton'
import { trimmedText } from '@/lib/checks'
import { slashDate, weekdayName } from '@/training/format'
import { findIntensityKeySession } from '@/training/session/texts'
import type { PlanSessionRef } from '@/training/plan/session-ref'
import { sessionTitle } from '@/training/plan/words'
import type { VersionedWeek } from '@/training/plan/versions'
import { planDayKey } from '@/training/plan/weeks'

/** The coach's notes on how he made a plan */

const CASES = 'CASEBOOK_ATTRIBUTION'
const SUBJECTS: Record<string, string | undefined> = {
  FEWER_DAYS_THAN_ALLOWED: '排了几天',
  STRENGTH_AFTER_RUN: '力量放在哪',
  HABIT_FASTER_THAN_ESTIMATE: '配速比你平时慢',
  LIBRARY_MISS_DEGRADED: '资料没查到',
  [CASES]: '案例参考',
}

/** 第 2 周 · 力量放在哪 */
export const noteTag = ({ week, code }: PlanNote): string =>
  [week && `第 ${week} 周`, SUBJECTS[code] ?? '说明'].filter(Boolean).join(' · ')

interface NamedCase {
  name: string
  badge: string
  weeks: number[]
}

/** Public runners whose training the plan follows, each once */
export function namedCases(cases: readonly CasebookSource[]): NamedCase[] {
  const found = new Map<string, NamedCase>()
  for (const { visibilityTier, displayName, athleteBadge, weeks = [] } of cases) {
    const [name, badge] = [trimmedText(displayName), trimmedText(athleteBadge)]
    if (visibilityTier !== 'named_public' || !name) continue
    const key = `${name}|${badge}`
    const all = new Set([...(found.get(key)?.weeks ?? []), ...weeks])
    found.set(key, { name, badge, weeks: [...all].sort((a, b) => a - b) })
  }
  return [...found.values()]
}

/** Leaves out the note that the plan follows other runners' training, if `cases` names any of them. */
export const visibleNotes = (notes: readonly PlanNote[], cases: readonly NamedCase[]) =>
  notes.filter(({ code }) => code !== CASES || !cases.length)

interface NotedSession {
  sessionRef: PlanSessionRef
  /** 周三 11/18 · 阈值间歇 */
  text: string
}

/** The sessions that a note is about: those of its day or, if it names no day, the key sessions of its week */
export function noteSessions(note: PlanNote, weeks: readonly VersionedWeek[]): NotedSession[] {
  const noted = note.date?.slice(0, 10)
  const found: NotedSession[] = []
  for (const week of weeks) {
    if (!noted && week.week !== note.week) continue
    for (const day of week.days) {
      const date = planDayKey(day)
      if (noted && date !== noted) continue
      for (const [index, session] of (day.sessions ?? []).entries()) {
        if (!noted && session.sessionRole !== 'KEY') continue
        const name = sessionTitle(session, findIntensityKeySession(week, session))
        const text = `${weekdayName(date)} ${slashDate(date)} · ${name}`
        found.push({ sessionRef: { planId: week.planId, date, index }, text })
      }
    }
  }
  return found
}
