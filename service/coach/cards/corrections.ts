/*
 * Finds what can be corrected in the run that a question is about and drafts the correction, for
 * wrong heart rates and for wrong lap distances. Each half has one function that works out the
 * correction or finds none, and both the check and the proposal call it, so they agree as long as
 * the glance and the records stay the same. A proposal relies on its check having passed. It hands
 * the correction and its preview to `draftCorrection` and returns the id with the figures for the
 * card.
 */
import type { CorrectionWindow } from '../../../src/lib/api/corrections.ts'
import { formatCorrectionOffset } from '../../../src/activity/corrections/heart-rate/texts.ts'
import { lapGroupsText, lapPaceText } from '../../../src/activity/corrections/laps/lap-correction.ts'
import { draftCorrection, heartRateChanges } from '../../corrections/drafts.ts'
import { heartRateState, previewHeartRate } from '../../corrections/heart-rates.ts'
import { lapCorrectionState, matchLaps, previewLaps } from '../../corrections/lap-distances.ts'
import { diaryOf } from '../../training/diary.ts'
import { runInQuestion } from '../../figures/which-run.ts'
import type { Glance } from '../../figures/glance.ts'
import { reportedLapMeters, secondsWithWrongHeartRate } from '../changes/reported.ts'

/** Drafts corrections of a run. */

// ---- Heart rate ----

/** Where the watch seems to have counted steps instead of heartbeats, else the part that the runner names */
function wrongStretches(glance: Glance): CorrectionWindow[] {
  const run = runInQuestion(glance)
  if (!run) return []
  const { suspected } = heartRateState(run.activity)
  const toSecond = secondsWithWrongHeartRate(glance)
  // Detected stretches win over what the runner says. If there are none and the runner's figure is
  // 600, the window runs from second 0 to 600.
  const windows = suspected?.length ? suspected : toSecond ? [{ fromSecond: 0, toSecond }] : []
  // A preview that is a string means that these windows can't be corrected, so they count as none.
  return typeof previewHeartRate(run.activity, windows) === 'string' ? [] : windows
}
export const canCorrectHeartRate = (glance: Glance) => wrongStretches(glance).length > 0

export function proposeHeartRate(glance: Glance) {
  const { activity } = runInQuestion(glance)!
  const windows = wrongStretches(glance)
  const preview = heartRateChanges(activity, windows)
  const correctionId = draftCorrection(glance.world, activity, { kind: 'heartRate', windows, preview })
  // `source` depends on the first window: one made from the runner's words has no `heartRate`.
  // Excluded time is not rounded, so 90 seconds become 1.5 minutes.
  return {
    status: 'draft',
    correctionId,
    activityId: activity.item.trainResult.id,
    source: windows[0]!.heartRate ? 'DETECTED' : 'ATHLETE',
    windows: windows.map(({ fromSecond, toSecond, ...rates }) => ({
      from: formatCorrectionOffset(fromSecond),
      to: formatCorrectionOffset(toSecond),
      ...rates,
    })),
    excludedMinutes: (preview.excludedSeconds ?? 0) / 60,
    avgBpm: { before: preview.avgBpmBefore, after: preview.avgBpmAfter },
    maxBpm: { before: preview.maxBpmBefore, after: preview.maxBpmAfter },
    laps: preview.laps!.map(({ lapNumber: lap, avgBpmBefore, avgBpmAfter }) => ({
      lap,
      avgBpmBefore,
      avgBpmAfter,
    })),
    lapsUpdated: true,
  }
}

// ---- Laps ----

function lapPlan(glance: Glance) {
  // Null if there is no run, no lap matches or the preview fails.
  const run = runInQuestion(glance)
  if (!run) return null
  const { activity } = run
  const state = lapCorrectionState(diaryOf(glance.world, glance.userId), activity)
  const lapMeters = reportedLapMeters(glance)
  // Suggested distances assume laps of 400 m. With a reported lap of 407 m, a rep of 800 m is two
  // laps and becomes 814 m.
  const reps = (state.suggestedReps ?? []).map(({ distanceMeters, count }) => ({
    count,
    // The runner gives the length of a single lap, and a rep may have several.
    distanceMeters: lapMeters ? Math.round((distanceMeters / 400) * lapMeters) : distanceMeters,
  }))
  // Each matched lap forms a group of its own, which is why reading the first lap number of a
  // group further down loses nothing.
  const groups = matchLaps(activity, reps).matches.map(({ lapNumber, nominalMeters }) => ({
    lapNumbers: [lapNumber],
    distanceMeters: nominalMeters,
  }))
  const spec = { groups, sourceFingerprint: state.sourceFingerprint }
  // The empty string stands for a failed preview, so one check covers both cases.
  const preview = groups.length ? previewLaps(activity, spec) : ''
  if (typeof preview === 'string') return null
  const matches = preview.groups!.map(({ lapNumbers: [lapNumber], distanceMeters, ...change }) => ({
    ...change,
    lapNumber: lapNumber!,
    nominalMeters: distanceMeters!,
  }))
  // The groups are emptied because `matches` now holds the same laps, one by one.
  return { activity, reps, spec, preview: { ...preview, groups: [], matches } }
}
export const canCorrectLaps = (glance: Glance) => lapPlan(glance) !== null

export function proposeLaps(glance: Glance) {
  const { activity, reps, spec, preview } = lapPlan(glance)!
  const correctionId = draftCorrection(glance.world, activity, { kind: 'laps', spec, preview })
  const { correctableLapCount, deltaMeters, warningLapNumbers, streamAligned } = preview
  return {
    status: 'draft',
    correctionId,
    activityId: activity.item.trainResult.id,
    plan: lapGroupsText(reps),
    correctableLapCount,
    deltaMeters,
    warningLapNumbers,
    streamAligned,
    groups: [],
    laps: preview.matches.map((match) => ({
      lap: match.lapNumber,
      recordedMeters: match.recordedMeters,
      correctedMeters: match.nominalMeters,
      originalPace: `${lapPaceText(match.originalPaceSecPerKm)}/km`,
      correctedPace: `${lapPaceText(match.correctedPaceSecPerKm)}/km`,
      alreadyAccurate: match.noop,
    })),
  }
}
