import type { TrainTaskNode } from '@/lib/api/records'
import type { PaceRange } from '../inputs/pace-range'

/** The running pace that a step itself asks for; null for a zone, a percentage or nothing */
export function paceOfNode(node: TrainTaskNode | null | undefined): PaceRange | null {
  const { intensityType, mode, from, to } = node?.intensityValue ?? {}
  const type = intensityType ?? node?.intensityType
  if (type !== 'RUNNING_PACE' || mode !== 'ABSOLUTE' || !from || !to) return null
  return { fast: Math.min(from, to), slow: Math.max(from, to) }
}
