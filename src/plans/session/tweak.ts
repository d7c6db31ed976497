import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { PlanDay, PlanWeek } from '@/lib/api/plan-skeleton'
import type { DateKey } from '@/lib/time'
import { planDayKey } from '@/training/plan/weeks'
import { isPlanRunSession, isRaceSession } from '@/training/plan/words'
import { PACE_UNIT_SHORT } from '@/training/quantities'

/** Changing a week of the plan: one run after the other by hand, or by asking the coach. */

interface Limits {
  today: DateKey
  raceDate: string | null | undefined
}

const isKey = ({ sessionRole }: AiPlanSession) => sessionRole === 'KEY'

/** Only runs from today on can be changed, and no races. */
export function isEditable(day: PlanDay, session: AiPlanSession, { today, raceDate }: Limits): boolean {
  const date = planDayKey(day)
  return date >= today && isPlanRunSession(session) && !isRaceSession(session, date, raceDate)
}

/** Prefers a key session among those that can be changed; 0 if none can. */
export function defaultSessionIndex(day: PlanDay, limits: Limits): number {
  const sessions = day.sessions ?? []
  const editable = sessions.filter((session) => isEditable(day, session, limits))
  return Math.max(0, sessions.indexOf(editable.find(isKey) ?? editable[0]!))
}

export function defaultDay({ days }: PlanWeek, limits: Limits): PlanDay | undefined {
  const editable = (day: PlanDay) =>
    (day.sessions ?? []).filter((session) => isEditable(day, session, limits))
  return (
    days.find((day) => editable(day).some(isKey)) ??
    days.find((day) => editable(day).length) ??
    days.find((day) => planDayKey(day) === limits.today) ??
    days[0]
  )
}

// ---- By the coach ----

export const TWEAK_SUGGESTIONS = [
  '本周跑量降 10%',
  `关键课配速放慢 5"${PACE_UNIT_SHORT}`,
  '把关键课挪一天',
  '这周改为恢复周',
]

export const tweakQuestion = (week: number | null | undefined, wish: string): string =>
  `帮我调整这份课表${week ? `第 ${week} 周` : '本周'}：${wish}。请直接给我一份课表修改草案，方便我确认后应用到课表。`

/** What the coach is asked about: the chosen session, else the week's first key session, else its first session */
export function sessionInQuestion({ days }: PlanWeek, chosen: { day: PlanDay; index: number } | null) {
  const sessionOf = (day: PlanDay, index: number) => ({ day, session: day.sessions?.[index] })
  if (chosen?.day.sessions?.[chosen.index]) return sessionOf(chosen.day, chosen.index)
  const day =
    days.find(({ sessions }) => sessions?.some(isKey)) ?? days.find(({ sessions }) => sessions?.length)
  return day && sessionOf(day, Math.max(0, day.sessions!.findIndex(isKey)))
}
