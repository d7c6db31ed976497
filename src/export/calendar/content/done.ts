import type { TrainResultItem } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { formatClock } from '@/lib/durations'
import type { DateKey } from '@/lib/time'
import {
  activityEntryFromRecord,
  domainIntensityClass,
  domainIntensityLabel,
  INTENSITY_DOMAINS,
  isDateOnlyRecord,
} from '@/training/entries/activity-entries'
import type { ActivityEntry } from '@/training/entries/entries'
import { paceText } from '@/training/quantities'
import type { IntensityClass } from '@/training/zones/anchors'
import { lapDistanceMeters, lapPaceSecPerKm, recordedLapSeconds } from '@/training/zones/lap-pace'
import { lapIntensities } from '@/training/zones/lap-zones'
import { segmentationLaps, segmentationOf } from '@/training/zones/segmentation'
import { labelDoubt } from './doubt'
import { kmText } from './words'

/** Completed sessions; if the watch recorded one in several pieces, they are merged. */

export interface Lap {
  metres: number
  seconds: number
  /** Seconds per kilometre; null without a distance or a time */
  pace: number | null
  isWalk: boolean
  /** Its distance was corrected later. */
  isCorrected: boolean
  /** `unknown` if its load segments don't say it, or disagree */
  intensity: IntensityClass
  /** Empty unless load segments cover the whole lap and agree */
  label: string
}

export interface DoneTraining {
  /** The id of its first recording, by which edits of its label are stored */
  id: string
  date: DateKey
  /** Empty if only the day is known */
  half: '上午' | '下午' | ''
  name: string
  sport: string
  isRun: boolean
  km: number
  seconds: number
  pace: number | null
  /** How many recordings it consists of */
  parts: number
  /** The code for what the session trained: the runner's choice, or else the service's */
  purpose: string
  servicePurpose: string
  /** 有氧基础; empty if unknown */
  label: string
  intensity: IntensityClass
  isEdited: boolean
  /** Why a run's label may be wrong; empty if there is no reason for doubt */
  doubt: string
  /** Its intensity was estimated without the runner's threshold pace. */
  isRough: boolean
  laps: readonly Lap[]
}

/** The codes that the runner has chosen for exports, by session id */
export type LabelEdits = Readonly<Record<string, string>>

// ---- Laps ----

/** Slow runners jog at this pace, so a walk is also slower than their fastest lap by a quarter. */
const WALKING_PACE = 480
const WALKING_SHARE = 1.25
/** Shorter laps, such as the last metres of a run, don't tell how fast somebody runs. */
const LEAST_METRES = 100

function lapsOf({ raw, isRun }: ActivityEntry): Lap[] {
  const segmentation = segmentationOf(raw.trainResult)
  const laps = segmentationLaps(segmentation)
  const intensities = lapIntensities(laps, raw.trainingLoadSegments, segmentation)
  const paces = laps.flatMap((lap) => (lapDistanceMeters(lap) >= LEAST_METRES && lapPaceSecPerKm(lap)) || [])
  const slowestRun = Math.max(WALKING_PACE, WALKING_SHARE * Math.min(...paces))
  return laps.map((lap, index) => {
    const pace = lapPaceSecPerKm(lap)
    return {
      metres: lapDistanceMeters(lap),
      seconds: recordedLapSeconds(lap) ?? 0,
      pace,
      isWalk: isRun && pace !== null && pace >= slowestRun,
      isCorrected: Boolean(lap.originalDistanceMeters),
      intensity: intensities[index]?.intensity ?? 'unknown',
      label: intensities[index]?.label ?? '',
    }
  })
}

// ---- Merging recordings ----

const LONGEST_BREAK_MS = 15 * 60_000

const secondsOf = ({ raw, durationSeconds }: ActivityEntry) =>
  durationSeconds ?? sumOf((raw.trainingLoadSegments ?? []).map(({ durationS }) => durationS ?? 0))

function continuesSession(session: readonly ActivityEntry[], next: ActivityEntry): boolean {
  const [first] = session
  if (next.date !== first!.date || next.activityType !== first!.activityType) return false
  if ([...session, next].some(({ raw }) => isDateOnlyRecord(raw.trainResult))) return false
  const end = Math.max(...session.map((entry) => entry.startedAt + secondsOf(entry) * 1000))
  return next.startedAt <= end + LONGEST_BREAK_MS
}

function mergedRecordings(entries: readonly ActivityEntry[]): ActivityEntry[][] {
  const sessions: ActivityEntry[][] = []
  for (const entry of [...entries].sort((a, b) => a.startedAt - b.startedAt)) {
    const last = sessions.at(-1)
    if (last && continuesSession(last, entry)) last.push(entry)
    else sessions.push([entry])
  }
  return sessions
}

const kmOf = ({ distanceKm }: ActivityEntry) => distanceKm ?? 0

function halfOf({ raw, clock }: ActivityEntry): DoneTraining['half'] {
  if (isDateOnlyRecord(raw.trainResult)) return ''
  return clock >= '12' ? '下午' : '上午'
}

function trainingOf(entries: readonly ActivityEntry[], edits: LabelEdits): DoneTraining {
  const first = entries[0]!
  const longest = entries.reduce((one, other) => (kmOf(other) > kmOf(one) ? other : one))
  const id = String(first.id)
  const ownPurpose = longest.raw.summary?.dominantPurpose ?? ''
  const edit = edits[id] ?? ''
  const isEdited = first.isRun && Object.hasOwn(INTENSITY_DOMAINS, edit)
  const purpose = isEdited ? edit : ownPurpose
  const km = sumOf(entries.map(kmOf))
  const seconds = sumOf(entries.map(secondsOf))
  const laps = entries.flatMap(lapsOf)
  return {
    id,
    date: first.date,
    half: halfOf(first),
    name: first.name,
    sport: first.activityLabel,
    isRun: first.isRun,
    km,
    seconds,
    pace: km && seconds ? seconds / km : null,
    parts: entries.length,
    purpose,
    servicePurpose: ownPurpose,
    label: domainIntensityLabel(purpose) ?? '',
    intensity: domainIntensityClass(purpose),
    isEdited,
    doubt: first.isRun && !isEdited ? labelDoubt(ownPurpose, laps) : '',
    isRough: entries.some(({ load }) => load.unanchored),
    laps,
  }
}

/** The earliest first */
export const doneTraining = (records: readonly TrainResultItem[], edits: LabelEdits = {}): DoneTraining[] =>
  mergedRecordings(records.map((record) => activityEntryFromRecord(record))).map((entries) =>
    trainingOf(entries, edits),
  )

// ---- Sums and stretches ----

/** Other sports don't count. */
export const runKm = (sessions: readonly DoneTraining[]): number =>
  sumOf(sessions.filter(({ isRun }) => isRun).map(({ km }) => km))

/** Consecutive laps that were all walked, or all had the same intensity */
export interface Stretch extends Pick<
  Lap,
  'metres' | 'seconds' | 'pace' | 'isWalk' | 'intensity' | 'label'
> {}

export function stretchesOf(laps: readonly Lap[]): Stretch[] {
  const stretches: Stretch[] = []
  for (const { metres, seconds, pace, isWalk, intensity, label } of laps) {
    const last = stretches.at(-1)
    if (last && last.isWalk === isWalk && (isWalk || last.intensity === intensity)) {
      last.metres += metres
      last.seconds += seconds
      last.pace = last.metres ? (last.seconds * 1000) / last.metres : null
    } else {
      stretches.push({ metres, seconds, pace, isWalk, intensity, label })
    }
  }
  return stretches
}

const MAX_STRETCHES = 6

/** For each stretch 有氧基础 2.0 公里，5:30/公里 or 走路休息 1:30. Empty for fewer than 2 or more than `MAX_STRETCHES` */
export function stretchTexts({ laps }: DoneTraining): string[] {
  const stretches = stretchesOf(laps)
  if (stretches.length < 2 || stretches.length > MAX_STRETCHES) return []
  return stretches.map(({ isWalk, label, metres, seconds, pace }) =>
    isWalk
      ? `走路休息 ${formatClock(seconds)}`
      : [`${label || '强度未知'} ${kmText(metres / 1000)} 公里`, paceText(pace)].filter(Boolean).join('，'),
  )
}

const HARD: readonly IntensityClass[] = ['threshold', 'critical', 'interval', 'speed', 'sprint']
const MAX_KEY_SESSIONS = 6

/** The hard runs and the longest one; of these only the earliest `MAX_KEY_SESSIONS` */
export function keySessions(sessions: readonly DoneTraining[]): DoneTraining[] {
  const runs = sessions.filter(({ isRun, km }) => isRun && km > 0)
  const longest = runs.reduce<DoneTraining | undefined>(
    (one, run) => (one && one.km >= run.km ? one : run),
    undefined,
  )
  return runs.filter((run) => run === longest || HARD.includes(run.intensity)).slice(0, MAX_KEY_SESSIONS)
}
