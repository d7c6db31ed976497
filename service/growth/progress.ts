/*
 * Answers what a runner has achieved and what they can still do today. Both the snapshot and the
 * progress start from one glance and the earned points that growthOf derives from the records, so
 * level, points and events rest on the same list. Today's deeds are counted separately, because
 * tasks depend on what was done and not on the points it brought. The only thing written here is
 * which comeback notice has been read.
 */
import type { GrowthProgress, GrowthSnapshot, GrowthTask } from '../../src/lib/api/growth.ts'
import {
  DAILY_CAP,
  DAILY_EARNINGS,
  experienceAt,
  levelForExperience,
  WEEKLY_EARNINGS,
} from '../../src/growth/rules/rules.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '../../src/lib/time.ts'
import { injuriesOf } from '../body/injuries.ts'
import { latestCheckin } from '../body/status.ts'
import { glanceAt, type Glance } from '../figures/glance.ts'
import { adjustedOn, sessionText } from '../figures/plan.ts'
import { round } from '../numbers.ts'
import { isRun, kilometresOf } from '../runs/activity.ts'
import { teamsOf } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { countDeedsOn, growthOf, growthRecords, isOneTimeReward, pointsOf, targetOf } from './experience.ts'
import { followsPlan } from './milestones.ts'

/** A runner's growth so far, and the tasks that add to it */

const recoveryReason = ({ world, userId }: Glance): string | null => {
  // Injuries come before the check-in, and a stopped runner before one who trains less, so the
  // most restrictive reason wins. The snapshot treats only `injury_stopped` as resting, while the
  // progress turns on recovery mode for any reason.
  const open = injuriesOf(world, userId).map(({ status }) => status)
  if (open.includes('STOPPED')) return 'injury_stopped'
  if (open.includes('REDUCED')) return 'injury_reduced'
  const reported = latestCheckin(world, userId)?.overall
  return reported === 'HURT' ? 'checkin_hurt' : reported === 'TIRED' ? 'checkin_tired' : null
}

const weekFrom = (monday: DateKey) =>
  Array.from({ length: WEEK_LENGTH }, (_, index) => shiftDateKey(monday, index))

const earnedWithin = (glance: Glance, from: DateKey, to: DateKey) =>
  growthOf(glance).earned.filter(({ day }) => day >= from && day <= to)

// ---- The snapshot ----

const MIN_BREAK_DAYS = 4
/**
 * From 7 days off the stage is `breakthrough`; 4 to 6 days give `thaw`.
 */
const FROZEN_DAYS = 7
/**
 * The notice can show on the day of the return and on the two days after it.
 */
const FRESH_DAYS = 2

/** The runner's return after a break, if it is recent and they haven't read the notice about it; otherwise null */
function comebackOf(glance: Glance) {
  // The map keeps the order in which days were added, so this relies on the activities coming
  // oldest first.
  const days = [...growthOf(glance).byDay]
  const [last, before] = [days.at(-1), days.at(-2)]
  if (!last || !before || daysBetween(last[0], glance.today) > FRESH_DAYS) return null
  // Counts only the days in between: training on the 1st and again on the 6th gives 4 days off,
  // just enough for a notice.
  const daysOff = daysBetween(before[0], last[0]) - 1
  // The first activity of the day stands for the comeback, so a second one on the same day doesn't
  // bring back a notice that was read.
  const { id } = last[1][0]!.item.trainResult
  if (daysOff < MIN_BREAK_DAYS || growthRecords(glance.world).seenComebacks.get(glance.userId) === id)
    return null
  return { id, daysOff, stage: daysOff < FROZEN_DAYS ? 'thaw' : 'breakthrough' }
}

/**
 * Does nothing without a current notice. Storing the id instead of a flag lets the next comeback
 * show again.
 */
export function markComebackSeen(world: World, userId: number) {
  const comeback = comebackOf(glanceAt(world, userId))
  if (comeback) growthRecords(world).seenComebacks.set(userId, comeback.id)
}

const SCORED_DAYS = 28

/** The percentage of recent activities that followed a plan */
function scoreOf(glance: Glance): number {
  const since = shiftDateKey(glance.today, -SCORED_DAYS)
  const recent = [...growthOf(glance).byDay].filter(([day]) => day >= since).flatMap(([, all]) => all)
  const kept = recent.filter(followsPlan).length
  // With 3 of 4 activities on plan this is 75. Without activities it is 0, which also avoids
  // dividing by zero.
  return recent.length ? round((100 * kept) / recent.length) : 0
}

export function snapshotOf(world: World, userId: number): GrowthSnapshot {
  const glance = glanceAt(world, userId)
  const { earned } = growthOf(glance)
  // One-time rewards stay in the total and the level but are taken out of today's points below.
  const today = earned.filter(({ day }) => day === glance.today)
  const comeback = comebackOf(glance)
  const isResting = recoveryReason(glance) === 'injury_stopped'
  return {
    level: levelForExperience(pointsOf(earned)),
    spiritPower: pointsOf(earned),
    daoHeart: scoreOf(glance),
    resting: isResting,
    restingReason: isResting ? 'injury' : null,
    expToday: pointsOf(today.filter((one) => !isOneTimeReward(one))),
    expCapToday: DAILY_CAP,
    haloLevel: earned.filter(({ key }) => key === 'week_rhythm').length,
    comeback: comeback && { stage: comeback.stage, daysOff: comeback.daysOff },
    computedAt: glance.now.toISOString(),
  }
}

// ---- What there is to do ----

const remainingTimes = (key: keyof typeof DAILY_EARNINGS, done: ReturnType<typeof countDeedsOn>) =>
  Math.max(0, DAILY_EARNINGS[key].times - (done[key] ?? 0))

function tasksOf(glance: Glance, done: ReturnType<typeof countDeedsOn>): GrowthTask[] {
  // Only the first session planned for today becomes a task.
  const [planned] = adjustedOn(glance, glance.today)
  // Undefined on a day without training, and then there is no task to give feedback.
  const trained = growthOf(glance).byDay.get(glance.today)
  const daily = (key: keyof typeof DAILY_EARNINGS, task: Omit<GrowthTask, 'key'>): GrowthTask => ({
    key,
    category: 'daily',
    completed: Boolean(done[key]),
    pointsPerStep: DAILY_EARNINGS[key].points,
    ...task,
  })
  const week = weekFrom(mondayOf(glance.today))
  // Looks at the whole week for completion, while the points shown for today come only from
  // today's team runs.
  const together = earnedWithin(glance, week[0]!, week.at(-1)!).filter(({ key }) => key === 'team_run')
  // The plan task stays in the list after a matching activity even if no session is planned any
  // more; its subtitle is then the name of that activity. The team task needs a team.
  return [
    ...(planned || done.plan_match
      ? [
          daily('plan_match', {
            title: '练完今天的课',
            subtitle: planned
              ? sessionText(planned)
              : (trained?.find(followsPlan)?.item.trainResult.name ?? ''),
            actionTarget: 'plan',
          }),
        ]
      : []),
    ...(trained
      ? [daily('feedback', { title: '给这次训练打个分', subtitle: '累不累，说一句', actionTarget: 'record' })]
      : []),
    daily('checkin', { title: '报一下身体状态', subtitle: '睡眠与酸痛', actionTarget: 'checkin' }),
    ...(teamsOf(glance.world, glance.userId).length
      ? [
          {
            key: 'week_community',
            title: '和跑团练一次',
            subtitle: '本周参加一次组队训练',
            category: 'weekly',
            completed: together.length > 0,
            pointsPerStep: DAILY_EARNINGS.team_run.points,
            earnedPointsToday: pointsOf(together.filter(({ day }) => day === glance.today)),
          },
        ]
      : []),
  ]
}

/**
 * Taken from the end of the oldest-first list and then reversed, so the client gets the latest
 * event first.
 */
const RECENT_EVENTS = 20
/**
 * Deeds that are offered beside the tasks, with the number of times each still earns points today.
 */
const OPTIONAL = ['train_sync', 'activity_note', 'team_run'] as const

export function progressOf(world: World, userId: number): GrowthProgress {
  const glance = glanceAt(world, userId)
  const { earned, milestones, byDay } = growthOf(glance)
  const { today } = glance
  const spiritPower = pointsOf(earned)
  const level = levelForExperience(spiritPower)
  const earnedToday = earned.filter(({ day }) => day === today)
  const behaviour = pointsOf(earnedToday.filter((one) => !isOneTimeReward(one)))
  // A day without activities still has to be counted, since a check-in or an injury report needs
  // no training.
  const done = countDeedsOn(glance, today, byDay.get(today) ?? [])
  const tasks = tasksOf(glance, done)
  const optional = OPTIONAL.map((key) => ({
    key,
    remainingToday: remainingTimes(key, done),
    ...DAILY_EARNINGS[key],
  }))
  const open = [
    ...tasks.filter(({ completed }) => !completed).map(({ pointsPerStep }) => pointsPerStep ?? 0),
    ...optional.map(({ points, remainingToday }) => points * remainingToday),
  ]
  // The id is the position in the oldest-first list: unique within one answer, but not a lasting
  // key.
  const events = earned.map(({ points, label, day }, id) => ({ id, points, label, occurredOn: day }))
  const week = weekFrom(mondayOf(today))
  const target = targetOf(world, userId)
  const days = week.map((date, index) => {
    const activities = byDay.get(date) ?? []
    // filter returns a new array, so reversing it leaves `events` in order for the other days and
    // the recent events.
    const ofDay = events.filter(({ occurredOn }) => occurredOn === date).reverse()
    // Days run from 1 for Monday to 7 for Sunday, and days still to come are simply untrained.
    // `expTotal` includes one-time rewards, so for today it can be higher than `expToday`.
    return {
      dow: index + 1,
      date,
      trained: activities.length > 0,
      runningKm: sumOf(activities.filter(isRun).map(kilometresOf)),
      expTotal: sumOf(ofDay.map(({ points }) => points)),
      events: ofDay,
    }
  })
  const trainedDays = days.filter(({ trained }) => trained)
  // Compares distinct trained days with the target as it is now, so a new target takes effect at
  // once: 3 trained days miss a target of 5 but meet one of 3.
  const hasRhythm = trainedDays.length >= target
  const reason = recoveryReason(glance)
  return {
    level,
    spiritPower,
    currentLevelExp: experienceAt(level),
    nextLevelExp: experienceAt(level + 1),
    expToday: behaviour,
    expCapToday: DAILY_CAP,
    expTodayBehavior: behaviour,
    expTodayOneOff: pointsOf(earnedToday.filter(isOneTimeReward)),
    dailyPotentialPoints: Math.min(DAILY_CAP - behaviour, sumOf(open)),
    recoveryMode: reason !== null,
    recoveryReason: reason,
    weekRunningKm: sumOf(days.map(({ runningKm }) => runningKm)),
    weekActiveDays: trainedDays.length,
    weekRhythmTargetDays: target,
    weekRhythmAwarded: hasRhythm,
    weekTrainedDays: trainedDays.map(({ dow }) => dow),
    weekDailyDetails: days,
    tasks,
    optionalTasks: optional.map(({ key, label, points, remainingToday }) => ({
      key,
      title: label,
      points,
      remainingToday,
    })),
    weeklyTasks: [
      {
        key: 'week_rhythm',
        title: `这周练满 ${target} 天`,
        points: WEEKLY_EARNINGS.week_rhythm.points,
        remainingToday: hasRhythm ? 0 : 1,
      },
    ],
    recentEvents: events.slice(-RECENT_EVENTS).reverse(),
    milestones,
  }
}
