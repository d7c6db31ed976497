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
  title: string | null
  snapshot: object
  createdAt: string
  updatedAt: string
}

const shares = worldPart('shares', () => new Map<string, Share>())

export const shareOf = (world: World, kind: string, id: number) => shares(world).get(`${kind} ${id}`)

/** What was shown before stays at its address. */
export function publish(
  world: World,
  { kind, id, ...shown }: Pick<Share, 'kind' | 'id' | 'userId' | 'title' | 'snapshot'>,
): Share {
  const updatedAt = world.now().toISOString()
  const { token, createdAt } = shareOf(world, kind, id) ?? { token: randomUUID(), createdAt: updatedAt }
  const share = { token, kind, id, ...shown, isEnabled: true, createdAt, updatedAt }
  shares(world).set(`${kind} ${id}`, share)
  return share
}

/** Nothing stays of whoever has closed the account. */
export const shareAt = (world: World, token: string) =>
  [...shares(world).values()].find(
    (share) => share.token === token && share.isEnabled && people(world).has(share.userId),
  )
