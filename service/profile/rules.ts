/*
 * Checks a profile for impossible values and returns the code of the first fault, or null if there
 * is none. Simple fields come first, then the two heart rates against each other, then the
 * personal bests, which are read from the form's texts.
 */
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { PERSONAL_BEST_FIELDS, profileFormOf } from '../../src/profile/form.ts'
import { NUMBER_RULES } from '../../src/profile/rules.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'

/** Finds values that can't be true. */

const NUMBER_CODES = [
  ['age', 'invalid-age'],
  ['heightCm', 'invalid-height'],
  ['weightKg', 'invalid-weight'],
  ['restingHeartRate', 'invalid-resting-heart-rate'],
  ['maxHeartRate', 'invalid-max-heart-rate'],
] as const

/** In seconds, slightly faster than the world records */
const TOO_FAST: Record<string, number> = {
  '100m': 9.5,
  '200m': 19,
  '400m': 42.8,
  '800m': 100,
  '1000m': 131,
  '1500m': 205,
  '5k': 750,
  '10k': 1560,
  halfMarathon: 3380,
  marathon: 7150,
}
/** A time this many times as long as `TOO_FAST` is slower than walking. */
const SLOWEST = 8

/** Accepts plain seconds, too, such as 12.80. */
const secondsOf = (time: string) => (/^\d+(\.\d+)?$/.test(time) ? Number(time) : parseClockTime(time))

export function profileFault(profile: AthleteProfile, today: DateKey): string | null {
  if (profile.birthDate && profile.birthDate > today) return 'invalid-birth-date'
  for (const [field, code] of NUMBER_CODES) {
    const value = profile[field] ?? null
    const { min, max } = NUMBER_RULES[field]
    // The limits themselves are allowed, and missing values are skipped. Written as a negated
    // range, the condition also catches NaN, for which every comparison is false.
    if (value !== null && !(value >= min && value <= max)) return code
  }
  const { restingHeartRate, maxHeartRate } = profile
  if (restingHeartRate && maxHeartRate && maxHeartRate <= restingHeartRate) return 'invalid-heart-rate-range'
  const form = profileFormOf(profile, today)
  // An empty field passes, but a text that can't be read as a time is a fault, like a time out of
  // range. Both limits are exclusive: a 5k must take more than 750 and less than 6000 seconds.
  const wrong = PERSONAL_BEST_FIELDS.find(({ field, distance }) => {
    const seconds = form[field] && secondsOf(form[field])
    return (
      seconds !== '' && !(seconds && seconds > TOO_FAST[distance]! && seconds < TOO_FAST[distance]! * SLOWEST)
    )
  })
  return wrong ? `invalid-personal-best-${wrong.distance}` : null
}
