import { randomUUID } from 'node:crypto'
import { people } from './people.ts'
import { worldPart, type World } from './world.ts'

/** What runners show to people without an account, as it was when the link was made or made anew. */
export interface Share {
  token: string
  kind: string
  /** Of what is shown, within its kind */
  id: number
  userId: number
  isEnabled: boolean
  /** Whoever follows the link to a team's session may join the team, too. */
  letsIn: boolean
  title: string | null
  snapshot: object
  createdAt: string
  updatedAt: string
}

const shares = worldPart('shares', () => new Map<string, Share>())

type Shown = Pick<Share, 'kind' | 'id' | 'userId'>
/** Each member shows a team's session by a link of their own. */
const keyOf = ({ kind, id, userId }: Shown) => `${kind} ${id} ${userId}`

export const shareOf = (world: World, shown: Shown) => shares(world).get(keyOf(shown))

/** What was shown before stays at its address. */
export function publish(
  world: World,
  { letsIn = false, ...shown }: Shown & Pick<Share, 'title' | 'snapshot'> & { letsIn?: boolean },
): Share {
  const updatedAt = world.now().toISOString()
  const { token, createdAt } = shareOf(world, shown) ?? { token: randomUUID(), createdAt: updatedAt }
  const share = { token, ...shown, letsIn, isEnabled: true, createdAt, updatedAt }
  shares(world).set(keyOf(shown), share)
  return share
}

/** What it showed is gone, or nobody else's business any more. False where there was none. */
export function unpublish(world: World, shown: Shown): boolean {
  const share = shareOf(world, shown)
  if (share) share.isEnabled = false
  return Boolean(share)
}

/** Nothing stays of whoever has closed the account. */
export const shareAt = (world: World, token: string) =>
  [...shares(world).values()].find(
    (share) => share.token === token && share.isEnabled && people(world).has(share.userId),
  )
