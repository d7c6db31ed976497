import type { Activity } from '../runs/activity.ts'
import { activityNamed, maySee } from '../talk/cards.ts'
import type { World } from '../world.ts'
import { saidBetween, type Said } from './messages.ts'

/** Runs that go from one to the other, whatever else their runners show */

interface Found {
  ownerId: number
  activity: Activity
}
const isPrivate = ({ activity }: Found) => activity.item.trainResult.visibility === 'PRIVATE'

/** Its runner has sent it to the other: from then on both can look at it, and speak about it. */
const wasSent = (world: World, one: number, other: number, { ownerId, activity }: Found) =>
  saidBetween(world, one, other).some(
    (said) =>
      said.from === ownerId && !said.isRecalled && said.activity?.activityId === activity.item.trainResult.id,
  )

/** An own run, or one that both of them see */
export function runToShare(world: World, from: number, to: number, id: unknown): Found | null {
  const found = activityNamed(world, id)
  if (!found || isPrivate(found)) return null
  const { ownerId, activity } = found
  const isSeenBy = (userId: number) => userId === ownerId || maySee(world, userId, ownerId, activity)
  const isOpen = ownerId === from || (isSeenBy(from) && isSeenBy(to)) || wasSent(world, from, to, found)
  return isOpen ? found : null
}

/** As long as its runner doesn't keep it to themselves */
export function runInMessage(world: World, userId: number, message: Said): Activity | null {
  const { from, to, activity, segment } = message
  const found = activityNamed(world, (activity ?? segment?.activity)?.activityId)
  if (!found) return null
  if (found.ownerId === userId) return found.activity
  const isOpen =
    !isPrivate(found) &&
    (wasSent(world, from, to, found) || maySee(world, userId, found.ownerId, found.activity))
  return isOpen ? found.activity : null
}
