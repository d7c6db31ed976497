/*
 * Finds stretches of a run with a suspicious heart rate and checks which windows may be corrected.
 * `heartRateState` makes the suggestion, and `previewHeartRate` falls back on it if no windows are
 * requested. Both measure the effect with `previewOf`, which compares the averages with and
 * without the windows. Nothing is stored here; the caller applies the windows that come back.
 */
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
  // Weights by time: 300 s at 150 and 100 s at 170 make (45,000 + 17,000) / 400 = 155, not 160.
  const { heartSum, seconds } = stretchOf(pieces)
  return heartSum / seconds
}

export const previewOf = (recording: Recording, windows: readonly CorrectionWindow[]): HeartRatePreview => ({
  avgBpmBefore: averageOf(recording),
  avgBpmAfter: averageOf(withHeartRate(recording, windows)),
})

/**
 * In beats per minute. In a race, the heart rate may be as high as the step rate, but it is so before and after, too.
 * Then a correction would hardly change the average.
 */
const WORTH_CORRECTING = 2

export function heartRateState(activity: Activity): HeartRateCorrectionState {
  const applied = Boolean(correctionsOf(activity).heartRate)
  if (!isRun(activity) || !activity.outings.length) return { eligible: false, applied, suspected: [] }
  const recording = recordingOf(activity)
  const suspected = applied ? [] : suspectedWindows(recording, activity.outings[0]!.body)
  const preview = suspected.length ? previewOf(recording, suspected) : null
  // Just a fall counts. From 160 to 157 is worth it, from 160 to 158.5 isn't, and neither is a
  // rise.
  const isWorthIt = preview && preview.avgBpmBefore! - preview.avgBpmAfter! >= WORTH_CORRECTING
  return {
    eligible: true,
    applied,
    suspected: isWorthIt ? suspected : [],
    suggestedPreview: isWorthIt ? preview : null,
  }
}

/** The requested windows, by default those that look suspicious; or the error code */
function windowsIn(activity: Activity, requested: unknown): CorrectionWindow[] | string {
  // An empty list or null isn't the same as no request; both are refused as invalid further down.
  if (requested === undefined) {
    const { suspected } = heartRateState(activity)
    return suspected?.length ? suspected : 'heart-rate-correction-nothing-detected'
  }
  const end = recordingOf(activity).seconds.at(-1)!
  const isWindow = (window: unknown) => {
    const { fromSecond, toSecond } = isRecord(window) ? window : {}
    const [from, to] = [finiteNumberOrNull(fromSecond), finiteNumberOrNull(toSecond)]
    // `toSecond` is exclusive, so it may be one past the end to include the last sample. If the
    // recording ends at second 600, a window from 599 to 601 is valid, but one from 600 isn't.
    return from !== null && to !== null && from >= 0 && to > from && from < end && to <= end + 1
  }
  return Array.isArray(requested) && requested.length && requested.every(isWindow)
    ? requested
    : 'heart-rate-correction-invalid-window'
}

/** The windows to correct, including those corrected already, with a preview; or the error code */
export function previewHeartRate(activity: Activity, requested: unknown) {
  if (!isRun(activity)) return 'heart-rate-correction-not-running'
  if (!activity.outings.length) return 'heart-rate-correction-no-heart-rate'
  const recording = recordingOf(activity)
  const windows = windowsIn(activity, requested)
  if (typeof windows === 'string') return windows
  const isWithin = (index: number) =>
    windows.some(
      ({ fromSecond, toSecond }) =>
        recording.seconds[index]! >= fromSecond && recording.seconds[index]! < toSecond,
    )
  // One entry for each sample with a reading, true if a window covers it. At least one must be
  // covered, or nothing would change, and at least one must be left outside as an anchor.
  const read = recording.samples.flatMap(({ heartRate }, index) => (heartRate ? [isWithin(index)] : []))
  if (!read.length) return 'heart-rate-correction-no-heart-rate'
  if (!read.includes(true)) return 'heart-rate-correction-nothing-to-exclude'
  if (!read.includes(false)) return 'heart-rate-correction-no-anchor'
  // The new correction replaces the old one as a whole, so windows in force have to be included or
  // their errors would return. The preview starts from the current recording, in which they are
  // corrected already, and shows the effect of the new windows alone.
  const inForce = correctionsOf(activity).heartRate?.windows ?? []
  return {
    windows: mergeCorrectionWindows([...inForce, ...windows]),
    preview: previewOf(recording, windows),
  }
}
