import { setImmediate as othersTurn } from 'node:timers/promises'
import type {
  ScheduleData,
  TrainResult,
  TrainResultItem,
  TrainSample,
  TrainSet,
} from '../../src/lib/api/records.ts'
import { toDateKey, type DateKey } from '../../src/lib/time.ts'
import { sampleId, timeZoneOf, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, joinedPieces, type Activity } from '../runs/activity.ts'
import { loadProfile, thresholdState } from '../fitness.ts'
import {
  firstActivityId,
  firstTrainSetId,
  generateHistory,
  type TrainingHistory,
} from '../runs/training-history.ts'
import { stretchOf, zoneThreshold, type Outing } from '../runs/outing.ts'
import { SAMPLE_RUNNERS } from '../runs/runners.ts'
import { samplesOf } from '../runs/samples.ts'
import { segmentationOf } from '../runs/segmentation.ts'

/**
 * One person's training in one world. Worlds may share the records with which they begin, so replace a record instead
 * of changing it.
 */
export interface Diary extends TrainingHistory {
  userId: number
  /**
   * The activities with which the diary begins. Other worlds may share this array, so what is calculated from it alone
   * can be shared, too.
   */
  readonly given: readonly Activity[]
  /** The planned sessions with which the diary begins, past and future */
  readonly planned: readonly TrainSet[]
  /** When somebody first read the diary, in milliseconds since 1970. `given` has no activities from that day on. */
  readonly begunAt: number
  /** The person's current time zone */
  readonly zone: string
  nextActivityId: number
  nextTrainSetId: number
  /** Pairs of an activity and a session that the runner has unlinked, as `pairKey` */
  unlinked: ReadonlySet<string>
  /** Sessions of cancelled races, by what the calendar shows of the race */
  calledOff: Map<string, TrainSet>
}

const sampleNames = new Map(Object.entries(sampleId).map(([name, id]) => [id, name as SampleName]))

interface SampleHistory {
  history: TrainingHistory
  /** Iterating it generates what `history` still lacks */
  rest: Iterable<void>
}

const sampleHistories = new Map<string, SampleHistory>()

function sampleHistoryUntil(today: DateKey, userId: number, zone: string): SampleHistory {
  const runner = SAMPLE_RUNNERS[sampleNames.get(userId)!]
  const history: TrainingHistory = { activities: [], trainSets: [] }
  if (!runner) return { history, rest: [] }
  const key = [today, userId, zone].join()
  let known = sampleHistories.get(key)
  if (!known) {
    sampleHistories.set(
      key,
      (known = { history, rest: generateHistory(history, runner, userId, today, zone) }),
    )
  }
  return known
}

const OCCASIONS_AT_ONCE = 50

/** Generates a person's sample history, which takes a while. Other requests are answered in between. */
export async function prepareHistory(world: World, userId: number) {
  const zone = timeZoneOf(world, userId)
  let occasions = 0
  for (const _ of sampleHistoryUntil(toDateKey(world.now(), zone), userId, zone).rest)
    // oxlint-disable-next-line no-await-in-loop -- that is what it is for
    if (++occasions % OCCASIONS_AT_ONCE === 0) await othersTurn()
}

const diaries = worldPart('training', () => new Map<number, Diary>())

export function diaryOf(world: World, userId: number): Diary {
  let diary = diaries(world).get(userId)
  if (!diary) {
    const zone = timeZoneOf(world, userId)
    const begunAt = world.now().getTime()
    const { history, rest } = sampleHistoryUntil(toDateKey(begunAt, zone), userId, zone)
    for (const _ of rest);
    const { activities, trainSets } = history
    diary = {
      userId,
      get zone() {
        return timeZoneOf(world, userId)
      },
      given: activities,
      planned: trainSets,
      begunAt,
      activities: [...activities],
      trainSets: [...trainSets],
      nextActivityId: firstActivityId(userId) + activities.length,
      nextTrainSetId: firstTrainSetId(userId) + trainSets.length,
      unlinked: new Set(),
      calledOff: new Map(),
    }
    diaries(world).set(userId, diary)
  }
  return diary
}

// ---- Reading ----

/** Longer lists are sent without laps. Calendars, which need them, only ask for some months. */
const MAX_WITH_LAPS = 200

const divisions = new WeakMap<Activity, ReturnType<typeof segmentationOf>>()

/** The record with its laps, if it has any */
export function withLaps(activity: Activity): TrainResultItem {
  let division = divisions.get(activity)
  if (division === undefined) divisions.set(activity, (division = segmentationOf(activity)))
  const { trainResult, summary } = activity.item
  if (!division) return activity.item
  const { segmentation, trainingLoadSegments } = division
  return { trainResult: { ...trainResult, segmentation }, summary, trainingLoadSegments }
}

export function scheduleBetween({ activities, trainSets }: Diary, from: DateKey, to: DateKey): ScheduleData {
  const isWithin = (date: DateKey) => date >= from && date <= to
  const found = activities.filter((activity) => isWithin(dayOf(activity)))
  const hasLaps = found.length <= MAX_WITH_LAPS
  return {
    soloTrainSets: trainSets.filter(({ date }) => isWithin(date)),
    teamTrainSets: [],
    trainResults: found.map((activity) => (hasLaps ? withLaps(activity) : activity.item)),
  }
}

export function activitySamplesOf(outings: readonly Outing[]): TrainSample[] {
  let metres = 0
  return outings.flatMap((outing) => {
    const samples = samplesOf(outing, metres)
    metres += outing.steps.reduce((sum, step) => sum + step.metres, 0)
    return samples
  })
}

/** The record with its laps, samples and pauses */
export function detailOf(activity: Activity): TrainResultItem {
  const { outings } = activity
  const item = withLaps(activity)
  if (!outings.length) return { ...item, trainingLoadSegments: [], loadProfile: null }
  const pieces = joinedPieces(outings)
  const { metres: totalDistanceMeters } = stretchOf(pieces)
  /** Standing still counts as a pause, unless the activity has no distance at all, as in strength training. */
  const pauseIntervals = pieces
    .map(({ startS, seconds, metres, pause }) => ({
      elapsedStartS: metres || !totalDistanceMeters ? startS + seconds : startS,
      elapsedEndS: startS + seconds + pause,
    }))
    .filter(({ elapsedStartS, elapsedEndS }) => elapsedEndS > elapsedStartS)
  const { id, userId, nativeMetricsJson } = item.trainResult
  const threshold = zoneThreshold(outings[0]!)
  const isWellKnown = id - firstActivityId(userId) > 2000
  return {
    trainResult: {
      ...item.trainResult,
      data: activitySamplesOf(outings),
      nativeMetricsJson: {
        ...nativeMetricsJson,
        totalDistanceMeters,
        pauseIntervals,
      },
    },
    summary: item.summary,
    trainingLoadSegments: item.trainingLoadSegments ?? [],
    loadProfile: { ...loadProfile(threshold), ...(isWellKnown && thresholdState(threshold)) },
  }
}

// ---- Writing ----

export function replaceRecord<T>(records: T[], record: T, changed: T): T {
  records.splice(records.indexOf(record), 1, changed)
  return changed
}

export const activityWithId = ({ activities }: Diary, id: number): Activity | undefined =>
  activities.find(({ item }) => item.trainResult.id === id)

export const trainSetWithId = ({ trainSets }: Diary, id: number): TrainSet | undefined =>
  trainSets.find((trainSet) => trainSet.id === id)

export function addActivity({ activities }: Diary, activity: Activity): Activity {
  activities.push(activity)
  activities.sort((a, b) => (a.item.trainResult.date < b.item.trainResult.date ? -1 : 1))
  return activity
}

function withChanges(activity: Activity, changes: Partial<TrainResult>): Activity {
  const { trainResult, summary } = activity.item
  const { visibility } = changes
  return {
    ...activity,
    item: { trainResult: { ...trainResult, ...changes }, summary },
    // Splitting a merged activity shows nobody what the runner has hidden.
    ...(visibility && { parts: activity.parts?.map((part) => withChanges(part, { visibility })) }),
  }
}

export const changeActivity = (
  { activities }: Diary,
  activity: Activity,
  changes: Partial<TrainResult>,
): Activity => replaceRecord(activities, activity, withChanges(activity, changes))
