/*
 * Turns one running goal into the Chinese texts of a verdict: tone, judgement, time frame and
 * training hint. `verdictOn` tests the cases in a fixed order and the first that fits wins:
 * already covered, race day near, sprint, reachable in one cycle, out of reach. The functions
 * behind the later cases rely on that order, so they can assume a negative gap and no race that is
 * near.
 */
import { paceGapText, paceText } from '@/training/quantities'
import type { CapabilityProfileContext } from './profile-context'
import { isShortRace, isSprintRace, type CapabilityRace } from './race'

/** Whether a goal is within reach, how long it takes, and what has to get better for it. */

export type TierKey = 'steady' | 'push' | 'stretch'

export interface Verdict {
  tone: 'good' | 'warn' | 'bad'
  verdict: string
  cycleHint: string
  thresholdHint: string
  speedReserveNote?: string
}

interface Goal {
  key: TierKey
  race: CapabilityRace
  target: number
  /**
   * Zero or more means that the goal is covered; below zero, `gapText` is what the texts quote.
   */
  gap: number
  gapText: string
  needCsGain: number
  csPace: number
  /** Until the runner's goal race; null unless it is within the next four weeks */
  daysToRace: number | null
  reserve: NonNullable<CapabilityProfileContext['speedReserve']>
}

/** The fastest possible 400 m takes this many times as long as the best 200 m. */
const SPRINT_TWICE = 2.12
/**
 * The largest `needCsGain` that still counts as reachable when the race isn't short: 7 passes, 7.1
 * doesn't.
 */
const IN_ONE_CYCLE = 7

const seconds = (value: number) => value.toFixed(1)
const toneOf = (key: TierKey) => (key === 'stretch' ? 'bad' : 'warn')

function coveredVerdict({ race, csPace, daysToRace }: Goal): Verdict {
  return {
    tone: 'good',
    verdict: '当前能力已覆盖',
    cycleHint: daysToRace === null ? '本场可执行' : '按减量节拍兑现',
    thresholdHint: isSprintRace(race.meters)
      ? '前 200m 放松加速，后直道稳住步幅'
      : `稳住当前 ${paceText(csPace)} 临界配速`,
  }
}

const nearVerdict = ({ race, gapText, daysToRace }: Goal): Verdict => ({
  tone: 'warn',
  verdict: `略快 ${gapText}，仅赛日状态极佳时试探`,
  cycleHint: `赛前 ${daysToRace} 天重在唤醒手感`,
  thresholdHint: isShortRace(race.meters) ? '前程不抢位，留后程冲刺余力' : '起步压住均速，后段视体感微追',
})

/**
 * Checks the 200 m speed before endurance. For a target of 50 s, a best of 24.0 s gives 24.0 ×
 * 2.12 = 50.88 s, which is too slow, so the hint asks for 50 / 2.12 = 23.6 s. A best of 23.5 s
 * gives 49.82 s and passes on to the endurance advice. Without a best, the check is skipped.
 */
function sprintVerdict({ key, target, gapText, reserve: { pb200Sec, fade400Sec } }: Goal): Verdict {
  if (pb200Sec && target < pb200Sec * SPRINT_TWICE)
    return {
      tone: 'bad',
      verdict: `差 ${gapText}，200m 极速储备偏紧（当前 ${seconds(pb200Sec)}s）`,
      cycleHint: '先抬 200m 绝对速度',
      thresholdHint: `先将 200m 提至 ${seconds(target / SPRINT_TWICE)}s 内，单靠耐酸难达此档`,
      speedReserveNote: '200m 速度储备不足，需先抬极速再追 400m',
    }
  // Stays falsy without a 200 m best, which selects the general hint below.
  const known = pb200Sec && `200m ${seconds(pb200Sec)}s 底子够`
  const fades = fade400Sec !== undefined && fade400Sec >= 5
  return {
    tone: toneOf(key),
    verdict: `提速 ${gapText}，压低末段 100m 掉速`,
    cycleHint: key === 'stretch' ? '建议先破上一档' : '约 6–8 周速度耐受周期',
    thresholdHint: !known
      ? '补 250m–300m 速度耐受课，收窄后程掉速至 2.5s 内'
      : fades
        ? `${known}，400m 衰减 +${seconds(fade400Sec)}s 偏大，用 300m 耐受拉平`
        : `${known}，靠 300m 专项耐受吃下后程`,
  }
}

const neededGain = (gain: number) => `临界配速需再快约 ${paceGapText(Math.round(gain))}`

function reachableHint({ race, needCsGain, reserve: { pb400Sec, fade800Sec } }: Goal): string {
  // At least 1, because the goal is still missed here and a gain that rounds to 0 would contradict
  // that.
  if (!isShortRace(race.meters)) return neededGain(Math.max(1, needCsGain))
  if (race.meters <= 1000 && pb400Sec) {
    const known = `400m ${seconds(pb400Sec)}s`
    return fade800Sec !== undefined && fade800Sec >= 14
      ? `${known} 底子够，800m 衰减 +${seconds(fade800Sec)}s，补 600m 抗酸与有氧`
      : `${known} 打底，重点补 600m 抗酸节奏`
  }
  // Short races get here if they are longer than 1000 m or if there is no 400 m best to quote.
  return race.model === 'speed_reserve'
    ? '补 400m–600m 顶速耐受课，稳住后半圈降速'
    : neededGain(Math.max(1, needCsGain))
}

function reachableVerdict(goal: Goal): Verdict {
  const isStretch = goal.key === 'stretch'
  const cycle = isShortRace(goal.race.meters) ? '约 6–8 周中跑周期' : '约 8–12 周专项周期'
  return {
    tone: toneOf(goal.key),
    verdict: `差 ${goal.gapText}，${isStretch ? '建议先破上一档' : '单周期通常可达'}`,
    cycleHint: isStretch && isShortRace(goal.race.meters) ? '建议先破上一档' : cycle,
    thresholdHint: reachableHint(goal),
  }
}

export function verdictOn(goal: Goal): Verdict {
  const { key, race, gap, gapText, needCsGain } = goal
  if (gap >= 0) return coveredVerdict(goal)
  if (goal.daysToRace !== null) return nearVerdict(goal)
  if (isSprintRace(race.meters)) return sprintVerdict(goal)
  // For short races `needCsGain` plays no part: a stretch goal is reachable only under the
  // `speed_reserve` model.
  const isReachable = isShortRace(race.meters)
    ? key === 'push' || race.model === 'speed_reserve'
    : needCsGain <= IN_ONE_CYCLE
  if (isReachable) return reachableVerdict(goal)
  return {
    tone: 'bad',
    verdict: `差 ${gapText}，超出单周期常规涨幅`,
    cycleHint: '建议先设过渡目标',
    thresholdHint: neededGain(needCsGain),
  }
}
