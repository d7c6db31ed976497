import type { TrainTaskNode } from '@/lib/api/records'
import type { PaceRange } from '../inputs/pace-range'

/** The pace that a step itself asks for; null if it only names a zone, or nothing. */
export function paceOfNode(node: TrainTaskNode | null | undefined): PaceRange | null {
  const { intensityType, mode, from, to } = node?.intensityValue ?? {}
  const type = intensityType ?? node?.intensityType
  if (type !== 'RUNNING_PACE' || mode !== 'ABSOLUTE' || !from || !to) return null
  return { fast: Math.min(from, to), slow: Math.max(from, to) }
}
