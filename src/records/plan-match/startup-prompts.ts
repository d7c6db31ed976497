import { ref } from 'vue'
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import type { DateKey } from '@/lib/time'
import { readStored, writeStored } from '@/lib/storage'

/** Which runs the app asks about by itself. */

/** How many days back the app asks about runs; 0 means that it never asks. */
export const STARTUP_CLAIM_DAY_OPTIONS = [3, 7, 14, 30, 0] as const
export const DEFAULT_STARTUP_CLAIM_DAYS = 7

const claimDaysKey = (userId: number) => `klvr.startup.claim-days.${userId}` as const

/** Counts the changes made by this page, so that `getStartupClaimDays` is reactive. */
const changes = ref(0)
export function getStartupClaimDays(userId: number): number {
  void changes.value
  const stored = readStored(claimDaysKey(userId))
  return STARTUP_CLAIM_DAY_OPTIONS.find((days) => String(days) === stored) ?? DEFAULT_STARTUP_CLAIM_DAYS
}

export function setStartupClaimDays(userId: number, days: number) {
  writeStored(claimDaysKey(userId), days === DEFAULT_STARTUP_CLAIM_DAYS ? null : String(days))
  changes.value += 1
}

const dayNumber = (date: DateKey | null | undefined) => Date.parse((date ?? '').slice(0, 10)) / 86_400_000

/** Today counts as the first day, the future not at all. */
export function isWithinClaimDays(
  activityDate: DateKey | null | undefined,
  days: number,
  today: DateKey,
): boolean {
  const age = dayNumber(today) - dayNumber(activityDate)
  return age >= 0 && age < days
}

/** False if the session was planned for the run's own day or linked automatically, or if the runner has decided */
export const isPlanMatchNotificationPending = (match: ActivityPlanMatch | null | undefined): boolean =>
  Boolean(match?.notificationPending && match.plan) &&
  !match!.confirmed &&
  !match!.changed &&
  match!.basis !== 'SAME_DAY' &&
  ['REVIEW', 'CHANGE'].includes(match!.band)
