/*
 * Keeps, for each world, the legal texts that a person has agreed to, and reports or changes that
 * record. `consentsOf` reads through `hasAgreed`, while `decideConsent` checks a decision against
 * the current versions before it writes to the same map.
 */
import type { ConsentStatus, ConsentType } from '../src/lib/api/consents.ts'
import { AI_CONSENT_VERSION, PRIVACY_POLICY_VERSION, USER_AGREEMENT_VERSION } from '../src/lib/host/legal.ts'
import { sampleId } from './people.ts'
import { worldPart, type World } from './world.ts'

const currentVersions: Record<ConsentType, string> = {
  USER_AGREEMENT: USER_AGREEMENT_VERSION,
  PRIVACY_POLICY: PRIVACY_POLICY_VERSION,
  AI_DATA_PROCESSING: AI_CONSENT_VERSION,
}
/**
 * Doubles as the runtime list of valid types in `decideConsent`.
 */
const everything = Object.keys(currentVersions) as ConsentType[]

/** The texts that each person has agreed to. The newcomer begins without any, like every new account. */
const consents = worldPart('consents', () => {
  const longStanding = Object.values(sampleId).filter((id) => id !== sampleId.newcomer)
  // Each person needs a `Set` of their own, since `decideConsent` changes it in place.
  return new Map(longStanding.map((id) => [id, new Set(everything)]))
})

export const hasAgreed = (world: World, userId: number, type: ConsentType): boolean =>
  consents(world).get(userId)?.has(type) ?? false

export function consentsOf(world: World, userId: number): ConsentStatus {
  const of = (type: ConsentType) => ({ granted: hasAgreed(world, userId, type) })
  return {
    userAgreement: of('USER_AGREEMENT'),
    privacyPolicy: { ...of('PRIVACY_POLICY'), currentVersion: PRIVACY_POLICY_VERSION },
    aiDataProcessing: of('AI_DATA_PROCESSING'),
  }
}

/** Returns an error code, or null. */
export function decideConsent(
  world: World,
  userId: number,
  { type, version, granted }: { type: ConsentType; version: string; granted: unknown },
): string | null {
  if (!everything.includes(type) || typeof granted !== 'boolean') return 'invalid-request'
  // Withdrawing needs the current version as well, not just agreeing.
  if (version !== currentVersions[type]) return 'consent-version-outdated'
  // Someone without an entry, such as the newcomer, gets an empty set, which is stored below.
  const own = consents(world).get(userId) ?? new Set()
  if (granted) own.add(type)
  else own.delete(type)
  consents(world).set(userId, own)
  return null
}
