import type { AnswerDepth, ReasoningEffort } from '@/lib/api/coach-stream'
import { ANSWER_DEPTH_OPTIONS, REASONING_EFFORT_OPTIONS, type AnswerLevel } from '../../conversation/settings'

const labelIn = <T>(levels: readonly AnswerLevel<T>[], chosen: T | null) =>
  levels.find(({ value }) => value === chosen)?.label

export const depthLabel = (depth: AnswerDepth | null) => labelIn(ANSWER_DEPTH_OPTIONS, depth) ?? '自动'

/**
 * The effort that the service reports for the current answer takes precedence over the chosen one. Empty if there is
 * neither.
 */
export function effortLabel(
  effort: ReasoningEffort | null,
  effective: ReasoningEffort | null = null,
): string {
  if (effective && effective !== effort) return labelIn(REASONING_EFFORT_OPTIONS, effective)!
  const label = labelIn(REASONING_EFFORT_OPTIONS, effort)
  return label && effort !== 'none' ? `思考${label}` : (label ?? '')
}
