import type { ReviewStatus } from '../../src/lib/api/segments.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { isPlausible, type Course, type Effort } from './efforts.ts'
import type { Segment } from './segments.ts'

/** What keeps an effort from the board, or has somebody look into it */

interface Review {
  status?: 'REPORTED' | 'APPEALED' | 'REVOKED' | 'APPROVED'
  /** Whose managers look into it */
  teamId?: number
  reason?: string | null
  /** When the owner said that it was them */
  confirmedAt?: number
}

const reviews = worldPart('segment-reviews', () => new Map<string, Review>())

const idOf = (effort: Effort) => effort.run?.activity.item.trainResult.id ?? null
const keyOf = ({ id }: Segment, trainResultId: number | null) => `${id}:${trainResultId}`

export const reviewOf = (world: World, segment: Segment, effort: Effort): Review | undefined =>
  reviews(world).get(keyOf(segment, idOf(effort)))

export function review(world: World, segment: Segment, trainResultId: number, change: Review) {
  const key = keyOf(segment, trainResultId)
  reviews(world).set(key, { ...reviews(world).get(key), ...change })
}

const DAY = 86_400_000
/** After that nobody doubts a record any more. */
const FRESH = 7 * DAY

/** Sample people say at once that it was them; whoever tries the app does it by hand. */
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

/** Why an effort isn't on the board; `record` is the best that all others came to, which only sure efforts beat. */
export function heldBy(
  world: World,
  course: Course,
  effort: Effort,
  record: () => number,
): ReviewStatus | null {
  const status = reviewOf(world, course.segment, effort)?.status
  if (status === 'APPROVED') return null
  if (status === 'REVOKED' || status === 'APPEALED') return status
  if (!isPlausible(course, effort.millis)) return 'IMPLAUSIBLE'
  return waits(world, course, effort) && effort.millis < record() ? 'PENDING' : null
}

export const isReported = (world: World, segment: Segment, effort: Effort) =>
  reviewOf(world, segment, effort)?.status === 'REPORTED'
