import { toDateKey, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import type { ActivityEntry } from '../../src/training/entries/entries.ts'
import { people } from '../people.ts'
import { dayOf, isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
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
  /** What the runner has complained of to the coach, as far as it still counts; `WELL` in front of others */
  complaint: Complaint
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

export interface Danger {
  /** The id of the script that answered the report */
  script: string
  /** The id of the script that the runner hears until this is over */
  stops: string
  /** What the runner said */
  said: string
  at: number
  /** A mere cold, with which the coach allows short runs */
  isMild?: true
  /** Whether the runner has answered the card about it; until another answer ends the danger, it doesn't fade */
  isAnswered?: true
  /** If the runner said too early that an illness was over: when the coach will believe it */
  overAt?: number
}

export interface Complaint {
  /** 左脚踝; null if nothing hurts, or if the runner didn't say where */
  site: string | null
  /** From 0 to 10, if the runner has said it */
  painScore: number | null
  /** The coach has advised the runner to rest first: for two days, or until a swelling is gone. */
  rests: boolean
  isSwollen: boolean
  /** Dangers, illnesses and other reasons not to run, the most serious first */
  dangers: readonly Danger[]
  /** The day on which the latest illness or danger was over, or on which a doctor said 只能慢跑 */
  overOn?: DateKey
  /**
   * The danger or illness that ended last, and the doctor's answer on the card: 可以跑了, also if the runner just said 病好了;
   * or 只能慢跑, which has no end of its own
   */
  settled?: { danger: Danger; answer: 'may-run' | 'only-easy' }
  /** When the runner last reported any of this */
  at: number
}

export const WELL: Complaint = {
  site: null,
  painScore: null,
  rests: false,
  isSwollen: false,
  dangers: [],
  at: 0,
}

/** The id of the script that answers a report of a swelling */
export const SWELLING = 'pain'

/** A swelling as a danger that is over: after it, nothing is hard for as long as after a cold. */
export const swellingOf = ({ site, at }: Complaint): Danger => ({
  script: SWELLING,
  stops: 'while-lame',
  said: site ?? '',
  at,
  isMild: true,
})

const DAY = 24 * 3600_000
/** In days, for illnesses and pain */
const FORGOTTEN_AFTER = 14
/** The coach may have misheard, so an illness or a danger counts for so many days unless the runner confirms it. */
export const BELIEVED_DAYS = 7

/** What each runner has told the coach about their body, until it is over, taken back or too old */
export const complaints = worldPart('coach-complaints', () => new Map<number, Complaint>())

/** What still counts of what the runner complained of before */
function complaintAt(known: Complaint = WELL, now: Date, timeZone: string): Complaint {
  const dayOf = (moment: number) => toDateKey(new Date(moment), timeZone)
  const isForgotten = (at: number) => +now > at + FORGOTTEN_AFTER * DAY
  const isForgottenIllness = ({ stops, at, overAt = Infinity }: Danger) =>
    stops === 'while-ill' && (isForgotten(at) || +now > overAt)
  const dangers = known.dangers
    .filter((danger) => !isForgottenIllness(danger))
    .filter(({ stops, at }) => stops !== 'for-today' || dayOf(at) === dayOf(+now))
    // The day after, 现在就去急诊 is out of place.
    .map((danger) =>
      danger.stops === 'until-emergency' && +now > danger.at + DAY
        ? { ...danger, stops: 'until-seen' }
        : danger,
    )
  // What was never said to be over still needs a way back.
  const isForgottenSwelling = known.isSwollen && isForgotten(known.at)
  const ends = [
    ...known.dangers
      .filter((danger) => isForgottenIllness(danger) && !danger.isMild)
      .map(({ at, overAt }) => overAt ?? at + BELIEVED_DAYS * DAY),
    ...(isForgottenSwelling ? [known.at + FORGOTTEN_AFTER * DAY] : []),
  ]
  return {
    ...known,
    ...(isForgotten(known.at) && WELL),
    ...(isForgottenSwelling &&
      !known.settled && { settled: { danger: swellingOf(known), answer: 'may-run' as const } }),
    overOn: [known.overOn ?? '', ...ends.map(dayOf)].sort().at(-1) || undefined,
    dangers,
  }
}

export function glanceAt(
  world: World,
  userId: number,
  {
    parsed = EMPTY_QUESTION,
    now = world.now(),
    activityId = null,
    cited = null,
    readers = null,
    complaint,
  }: Partial<Omit<Glance, 'world' | 'userId' | 'today'>> = {},
): Glance {
  const { timezone } = people(world).get(userId)!
  const today = toDateKey(now, timezone)
  const known = complaint ?? complaintAt(complaints(world).get(userId), now, timezone)
  return {
    world,
    userId,
    now,
    today,
    parsed,
    activityId,
    complaint: readers ? WELL : known,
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
