import { activityNamed, maySee } from '../talk/cards.ts'
import type { World } from '../world.ts'
import { wasSent } from './messages.ts'

/** A run that goes from one to the other: an own one, or one that both of them see. It isn't a private one. */
export function runToShare(world: World, from: number, to: number, id: unknown) {
  const found = activityNamed(world, id)
  if (!found || found.activity.item.trainResult.visibility === 'PRIVATE') return null
  const { ownerId, activity } = found
  const isSeenBy = (userId: number) => userId === ownerId || maySee(world, userId, ownerId, activity)
  const isOpen = ownerId === from || (isSeenBy(from) && isSeenBy(to)) || wasSent(world, from, to, found)
  return isOpen ? found : null
}
