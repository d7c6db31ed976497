import type {
  CorrectionWindow,
  HeartRateCorrectionState,
  HeartRatePreview,
} from '../../src/lib/api/corrections.ts'
import { finiteNumberOrNull, isRecord } from '../../src/lib/checks.ts'
import { mergeCorrectionWindows } from '../../src/activity/corrections/heart-rate/windows.ts'
import { isRun, type Activity } from '../runs/activity.ts'
import { stretchOf } from '../runs/outing.ts'
import { correctionsOf } from './correct.ts'
import { recordingOf, withHeartRate, type Recording } from './recording.ts'
import { suspectedWindows } from './suspicion.ts'

const averageOf = ({ pieces }: Recording) => {
  const { heartSum, seconds } = stretchOf(pieces)
  return heartSum / seconds
}

export const previewOf = (recording: Recording, windows: readonly CorrectionWindow[]): HeartRatePreview => ({
  avgBpmBefore: averageOf(recording),
  avgBpmAfter: averageOf(withHeartRate(recording, windows)),
})

export function heartRateState(activity: Activity): HeartRateCorrectionState {
  const applied = Boolean(correctionsOf(activity).heartRate)
  if (!isRun(activity) || !activity.outings.length) return { eligible: false, applied, suspected: [] }
  const recording = recordingOf(activity)
  const suspected = applied ? [] : suspectedWindows(recording, activity.outings[0]!.body)
  return {
    eligible: true,
    applied,
    suspected,
    suggestedPreview: suspected.length ? previewOf(recording, suspected) : null,
  }
}

/** Those that the runner names, or without any those that the service suspects. */
function windowsIn(activity: Activity, asked: unknown): CorrectionWindow[] | string {
  if (asked === undefined) {
    const { suspected } = heartRateState(activity)
    return suspected?.length ? suspected : 'heart-rate-correction-nothing-detected'
  }
  const end = recordingOf(activity).seconds.at(-1)!
  const isWindow = (window: unknown) => {
    const { fromSecond, toSecond } = isRecord(window) ? window : {}
    const [from, to] = [finiteNumberOrNull(fromSecond), finiteNumberOrNull(toSecond)]
    return from !== null && to !== null && from >= 0 && to > from && from < end && to <= end + 1
  }
  return Array.isArray(asked) && asked.length && asked.every(isWindow)
    ? asked
    : 'heart-rate-correction-invalid-window'
}

/** What the correction would repair, with those already in force, or the code of what speaks against it */
export function previewHeartRate(activity: Activity, asked: unknown) {
  if (!isRun(activity)) return 'heart-rate-correction-not-running'
  if (!activity.outings.length) return 'heart-rate-correction-no-heart-rate'
  const recording = recordingOf(activity)
  const windows = windowsIn(activity, asked)
  if (typeof windows === 'string') return windows
  const isWithin = (place: number) =>
    windows.some(
      ({ fromSecond, toSecond }) =>
        recording.seconds[place]! >= fromSecond && recording.seconds[place]! < toSecond,
    )
  const read = recording.samples.flatMap(({ heartRate }, place) => (heartRate ? [isWithin(place)] : []))
  if (!read.length) return 'heart-rate-correction-no-heart-rate'
  if (!read.includes(true)) return 'heart-rate-correction-nothing-to-exclude'
  if (!read.includes(false)) return 'heart-rate-correction-no-anchor'
  const inForce = correctionsOf(activity).heartRate?.windows ?? []
  return {
    windows: mergeCorrectionWindows([...inForce, ...windows]),
    preview: previewOf(recording, windows),
  }
}
