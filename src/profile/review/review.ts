import type { AthleteProfile } from '@/lib/api/profile'
import { readStored, writeStored } from '@/lib/storage'
import { momentMillis } from '@/lib/time'

/** Runners are asked to review a completed profile that wasn't changed or confirmed for 30 days. */

const REVIEWED_FOR_MS = 30 * 24 * 3_600_000

export function isProfileReviewDue(profile: AthleteProfile | null | undefined, now: Date): boolean {
  if (!profile?.id || profile.profileCompleted !== true) return false
  return now.getTime() >= momentMillis(profile.updatedAt) + REVIEWED_FOR_MS
}

/** A reminder that was closed without an answer stays away until the tab is closed or the profile changes. */
const dismissalKey = (userId: number) => `klvr.training-reminders.profile-dismissed.${userId}` as const

export const isProfileReminderDismissed = (userId: number, updatedAt: string): boolean =>
  readStored(dismissalKey(userId), 'session') === updatedAt

export const markProfileReminderDismissed = (userId: number, updatedAt: string) =>
  writeStored(dismissalKey(userId), updatedAt, 'session')
