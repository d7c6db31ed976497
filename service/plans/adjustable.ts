/*
 * Tells which parts of a drafted session can be adjusted and applies the runner's choice.
 * adjustableOf reads the values on offer from the session, and withOverride returns a changed copy
 * in which name, pace, description and task tree are updated together. The details passed in stay
 * untouched.
 */
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { formatSecondsText } from '../../src/lib/durations.ts'
import { taskDistanceKm } from '../../src/training/workout/targets.ts'
import { isRecoveryStep, singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { isoDuration } from '../runs/activity.ts'
import type { AdjustableFields, DraftedSession } from './draft.ts'

/** What can be adjusted in a drafted session before it is put into the calendar */

/** With 恢复 in their names, or clients would take them for a part of the repetition */
const RECOVERY_NAMES: Record<string, string> = { 慢跑恢复: '恢复', 走: '慢走恢复', 原地休息: '原地恢复' }

/** Walking or standing takes as long as the jog would: 150 for 400 metres. */
const secondsOfJog = (km: number) => km * 375

/**
 * A step without a distance is only renamed, since there is nothing to convert into time.
 */
function withRecovery(step: TrainTaskNode, mode: string): TrainTaskNode {
  const named = { ...step, name: RECOVERY_NAMES[mode] ?? step.name }
  const km = taskDistanceKm(step)
  if (!km || mode === '慢跑恢复') return named
  const targetValue = { targetType: 'TIME', duration: isoDuration(secondsOfJog(km)) }
  return { ...named, targetType: 'TIME', targetValue }
}

/** 每组之间慢跑 400 米 becomes 每组之间走 2 分 30 秒. */
function describedWith(text: TrainSetDetails['description'], mode: string | undefined) {
  if (!mode || mode === '慢跑恢复') return text
  return text?.replace(
    /慢跑 (\d+) 米/,
    (_, metres) => `${mode} ${formatSecondsText(secondsOfJog(metres / 1000))}`,
  )
}

export function adjustableOf({ details }: DraftedSession): AdjustableFields {
  const block = singleRepeatBlock(details.trainTask)
  const { paceRange } = details
  const pace = paceRange ? { paceRange: paceRange.replace('-', '–') } : {}
  if (!block) return pace
  const { repeats: value } = block
  // Four repetitions can become three to five, but two can't become one, because the block would
  // no longer be a repetition.
  return {
    ...pace,
    reps: { value, min: Math.max(2, value - 1), max: value + 1 },
    recoveryMode: block.recovery?.name === '原地恢复' ? '原地休息' : '慢跑恢复',
  }
}

/**
 * 4:30 and 4'30 both give 270.
 */
const secondsIn = (clock: string) => {
  const [minutes, seconds] = clock.split(/[':]/).map(Number)
  return minutes! * 60 + seconds!
}

export interface Override {
  reps?: number
  paceRange?: string
  recoveryMode?: string
}

export function withOverride(details: TrainSetDetails, { reps, paceRange, recoveryMode }: Override) {
  // 4:30–4:50 gives 270 and 290. A single pace serves as both ends, and text without a pace leaves
  // the steps' intensity as it is.
  const clocks = paceRange?.match(/\d+[':]\d\d/g)?.map(secondsIn)
  const change = (node: TrainTaskNode): TrainTaskNode => {
    // Groups that are run once stay that way. Only real repetitions take the new number.
    const own = node.repeatance ?? 1
    if (node.children)
      return {
        ...node,
        repeatance: own > 1 ? (reps ?? own) : own,
        children: node.children.map(change),
      }
    const value = node.intensityValue
    if (clocks && value?.mode === 'ABSOLUTE')
      return { ...node, intensityValue: { ...value, from: clocks[0], to: clocks.at(-1) } }
    return isRecoveryStep(node) && recoveryMode ? withRecovery(node, recoveryMode) : node
  }
  // With 5 repetitions, 4×800 becomes 5×800: the number before the sign is replaced, and the
  // length after it stays.
  return {
    ...details,
    name: reps ? details.name?.replace(/\d+(?=\s*[×x*])/, String(reps)) : details.name,
    paceRange: paceRange ?? details.paceRange,
    description: describedWith(details.description, recoveryMode),
    trainTask: details.trainTask && change(details.trainTask),
  }
}
