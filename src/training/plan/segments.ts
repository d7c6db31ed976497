import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import { isWarmup } from '@/training/session/texts'
import { areStrides, stretchesOfSegment } from '@/training/workout/strides'
import { zoneNumber } from '@/training/workout/zone-names'

/** The role of each segment in a planned run, such as 热身 or 主课 */

export type StretchRole = '热身' | '主课' | '放松' | '过渡' | ''

export const isTechnique = ({ kind }: PlanSegment) => kind === 'technique'

/** Without the drills, which are shown beside the run */
export const segmentsOfRun = ({ segments }: Pick<AiPlanSession, 'segments'>): PlanSegment[] =>
  (segments ?? []).filter((segment) => !isTechnique(segment))

export const repeatsOf = ({ repeat }: PlanSegment) => Math.max(1, repeat ?? 1)

/** Strides count as work only if they are named so; otherwise the run before them would be a long warm-up. */
function withoutStrides(segments: readonly PlanSegment[]): readonly PlanSegment[] {
  const isRepeated = (segment: PlanSegment) => repeatsOf(segment) > 1
  const isNamed = segments.some((segment) => isRepeated(segment) && segment.segmentRole === 'work')
  const stretches = segments.flatMap((segment) => stretchesOfSegment(segment, isWarmup(segment)))
  return isNamed || !areStrides(stretches) ? segments : segments.filter((segment) => !isRepeated(segment))
}

/** The repeated segments and those named as work; or else the hardest of several, if no other is as hard */
function workOf(all: readonly PlanSegment[]): readonly PlanSegment[] {
  const segments = withoutStrides(all)
  const named = segments.filter((segment) => repeatsOf(segment) > 1 || segment.segmentRole === 'work')
  if (named.length || segments.length < 2) return named
  const hardest = Math.max(...segments.map(({ zone }) => zoneNumber(zone)))
  const those = segments.filter(({ zone }) => zoneNumber(zone) === hardest)
  return hardest > 0 && those.length === 1 ? those : []
}

/** The segments with the role 主课; may be empty */
export function mainWork(segments: readonly PlanSegment[]): PlanSegment[] {
  const roles = stretchRoles(segments)
  return segments.filter((_, index) => roles[index] === '主课')
}

/** The role of each segment */
export function stretchRoles(segments: readonly PlanSegment[]): StretchRole[] {
  const work = workOf(segments)
  const [first, last] = [segments.indexOf(work[0]!), segments.indexOf(work.at(-1)!)]
  return segments.map((segment, index) => {
    if (segment.kind === 'ordered-work' || segment.kind === 'recovery') return ''
    if (isWarmup(segment)) return '热身'
    if (segment.segmentRole === 'cooldown') return '放松'
    if (!work.length) return ''
    if (work.includes(segment)) return '主课'
    if (index < first) return '热身'
    return index > last ? '放松' : '过渡'
  })
}
