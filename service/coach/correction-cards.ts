/*
 * Drafts corrections to a run's heart rate or lap distances from what the runner writes in the
 * chat. Both halves work alike: a private function finds the stretches or lap distances to
 * correct, an exported check tells whether it found any, and a propose function finds them again,
 * stores them through draftCorrection and returns the figures before and after. The propose
 * functions assert that there is a run and something to correct, so they may only be called once
 * the check has said yes for the same glance.
 */
import type { CorrectionWindow } from '../../src/lib/api/corrections.ts'
import { formatCorrectionOffset } from '../../src/activity/corrections/heart-rate/texts.ts'
import { lapGroupsText, lapPaceText } from '../../src/activity/corrections/laps/lap-correction.ts'
import { draftCorrection, heartRateChanges } from '../corrections/drafts.ts'
import { heartRateState, previewHeartRate } from '../corrections/heart-rates.ts'
import { lapCorrectionState, matchLaps, previewLaps } from '../corrections/lap-distances.ts'
import { diaryOf } from '../training/diary.ts'
import { lastRun } from '../figures/which-run.ts'
import type { Glance } from '../figures/glance.ts'
import { numberIn } from '../figures/words.ts'

/** What the coach hands over to set a run right */

// ---- Heart rate ----

/** 前十分钟, in seconds */
function stretchTold({ question }: Glance): CorrectionWindow[] {
  // Written numbers match only as a single 十, 五, 两 or 三, digits at any length. 前 10 分钟 gives
  // seconds 0 to 600, while 前二十分钟 matches nothing and gives an empty list.
  const [, minutes] = /前\s*(\d+|十|五|两|三)\s*分钟/.exec(question) ?? []
  return minutes ? [{ fromSecond: 0, toSecond: numberIn(minutes) * 60 }] : []
}

/** Where the watch took steps for heartbeats, else what the runner says */
function wrongStretches(glance: Glance): CorrectionWindow[] {
  const run = lastRun(glance)
  if (!run) return []
  // Detected windows win: the runner's words count only if the list of suspected windows is
  // missing or empty.
  const { suspected } = heartRateState(run.activity)
  const windows = suspected?.length ? suspected : stretchTold(glance)
  // A string from the preview means that these windows can't be applied, so they are dropped and
  // the check fails.
  return typeof previewHeartRate(run.activity, windows) === 'string' ? [] : windows
}
export const canRepairHeart = (glance: Glance) => wrongStretches(glance).length > 0
export const namesStretch = (glance: Glance) => stretchTold(glance).length > 0

export function proposeHeartRate(glance: Glance) {
  const { activity } = lastRun(glance)!
  const windows = wrongStretches(glance)
  const preview = heartRateChanges(activity, windows)
  const correctionId = draftCorrection(glance.world, activity, { kind: 'heartRate', windows, preview })
  // Windows made from the runner's words hold just their two seconds, so a heartRate on the first
  // one tells that the list was detected. Such extra rates are passed on with each window, next to
  // the formatted times.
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

/** 一圈 407 米, for whoever ran on another lane */
function lapTold(question: string): number | null {
  // Takes exactly three digits, at most six other characters after 圈: 一圈 407 米 gives 407, 一圈 1200
  // 米 gives null.
  const [, metres] = /圈\D{0,6}(\d{3})\s*米/.exec(question) ?? []
  return metres ? Number(metres) : null
}

/**
 * Null if there is no run, no lap matches the suggested reps, or the preview refuses the
 * distances.
 */
function lapPlan(glance: Glance) {
  const run = lastRun(glance)
  if (!run) return null
  const { activity } = run
  const state = lapCorrectionState(diaryOf(glance.world, glance.userId), activity)
  const told = lapTold(glance.question)
  // With 407 metres told, a rep of 400 becomes 407, one of 1200 becomes 1221, and one of 1000 is
  // rounded from 1017.5 to 1018.
  const reps = (state.suggestedReps ?? []).map(({ distanceMeters, count }) => ({
    count,
    // A rep is so many rounds of the track.
    distanceMeters: told ? Math.round((distanceMeters / 400) * told) : distanceMeters,
  }))
  const groups = matchLaps(activity, reps).matches.map(({ lapNumber, nominalMeters }) => ({
    lapNumbers: [lapNumber],
    distanceMeters: nominalMeters,
  }))
  const spec = { groups, sourceFingerprint: state.sourceFingerprint }
  // Without a matching lap, the empty string takes the same way out as a refusal from previewLaps.
  const preview = groups.length ? previewLaps(activity, spec) : ''
  if (typeof preview === 'string') return null
  // Each group was built above from a single lap, so its first lap number stands for the whole
  // group.
  const matches = preview.groups!.map(({ lapNumbers: [lapNumber], distanceMeters, ...change }) => ({
    ...change,
    lapNumber: lapNumber!,
    nominalMeters: distanceMeters!,
  }))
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
