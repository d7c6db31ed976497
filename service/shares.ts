import { randomUUID } from 'node:crypto'
import { people } from './people.ts'
import { worldPart, type World } from './world.ts'

/** What a runner shows to anybody who has the link; `snapshot` is from when the link was made or last updated. */
export interface Share {
  token: string
  kind: string
  /** The id of what is shown; only unique within its kind */
  id: number
  userId: number
  isEnabled: boolean
  /** People who open this link to a team's session may also join the team. */
  letsIn: boolean
  title: string | null
  snapshot: object
  createdAt: string
  updatedAt: string
}

const shares = worldPart('shares', () => new Map<string, Share>())

type Shown = Pick<Share, 'kind' | 'id' | 'userId'>
/** The key contains the runner, because each member shares a team's session with a link of their own. */
const keyOf = ({ kind, id, userId }: Shown) => `${kind} ${id} ${userId}`

export const shareOf = (world: World, shown: Shown) => shares(world).get(keyOf(shown))

/** If it was shared before, the link stays the same. */
export function publishShare(
  world: World,
  { letsIn = false, ...shown }: Shown & Pick<Share, 'title' | 'snapshot'> & { letsIn?: boolean },
): Share {
  const updatedAt = world.now().toISOString()
  const { token, createdAt } = shareOf(world, shown) ?? { token: randomUUID(), createdAt: updatedAt }
  const share = { token, ...shown, letsIn, isEnabled: true, createdAt, updatedAt }
  shares(world).set(keyOf(shown), share)
  return share
}

/** Closes a link, for instance because its content was deleted or made private. False if there was none. */
export function unpublishShare(world: World, shown: Shown): boolean {
  const share = shareOf(world, shown)
  if (share) share.isEnabled = false
  return Boolean(share)
}

/** Links of deleted accounts no longer work. */
export const shareAt = (world: World, token: string) =>
  [...shares(world).values()].find(
    (share) => share.token === token && share.isEnabled && people(world).has(share.userId),
  )
