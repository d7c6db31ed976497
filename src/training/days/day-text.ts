import {
  isDone,
  isPlanned,
  sessionStateText,
  unfinishedSessions,
  type CalendarSession,
  type DoneSession,
  type PlannedSession,
} from './sessions'
import type { CalendarDay } from './runner-calendar'
import { daysBetween, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { slashDate } from '../format'
import { PACE_UNIT, paceText } from '../quantities'
import { summarizeIntervals, type IntervalSummary } from './intervals'

/** The days of the calendar in words. */

/**
 * The text of a day on which nothing is left to do. It names a session that was skipped, ruled out or done on another
 * day: 不练 · 有氧跑. Without one, it is 休息 for past days and a plan's rest days, 未安排 for other days, and empty if
 * the day isn't known or lies before the account was created.
 */
export const emptyDayText = (day: CalendarDay): string => {
  const settled = day.sessions.filter(isPlanned).find(({ outcome }) => outcome !== 'declined')
  if (settled) return `${sessionStateText(settled)} · ${settled.name}`
  if (!day.isKnown || day.isBeforeAccount) return ''
  return (day.isToday || day.isFuture) && !day.isRest ? '未安排' : '休息'
}

/** For today, if nothing is planned */
export const unplannedTodayText = ({ isRest }: Pick<CalendarDay, 'isRest'>): string =>
  isRest ? '今天休息' : '今天没排课'

/** 80.5, 75 */
export const plannedKmText = (km: number): string => String(Math.round(km * 10) / 10)
export const doneKmText = (km: number): string => km.toFixed(1)

/** Shown beside kilometres that don't only come from runs: 含骑行 */
export function otherSportsNote(days: readonly CalendarDay[]): string {
  const others = days
    .flatMap(({ sessions }) => sessions.filter(isDone))
    .filter(({ isRun, km }) => !isRun && km > 0)
  return others.length ? `含${[...new Set(others.map(({ entry }) => entry.activityLabel))].join('、')}` : ''
}

export const timeOfDayText = (minutes: number): string =>
  `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`

export const dayName = ({ isToday, weekdayLabel }: CalendarDay): string =>
  isToday ? '今天' : `周${weekdayLabel}`

/** Among days of several weeks: 今天, 周五, 下周五, and for later weeks 1/16 */
export function dayNameFrom(day: CalendarDay, thisMonday: DateKey): string {
  const weeks = Math.floor(daysBetween(thisMonday, day.date) / WEEK_LENGTH)
  if (weeks > 1) return slashDate(day.date)
  return weeks === 1 ? `下${dayName(day)}` : dayName(day)
}

/** The longest activity stands for its day. */
export const longestActivity = (sessions: readonly CalendarSession[]): DoneSession | null =>
  sessions
    .filter(isDone)
    .reduce<DoneSession | null>((main, session) => (main && main.km >= session.km ? main : session), null)

/** With the colour of the run */
export type DayIntervals = IntervalSummary & Pick<DoneSession, 'color'>

const summaries = new WeakMap<DoneSession, DayIntervals | null>()
export function intervalsOf(session: DoneSession | null): DayIntervals | null {
  if (!session?.isRun) return null
  let summary = summaries.get(session)
  if (summary === undefined) {
    const found = summarizeIntervals(session.entry.raw.trainResult)
    summary = found && { ...found, color: session.color }
    summaries.set(session, summary)
  }
  return summary
}

/** 5'51" /公里; empty without a pace */
export const donePaceText = ({ entry }: DoneSession): string =>
  paceText(entry.paceSecondsPerKm, { marks: 'closed', unit: ` ${PACE_UNIT}` })

/** The day in one line: what was done, else the session that comes first at `minute`, else `emptyDayText` */
export function daySummaryText(day: CalendarDay, minute = 0): string {
  const main = longestActivity(day.sessions)
  const count = day.sessions.filter(isDone).length
  if (main) {
    const facts = [
      main.startMinute === null ? '' : timeOfDayText(main.startMinute),
      donePaceText(main),
      intervalsOf(main)?.label ?? main.effort,
      count > 1 ? `${count} 趟` : '',
    ]
    return facts.filter(Boolean).join(' · ')
  }
  const plans = unfinishedSessions(day.sessions, minute)
  const [plan] = plans
  if (!plan) return emptyDayText(day)
  return [
    plan.proposal && sessionStateText(plan),
    plan.name,
    plan.target,
    plans.length > 1 && `+${plans.length - 1}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

export function dayKmText({ doneKm, plannedKm }: CalendarDay): string {
  if (doneKm > 0) return doneKmText(doneKm)
  return plannedKm > 0 ? plannedKmText(plannedKm) : ''
}

/** 今天，计划 12.5 公里; 周六 26 日，骑行 · 45 分钟 */
export function dayAndTrainingText(day: CalendarDay): string {
  const name = day.isToday ? '今天' : `周${day.weekdayLabel} ${Number(day.dayOfMonth)} 日`
  const didRun = longestActivity(day.sessions)?.isRun
  const state = day.doneKm > 0 ? (didRun ? '跑了' : '练了') : day.plannedKm > 0 ? '计划' : ''
  return `${name}，${state ? `${state} ${dayKmText(day)} 公里` : daySummaryText(day) || (day.isKnown ? '无安排' : '—')}`
}

/** 计划：1月5日 有氧跑 8 公里 */
export const planLabel = ({ isRace, name, target, proposal }: PlannedSession, day: string): string =>
  `${proposal ? '待确认' : isRace ? '比赛' : '计划'}：${day} ${name.trim().startsWith('{') ? '这节课' : name}${target && ` ${target}`}`
