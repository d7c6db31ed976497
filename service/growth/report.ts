/*
 * Builds the growth report of the current week from the points and activities that growthOf
 * derives from a glance at the user. Points are split by date key into this week, last week and
 * everything before this week, while the level comes from all points ever earned. Activities are
 * first laid out over the days from Monday on, and the kilometres, streak, moving time and
 * purposes are all taken from those days.
 */
import type { WeeklyGrowthReport } from '../../src/lib/api/growth.ts'
import { growthTierOf } from '../../src/growth/figures/tiers.ts'
import {
  DAILY_EARNINGS,
  experienceAt,
  levelForExperience,
  ONE_TIME_EARNINGS,
  WEEKLY_EARNINGS,
} from '../../src/growth/rules/rules.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { mondayOf, shiftDateKey, WEEK_LENGTH } from '../../src/lib/time.ts'
import { domainIntensityClass } from '../../src/training/entries/activity-entries.ts'
import { PURPOSE_LABELS } from '../../src/training/load/training-days.ts'
import { glanceAt } from '../figures/glance.ts'
import { isRun, kilometresOf } from '../runs/activity.ts'
import type { World } from '../world.ts'
import { growthOf, pointsOf, type EarnedPoints } from './experience.ts'

const LABELS = { ...DAILY_EARNINGS, ...WEEKLY_EARNINGS, ...ONE_TIME_EARNINGS }

/**
 * Adds up the points of each key, largest sum first. Entries of 10 and 5 points for one key and 20
 * for another give 20, then 15.
 */
function breakdownOf(earned: readonly EarnedPoints[]) {
  const keys = [...new Set(earned.map(({ key }) => key))]
  return keys
    .map((key) => ({
      key,
      label: LABELS[key].label,
      points: pointsOf(earned.filter((one) => one.key === key)),
    }))
    .sort((one, other) => other.points - one.points)
}

/** The length of the longest sequence of true values */
const longestStreak = (flags: readonly boolean[]) =>
  Math.max(...flags.map((_, index) => (flags.indexOf(false, index) + 1 || flags.length + 1) - 1 - index))

export function weeklyReportOf(world: World, userId: number): WeeklyGrowthReport {
  const glance = glanceAt(world, userId)
  const { earned, byDay } = growthOf(glance)
  const weekStart = mondayOf(glance.today)
  const ofWeek = earned.filter(({ day }) => day >= weekStart)
  const before = earned.filter(({ day }) => day < weekStart)
  const lastWeek = before.filter(({ day }) => day >= shiftDateKey(weekStart, -WEEK_LENGTH))
  const [points, pointsLastWeek] = [pointsOf(ofWeek), pointsOf(lastWeek)]
  const level = levelForExperience(pointsOf(earned))
  const tier = growthTierOf(level)
  // Days without activities, even those still to come this week, stay in the list with 0 km.
  const days = Array.from({ length: WEEK_LENGTH }, (_, index) => {
    const date = shiftDateKey(weekStart, index)
    const activities = byDay.get(date) ?? []
    return { date, activities, km: sumOf(activities.filter(isRun).map(kilometresOf)) }
  })
  const activities = days.flatMap((day) => day.activities)
  const purposes = activities
    .filter(isRun)
    .map(({ item }) => item.summary?.dominantPurpose?.split('+')[0] ?? 'UNKNOWN')
  // The average covers last week and this week up to today. On a Wednesday with 200 points now and
  // 100 last week, it is 300 / (7 + 3) = 30 a day, so 100 missing points take 4 days. Without
  // points in either week it is 0, and daysToNextLevel becomes null.
  const pointsPerDay =
    (points + pointsLastWeek) / (WEEK_LENGTH + days.filter(({ date }) => date <= glance.today).length)
  // The tier is compared by identity with the one reached before Monday, so growthTierOf has to
  // return the same object for levels of the same tier.
  return {
    weekStart,
    weekEnd: shiftDateKey(weekStart, WEEK_LENGTH - 1),
    points,
    pointsLastWeek,
    delta: points - pointsLastWeek,
    breakdown: breakdownOf(ofWeek),
    unlockedTierLabel: growthTierOf(levelForExperience(pointsOf(before))) === tier ? null : tier.label,
    levelNow: level,
    daysToNextLevel: pointsPerDay
      ? Math.ceil((experienceAt(level + 1) - pointsOf(earned)) / pointsPerDay)
      : null,
    longestStreakDays: longestStreak(days.map((day) => day.activities.length > 0)),
    runningKm: sumOf(days.map(({ km }) => km)),
    activityCount: activities.length,
    movingSeconds: sumOf(activities.map(({ item }) => parseDurationSeconds(item.summary?.exerciseTime))),
    days: days.map(({ date, km, activities }) => ({ date, km, trained: activities.length > 0 })),
    intensityBreakdown: [...new Set(purposes)].map((purpose) => ({
      purpose,
      label: PURPOSE_LABELS[domainIntensityClass(purpose)],
      count: purposes.filter((one) => one === purpose).length,
    })),
  }
}
