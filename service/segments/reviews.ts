import type { ReviewStatus } from '../../src/lib/api/segments.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { defaultCourse, isPlausible, plausibleEffortsOf, type Course, type Effort } from './efforts.ts'
import { segmentWithId, type Segment } from './segments.ts'

/** What keeps an effort from the board, or makes somebody check it */

interface Review {
  status?: 'PENDING' | 'APPEALED' | 'REVOKED' | 'APPROVED'
  /** A teammate doubts it. That changes nothing on the board until a manager decides. */
  isReported?: boolean
  /** The team whose managers check it */
  teamId?: number
  reason?: string | null
  /** When the runner confirmed that it was their own run */
  confirmedAt?: number
}

/** The time is in the key because a run and a drive over the segment can be in the same activity. */
const keyOf = ({ id }: Segment, { run, millis }: Effort) =>
  `${id}:${run?.activity.item.trainResult.id ?? null}:${millis}`

/** The segment on which 林越 still has to confirm her latest time */
const ASKED_ON = 14

const reviews = worldPart('segment-reviews', (world) => {
  const segment = segmentWithId(world, ASKED_ON)!
  const last = plausibleEffortsOf(world, sampleId.runner, defaultCourse(segment)).at(-1)
  return new Map<string, Review>(last && [[keyOf(segment, last), { status: 'PENDING' }]])
})

export const reviewOf = (world: World, segment: Segment, effort: Effort): Review | undefined =>
  reviews(world).get(keyOf(segment, effort))

export function saveEffortReview(world: World, segment: Segment, effort: Effort, change: Review) {
  const key = keyOf(segment, effort)
  reviews(world).set(key, { ...reviews(world).get(key), ...change })
}

const DAY = 86_400_000
/** Older records don't have to be confirmed any more. */
const FRESH = 7 * DAY

/** All sample people but 林越 confirm their records automatically; she does it by hand, so that it can be tried. */
const confirmsAlone = (userId: number) =>
  userId !== sampleId.runner && (Object.values(sampleId) as number[]).includes(userId)

function waits(world: World, { segment }: Course, effort: Effort): boolean {
  const now = world.now().getTime()
  const achievedAt = effort.startedAt + effort.millis
  if (!effort.run || achievedAt < segment.createdAt || now - achievedAt > FRESH) return false
  const confirmedAt = confirmsAlone(effort.userId)
    ? achievedAt
    : (reviewOf(world, segment, effort)?.confirmedAt ?? Infinity)
  return now < confirmedAt + DAY
}

/** Why an effort isn't on the board, or null. A new one that is faster than `record` has to be confirmed first. */
export function reviewStatusFor(
  world: World,
  course: Course,
  effort: Effort,
  record: () => number,
): ReviewStatus | null {
  const { status, confirmedAt = Infinity } = reviewOf(world, course.segment, effort) ?? {}
  if (status === 'APPROVED') return null
  if (status === 'PENDING') return world.now().getTime() < confirmedAt + DAY ? status : null
  if (status === 'REVOKED' || status === 'APPEALED') return status
  if (!isPlausible(course, effort.millis)) return 'IMPLAUSIBLE'
  return waits(world, course, effort) && effort.millis < record() ? 'PENDING' : null
}

export const isReported = (world: World, segment: Segment, effort: Effort) =>
  reviewOf(world, segment, effort)?.isReported === true

/** A decision stands until somebody reports the effort, or its runner appeals. */
export function isDecided(world: World, segment: Segment, effort: Effort): boolean {
  const { status, isReported: isDoubted } = reviewOf(world, segment, effort) ?? {}
  return !isDoubted && (status === 'APPROVED' || status === 'REVOKED')
}
