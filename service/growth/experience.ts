import {
  DAILY_CAP,
  DAILY_EARNINGS,
  ONE_TIME_EARNINGS,
  WEEKLY_EARNINGS,
} from '../../src/growth/rules/rules.ts'
import { sumOf } from '../../src/lib/checks.ts'
import {
  daysBetween,
  mondayOf,
  shiftDateKey,
  toDateKey,
  WEEK_LENGTH,
  type DateKey,
} from '../../src/lib/time.ts'
import { injuriesOf } from '../body/injuries.ts'
import { checkinsByRunner } from '../body/status.ts'
import { activitiesOf, memoize, type Glance } from '../figures/glance.ts'
import { people } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import { notesOn } from '../training/notes.ts'
import { worldPart, type World } from '../world.ts'
import { followsPlan, milestonesOf } from './milestones.ts'

/** The experience that a runner has earned, by the rules that the client shows */

const WEEKS_BEFORE = 4
const USUAL_TARGET = 5

export const growthRecords = worldPart('growth', (world) => ({
  /** The first day that earns experience */
  began: shiftDateKey(mondayOf(toDateKey(world.now())), -WEEK_LENGTH * WEEKS_BEFORE),
  /** How many days a week each runner wants to train */
  targets: new Map<number, number>(),
  /** The last comeback whose notice each runner has read, as the id of its first activity */
  seenComebacks: new Map<number, number>(),
}))
export const targetOf = (world: World, userId: number) =>
  growthRecords(world).targets.get(userId) ?? USUAL_TARGET

type DailyDeed = keyof typeof DAILY_EARNINGS
export interface EarnedPoints {
  key: DailyDeed | keyof typeof WEEKLY_EARNINGS | keyof typeof ONE_TIME_EARNINGS
  label: string
  points: number
  day: DateKey
}
export const isOneTimeReward = ({ key }: EarnedPoints) => key in ONE_TIME_EARNINGS

const idOf = ({ item }: Activity) => item.trainResult.id

/**
 * How often the runner did what earns points. Feedback and notes count on the day of their activity, and only the
 * latest check-in is known.
 */
export function countDeedsOn(
  { world, userId }: Glance,
  day: DateKey,
  activities: readonly Activity[],
): Partial<Record<DailyDeed, number>> {
  const { timezone } = people(world).get(userId)!
  const isThen = (moment?: string | null) => Boolean(moment) && toDateKey(moment!, timezone) === day
  const count = (fits: (activity: Activity) => boolean) => activities.filter(fits).length
  return {
    train_sync: count(({ item }) => item.trainResult.entrySource !== 'MANUAL'),
    plan_match: count(followsPlan),
    team_run: count(({ item }) => Boolean(item.trainResult.correspondingTeamTrainSetId)),
    feedback: count((activity) => feedbackByActivity(world).has(idOf(activity))),
    activity_note: sumOf(activities.map((activity) => notesOn(world, idOf(activity)).length)),
    checkin: isThen(checkinsByRunner(world).get(userId)?.at) ? 1 : 0,
    injury: injuriesOf(world, userId)
      .flatMap(({ events }) => events)
      .filter(({ authorId, createdAt }) => authorId === userId && isThen(createdAt)).length,
  }
}

function earnedOn(glance: Glance, day: DateKey, activities: readonly Activity[]): EarnedPoints[] {
  let remaining = DAILY_CAP
  return Object.entries(countDeedsOn(glance, day, activities)).flatMap(([deed, count]) => {
    const key = deed as DailyDeed
    const { label, points, times } = DAILY_EARNINGS[key]
    return Array.from({ length: Math.min(count, times) }, () => {
      const counted = Math.min(points, remaining)
      remaining -= counted
      return { key, label, points: counted, day }
    }).filter(({ points }) => points)
  })
}

/** The days on which a week reached its target. A changed target only applies to the current week. */
function rhythms({ world, userId, today }: Glance, days: readonly DateKey[]): EarnedPoints[] {
  const { label, points } = WEEKLY_EARNINGS.week_rhythm
  const trained = new Map<DateKey, number>()
  return days
    .filter((day) => {
      const week = mondayOf(day)
      const count = (trained.get(week) ?? 0) + 1
      trained.set(week, count)
      return count === (week === mondayOf(today) ? targetOf(world, userId) : USUAL_TARGET)
    })
    .map((day) => ({ key: 'week_rhythm', label, points, day }))
}

/** The first day on which the runner had trained for `length` days in a row */
function firstStreak(days: readonly DateKey[], length: number): DateKey | undefined {
  return days.find((day, index) => {
    const first = days[index - length + 1]
    return first !== undefined && daysBetween(first, day) === length - 1
  })
}

/** For each distance, the first day since `began` on which an earlier best was beaten */
function bestsSince(activities: readonly Activity[], began: DateKey): DateKey[] {
  const beaten = new Map<number, DateKey>()
  const bests: number[] = []
  for (const activity of activities)
    activity.bestTimes.forEach((seconds, index) => {
      const best = bests[index]
      if (!seconds || (best && seconds >= best)) return
      if (best && dayOf(activity) >= began && !beaten.has(index)) beaten.set(index, dayOf(activity))
      bests[index] = seconds
    })
  return [...beaten.values()]
}

export const growthOf = memoize((glance) => {
  const { began } = growthRecords(glance.world)
  const all = activitiesOf(glance)
  const byDay = new Map<DateKey, Activity[]>()
  for (const activity of all) byDay.set(dayOf(activity), [...(byDay.get(dayOf(activity)) ?? []), activity])
  const days = [...byDay.keys()]
  const { milestones, reached } = milestonesOf(all)
  const reward = (
    key: keyof typeof ONE_TIME_EARNINGS,
    day: DateKey,
    stage = 0,
    label: string = ONE_TIME_EARNINGS[key].label,
  ) => ({
    key,
    day,
    label,
    points: ONE_TIME_EARNINGS[key].points[stage] ?? ONE_TIME_EARNINGS[key].points.at(-1)!,
  })
  const [week, month] = [firstStreak(days, 7), firstStreak(days, 30)]
  const span = Math.max(0, daysBetween(began, glance.today) + 1)
  const earned: EarnedPoints[] = [
    ...Array.from({ length: span }, (_, at) => shiftDateKey(began, at)).flatMap((day) =>
      earnedOn(glance, day, byDay.get(day) ?? []),
    ),
    ...rhythms(glance, days),
    ...reached.map(({ day, label, stage }) => reward('milestone', day, stage, label)),
    ...bestsSince(all, began).map((day) => reward('best', day)),
    ...(week ? [reward('week_in_a_row', week)] : []),
    ...(month ? [reward('month_in_a_row', month)] : []),
  ]
  return {
    milestones,
    byDay,
    /** The oldest first */
    earned: earned.filter(({ day }) => day >= began).sort((a, b) => a.day.localeCompare(b.day)),
  }
})

export const pointsOf = (earned: readonly EarnedPoints[]) => sumOf(earned.map(({ points }) => points))
