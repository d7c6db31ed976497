import { randomInt } from 'node:crypto'
import { worldPart, type World } from '../world.ts'

/** A six-digit code for an e-mail address. No mail is sent: the code is printed in the service's log. */
interface SentCode {
  purpose: string
  address: string
  code: string
  sentAt: number
  attempts: number
  used: boolean
}

const MINUTE = 60_000
const COOL_DOWN = MINUTE
const VALID_FOR = 10 * MINUTE
const SENDS_PER_HOUR = 5
const ATTEMPTS = 5

/** Oldest first */
export const sentCodes = worldPart('codes', () => [] as SentCode[])

const codesFor = (world: World, purpose: string, address: string) =>
  sentCodes(world).filter((sent) => sent.purpose === purpose && sent.address === address)

/** Sends a code and returns null, or returns why it is too soon for another one. */
export function sendCode(world: World, purpose: string, address: string): string | null {
  const now = world.now().getTime()
  const earlier = codesFor(world, purpose, address)
  if (earlier.some(({ sentAt }) => sentAt > now - COOL_DOWN)) return 'verification-code-cooldown'
  if (earlier.filter(({ sentAt }) => sentAt > now - 60 * MINUTE).length >= SENDS_PER_HOUR) {
    return 'verification-code-hourly-limit'
  }
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  sentCodes(world).push({ purpose, address, code, sentAt: now, attempts: 0, used: false })
  console.info(`E-mail to ${address}: ${code} is your code (${purpose})`)
  return null
}

/**
 * Checks `code` against the latest one that was sent, and uses that up if they match. Returns what is wrong, or null.
 */
export function redeemCode(world: World, purpose: string, address: string, code: unknown): string | null {
  if (typeof code !== 'string' || !code.trim()) return 'verification-code-required'
  const sent = codesFor(world, purpose, address).at(-1)
  if (!sent || sent.used) return 'invalid-code'
  if (sent.sentAt <= world.now().getTime() - VALID_FOR) return 'code-expired'
  if (sent.attempts >= ATTEMPTS) return 'too-many-attempts'
  if (sent.code !== code.trim()) {
    sent.attempts += 1
    return 'invalid-code'
  }
  sent.used = true
  return null
}
