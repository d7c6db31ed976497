/*
 * Turns a predicted race time into three rounded goals, and gives each one its pace, zone, verdict
 * and request to the coach. The prediction is the race's own sprint estimate or comes from the
 * critical speed; the distance then sets the rounding step by which the goals are spread. A race
 * within four weeks narrows that spread and changes the names. Thin endurance training moves the
 * recommendation to the safest goal, while an active injury adds a recovery plan and suppresses
 * that warning, although the goals are still calculated.
 */
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import { formatLapPace } from '../frame/format'
import { injuryRecoveryMode, type InjuryRecoveryMode } from './injury-recovery'
import { criticalPace, effortSecondsFor, timeForDistance, type CriticalSpeed } from './pace-model'
import { zoneByCriticalOffset, zoneFromPaceBands, type ZoneTag } from './pace-zones'
import type { CapabilityProfileContext } from './profile-context'
import { isShortRace, isSprintRace, raceTimeText, type CapabilityRace } from './race'
import { verdictOn, type TierKey, type Verdict } from './verdict'

/** Three goals for a race: a safe one, a faster one, and a bold one. */

export interface CapabilityOption extends Verdict {
  key: TierKey
  name: string
  tag: string
  /**
   * A multiple of the rounding step for the distance, and at least one step
   */
  targetSeconds: number
  targetPace: number
  displayTime: string
  subMetric: string
  /** Below 0 if the goal is faster than the prediction */
  gapSeconds: number
  /** Seconds per kilometre by which the critical pace has to improve */
  needCsGain: number
  zone: ZoneTag
  coachPrompt: string
}

export interface CapabilityDecision {
  predictedSeconds: number
  predictedPace: number
  csPace: number
  options: CapabilityOption[]
  /**
   * `steady` if there is a `baseWarning`, otherwise `push`; `stretch` is never recommended.
   */
  recommendedKey: TierKey
  nearRace: boolean
  modeNote: string | null
  baseWarning: string | null
  /**
   * If this is set, `baseWarning` is null.
   */
  injuryMode: InjuryRecoveryMode | null
}

// ---- Round times ----

const STEPS: readonly (readonly [meters: number, seconds: number])[] = [
  [500, 0.5],
  [1000, 1],
  [2000, 2],
  [3500, 5],
  [5500, 30],
  [25_000, 60],
]
const LONG_RACE_STEP = 300

/**
 * The first row that reaches the distance wins, so the rows have to stay in ascending order.
 * Limits are inclusive: 500 m is rounded to 0.5 s and 10 km to 60 s, while a marathon is past the
 * last row and gets 300 s.
 */
export const targetRoundingStep = (meters: number): number =>
  STEPS.find(([longest]) => meters <= longest)?.[1] ?? LONG_RACE_STEP

const ROUNDINGS = { ceil: Math.ceil, floor: Math.floor, nearest: Math.round }
const toTenths = (value: number) => Math.round(value * 10) / 10

/**
 * Counts whole steps and then multiplies: 2465 s at a step of 60 is 41.08 steps, so `ceil` gives
 * 42 steps, or 2520 s. The second rounding removes floating-point remainders, and keeps tenths
 * only for steps below a second.
 */
export function snapToStep(seconds: number, step: number, mode: keyof typeof ROUNDINGS): number {
  const snapped = ROUNDINGS[mode](seconds / step) * step
  return step < 1 ? toTenths(snapped) : Math.round(snapped)
}

/**
 * For 2450 s at a step of 60, a distant race gets 2520, 2340 and 2280 s, and a near one 2520, 2460
 * and 2340 s. Each goal is at least one step faster than the one before, except where the lower
 * limit of one step makes them equal.
 */
function targetsAround(predicted: number, step: number, isNear: boolean): Record<TierKey, number> {
  const snap = (seconds: number, mode: keyof typeof ROUNDINGS) => snapToStep(seconds, step, mode)
  const atLeast = (least: number, share: number) => Math.max(least, snap(share * predicted, 'nearest'))
  // The quarter step keeps a distant goal from being too tight: a prediction of 2510 s becomes
  // 2580 s, as 2520 s would leave only 10 s to spare.
  const reserve = isNear ? Math.max(step, 0.014 * predicted) : 0.25 * step
  const steady = Math.max(step, snap(predicted + reserve, 'ceil'))
  const gain = atLeast(step, 0.025)
  // Near the race this is the prediction itself, rounded, but at least a step faster than
  // `steady`. Otherwise it is about 2.5 % faster, rounded down to a full step.
  const push = Math.max(
    step,
    isNear ? Math.min(steady - step, snap(predicted, 'nearest')) : snap(predicted - gain, 'floor'),
  )
  // Before a near race the boldest goal asks for about 1.5 % instead of 5.5 %. For a distant one
  // the gain is also at least a step more than that of `push`.
  const leap = isNear ? atLeast(step, 0.015) : atLeast(gain + step, 0.055)
  return {
    steady,
    push,
    stretch: Math.max(step, Math.min(push - step, snap(predicted - leap, 'floor'))),
  }
}

// ---- The runner's endurance ----

const DISTANCES = [
  { from: 40_000, longestKm: 28, weeklyKm: 45 },
  { from: 20_000, longestKm: 14, weeklyKm: 25 },
]
const FAST_RUNNER = 50

/** Null for races under 20 km, and if the recent training is enough or isn't known */
export function enduranceBaseWarning(
  { label, meters }: CapabilityRace,
  base: CapabilityProfileContext['enduranceBase'],
  vdot?: number,
): string | null {
  // The longest distance has to come first in the table, or a marathon would match the 20 km row.
  const needed = DISTANCES.find(({ from }) => meters >= from)
  const { weeklyAvgKm = 0, longestKm = 0 } = base ?? {}
  // Zero stands for an unknown value and isn't thin, so missing data alone never causes a warning.
  const isThin = (km: number, least: number) => km > 0 && km < least
  if (!needed || !(isThin(longestKm, needed.longestKm) || isThin(weeklyAvgKm, needed.weeklyKm))) return null
  const facts = [weeklyAvgKm > 0 && `周均 ${weeklyAvgKm} 公里`, longestKm > 0 && `最长单次 ${longestKm} 公里`]
  // The remark about speed is only for the marathon row, so the comparison is with that row
  // itself.
  const isOnlyFast = needed === DISTANCES[0] && vdot && vdot >= FAST_RUNNER
  const note = isOnlyFast ? `；短距跑力（VDOT ${vdot}）难顶全马后半程` : ''
  return `近 8 周${facts.filter(Boolean).join('、')}，${label}底座偏薄${note}，建议先按稳妥档补长距离。`
}

// ---- The goals ----

const OUT_OF_REACH = '建议分两步'
const TIER_NAMES: Record<TierKey, Record<'near' | 'far', [name: string, tag: string]>> = {
  steady: { far: ['稳跑兑现', '现状已覆盖'], near: ['容错保底', '稳妥完赛'] },
  push: { far: ['下一档冲击', '单周期够得着'], near: ['现状兑现', '临赛首选'] },
  stretch: { far: ['越级目标', OUT_OF_REACH], near: ['状态极佳可试', '最多微幅提速'] },
}
const WITHOUT_BASE = '底座待补 · 偏激进'
const NEAR_DAYS = 28

function paceTexts(meters: number, seconds: number, pace: number) {
  // Sprints have to be tested first, since a distance of up to 500 m is also a short race.
  if (isSprintRace(meters)) {
    const half = (seconds / 2).toFixed(1)
    return { onCard: `每 200m 均 ${half} 秒`, inPrompt: `每 200m ${half}s` }
  }
  if (isShortRace(meters)) {
    const [lap, short] = [formatLapPace(pace), paceText(pace, { unit: PACE_UNIT_SHORT })]
    return { onCard: `${lap} · ${short}`, inPrompt: `${lap} / ${short}` }
  }
  const average = `均速 ${paceText(pace)}`
  return { onCard: average, inPrompt: average }
}

function requestOf(meters: number): string {
  if (isSprintRace(meters)) return '请按我当前 200m/400m 速度储备排起跑节奏与 300m 耐受重点。'
  return isShortRace(meters)
    ? '请拆分段策略并排下周期速度耐受与 VO2max 课。'
    : '请评估差距并给出下周期重点课表。'
}

/**
 * The warning depends on the injury, and the targets on the prediction and on `nearRace`, so those
 * are settled before the options are built.
 */
export function capabilityDecision(
  race: CapabilityRace,
  speed: CriticalSpeed,
  context: CapabilityProfileContext,
): CapabilityDecision {
  const { label, meters, model, seconds = 0 } = race
  // Prevents a division by zero in the paces; the other calculations use the distance as given.
  const metres = Math.max(1, meters)
  // Without a positive time, even a `speed_reserve` race falls back to the curve.
  const predicted = model === 'speed_reserve' && seconds > 0 ? seconds : timeForDistance(speed, meters)
  const csPace = criticalPace(speed.cs)
  // An unknown date becomes 0 and is treated like a past one: the race isn't near.
  const days = context.goalRace?.daysToRace ?? 0
  const nearRace = days > 0 && days <= NEAR_DAYS
  const injuryMode = context.injury?.active ? injuryRecoveryMode(context.injury) : null
  const baseWarning = injuryMode ? null : enduranceBaseWarning(race, context.enduranceBase, context.vdot)
  const targets = targetsAround(predicted, targetRoundingStep(meters), nearRace)

  // The keys come in the order in which `targetsAround` writes them, so the options run from the
  // safest to the boldest.
  const options = (Object.keys(targets) as TierKey[]).map((key): CapabilityOption => {
    const target = targets[key]
    const targetPace = (target / metres) * 1000
    const gapSeconds = toTenths(target - predicted)
    // The slowdown of long races is taken out of the target before the speed is derived. For 10 km
    // in 2340 s with a `dPrime` of 200 m, the speed is 9800 / 2340 = 4.19 m/s, a critical pace of
    // 238.8 s/km; from 250 that is a gain of 11.2.
    const neededSpeed = (meters - speed.dPrime) / Math.max(1, effortSecondsFor(target))
    const needCsGain = Math.max(0, csPace - criticalPace(neededSpeed))
    // The runner's own bands take precedence; the offset from the critical pace serves when fewer
    // than two of them are usable.
    const zone =
      zoneFromPaceBands(targetPace, context.paceBands ?? []) ?? zoneByCriticalOffset(targetPace, csPace)
    const [name, tag] = TIER_NAMES[key][nearRace ? 'near' : 'far']
    const displayTime = raceTimeText(target, meters)
    const { onCard, inPrompt } = paceTexts(meters, target, targetPace)
    const verdict = verdictOn({
      key,
      race,
      target,
      gap: gapSeconds,
      gapText: raceTimeText(gapSeconds, meters),
      needCsGain,
      csPace,
      daysToRace: nearRace ? Math.round(days) : null,
      reserve: context.speedReserve ?? {},
    })
    // This tag outranks the one for a `bad` verdict. It is limited to the boldest goal of a
    // distant race.
    const isWithoutBase = key === 'stretch' && !nearRace && baseWarning
    return {
      key,
      name,
      tag: isWithoutBase ? WITHOUT_BASE : verdict.tone === 'bad' ? OUT_OF_REACH : tag,
      targetSeconds: target,
      targetPace,
      displayTime,
      subMetric: `${onCard} · ${name}`,
      gapSeconds,
      needCsGain,
      zone,
      ...verdict,
      coachPrompt: `${label}目标定 ${displayTime}（${inPrompt}，${zone.label}），${requestOf(meters)}`,
    }
  })
  return {
    predictedSeconds: predicted,
    predictedPace: (predicted / metres) * 1000,
    csPace,
    options,
    recommendedKey: baseWarning ? 'steady' : 'push',
    nearRace,
    modeNote: nearRace
      ? `距目标赛仅 ${Math.round(days)} 天（不足 4 周），已收窄提速档，转为减量兑现。`
      : null,
    baseWarning,
    injuryMode,
  }
}
