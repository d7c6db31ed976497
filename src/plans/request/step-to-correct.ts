/** On which step the runner can correct what the service refused */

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

/** Null for any other error */
export function stepToCorrect(code: string): 1 | 2 | null {
  if (IN_AIM.includes(code)) return 1
  return IN_DAYS.includes(code) ? 2 : null
}
