import type { ArenaTopic, ThoughtStance } from '@/lib/api/thoughts'

/** The positions that readers can take when books disagree */

export const ARENA_STANCES = [
  { value: 'A', label: '支持观点 A' },
  { value: 'B', label: '支持观点 B' },
  { value: 'DEPENDS', label: '看阶段与状态' },
] as const satisfies { value: ThoughtStance; label: string }[]

export const stanceCountOf = (topic: ArenaTopic, stance: ThoughtStance) =>
  ({ A: topic.stanceACount, B: topic.stanceBCount, DEPENDS: topic.stanceDependsCount })[stance]

/** In percent, as a whole number */
export const stancePercentOf = (topic: ArenaTopic, stance: ThoughtStance) =>
  topic.totalCount > 0 ? Math.round((stanceCountOf(topic, stance) / topic.totalCount) * 100) : 0
