import type { ScheduleData, TrainSet } from '@/lib/api/records'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'
import { formatWeekdayShortDate } from '@/training/format'
import { sessionHeadline } from '@/training/session/texts'
import { sportTypeLabel } from '@/training/workout/sport'
import { expandPlanVariants, resolveMemberVariant } from '@/training/entries/team-plans'

/** Sessions up to a month before or after today can be reused. */

const WINDOW_DAYS = 31

/** The Monday-to-Sunday week, `offset` weeks after that of `day` */
export const weekWindowAround = (day: DateKey, offset: number): WeekRange => {
  const dateFrom = shiftDateKey(mondayOf(day), offset * WEEK_LENGTH)
  return { dateFrom, dateTo: shiftDateKey(dateFrom, WEEK_LENGTH - 1) }
}

/** The days of a week that are at most `WINDOW_DAYS` from today; null if none is */
export function reusableDays(today: DateKey, offset: number): WeekRange | null {
  const { dateFrom, dateTo } = weekWindowAround(today, offset)
  const [first, last] = [shiftDateKey(today, -WINDOW_DAYS), shiftDateKey(today, WINDOW_DAYS)]
  if (dateTo < first || dateFrom > last) return null
  return { dateFrom: dateFrom < first ? first : dateFrom, dateTo: dateTo > last ? last : dateTo }
}

export interface ReusableSession {
  /** Unique in the list, unlike the plan's id */
  key: string
  isTeam: boolean
  plan: TrainSet
}

/** Sessions with a workout, except the one that is being edited */
export function reusableSessions(
  { soloTrainSets, teamTrainSets }: ScheduleData,
  userId: number | null,
  editedId: number | undefined,
): ReusableSession[] {
  const own = soloTrainSets
    .filter(({ id }) => id !== editedId)
    .map((plan) => ({ key: `personal-${plan.id}`, isTeam: false, plan }))
  const ofTeams = teamTrainSets.map((plan) => ({
    key: `team-${plan.id}`,
    isTeam: true,
    plan: resolveMemberVariant(plan, userId),
  }))
  return [...own, ...ofTeams]
    .filter(({ plan }) => plan.details?.trainTask)
    .sort((a, b) => a.plan.date.localeCompare(b.plan.date) || a.plan.id - b.plan.id)
}

/** The team's other sessions with a workout. Each group has its own workout, so each is offered separately. */
export const reusableTeamSessions = (
  sessions: readonly TrainSet[],
  editedId: number | undefined,
): ReusableSession[] =>
  sessions
    .filter(({ id }) => id !== editedId)
    .flatMap(expandPlanVariants)
    .filter(({ details }) => details?.trainTask)
    .sort((a, b) => a.date.localeCompare(b.date) || a.id - b.id)
    .map((plan) => ({ key: `${plan.id} ${plan.details!.trainingGroupName ?? ''}`, isTeam: false, plan }))

/** 团队课 · 周四 12/24 · 跑步 · 6 × 1 公里 */
export function reuseNote({ isTeam, plan: { date, details } }: ReusableSession): string {
  const { activityType, trainTask } = details ?? {}
  const children = trainTask?.children?.length
  const summary = sessionHeadline({ trainTask, activityType })
  return [
    isTeam ? '团队课' : '',
    formatWeekdayShortDate(date.slice(0, 10)),
    activityType ? sportTypeLabel(activityType) : '未设置',
    summary ?? (children ? `${children} 个顶层任务` : '1 个单项任务'),
  ]
    .filter(Boolean)
    .join(' · ')
}

// ---- How much is reused ----

export type ReuseScope = 'TASK' | 'DETAILS' | 'ALL'

export const REUSE_SCOPES: readonly { value: ReuseScope; label: string; note: string }[] = [
  { value: 'TASK', label: '仅训练结构', note: '组次、目标与强度' },
  { value: 'DETAILS', label: '结构和计划信息', note: '另含类型、名称与说明' },
  { value: 'ALL', label: '复制完整计划', note: '含全部内容' },
]
