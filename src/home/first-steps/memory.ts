import { readStored, writeStored } from '@/lib/storage'

/** What this device stores about a runner's first steps */

const REGISTERED = 'klvr.onboarding.pending-registration'
const skippedKey = (userId: number) => `klvr.onboarding.gate-skipped.${userId}` as const

/** Call it with the new account's name, by which home recognises the runner later. */
export function rememberPendingRegistration(name: string) {
  if (name.trim()) writeStored(REGISTERED, name.trim())
}

/** True only at the first call after the registration */
export function consumePendingRegistration(name: string | undefined): boolean {
  const isNew = Boolean(name?.trim()) && readStored(REGISTERED) === name!.trim()
  if (isNew) writeStored(REGISTERED, null)
  return isNew
}

export const isOnboardingGateSkipped = (userId: number) => Boolean(readStored(skippedKey(userId)))
export const markOnboardingGateSkipped = (userId: number) =>
  writeStored(skippedKey(userId), new Date().toISOString())
