import { sharedErrorText } from '@/lib/requests/errors'

/** Which step holds what the service could not meet */

const IN_AIM = [
  'race-date-before-start-date',
  'race-project-required',
  'skeleton-span-too-long',
  'invalid-target-pace',
  'invalid-goal-weeks',
]
const IN_DAYS = [
  'invalid-weekly-trainable-days',
  'invalid-available-weekdays',
  'available-weekdays-exceed-trainable-days',
  'invalid-quality-weekdays',
  'quality-weekdays-exceed-trainable-days',
  'quality-weekdays-outside-available',
  'QUALITY_WEEKDAYS_VIOLATION',
  'CONSTRAINT_CONFLICT',
]

/** Null for what no change of the form would help */
export function stepToMend(problem: string): 1 | 2 | null {
  const isAmong = (codes: readonly string[]) => codes.some((code) => problem === sharedErrorText(code))
  if (isAmong(IN_AIM)) return 1
  // A conflict of days in the service's own words comes with a way out.
  return isAmong(IN_DAYS) || problem.includes('建议：') ? 2 : null
}
