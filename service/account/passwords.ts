/*
 * Keeps a salted scrypt hash per person and checks passwords against it. The map holds promises,
 * so a new hash can be stored before it is ready, and a check simply waits for it.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { SAMPLE_PASSWORD, sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

interface PasswordHash {
  salt: Buffer
  key: Buffer
}

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) =>
    scrypt(password, salt, 32, (error, key) => (error ? reject(error) : resolve(key))),
  )

async function hashOf(password: string): Promise<PasswordHash> {
  const salt = randomBytes(16)
  return { salt, key: await derive(password, salt) }
}

/** The hash of the password with which all sample people begin, made when it is first needed */
let sampleHash: Promise<PasswordHash> | undefined

const hashes = worldPart('passwords', () => {
  // Shared by all worlds, so the slow derivation runs once. Changing a password replaces one map
  // entry and leaves this hash as it is.
  sampleHash ??= hashOf(SAMPLE_PASSWORD)
  return new Map(Object.values(sampleId).map((id) => [id, sampleHash]))
})

export async function isPasswordOf(world: World, userId: number, password: unknown): Promise<boolean> {
  const hash = await hashes(world).get(userId)
  if (!hash || typeof password !== 'string') return false
  // Both keys have 32 bytes; `timingSafeEqual` throws if the lengths differ.
  return timingSafeEqual(hash.key, await derive(password, hash.salt))
}

export function setPassword(world: World, userId: number, password: string) {
  hashes(world).set(userId, hashOf(password))
}
