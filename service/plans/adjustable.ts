import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import type { AdjustableFields, DraftedSession } from './draft.ts'

/** What can be adjusted in a drafted session before it is put into the calendar */

const RECOVERY_NAMES: Record<string, string> = { 慢跑恢复: '恢复', 走: '走', 原地休息: '原地恢复' }

export function adjustableOf({ details }: DraftedSession): AdjustableFields {
  const block = singleRepeatBlock(details.trainTask)
  const { paceRange } = details
  const pace = paceRange ? { paceRange: paceRange.replace('-', '–') } : {}
  if (!block) return pace
  const { repeats: value } = block
  return {
    ...pace,
    reps: { value, min: Math.max(2, value - 1), max: value + 1 },
    recoveryMode: block.recovery?.name === '原地恢复' ? '原地休息' : '慢跑恢复',
  }
}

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
  const clocks = paceRange?.match(/\d+[':]\d\d/g)?.map(secondsIn)
  const change = (node: TrainTaskNode, repeats = 1): TrainTaskNode => {
    const own = node.repeatance ?? 1
    if (node.children)
      return {
        ...node,
        repeatance: own > 1 ? (reps ?? own) : own,
        children: node.children.map((child) => change(child, own)),
      }
    const value = node.intensityValue
    if (clocks && value?.mode === 'ABSOLUTE')
      return { ...node, intensityValue: { ...value, from: clocks[0], to: clocks.at(-1) } }
    const isRecovery = repeats > 1 && value?.mode === 'ZONE'
    return isRecovery && recoveryMode ? { ...node, name: RECOVERY_NAMES[recoveryMode] ?? recoveryMode } : node
  }
  return {
    ...details,
    name: reps ? details.name?.replace(/\d+(?= ×)/, String(reps)) : details.name,
    paceRange: paceRange ?? details.paceRange,
    trainTask: details.trainTask && change(details.trainTask),
  }
}
