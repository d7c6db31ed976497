/*
 * Holds the limits for profile fields, the check of a whole form against them, and the texts for
 * the service's refusals. `profileMistakes` collects its findings by field name, so a form can
 * show each one beside its input. Refusals carry a field as well where one is to blame. Some texts
 * are shared, so the same mistake reads alike whether the form or the service finds it.
 */
import type { DateKey } from '@/lib/time'
import { validateRaceGoal } from '@/training/races/race-goals'
import { parseOptionalNumber, PERSONAL_BEST_FIELDS, type AthleteProfileForm, type ProfileField } from './form'

/** Mistakes in the profile: those that the form finds before it is sent, and the service's error codes */

interface NumberRule {
  label: string
  min: number
  max: number
  isWhole?: true
}

/**
 * Both limits are allowed values. `satisfies` checks the entries but keeps their exact keys, from
 * which `NumericProfileField` is derived.
 */
export const NUMBER_RULES = {
  age: { label: '年龄', min: 1, max: 120, isWhole: true },
  heightCm: { label: '身高', min: 50, max: 260 },
  weightKg: { label: '体重', min: 20, max: 300 },
  restingHeartRate: { label: '静息心率', min: 30, max: 120, isWhole: true },
  maxHeartRate: { label: '最大心率', min: 100, max: 240, isWhole: true },
  lactateThresholdHeartRate: { label: '乳酸阈值心率', min: 30, max: 240, isWhole: true },
  squatKg: { label: '深蹲重量', min: 0, max: 500 },
  deadliftKg: { label: '硬拉重量', min: 0, max: 500 },
} satisfies Partial<Record<ProfileField, NumberRule>>
type NumericProfileField = keyof typeof NUMBER_RULES

const BIRTH_DATE_AHEAD = '出生日期不能晚于今天'
const HEART_RATES_CROSSED = '最大心率需要高于静息心率'

/**
 * Returns empty text if there is nothing to report, which includes a field that parses to null. An
 * age of 30.5 is within 1-120 but still gets the message about whole numbers.
 */
function numberMistake(field: NumericProfileField, form: AthleteProfileForm): string {
  const { label, min, max, isWhole }: NumberRule = NUMBER_RULES[field]
  const value = parseOptionalNumber(form[field])
  if (value === null || (value >= min && value <= max && (!isWhole || Number.isInteger(value)))) return ''
  return isWhole ? `${label}需要是 ${min}-${max} 之间的整数` : `${label}需要在 ${min}-${max} 之间`
}

/** The keys are names of fields; for races, they are like `raceGoals.0.targetRaceDate`. */
type ProfileMistakes = Partial<Record<string, string>>
/**
 * The index is the goal's position in the form's list, so a key is valid only while that order
 * stands.
 */
export const raceMistakeKey = (index: number) => `raceGoals.${index}.targetRaceDate`

/** Past race dates are only accepted if they are already stored. */
export function profileMistakes(
  form: AthleteProfileForm,
  stored: AthleteProfileForm,
  today: DateKey,
): ProfileMistakes {
  const mistakes: ProfileMistakes = {}
  // An empty birth date sorts before any other text and so is no mistake; today itself is allowed
  // too.
  if (form.birthDate > today) mistakes.birthDate = BIRTH_DATE_AHEAD

  // Dates are compared with those of all stored goals, not by position, so an old race stays valid
  // when goals are reordered or removed.
  const storedDates = new Set(stored.raceGoals.map(({ targetRaceDate }) => targetRaceDate))
  for (const [index, goal] of form.raceGoals.entries()) {
    const { targetRaceDate: date, extra } = goal
    const isMovedBack = date && date < today && !storedDates.has(date)
    // A past date is reported first. Otherwise the goal is validated only if `planRace` is exactly
    // true, and a false or empty result means no mistake.
    const mistake = isMovedBack
      ? '目标比赛日期不能早于今天'
      : extra.planRace === true && validateRaceGoal(goal)
    if (mistake) mistakes[raceMistakeKey(index)] = mistake
  }

  for (const field of Object.keys(NUMBER_RULES) as NumericProfileField[]) {
    const mistake = numberMistake(field, form)
    if (mistake) mistakes[field] = mistake
  }
  const resting = parseOptionalNumber(form.restingHeartRate)
  const max = parseOptionalNumber(form.maxHeartRate)
  // Both rates are rounded first: 110.4 over 110.2 is refused, since both become 110. This runs
  // after the loop, so its message replaces a range mistake already noted for the maximum.
  if (resting !== null && max !== null && Math.round(max) <= Math.round(resting))
    mistakes.maxHeartRate = HEART_RATES_CROSSED
  return mistakes
}

// ---- What the service refuses ----

export const PROFILE_REFUSALS: Record<string, { text: string; field?: ProfileField }> = {
  'invalid-birth-date': { text: BIRTH_DATE_AHEAD, field: 'birthDate' },
  'invalid-training-start': { text: '开始训练日期不合理' },
  'invalid-age': { text: '年龄需要在 1-120 之间', field: 'age' },
  'invalid-height': { text: '身高需要在 50-260 cm 之间', field: 'heightCm' },
  'invalid-weight': { text: '体重需要在 20-300 kg 之间', field: 'weightKg' },
  'invalid-resting-heart-rate': { text: '静息心率需要在 30-120 之间', field: 'restingHeartRate' },
  'invalid-max-heart-rate': { text: '最大心率需要在 100-240 之间', field: 'maxHeartRate' },
  'invalid-heart-rate-range': { text: HEART_RATES_CROSSED, field: 'maxHeartRate' },
  'empty-athlete-profile-response': { text: '档案保存结果不完整，请刷新训练档案确认' },
  'request-failed': { text: '训练档案保存失败，请稍后重试' },
  ...Object.fromEntries(
    PERSONAL_BEST_FIELDS.map(({ field, distance, fullName }) => [
      `invalid-personal-best-${distance}`,
      { text: `${fullName}成绩不合理`, field },
    ]),
  ),
}
/**
 * Only the texts by code, for callers that don't need to know the field.
 */
export const PROFILE_ERROR_TEXTS = Object.fromEntries(
  Object.entries(PROFILE_REFUSALS).map(([code, { text }]) => [code, text]),
)
