import type { PlanVersion } from '@/lib/api/generated-plans'
import {
  isDateKey,
  mondayOf,
  otherYear,
  shiftDateKey,
  toDateKey,
  todayKey,
  WEEK_LENGTH,
  zonedTimeOfDay,
  type DateKey,
} from '@/lib/time'
import { slashDate } from '@/training/format'
import type { RaceTimeDistance } from '@/training/inputs/time-parts'

/** The goals, days and versions of plans, and their texts */

/** `project` is the race's name in stored plans. */
export const PLAN_RACES: readonly {
  project: string
  km: number
  wheel: RaceTimeDistance
  /** Seconds per kilometre; faster than the world record */
  fastest: number
}[] = [
  { project: '800 米', km: 0.8, wheel: '800m', fastest: 120 },
  { project: '1500 米', km: 1.5, wheel: '1500m', fastest: 132 },
  { project: '5 公里', km: 5, wheel: '5k', fastest: 146 },
  { project: '10 公里', km: 10, wheel: '10k', fastest: 152 },
  { project: '半程马拉松', km: 21.0975, wheel: 'halfMarathon', fastest: 158 },
  { project: '全程马拉松', km: 42.195, wheel: 'marathon', fastest: 166 },
]
export const planRace = (project: unknown) => PLAN_RACES.find((race) => race.project === project)

/** In seconds */
const ROUND_TIMES = [1, 2, 5, 10, 30, 60]

/**
 * The time that somebody aims at with this pace. A time that is calculated from a pace in whole seconds may be off by
 * half a second per kilometre. Runners aim at round times, so it is rounded.
 */
export function raceTimeAt(pace: number, km: number): number {
  const step = ROUND_TIMES.find((seconds) => seconds >= km) ?? 60
  return Math.round((pace * km) / step) * step
}

export const PLAN_GOALS = [
  { value: 'FASTER', label: '跑得更快', hint: '5 公里、10 公里提速' },
  { value: 'FARTHER', label: '跑得更远', hint: '逐步拉长长距离' },
  { value: 'BASE', label: '打基础', hint: '轻松跑为主，稳步加量' },
  { value: 'MAINTAIN', label: '保持状态', hint: '忙碌期稳住水平' },
] as const

/** Empty for an unknown goal */
export const planGoalLabel = (goal: unknown): string =>
  PLAN_GOALS.find(({ value }) => value === goal)?.label ?? ''

/** 打基础 · 6 周 */
export function planGoalText(goal: unknown, weeks?: number | null): string {
  const label = planGoalLabel(goal)
  return label && weeks && weeks > 0 ? `${label} · ${weeks} 周` : label
}

interface Aimed {
  goal?: string | null
  raceDate?: string | null
}

/** The plan has a goal, but no race. */
export const isGoalOnlyPlan = (plan: Aimed | null | undefined): boolean =>
  Boolean(planGoalLabel(plan?.goal)) && !plan?.raceDate?.trim()

// ---- A plan's days ----

/** The last day of a plan that begins on `start` */
export const planEndDateKey = (start: DateKey, weeks: number): DateKey =>
  shiftDateKey(start, weeks * WEEK_LENGTH - 1)

export const isPlanEnded = (
  { startDate, weekCount }: Pick<PlanVersion, 'startDate' | 'weekCount'>,
  today = todayKey(),
): boolean => {
  const start = startDate?.slice(0, 10)
  return isDateKey(start) && Number(weekCount) > 0 && planEndDateKey(start, weekCount!) < today
}

// ---- A plan's versions ----

function weeksText({ firstWeekNumber: first, lastWeekNumber: last, weekCount, arcWeeks }: PlanVersion) {
  if (!first || !last) return weekCount ? `${weekCount} 周` : ''
  const ofAll = arcWeeks && arcWeeks > last ? ` / 共 ${arcWeeks} 周` : ''
  return `第 ${first === last ? first : `${first}–${last}`} 周${ofAll}`
}

/** 12-23 07:05, in another year 2024-12-23 07:05; empty if it isn't known */
export function planMadeAt({ createdAt }: PlanVersion): string {
  const time = zonedTimeOfDay(createdAt ?? '').slice(0, 5)
  const day = toDateKey(createdAt ?? '')
  return time && `${otherYear(day, '-')}${day.slice(5)} ${time}`
}

/** 第 5–8 周 / 共 12 周 · 03-03 07:05 · 10 公里（最新，已应用） */
export function planVersionLabel(version: PlanVersion): string {
  const { id, goal, raceProject, latest, latestInSegment, applied } = version
  const facts = [
    weeksText(version),
    planMadeAt(version),
    isGoalOnlyPlan(version) ? planGoalLabel(goal) : raceProject,
  ].filter(Boolean)
  const flags = [(latestInSegment ?? latest) && '最新', applied && '已应用'].filter(Boolean)
  return (facts.join(' · ') || `第 ${id} 版`) + (flags.length ? `（${flags.join('，')}）` : '')
}

/** The id of the preferred version, or else of the latest */
export const pickDefaultPlanVersion = (
  versions: readonly PlanVersion[],
  preferred?: number | null,
): number | null =>
  (versions.find(({ id }) => id === preferred) ?? versions.find(({ latest }) => latest) ?? versions[0])?.id ??
  null

// ---- In the calendar ----

const sortedDays = (days: readonly unknown[]) => [...new Set(days.filter(isDateKey))].sort()

/** 3/2–3/8; empty without a day */
export function dateSpanText(days: readonly unknown[], dash = '–'): string {
  const sorted = sortedDays(days)
  return [...new Set([sorted[0], sorted.at(-1)])].flatMap((day) => (day ? slashDate(day) : [])).join(dash)
}

/** The first week that contains any of these days from today on; `dates` are those in that week. */
export function firstProposalWeek(
  days: readonly unknown[],
  today = todayKey(),
): { from: DateKey; to: DateKey; dates: DateKey[] } | null {
  const coming = sortedDays(days).filter((day) => day >= today)
  if (!coming[0]) return null
  const from = mondayOf(coming[0])
  const to = shiftDateKey(from, WEEK_LENGTH - 1)
  return { from, to, dates: coming.filter((day) => day <= to) }
}
