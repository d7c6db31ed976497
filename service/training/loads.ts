/*
 * Turns a runner's activities into load figures. For the trend, activities are first gathered into
 * a list of days without gaps, and each requested date then gets its own totals, a coverage status
 * and a comparison of recent with usual load from that list. A day's index is its distance from
 * the first day, and all window arithmetic depends on this. Activities must come oldest first,
 * because the first one is taken as the beginning. Half-day figures bypass the list of days and
 * come from dailyLoadBlocks.
 */
import type { HalfDailyLoad } from '../../src/lib/api/schedule.ts'
import { dailyLoadBlocks } from '../../src/training/stamina/stamina-days.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { PACE_LOAD_METHOD } from '../../src/training/zones/intensity-distribution.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { dayOf, isRun, kilometresOf, LOAD_BANDS, type Activity } from '../runs/activity.ts'
import { round } from '../numbers.ts'
import { worldPart, type World } from '../world.ts'

/** Training load by day, as a trend, and by half-day. */

const paceLoadOf = ({ item: { summary } }: Activity): number =>
  summary?.trainLoadMethod === PACE_LOAD_METHOD ? (summary.avgTrainLoad ?? 0) : 0

/** Manual entries have no load that could be added to a measured one. */
const isUnmeasured = ({ item }: Activity) => item.trainResult.entrySource === 'MANUAL'

/**
 * A running total that is filled activity by activity. Load takes in only loads measured by the
 * pace method, while bands add up every activity's band loads, in the key order of LOAD_BANDS.
 */
interface Day {
  date: DateKey
  activities: Activity[]
  load: number
  bands: number[]
}

/** `from` and `to` are both included. */
export interface DateRange {
  from: DateKey
  to: DateKey
  today: DateKey
}

export const activityDatesOf = (activities: readonly Activity[]) => ({
  firstActivityDate: activities.length ? dayOf(activities[0]!) : null,
  lastActivityDate: activities.length ? dayOf(activities.at(-1)!) : null,
})

/** One entry for each day until `last`, beginning with the first activity, or with `since` if that is later */
export function dailyLoadsUntil(activities: readonly Activity[], last: DateKey, since: DateKey = ''): Day[] {
  if (!activities.length) return []
  const begun = dayOf(activities[0]!)
  const first = since > begun ? since : begun
  // Both ends count: from the 3rd to the 5th is 2 + 1 = 3 days. Each day gets arrays of its own,
  // since they are changed below.
  const days = Array.from({ length: Math.max(0, daysBetween(first, last) + 1) }, (_, index): Day => ({
    date: shiftDateKey(first, index),
    activities: [],
    load: 0,
    bands: [0, 0, 0, 0, 0],
  }))
  for (const activity of activities) {
    const date = dayOf(activity)
    // Activities before the first day are skipped, and those after the last day find no entry.
    const day = date < first ? undefined : days[daysBetween(first, date)]
    if (!day) continue
    day.activities.push(activity)
    day.load += paceLoadOf(activity)
    activity.bandLoads.forEach((load, band) => (day.bands[band]! += load))
  }
  return days
}

// ---- Trend ----

const ACUTE_DAYS = 7
/**
 * These days come before the acute week and don't overlap it, so a full window is 7 + 21 = 28
 * days.
 */
const BASELINE_DAYS = 21
const WARM_UP_DAYS = ACUTE_DAYS + BASELINE_DAYS
/** After so many days without an activity, nobody knows whether the runner rested or didn't record. */
const SILENT_DAYS = 6

const bandFields = (bands: readonly number[]) =>
  Object.fromEntries(Object.keys(LOAD_BANDS).map((field, band) => [field, round(bands[band] ?? 0, 1)]))

/**
 * Sorts a copy, because sorting changes the array. On a tie, also when no activity has a pace
 * load, the earliest in the list wins.
 */
export const hardestActivity = (activities: readonly Activity[]): Activity | undefined =>
  [...activities].sort((a, b) => paceLoadOf(b) - paceLoadOf(a))[0]

/**
 * Count, time and load cover all activities of the day, but the distance covers runs only.
 */
function dayFigures({ activities, load, bands }: Day) {
  const summaries = activities.map(({ item }) => item.summary)
  const runs = activities.filter(isRun)
  const minutes = sumOf(summaries.map((summary) => parseDurationSeconds(summary?.exerciseTime))) / 60
  return {
    activityCount: activities.length,
    volumeKm: round(sumOf(runs.map(kilometresOf)), 4),
    movingTimeMin: round(minutes, 1),
    dailyLoad: round(load, 1),
    ...bandFields(bands),
    dominantPurpose: hardestActivity(activities)?.item.summary?.dominantPurpose ?? null,
    intensityContributions: activities.map(({ item, bandLoads }) => ({
      activityId: item.trainResult.id,
      ...bandFields(bandLoads),
    })),
  }
}

/**
 * One manual entry is enough to make a day partial. If the last activity was on the 1st, the 2nd
 * to the 7th are rest days and the 8th is unknown.
 */
function coverageStatus(days: readonly Day[], index: number): string {
  const { activities } = days[index]!
  if (activities.length) return activities.some(isUnmeasured) ? 'partial_observed' : 'observed'
  // Without the lower bound, a negative start would count from the end of the list.
  const before = days.slice(Math.max(0, index - SILENT_DAYS), index)
  return before.some((day) => day.activities.length) ? 'rest_day' : 'unknown_no_activity'
}

/** The name under which each band's ratio is given */
const BAND_RATIOS: Record<keyof typeof LOAD_BANDS, string> = {
  aerobicBaseLoad: 'aerobic_base_load',
  thresholdLoad: 'threshold_load',
  severeDomainLoad: 'severe_domain_load',
  speedActivationLoad: 'speed_activation_load',
  sprintNeuromuscularLoad: 'sprint_neuromuscular_load',
}

/** Below this usual load per day, a band has no ratio: any session would make it very high. */
const MIN_USUAL_LOAD = 2

/** The last week against the three before it */
function ratioFigures(days: readonly Day[], index: number) {
  // Near the beginning of the list this holds fewer than 28 days. The means still divide by 7 and
  // 21, so absent days weigh as days without load.
  const recent = days.slice(Math.max(0, index + 1 - WARM_UP_DAYS), index + 1)
  const acuteMean = (values: number[]) => sumOf(values.slice(-ACUTE_DAYS)) / ACUTE_DAYS
  const baselineMean = (values: number[]) => sumOf(values.slice(0, -ACUTE_DAYS)) / BASELINE_DAYS
  const loads = recent.map(({ load }) => load)
  const [acute, baseline] = [acuteMean(loads), baselineMean(loads)]
  // Bands are found by position, so BAND_RATIOS must keep the same key order as LOAD_BANDS.
  const axisRatios = Object.values(BAND_RATIOS).map((name, band) => {
    const ofBand = recent.map(({ bands }) => bands[band]!)
    const usual = baselineMean(ofBand)
    return [name, usual < MIN_USUAL_LOAD ? null : round(acuteMean(ofBand) / usual, 2)]
  })
  // Too short a history is reported before too low a baseline. The lower limit also prevents
  // dividing by zero. For example, 420 in the last week and 840 in the three before give means of
  // 60 and 40, and a ratio of 1.5.
  const unavailable = recent.length < WARM_UP_DAYS ? 'warming_up' : baseline < 5 ? 'baseline_too_low' : null
  return {
    acuteDailyLoad7d: round(acute, 1),
    baselineDailyLoad21d: round(baseline, 1),
    chronicDailyLoad28d: round(sumOf(loads) / WARM_UP_DAYS, 1),
    loadRatio: unavailable ? null : round(acute / baseline, 2),
    ratioUnavailableReason: unavailable,
    axisRatios: Object.fromEntries(axisRatios),
  }
}

/** For tests: by how many days the trend says that it is behind */
export const loadTrendDelay = worldPart('load-trend', () => ({ daysBehind: 0 }))

/** One entry for each day. Days before the first activity and future days have no figures. */
export function loadTrend(world: World, activities: readonly Activity[], { from, to, today }: DateRange) {
  // Affects only computedThrough and stale; the figures still reach up to today.
  const { daysBehind } = loadTrendDelay(world)
  // The list begins 28 days early so that the first requested day already has a full window behind
  // it. Otherwise it would be reported as warming up despite older activities.
  const days = dailyLoadsUntil(activities, today, shiftDateKey(from, -WARM_UP_DAYS))
  const first = days[0]?.date ?? today
  const { firstActivityDate } = activityDatesOf(activities)
  // Counted from the very first activity, not from the shortened list: 10 known days leave 18 of
  // warm-up.
  const daysKnown = firstActivityDate ? daysBetween(firstActivityDate, today) + 1 : 0
  const trendDay = (date: DateKey) => {
    // Negative before the list begins and past its end for future dates; both find no day and lead
    // to the entry without figures.
    const index = daysBetween(first, date)
    const day = days[index]
    return day
      ? {
          date,
          coverageStatus: coverageStatus(days, index),
          ...dayFigures(day),
          ...ratioFigures(days, index),
        }
      : {
          date,
          coverageStatus: date > today ? 'missing_day' : 'unknown_no_activity',
          loadRatio: null,
          ratioUnavailableReason: 'no_data',
        }
  }
  return {
    days: Array.from({ length: daysBetween(from, to) + 1 }, (_, index) =>
      trendDay(shiftDateKey(from, index)),
    ),
    computedThrough: shiftDateKey(today, -daysBehind),
    stale: daysBehind > 0,
    rollupStatus: 'complete',
    warmupDaysRemaining: Math.max(0, WARM_UP_DAYS - daysKnown),
  }
}

// ---- Half-days ----

export const halfDailyLoads = (activities: readonly Activity[], { from, to }: DateRange): HalfDailyLoad[] =>
  [...dailyLoadBlocks(activities.map(({ item }) => item))]
    .filter(([date]) => date >= from && date <= to)
    .map(([date, { blocks, unknown }]) => ({
      date,
      morning: round(blocks[0], 1),
      afternoon: round(blocks[1], 1),
      morningUnknown: unknown[0],
      afternoonUnknown: unknown[1],
    }))
