/*
 * Decides whether an activity can be trimmed and turns the requested range into a window, or into
 * an error code. The fault check comes first because building the recording needs at least one
 * outing.
 */
import type { TrimWindow } from '../../src/lib/api/corrections.ts'
import { finiteNumberOrNull } from '../../src/lib/checks.ts'
import type { Activity } from '../runs/activity.ts'
import { correctionsOf } from './correct.ts'
import { recordingOf } from './recording.ts'

/** Cutting off what the watch recorded before the start and after the end */

const MIN_SECONDS = 60

export function trimFault({ item, outings, corrections }: Activity): string | null {
  if (item.trainResult.entrySource === 'MANUAL') return 'trim-activity-manual'
  if (!outings.length) return 'trim-activity-need-series'
  return corrections?.laps || corrections?.heartRate ? 'trim-activity-corrected' : null
}

/** The part of the whole recording that is kept, or the error code */
export function parseTrimWindow(
  activity: Activity,
  keepFromSeconds: unknown,
  keepToSeconds: unknown,
): TrimWindow | string {
  const fault = trimFault(activity)
  if (fault) return fault
  const end = recordingOf(activity).seconds.at(-1)!
  const [from, to] = [finiteNumberOrNull(keepFromSeconds), finiteNumberOrNull(keepToSeconds)]
  if (from === null || to === null || from < 0 || to <= from || to > end + 1) return 'trim-range-invalid'
  if (from < 1 && to > end - 1) return 'trim-range-nothing'
  if (to - from < MIN_SECONDS) return 'trim-range-too-short'
  // The request counts from the start left by an earlier trim, the result from the original start.
  // If 120 seconds were already cut and the activity ends at 1800, a request for 30.4 to 1800.6
  // gives 150 to 1920.
  const before = correctionsOf(activity).trim?.keepFromSeconds ?? 0
  return {
    keepFromSeconds: before + Math.round(from),
    keepToSeconds: before + Math.min(end, Math.round(to)),
  }
}
