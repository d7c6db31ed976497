import { toDateKey, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import type { ActivityEntry } from '../../src/training/entries/entries.ts'
import { people } from '../people.ts'
import { dayOf, isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import type { Complaint } from './complaint.ts'
import { EMPTY_QUESTION, type ParsedQuestion } from './parsed-question.ts'

/** A runner's records at one moment. For a question, that is the moment at which it was asked. */
export interface Glance {
  world: World
  userId: number
  now: Date
  today: DateKey
  parsed: ParsedQuestion
  /** The activity that the question or its conversation is about */
  activityId: number | null
  /** The team that the conversation is about */
  teamId: number | null
  /** All that the runner has complained of to the coach; empty in front of others */
  complaints: readonly Complaint[]
  /** A passage that the coach's last answer cited without quoting it in full, and where it is from */
  cited: { text: string; place: string } | null
  /** The others who can read the answer, which then uses no private records; null if there are none */
  readers: Readers | null
}

/** The others in the chat in which the coach was asked */
export interface Readers {
  userIds: readonly number[]
  /** The team, in its discussion */
  teamId: number | null
}

/** What each runner has told the coach about their body */
export const complaints = worldPart('coach-complaints', () => new Map<number, readonly Complaint[]>())

export function glanceAt(
  world: World,
  userId: number,
  {
    parsed = EMPTY_QUESTION,
    now = world.now(),
    activityId = null,
    teamId = null,
    cited = null,
    readers = null,
  }: Partial<Omit<Glance, 'world' | 'userId' | 'today' | 'complaints'>> = {},
): Glance {
  const { timezone } = people(world).get(userId)!
  return {
    world,
    userId,
    now,
    today: toDateKey(now, timezone),
    parsed,
    activityId,
    teamId,
    complaints: (!readers && complaints(world).get(userId)) || [],
    cited,
    readers,
  }
}

/** Caches a result that several figures and situations need, so that it is calculated once for each glance. */
export function memoize<T>(calculate: (glance: Glance) => T): (glance: Glance) => T {
  const known = new WeakMap<Glance, { value: T }>()
  return (glance) => {
    let found = known.get(glance)
    if (!found) known.set(glance, (found = { value: calculate(glance) }))
    return found.value
  }
}

export interface Run {
  activity: Activity
  /** As lists show it */
  entry: ActivityEntry
  day: DateKey
}

/** The index of the last activity that fits; -1 if there is none */
function lastIndex(activities: readonly Activity[], fits: (activity: Activity) => boolean): number {
  let index = activities.length - 1
  while (index >= 0 && !fits(activities[index]!)) index--
  return index
}

/** Oldest first */
export const activitiesOf = memoize(({ world, userId, now, readers }) => {
  const { activities } = diaryOf(world, userId)
  const hasBegun = ({ item }: Activity) => Date.parse(item.trainResult.date) <= now.getTime()
  const begun = activities.slice(0, lastIndex(activities, hasBegun) + 1)
  return readers ? begun.filter(({ item }) => item.trainResult.visibility !== 'PRIVATE') : begun
})

const runs = new WeakMap<Activity, Run>()
export function runOf(activity: Activity): Run {
  let run = runs.get(activity)
  if (!run) {
    run = { activity, entry: activityEntryFromRecord(activity.item), day: dayOf(activity) }
    runs.set(activity, run)
  }
  return run
}

/** The activities of the last `days` days, including today, oldest first */
export function activitiesOfDays(glance: Glance, days: number): Activity[] {
  const since = shiftDateKey(glance.today, 1 - days)
  const activities = activitiesOf(glance)
  return activities.slice(lastIndex(activities, (activity) => dayOf(activity) < since) + 1)
}

export const runsOfDays = (glance: Glance, days: number): Run[] =>
  activitiesOfDays(glance, days).filter(isRun).map(runOf)

/** The newest run that fits */
export function latestRun(glance: Glance, fits: (run: Run) => boolean = () => true): Run | undefined {
  const activities = activitiesOf(glance)
  const found = activities[lastIndex(activities, (activity) => isRun(activity) && fits(runOf(activity)))]
  return found && runOf(found)
}
