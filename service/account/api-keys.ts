import { createHash, randomBytes } from 'node:crypto'
import type { ApiScope, PublicApiKey } from '../../src/lib/api/connections.ts'
import { people } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** A key for somebody's own scripts. Of the key itself, only a hash and the first characters are stored. */
interface StoredKey extends PublicApiKey {
  userId: number
  hash: string
}

/** The latest first */
const apiKeys = worldPart('api-keys', () => [] as StoredKey[])

const hashOf = (key: string) => createHash('sha256').update(key).digest('hex')

export const apiKeysOf = (world: World, userId: number): PublicApiKey[] =>
  apiKeys(world)
    .filter((key) => key.userId === userId)
    .map(({ userId: _, hash: __, ...publicKey }) => publicKey)

const SCOPES: readonly unknown[] = ['user:read', 'team:read'] satisfies ApiScope[]
const LONGEST_NAME = 100
const SHOWN_LENGTH = 'strivon_api_'.length + 4

/** Why no key can be made from this input; null if one can */
export function keyFault({ name, scopes }: Record<string, unknown>): string | null {
  if (typeof name !== 'string' || !name.trim() || name.length > LONGEST_NAME) return 'invalid-key-name'
  const areScopes = Array.isArray(scopes) && scopes.length && scopes.every((scope) => SCOPES.includes(scope))
  return areScopes ? null : 'invalid-request'
}

/** Returns the key, which can't be read again later. */
export function makeApiKey(world: World, userId: number, name: string, scopes: ApiScope[]): string {
  const key = `strivon_api_${randomBytes(32).toString('base64url')}`
  const keys = apiKeys(world)
  keys.unshift({
    id: keys.length + 1,
    userId,
    hash: hashOf(key),
    name: name.trim(),
    keyPrefix: key.slice(0, SHOWN_LENGTH),
    scopes,
    active: true,
    createdAt: world.now().toISOString(),
  })
  return key
}

/** False if this person has no such key */
export function revokeApiKey(world: World, userId: number, id: number): boolean {
  const key = apiKeys(world).find((key) => key.id === id && key.userId === userId)
  if (key) key.active = false
  return key !== undefined
}

/** Undefined if the key is unknown or revoked, or if its owner's account was deleted */
export const findActiveApiKey = (world: World, key: string): StoredKey | undefined =>
  apiKeys(world).find(
    ({ hash, active, userId }) => active && hash === hashOf(key) && people(world).has(userId),
  )
