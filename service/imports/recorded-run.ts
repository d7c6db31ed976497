import type { TrainSample } from '../../src/lib/api/records.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { SportType } from '../../src/training/workout/sport.ts'
import type { Activity } from '../runs/activity.ts'
import { addManualActivity } from '../training/by-hand.ts'
import { localTime, momentAt, utcOffsetAt } from '../clock.ts'
import { activityWithId, addActivity, changeActivity, type Diary } from '../training/diary.ts'
import type { Body } from '../fitness.ts'
import { EASY_SHARE, UNKNOWN_THRESHOLD } from '../plan-maker/paces.ts'
import { round } from '../numbers.ts'
import { loadOf, type Outing, type Piece } from '../runs/outing.ts'
import { updateCompletion } from '../training/linking.ts'
import { activityFrom } from '../runs/activity-from-samples.ts'

/** One activity as read from a file, whatever its format */
export interface RecordedRun {
  /** Milliseconds since 1970, or a date and time in the runner's time zone */
  startedAt: number | string
  sport: SportType
  subSport?: string
  name?: string
  kilocalories?: number
  /** Empty if the file has none, as in a list of activities */
  samples: RecordedSample[]
  /** Seconds after the start at which laps end */
  lapEnds?: number[]
  totals?: { metres: number; seconds: number; heartRate?: number }
}

export interface RecordedSample extends Omit<TrainSample, 'timestamp' | 'distance'> {
  second: number
  distance: number
}

export type ImportOutcome = { status: 'success' | 'overwritten' | 'duplicate'; activity: Activity }

const SAME_START_MS = 60_000
const SAME_DISTANCE = 0.01
const STOPPED_SECONDS = 10

/** The recordings of which an activity consists, as they were before corrections and merges */
const recordingsOf = (activity: Activity): Activity[] =>
  activity.parts?.flatMap(recordingsOf) ?? [activity.corrections?.original ?? activity]

/**
 * A run that starts within a minute of a known one is a duplicate. But if their distances differ by more than 1 %, it
 * replaces the known one, unless that was corrected or merged, or is the only one of the two with a track. If the file
 * has no time zone, the same time on the clock is enough, because the runner may have changed theirs since the known run
 * was recorded.
 */
export function addRecordedRun(
  diary: Diary,
  run: RecordedRun,
  given: { name?: string; description?: string; activityType?: string },
  threshold?: number,
): ImportOutcome {
  const startedAt = momentOf(run.startedAt, diary.zone)
  const sport = (given.activityType as SportType | undefined) ?? run.sport
  const metres = run.totals?.metres ?? run.samples.at(-1)?.distance ?? 0
  /** The start on the clock, if the file has no time zone */
  const clockStart = typeof run.startedAt === 'string' ? Date.parse(`${run.startedAt}Z`) : Number.NaN
  const isSameStart = (date: string) =>
    Math.abs(Date.parse(date) - startedAt) < SAME_START_MS ||
    Math.abs(Date.parse(`${date.slice(0, 19)}Z`) - clockStart) < SAME_START_MS
  const known = diary.activities.find((activity) =>
    recordingsOf(activity).some(({ item }) => isSameStart(item.trainResult.date)),
  )
  const knownMetres = (known?.item.summary?.distance ?? 0) * 1000
  const isSame = Math.abs(knownMetres - metres) <= SAME_DISTANCE * metres
  const wouldLoseTrack = !run.samples.length && known?.outings.length
  if (known && (isSame || known.corrections || known.parts || wouldLoseTrack))
    return { status: 'duplicate', activity: known }
  const hasTrack = run.samples.length > 1 && (sport === 'RUN' || sport === 'RIDE')
  const activity = hasTrack
    ? addTrack(diary, run, startedAt, sport, threshold)
    : addTotals(diary, run, startedAt, sport, metres)
  const named = changeActivity(diary, activity, {
    ...(known && ownFieldsOf(known)),
    name: given.name ?? known?.item.trainResult.name ?? run.name ?? nameFor(activity),
    description: given.description ?? known?.item.trainResult.description,
    entrySource: 'FILE',
  })
  if (!known) return { status: 'success', activity: named }
  diary.activities = diary.activities.filter((other) => other !== known)
  updateCompletion(diary, named.item.trainResult.correspondingTrainSetId)
  return { status: 'overwritten', activity: activityWithId(diary, known.item.trainResult.id)! }
}

/** These fields don't come from the watch, and are kept when a run is replaced. */
function ownFieldsOf({ item: { trainResult } }: Activity) {
  const { id, visibility, createdAt, correspondingTrainSetId, correspondingTeamTrainSetId } = trainResult
  return { id, visibility, createdAt, correspondingTrainSetId, correspondingTeamTrainSetId }
}

function momentOf(start: number | string, zone: string): number {
  if (typeof start === 'number') return start
  return momentAt(start, zone)
}

function nameFor({ item }: Activity): string {
  const hour = Number(item.trainResult.date.slice(11, 13))
  const time = hour < 10 ? '晨' : hour < 17 ? '午后' : '夜'
  const sport = { RUN: '跑', RIDE: '骑', SWIM: '游' }[item.trainResult.activityType ?? ''] ?? '练'
  return time + sport
}

function addTotals(diary: Diary, run: RecordedRun, startedAt: number, activityType: string, metres: number) {
  const { totals, kilocalories, samples } = run
  const offset = utcOffsetAt(startedAt, diary.zone)
  return addManualActivity(diary, {
    date: localTime(startedAt, offset).slice(0, 19),
    activityType,
    distanceKm: metres / 1000,
    durationSeconds: totals?.seconds ?? samples.at(-1)?.second,
    activeKilocalories: kilocalories,
  })
}

/**
 * A sample's speed is the average from about this many seconds before it to as many after it, because recorded
 * distances grow unevenly.
 */
const AROUND = 10
/** Metres per second; anything slower counts as standing still. */
const STANDING = 0.4

/** If a file has no speeds, they are calculated from the distances. */
function withSpeeds(samples: readonly RecordedSample[]): readonly RecordedSample[] {
  if (samples.some(({ enhancedSpeed }) => enhancedSpeed)) return samples
  const last = samples.length - 1
  let [from, to] = [0, 0]
  return samples.map((sample, index) => {
    while (from < index && sample.second - samples[from + 1]!.second >= AROUND) from++
    while (to < last && samples[to]!.second - sample.second < AROUND) to++
    const [first, end] = [samples[from]!, samples[to]!]
    const speed = (end.distance - first.distance) / (end.second - first.second || 1)
    return { ...sample, enhancedSpeed: speed > STANDING ? round(speed, 3) : 0 }
  })
}

const UNKNOWN_BODY: Body = { restingHeartRate: 58, maxHeartRate: 188, kilograms: 64 }

/** If the runner's threshold isn't known, the run is taken for an easy one. */
function thresholdFrom({ samples }: RecordedRun): number {
  const { second, distance } = samples.at(-1)!
  return distance ? (second * 1000) / distance / EASY_SHARE : UNKNOWN_THRESHOLD
}

function addTrack(
  diary: Diary,
  run: RecordedRun,
  startedAt: number,
  sport: 'RUN' | 'RIDE',
  threshold = thresholdFrom(run),
): Activity {
  const body =
    diary.activities.filter(({ outings }) => outings.length).at(-1)?.outings[0]?.body ?? UNKNOWN_BODY
  const pieces = piecesOf(run, sport, threshold, body)
  const hasPositions = run.samples.some(({ positionLatitude }) => positionLatitude)
  const outing: Outing = {
    seed: 0,
    sport,
    startedAt,
    utcOffset: utcOffsetAt(startedAt, diary.zone),
    steps: [{ role: 'WORK', effort: 0.7, metres: run.samples.at(-1)!.distance }],
    route: null,
    threshold,
    body,
    heat: 0,
    watch: {},
    recorded: {
      pieces,
      samples: withSpeeds(run.samples).map(({ second, ...sample }) => ({
        timestamp: new Date(startedAt + second * 1000).toISOString(),
        ...sample,
      })),
    },
  }
  const usualLoad = diary.activities.filter((activity) => activity.usualLoad).at(-1)?.usualLoad ?? null
  const activity = activityFrom(outing, usualLoad, {
    id: diary.nextActivityId++,
    userId: diary.userId,
    visibility: 'TEAM',
    activitySubType: run.subSport ?? (hasPositions ? null : 'treadmill_running'),
  })
  return addActivity(diary, activity)
}

/** Cuts the track at every kilometre, lap end and stop. */
function piecesOf(run: RecordedRun, sport: 'RUN' | 'RIDE', threshold: number, body: Body): Piece[] {
  const { samples, lapEnds = [] } = run
  const pieces: Piece[] = []
  let lap = 0
  let piece: Piece | null = null
  const close = () => {
    if (!piece) return
    piece.load = sport === 'RUN' ? loadOf(piece, threshold) : 0
    pieces.push(piece)
    piece = null
  }
  for (const [index, sample] of samples.slice(1).entries()) {
    const before = samples[index]!
    const seconds = sample.second - before.second
    const metres = Math.max(0, sample.distance - before.distance)
    const heartRate = sample.heartRate ?? before.heartRate ?? body.restingHeartRate + 60
    if (seconds > STOPPED_SECONDS && metres < seconds && piece) {
      ;(piece as Piece).pause = seconds
      close()
      continue
    }
    piece ??= {
      lap,
      role: 'WORK',
      startM: before.distance,
      startS: before.second,
      metres: 0,
      seconds: 0,
      pause: 0,
      heartFrom: heartRate,
      heartTo: heartRate,
      heartSum: 0,
      cadenceSum: 0,
      ascent: 0,
      descent: 0,
      load: 0,
    }
    const climb = (sample.elevationMeters ?? 0) - (before.elevationMeters ?? sample.elevationMeters ?? 0)
    piece.metres += metres
    piece.seconds += seconds
    piece.heartSum += heartRate * seconds
    piece.heartTo = heartRate
    piece.cadenceSum += (sample.cadence ?? 0) * seconds
    piece.ascent += Math.max(0, climb)
    piece.descent += Math.max(0, -climb)
    const isLapEnd = lapEnds[lap] !== undefined && sample.second >= lapEnds[lap]!
    if (isLapEnd || Math.floor(sample.distance / 1000) > Math.floor(before.distance / 1000)) close()
    if (isLapEnd && index < samples.length - 2) lap++
  }
  close()
  return pieces
}

/** Reads h:mm:ss or mm:ss, and drops fractions of a second */
export const secondsIn = (text: string) => parseDurationSeconds(text.replace(/\.\d+$/, ''))
