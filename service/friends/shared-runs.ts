import { canSeeRun, findActivity } from '../talk/cards.ts'
import type { World } from '../world.ts'
import { isRunSharedInChat } from './messages.ts'

/**
 * The run, if `from` may send it to `to`: `from`'s own run, one that both can see, or one that `to` has sent in this
 * chat, but never a private one
 */
export function runToShare(world: World, from: number, to: number, id: unknown) {
  const found = findActivity(world, id)
  if (!found || found.activity.item.trainResult.visibility === 'PRIVATE') return null
  const { ownerId, activity } = found
  const isSeenBy = (userId: number) => userId === ownerId || canSeeRun(world, userId, ownerId, activity)
  const isOpen =
    ownerId === from || (isSeenBy(from) && isSeenBy(to)) || isRunSharedInChat(world, from, to, found)
  return isOpen ? found : null
}
