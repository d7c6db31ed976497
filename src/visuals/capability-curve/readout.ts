/*
 * Writes the texts that explain an effort or a goal, and the messages with which a runner asks the
 * coach to save a goal or to play it through. The readings combine the race and the decision with
 * the chosen option; an active injury replaces the forecast altogether. The messages reuse the
 * texts already stored in the option, so they agree with what the goal shows.
 */
import { formatClockDuration } from '@/training/format'
import { paceText } from '@/training/quantities'
import type { Reading } from '../frame/frame-texts'
import type { Effort, Era } from './capability'
import type { CapabilityDecision, CapabilityOption } from './goal-tiers'
import { timeForDistance } from './pace-model'
import { isShortRace, isSprintRace, raceTimeText, type CapabilityRace } from './race'

/** The texts below the picture, and the runner's requests to the coach */

export function effortReading({ t, pace, best }: Effort): Reading {
  return {
    title: `撑了 ${formatClockDuration(t)} · ${paceText(pace)}`,
    text: best ? '这段时长比过去都快' : '这段时长的最快一段',
  }
}

const UNSURE = { sprint: '（200m 折算，实测更准）', other: '（长跑不够，仅参考）' }

/**
 * Compares the present prediction with what an earlier curve gives for the same race. If the
 * earlier time is 2500 s and the present one 2450 s, the runner is now faster by 50 s; equal times
 * also count as faster.
 */
function eraText({ label, ...speed }: Era, { meters }: CapabilityRace, predicted: number): string {
  const then = timeForDistance(speed, meters)
  // The earlier time is zero or negative if the race is no longer than that era's `dPrime`; the
  // comparison is then left out.
  if (!Number.isFinite(then) || then <= 0) return ''
  // A space separates the Chinese text from a label that starts with a digit.
  return `比${/^\d/.test(label) ? ' ' : ''}${label}${then >= predicted ? '快' : '慢'} ${raceTimeText(then - predicted, meters)}。`
}

export function raceReading(
  race: CapabilityRace,
  { predictedSeconds, injuryMode }: CapabilityDecision,
  { verdict, cycleHint, thresholdHint }: CapabilityOption,
  era: Era | undefined,
): Reading {
  if (injuryMode)
    return {
      title: `${injuryMode.site}${injuryMode.statusLabel} · 暂缓冲刺目标定档`,
      text: '连续无痛跑满两周后，再按稳定阈值与底座重定档。',
    }
  const { label, meters, model, reliable } = race
  // A sprint estimate doesn't come from the curve, so it isn't compared with an earlier one.
  const isFromSprint = model === 'speed_reserve'
  // An undefined `reliable` also adds the caveat; only a true value removes it.
  const unsure = reliable ? '' : UNSURE[isSprintRace(meters) ? 'sprint' : 'other']
  return {
    title: `${label} 现状${isFromSprint ? '评估' : '预测'} ${raceTimeText(predictedSeconds, meters)}${unsure}`,
    text: `${era && !isFromSprint ? eraText(era, race, predictedSeconds) : ''}${verdict}；${thresholdHint}。${cycleHint}。`,
  }
}

/**
 * The notes keep this order: sprint speed, near race, endurance. Those that aren't strings are
 * dropped.
 */
export const warningsOf = (
  { modeNote, baseWarning }: CapabilityDecision,
  { speedReserveNote }: CapabilityOption,
) => [speedReserveNote, modeNote, baseWarning].filter((note) => typeof note === 'string')

/** Asks the coach to save the goal. */
export function goalQuestion(race: CapabilityRace, option: CapabilityOption): string {
  const isShort = isShortRace(race.meters)
  const { displayTime, subMetric, targetPace, name, zone } = option
  // For short races `subMetric` already holds the split or lap pace and the name of the goal, so
  // neither is added again.
  const what = isShort
    ? `${displayTime}，${subMetric}，落在${zone.label}`
    : `${displayTime}，均速 ${paceText(targetPace)}，${name}，落在${zone.label}`
  const then = isShort ? '。' : '，并评估当前差距与下周期补课重点。'
  return `请把我的${race.label}比赛目标写入训练档案（${what}）：请直接调用 saveTrainingGoal 保存到档案目标里，保留我现有的跑力值和配速档位不变；如已有执行中的训练计划，先向我确认再调整${then}`
}

/**
 * The restriction comes before the prompt, so the coach reads that nothing may be saved ahead of
 * the goal itself.
 */
export const simulationQuestion = ({ coachPrompt }: CapabilityOption) =>
  `仅做假设推演，不要保存或修改我的训练档案目标：${coachPrompt}`
