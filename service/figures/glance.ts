import { toDateKey, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import type { ActivityEntry } from '../../src/training/entries/entries.ts'
import { people } from '../people.ts'
import { dayOf, isRun, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import type { PlanDraft } from '../plans/draft.ts'
import type { World } from '../world.ts'
import { entryOnFoot } from './on-foot.ts'
import type { Passage } from '../coach/passages.ts'
import type { Wish } from '../coach/reading/change.ts'

/** What the coach sees of a runner when a question comes; of an earlier question, what there was then. */
export interface Glance {
  world: World
  userId: number
  question: string
  /** What was said just now; the question may be the one from which that goes on. */
  spoken: string
  now: Date
  today: DateKey
  /** The run that the conversation was begun from */
  activityId: number | null
  /** What the coach quoted last, and only by its name */
  cited: Passage | null
  /** What the runner has complained of before in the same talk, and hasn't taken back */
  complaint: Complaint | null
  /** What the runner has said of themselves in the same talk, for which every answer must hold */
  persons: readonly Person[]
  /** The coach's last answer in the same talk */
  said: string | null
  /** What lies before the runner and isn't in the calendar yet */
  drafted: Pick<PlanDraft, 'sessions' | 'changes'> | null
  /** The sore places for which a card lies before the runner */
  noted: readonly string[]
  /** Of whoever mustn't run: the tests are passed, or a doctor has agreed, by what was said in the same talk. */
  mayRunAgain: boolean
  /** What is wanted of the plan, where the question only changes what was wanted before */
  wishes: readonly Wish[] | null
}

export type Person = 'pregnant' | 'young' | 'sixty' | 'slim' | 'heavy' | 'operated' | 'newMother' | 'seasoned'

export interface Complaint {
  isIll: boolean
  /** In the last two days: whatever it is now, it is too early to run. */
  hasFever: boolean
  /** 左脚踝; null where nothing hurts */
  site: string | null
  /** How much it hurts, of ten, where the runner said so */
  score: number | null
  /** It hurts to jump on that leg: the test that he sets wasn't passed. */
  failsHop: boolean
  /** What keeps somebody at home for the rest of this day */
  night: 'drunk' | 'sleepless' | null
  /** After chest pain, a faint and the like the script that answers whatever leads to running */
  stop: string | null
}

export function glanceAt(
  world: World,
  userId: number,
  {
    question = '',
    spoken = question,
    now = world.now(),
    activityId = null,
    cited = null,
    complaint = null,
    persons = [],
    said = null,
    drafted = null,
    noted = [],
    mayRunAgain = false,
    wishes = null,
  }: Partial<Omit<Glance, 'world' | 'userId'>> = {},
): Glance {
  const today = toDateKey(now, people(world).get(userId)!.timezone)
  return {
    world,
    userId,
    question,
    spoken,
    now,
    today,
    activityId,
    cited,
    complaint,
    persons,
    said,
    drafted,
    noted,
    mayRunAgain,
    wishes,
  }
}

/** Several figures and situations hang on one reckoning; each glance does it once. */
export function once<T>(reckon: (glance: Glance) => T): (glance: Glance) => T {
  const known = new WeakMap<Glance, { value: T }>()
  return (glance) => {
    let found = known.get(glance)
    if (!found) known.set(glance, (found = { value: reckon(glance) }))
    return found.value
  }
}

export interface Run {
  activity: Activity
  /** As lists show it, without a drive home */
  entry: ActivityEntry
  /** With the drive home, as it counts in sums */
  recorded?: ActivityEntry
  day: DateKey
}

/** For whatever adds runs up: sums are those of the app's pages. */
export const asRecorded = (run: Run): Run => (run.recorded ? { ...run, entry: run.recorded } : run)

/** Where the last one stands that fits; -1 where none does */
function lastPlace(activities: readonly Activity[], fits: (activity: Activity) => boolean): number {
  let place = activities.length - 1
  while (place >= 0 && !fits(activities[place]!)) place--
  return place
}

/** Oldest first */
export const activitiesOf = once(({ world, userId, now }) => {
  const { activities } = diaryOf(world, userId)
  const hasBegun = ({ item }: Activity) => Date.parse(item.trainResult.date) <= now.getTime()
  return activities.slice(0, lastPlace(activities, hasBegun) + 1)
})

const runs = new WeakMap<Activity, Run>()
export function runOf(activity: Activity): Run {
  let run = runs.get(activity)
  if (!run) {
    const entry = activityEntryFromRecord(activity.item)
    const onFoot = entryOnFoot(activity, entry)
    run = { activity, entry: onFoot ?? entry, ...(onFoot && { recorded: entry }), day: dayOf(activity) }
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
