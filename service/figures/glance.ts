import { toDateKey, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import type { ActivityEntry } from '../../src/training/entries/entries.ts'
import { people } from '../people.ts'
import { dayOf, isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { EMPTY_QUESTION, type ParsedQuestion } from './parsed-question.ts'

/** What is seen of a runner at a moment; where a question led there, of what there was when it came. */
export interface Glance {
  world: World
  userId: number
  now: Date
  today: DateKey
  parsed: ParsedQuestion
  /** What the conversation was begun from: an activity */
  activityId: number | null
  /** What the runner has complained of in the same talk, and hasn't taken back */
  complaint: Complaint | null
  /** What the coach quoted last: its words, and where they stand */
  cited: { text: string; place: string } | null
  /** Others read along: nothing private is seen. */
  isOpen: boolean
}

export interface Complaint {
  isIll: boolean
  /** 左脚踝; null where nothing hurts */
  site: string | null
  /** How much it hurts, of ten, where the runner said so */
  painScore: number | null
  /** He was told to rest it first. */
  rests: boolean
  /** The script of the danger that was told of, or of what forbids to run today */
  danger: string | null
  /** The last day on which he takes it easy after what is over */
  easyUntil?: DateKey
  /** When the last of it was told */
  at: number
}

export function glanceAt(
  world: World,
  userId: number,
  {
    parsed = EMPTY_QUESTION,
    now = world.now(),
    activityId = null,
    complaint = null,
    cited = null,
    isOpen = false,
  }: Partial<Omit<Glance, 'world' | 'userId' | 'today'>> = {},
): Glance {
  const today = toDateKey(now, people(world).get(userId)!.timezone)
  return { world, userId, now, today, parsed, activityId, complaint, cited, isOpen }
}

/** Several figures and situations hang on one reckoning; each glance does it once. */
export function memoize<T>(reckon: (glance: Glance) => T): (glance: Glance) => T {
  const known = new WeakMap<Glance, { value: T }>()
  return (glance) => {
    let found = known.get(glance)
    if (!found) known.set(glance, (found = { value: reckon(glance) }))
    return found.value
  }
}

export interface Run {
  activity: Activity
  /** As lists show it */
  entry: ActivityEntry
  day: DateKey
}

/** Where the last one stands that fits; -1 where none does */
function lastPlace(activities: readonly Activity[], fits: (activity: Activity) => boolean): number {
  let place = activities.length - 1
  while (place >= 0 && !fits(activities[place]!)) place--
  return place
}

/** Oldest first */
export const activitiesOf = memoize(({ world, userId, now, isOpen }) => {
  const { activities } = diaryOf(world, userId)
  const hasBegun = ({ item }: Activity) => Date.parse(item.trainResult.date) <= now.getTime()
  const begun = activities.slice(0, lastPlace(activities, hasBegun) + 1)
  return isOpen ? begun.filter(({ item }) => item.trainResult.visibility !== 'PRIVATE') : begun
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

/** Of the last so many days, today among them; oldest first */
export function activitiesOfDays(glance: Glance, days: number): Activity[] {
  const since = shiftDateKey(glance.today, 1 - days)
  const activities = activitiesOf(glance)
  return activities.slice(lastPlace(activities, (activity) => dayOf(activity) < since) + 1)
}

export const runsOfDays = (glance: Glance, days: number): Run[] =>
  activitiesOfDays(glance, days).filter(isRun).map(runOf)

/** The newest that fits */
export function latestRun(glance: Glance, fits: (run: Run) => boolean = () => true): Run | undefined {
  const activities = activitiesOf(glance)
  const found = activities[lastPlace(activities, (activity) => isRun(activity) && fits(runOf(activity)))]
  return found && runOf(found)
}
