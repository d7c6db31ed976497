import { isNativeApp } from './native'
import { readStored, writeStored } from '../storage'

/** The legal texts in force. The service only accepts consent to these versions. */
export const USER_AGREEMENT_VERSION = '2026-11-14'
export const PRIVACY_POLICY_VERSION = '2026-11-29'
/** Data processing by AI needs a separate consent. */
export const AI_CONSENT_VERSION = '2026-11-13'

const FIRST_LAUNCH_KEY = 'klvr.firstLaunchPrivacyVersion'

const isDay = (version: string) => /^\d{4}-\d{2}-\d{2}$/.test(version)

export function isVersionAtLeast(stored: string | null | undefined, required: string): boolean {
  if (!stored) return false
  return isDay(stored) && isDay(required) ? stored >= required : stored === required
}

export const laterVersion = (stored: string | null | undefined, next: string): string =>
  stored && isDay(stored) && isDay(next) && stored > next ? stored : next

/** The native app asks at every start, even before the sign-in, until the current privacy policy is accepted. */
export const needsFirstLaunchPrivacy = () =>
  isNativeApp() && !isVersionAtLeast(readStored(FIRST_LAUNCH_KEY), PRIVACY_POLICY_VERSION)

export function recordFirstLaunchPrivacy(version = PRIVACY_POLICY_VERSION) {
  writeStored(FIRST_LAUNCH_KEY, laterVersion(readStored(FIRST_LAUNCH_KEY), version))
}
