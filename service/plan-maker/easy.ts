import { sumOf } from '../../src/lib/checks.ts'
import type { DayAssignment } from './days.ts'
import type { PlanFrame, Week } from './frame.ts'
import type { PlanSession } from './records.ts'
import {
  easyStretch,
  MIN_RUN_KM,
  middleOf,
  PACE_SHARES,
  pacedSegment,
  rangeOf,
  runOf,
  withStrides,
} from './runs.ts'

/** Spreads the easy kilometres over easy days and second runs. */

const MIN_LONG_KM = 4
const MAX_EASY_KM = 18
const SECOND_RUN_FROM_KM = 60
const STRIDES_FROM_KM = { week: 20, run: 5 }
/** A longer run would no longer be recovery. */
const MAX_RECOVERY_MINUTES = 55
const DAY_MINUTES = 24 * 60

type Kind = 'easy' | 'recovery' | 'second'

const KINDS: Record<Kind, { weight: number; pace: keyof typeof PACE_SHARES; maxMinutes: number }> = {
  easy: { weight: 1, pace: 'easy', maxMinutes: DAY_MINUTES },
  recovery: { weight: 0.75, pace: 'recovery', maxMinutes: MAX_RECOVERY_MINUTES },
  second: { weight: 0.5, pace: 'recovery', maxMinutes: MAX_RECOVERY_MINUTES },
}

interface EasyRun {
  slot: DayAssignment
  kind: Kind
  km: number
}

const isDouble = ({ role, profile, sessions }: DayAssignment, { km }: Week) =>
  profile?.maxSessions === 2 &&
  sessions.length < 2 &&
  km >= SECOND_RUN_FROM_KM &&
  ['easy', 'quality'].includes(role)

/** Runs are rounded to half kilometres, so a difference of half that step doesn't matter. */
const ROUNDED_KM = 0.25
const halves = (km: number) => Math.floor(km * 2) / 2

function mostKmOf({ slot, kind }: EasyRun, { threshold }: PlanFrame): number {
  const { pace, maxMinutes } = KINDS[kind]
  const minutes = Math.min(maxMinutes, slot.profile?.maxDurationMin ?? DAY_MINUTES)
  return Math.min(MAX_EASY_KM, (minutes * 60) / middleOf(rangeOf(threshold, PACE_SHARES[pace])))
}

/** Shares the kilometres out by weight. What one run can't take goes to the others. */
function shareOut(km: number, runs: readonly EasyRun[], longestKm: number, frame: PlanFrame) {
  let left = km
  let weights = sumOf(runs.map(({ kind }) => KINDS[kind].weight))
  const held = runs.map((run) => {
    const maxKm = Math.min(longestKm, mostKmOf(run, frame))
    return { run, maxKm, weight: KINDS[run.kind].weight }
  })
  for (const { run, maxKm, weight } of held.sort((a, b) => a.maxKm / a.weight - b.maxKm / b.weight)) {
    run.km = Math.max(0, Math.min(halves(maxKm), halves((left * weight) / weights + ROUNDED_KM)))
    left -= run.km
    weights -= weight
  }
}

/**
 * One run for each easy day, and the second runs. If there are too few kilometres for all of these days, the first ones
 * of the week are left free.
 */
function easyRunsIn(
  slots: readonly DayAssignment[],
  leftKm: number,
  hasLong: boolean,
  week: Week,
): EasyRun[] {
  const days = slots.filter(({ role }) => role === 'easy' || role === 'recovery')
  const worthKm = (runs: number) => runs * MIN_RUN_KM + (hasLong ? (runs > 1 ? MIN_LONG_KM : MIN_RUN_KM) : 0)
  while (days.length && worthKm(days.length) > leftKm + ROUNDED_KM) days.shift()!.role = 'free'
  return slots.flatMap((slot) => {
    const { role } = slot
    const runs: EasyRun[] = role === 'easy' || role === 'recovery' ? [{ slot, kind: role, km: 0 }] : []
    return isDouble(slot, week) ? [...runs, { slot, kind: 'second', km: 0 }] : runs
  })
}

function sessionOf({ slot, kind, km }: EasyRun, hasStrides: boolean, frame: PlanFrame): PlanSession {
  if (kind === 'easy') {
    const segments = hasStrides ? withStrides(km, 6, frame) : [easyStretch(km, frame)]
    const coachIntent = hasStrides ? '轻松跑完，放开步子快跑 6 组 100 米，快而不拼' : '全程能聊天，宁慢勿快'
    return runOf(segments, frame, { sessionRole: 'SUPPORT', coachIntent })
  }
  const words = {
    recovery: { purpose: '恢复跑', coachIntent: '重课后的一天，只让腿活动开' },
    second: {
      purpose: '第二练',
      coachIntent: `和第一练隔 ${slot.profile?.interSessionGapHours ?? 7} 小时，跑得比早上更慢`,
    },
  }
  const segments = [pacedSegment(km, rangeOf(frame.threshold, PACE_SHARES.recovery), frame)]
  return runOf(segments, frame, { sessionRole: 'RECOVERY', ...words[kind] })
}

/**
 * Writes the easy runs for the rest of a week and returns the kilometres for its long run: usually `longKm`, fewer if
 * the easy runs would become too short, more if they can't take the rest.
 */
export function fillWithEasy(
  slots: DayAssignment[],
  leftKm: number,
  { longKm, maxKm }: { longKm: number; maxKm: number },
  week: Week,
  frame: PlanFrame,
): number {
  const runs = easyRunsIn(slots, leftKm, longKm > 0, week)
  const ownKm = Math.min(longKm, leftKm - MIN_RUN_KM * runs.length)
  shareOut(leftKm - ownKm, runs, longKm || maxKm, frame)
  const lastEasy = runs.filter(({ kind }) => kind === 'easy').at(-1)
  const bearsStrides = week.km >= STRIDES_FROM_KM.week && week.phase !== '比赛' && !week.isCalm
  for (const run of runs.filter(({ km }) => km)) {
    const hasStrides =
      run === lastEasy && bearsStrides && run.km >= STRIDES_FROM_KM.run && !frame.runner.injury
    run.slot.sessions.push(sessionOf(run, hasStrides, frame))
  }
  return leftKm - sumOf(runs.map(({ km }) => km))
}
