import type { PlanSkeleton, PlanWeek } from '@/lib/api/plan-skeleton'
import { trimmedText } from '@/lib/checks'
import { isDateKey, monthDayInSentence, type DateKey } from '@/lib/time'
import { slashDate } from '@/training/format'
import { localizeUnits } from '@/training/workout/coach-words'
import { isGoalOnlyPlan, planGoalLabel, planGoalText } from '@/training/plan/goals'
import type { PlanOnShow } from '../page/plan-on-show'
import { sessionTitle } from '@/training/plan/words'
import { classifyPlanWeekPhase, planDayKey, planPhaseLabel, weekTheme } from '@/training/plan/weeks'

/** What is exported: the plan as its page shows it, with the weeks of all blocks */
export type WholePlan = Omit<PlanSkeleton, 'weeks'> & Pick<PlanOnShow, 'id' | 'weeks' | 'weekCount'>

/** The plan's name in exported files: its goal or race distance; may be empty */
export const planName = (plan: Pick<PlanSkeleton, 'goal' | 'raceDate' | 'raceProject'>): string =>
  isGoalOnlyPlan(plan) ? planGoalLabel(plan.goal) : trimmedText(plan.raceProject)

const LONGEST_TITLE = 40

/** The title of exported files. The race day tells plans for the same distance apart: 半程马拉松 · 3 月 21 日比赛 · 课表 */
export function planTitle(plan: WholePlan): string {
  const [name, race] = [trimmedText(plan.raceProject), plan.raceDate?.slice(0, 10)]
  if (isGoalOnlyPlan(plan)) return `${planGoalText(plan.goal, plan.weekCount)} · 课表`.slice(0, LONGEST_TITLE)
  if (!name || !isDateKey(race)) return '训练课表'
  return `${name} · ${monthDayInSentence(race)}比赛 · 课表`.slice(0, LONGEST_TITLE)
}

/** 全程马拉松-2027-03-21-训练月历.pdf */
export const planFileName = (plan: WholePlan, fileName: string): string =>
  [planName(plan), plan.raceDate?.slice(0, 10), fileName]
    .filter(Boolean)
    .join('-')
    .replaceAll(/[\\/:*?"<>|\s\p{Cc}]+/gu, '-')

export const daysOf = (weeks: readonly PlanWeek[]): DateKey[] =>
  weeks
    .flatMap(({ days }) => days.map(planDayKey))
    .filter(isDateKey)
    .sort()

export const weekPurpose = (week: PlanWeek, raceDate: string | undefined): string =>
  weekTheme(week) || planPhaseLabel(classifyPlanWeekPhase(week, raceDate))

const WRITTEN_DATE = /\b(0\d|1[0-2])-([0-3]\d)\b(?!\s*(?::|km|公里))/gi

/** 06-08 阈值跑 12km becomes 6/8 阈值跑 12 公里. If that day was changed since, its current sessions are named. */
export function keySessionText({ keySession, days }: PlanWeek): string {
  const text = trimmedText(keySession)
  const changed = days.find((day) => day.originalDay && text.startsWith(planDayKey(day).slice(5)))
  if (changed) {
    const names = (changed.sessions ?? []).map((session) => sessionTitle(session))
    return names.length ? `${slashDate(planDayKey(changed))} ${names.join('、')}` : ''
  }
  return localizeUnits(
    text.replace(WRITTEN_DATE, (_, month: string, day: string) => `${Number(month)}/${Number(day)}`),
  )
}
