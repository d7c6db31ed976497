import { paceText } from '../quantities'
import { type TrainTaskNode } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { formatClock, formatClockWithUnit } from '@/lib/durations'
import { zoneName } from './zone-names'

/** The steps of a workout, and the blocks that repeat them. */

type MaybeNode = TrainTaskNode | null | undefined

export const isGroupNode = (node: MaybeNode): boolean => Array.isArray(node?.children)

export const childrenOf = (node: MaybeNode): TrainTaskNode[] =>
  Array.isArray(node?.children) ? node.children : []

export function repeatCountOf(node: MaybeNode): number {
  const count = node?.repeatance
  return Number.isFinite(count) && count! >= 1 ? Math.round(count!) : 1
}

const RECOVERY_NAME = /恢复|休息|间歇慢跑|^歇$/

/** 恢复强度 is a zone to run in, not a rest. */
export function isRecoveryStep(node: MaybeNode): boolean {
  const name = trimmedText(node?.name)
  return !isGroupNode(node) && name !== '恢复强度' && RECOVERY_NAME.test(name)
}

/** Warm-ups, cool-downs and rests have many names: 热身跑, 慢跑放松, Warm-up, 组间慢走. */
const WARMUP_NAME = /^(?:慢跑)?(?:热身|预热|暖身|warm.?up)/i
const COOLDOWN_NAME = /^(?:慢跑)?(?:放松|冷身|cool.?down)/i
const REST_NAME = /^(?:慢跑)?(?:组间|慢走|步行|间歇休|原地)|^(?:recovery|rest)\b/i

export const isWarmupStep = (node: MaybeNode): boolean => WARMUP_NAME.test(trimmedText(node?.name))
export const isCooldownStep = (node: MaybeNode): boolean => COOLDOWN_NAME.test(trimmedText(node?.name))
export const isRestStep = (node: MaybeNode): boolean =>
  isRecoveryStep(node) || (!isGroupNode(node) && REST_NAME.test(trimmedText(node?.name)))

export interface RepeatBlock {
  repeats: number
  work: TrainTaskNode
  recovery: TrainTaskNode | null
  steps: TrainTaskNode[]
}

function outermostRepeats(node: MaybeNode): TrainTaskNode[] {
  const children = childrenOf(node)
  return node && children.length && repeatCountOf(node) > 1 ? [node] : children.flatMap(outermostRepeats)
}

/** The one block of repeats that a workout is built around; null if it has none, or several one after another */
export function singleRepeatBlock(tree: MaybeNode): RepeatBlock | null {
  const [block, another] = outermostRepeats(tree)
  if (!block || another) return null
  const steps = childrenOf(block)
  const last = steps.at(-1)!
  return {
    repeats: repeatCountOf(block),
    work: steps[0]!,
    recovery: steps.length > 1 && isRecoveryStep(last) ? last : null,
    steps,
  }
}

// ---- The intensity of a step ----

const isPercentage = (value: number | undefined) => Number.isFinite(value) && value! >= 1 && value! <= 100

/** A pace, a power, a percentage or the name of a zone; empty without a valid one */
export function intensityText(
  step: Pick<TrainTaskNode, 'intensityType' | 'intensityValue'> | null | undefined,
): string {
  const { intensityType: type, intensityValue: value } = step ?? {}
  if (!value || type === 'NO_SET') return ''
  const { mode, zone, from, to } = value
  if (type === 'MAXIMUM_HEART_RATE') {
    return isPercentage(from) && isPercentage(to) ? `最大心率 ${from}-${to}%` : ''
  }
  if (!mode) return ''
  if (mode === 'ZONE' && zone) return zoneName(zone, type)
  if (typeof from !== 'number' || typeof to !== 'number') return ''

  const isAbsolute = mode === 'ABSOLUTE'
  if (type === 'CYCLING_POWER') return isAbsolute ? `${from}-${to} W` : `FTP ${from}-${to}%`
  const isRun = type === 'RUNNING_PACE'
  if (!isAbsolute) return `${isRun ? '阈值配速' : 'CSS'} ${from}-${to}%`
  return isRun ? paceText([from, to]) : `${formatClock(from)}–${formatClockWithUnit(to, '100 米')}`
}

/** Whether any step says how hard it is; the session's own pace then needn't be shown. */
export const hasTrainingTarget = (node: MaybeNode): boolean =>
  isGroupNode(node)
    ? childrenOf(node).some(hasTrainingTarget)
    : node?.targetType !== undefined && intensityText(node) !== ''
