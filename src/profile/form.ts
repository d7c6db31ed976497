/*
 * Converts a stored profile into the flat texts of a form, and the form back into a profile to
 * save. `profileFormOf` accepts present and old key names, while `buildProfilePayload` writes the
 * present ones. Saving needs the stored profile again beside the form, because values that the
 * form can't edit are taken from there. `EMPTY_TEXTS` gives the names, types and defaults of the
 * text fields, and `PERSONAL_BEST_FIELDS` links the best times in the form to their stored
 * distances in both directions.
 */
import type { AthleteProfile } from '@/lib/api/profile'
import { isRecord, trimmedTextOrNull } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { parseTypedNumber } from '@/lib/typed-text'
import { raceGoalsFromProfile, raceGoalsPayload, type RaceGoalForm } from '@/training/races/race-goals'
import { snakeCase } from '@/training/zones/anchors'

/** The profile as its form edits it, mostly as texts, and the way back to what the service stores. */

const EMPTY_TEXTS = {
  contact: '',
  watchBrand: '',
  age: '',
  birthDate: '',
  heightCm: '',
  weightKg: '',
  restingHeartRate: '',
  maxHeartRate: '',
  hrv: '',
  lactateThresholdPace: '',
  lactateThresholdHeartRate: '',
  lactateThresholdSource: '',
  lactateThresholdKind: 'unknown',
  squatKg: '',
  deadliftKg: '',
  pb100m: '',
  pb200m: '',
  pb400m: '',
  pb800m: '',
  pb1000m: '',
  pb1500m: '',
  pb5k: '',
  pb10k: '',
  pbHalfMarathon: '',
  pbMarathon: '',
  lsdTraining: '',
  lsdTrainingTime: '',
  easyLongRunPace: '',
}

/**
 * A field added to `EMPTY_TEXTS` gets its type here and its place in `PROFILE_FIELDS`.
 * `profileFormOf` starts from the empty form, so a field that it doesn't read stays at its default
 * without a type error.
 */
export type ProfileTexts = typeof EMPTY_TEXTS
export type ProfileField = keyof ProfileTexts
export interface AthleteProfileForm extends ProfileTexts {
  lsdStrategies: string[]
  raceGoals: RaceGoalForm[]
}

export const PROFILE_FIELDS = Object.keys(EMPTY_TEXTS) as ProfileField[]
/**
 * A function rather than a constant, so that each form gets its own two lists.
 */
export const emptyProfileForm = (): AthleteProfileForm => ({
  ...EMPTY_TEXTS,
  lsdStrategies: [],
  raceGoals: [],
})

/**
 * `field` is the key in the form, `distance` the key under `personalBests` in the stored profile.
 */
const best = (field: ProfileField, distance: string, label: string, fullName = label) => ({
  field,
  distance,
  label,
  fullName,
})
/**
 * Reading and saving both go through this list. A stored distance that isn't in it, such as `3k`,
 * doesn't reach the form, but is kept when the profile is saved.
 */
export const PERSONAL_BEST_FIELDS = [
  best('pb5k', '5k', '5 公里'),
  best('pb10k', '10k', '10 公里'),
  best('pbHalfMarathon', 'halfMarathon', '半马', '半程马拉松'),
  best('pbMarathon', 'marathon', '全马', '全程马拉松'),
  best('pb100m', '100m', '100 米'),
  best('pb200m', '200m', '200 米'),
  best('pb400m', '400m', '400 米'),
  best('pb800m', '800m', '800 米'),
  best('pb1000m', '1000m', '1000 米'),
  best('pb1500m', '1500m', '1500 米'),
]
/**
 * Accepts any string, and gives undefined for a field that holds no best time.
 */
export const personalBestFieldOf = (field: string) => PERSONAL_BEST_FIELDS.find((one) => one.field === field)

/** The best times from which the service can calculate the threshold */
const ANCHOR_BESTS = ['pb1500m', 'pb5k', 'pb10k', 'pbHalfMarathon', 'pbMarathon'] as const
/**
 * Only asks whether something is typed, not whether it is a valid time; spaces alone don't count.
 */
export const anchorBestsIn = (form: ProfileTexts) => ANCHOR_BESTS.filter((field) => form[field].trim())

/** The fields that can change how the service rates the runner */
export const ANCHOR_FIELDS: readonly ProfileField[] = [
  'lactateThresholdPace',
  'lactateThresholdSource',
  'lactateThresholdKind',
  ...PERSONAL_BEST_FIELDS.map(({ field }) => field),
]

/** What all paces are calculated from */
export type AnchorState = 'threshold' | 'performance' | 'unknown'
/**
 * The order of the checks is the order of precedence: with a threshold pace of 4:10 and a 10 km
 * time of 40:00, the result is `threshold`.
 */
export function anchorStateOf(form: ProfileTexts): AnchorState {
  if (form.lactateThresholdPace.trim()) return 'threshold'
  return anchorBestsIn(form).length ? 'performance' : 'unknown'
}

// ---- From what is stored ----

type Stored = Record<string, unknown>

/**
 * A section that is absent or no record reads as an empty one, so the lookups in it need no checks
 * of their own.
 */
const sectionOf = (value: unknown): Stored => (isRecord(value) ? value : {})

/** Empty for an absent value and for NaN */
export const profileFieldText = (value: unknown): string =>
  value === null || value === undefined || Number.isNaN(value) ? '' : String(value).trim()

/**
 * Takes the first key whose value is neither null nor undefined. An empty text counts as found: `{
 * pace: '', lactateThresholdPace: '4:30' }` gives an empty text, not the old value.
 */
const firstText = (section: Stored, ...keys: string[]) =>
  profileFieldText(keys.map((key) => section[key]).find((value) => value !== null && value !== undefined))

/**
 * The order decides which one is shown: the raw input comes before the canonical value.
 */
const BEST_TEXT_KEYS = ['rawInput', 'raw_input', 'canonicalValue', 'canonical_value']
/**
 * A best time can be stored as a plain value or as a record: `'19:30'` and `{ rawInput: '19:30' }`
 * both give `19:30`.
 */
const bestText = (value: unknown) =>
  isRecord(value) ? firstText(value, ...BEST_TEXT_KEYS) : profileFieldText(value)

/**
 * These fields have the same name in the profile and the form, and need nothing but
 * `profileFieldText`. `birthDate` isn't among them because it is also cut to its day.
 */
const SAME_IN_BOTH = [
  'contact',
  'watchBrand',
  'age',
  'heightCm',
  'weightKg',
  'restingHeartRate',
  'maxHeartRate',
  'hrv',
] as const

export function profileFormOf(profile: AthleteProfile, today: DateKey): AthleteProfileForm {
  const threshold = sectionOf(profile.lactateThreshold)
  const strength = sectionOf(profile.strengthMetrics)
  const bests = sectionOf(profile.personalBests)
  const habits = sectionOf(profile.trainingPreferences)
  // Tries the present name first and then its old form, for example `lsdTraining` and then
  // `lsd_training`.
  const habit = (key: string) => firstText(habits, key, snakeCase(key))
  const strategies = habits.lsdStrategies ?? habits.lsd_strategies
  // The empty form comes first, so a field has a value even if nothing after it sets one. Ten
  // characters of the birth date are kept: `1990-05-01T00:00:00Z` becomes `1990-05-01`. Entries of
  // `lsdStrategies` that are no text are dropped.
  return {
    ...emptyProfileForm(),
    ...Object.fromEntries(SAME_IN_BOTH.map((field) => [field, profileFieldText(profile[field])])),
    birthDate: profileFieldText(profile.birthDate).slice(0, 10),
    lactateThresholdPace: firstText(threshold, 'pace', 'lactateThresholdPace'),
    lactateThresholdHeartRate: firstText(threshold, 'heartRate', 'lactateThresholdHeartRate'),
    lactateThresholdSource: firstText(threshold, 'source'),
    lactateThresholdKind: firstText(threshold, 'kind') || 'unknown',
    squatKg: firstText(strength, 'squatKg', 'squat_kg'),
    deadliftKg: firstText(strength, 'deadliftKg', 'deadlift_kg'),
    ...Object.fromEntries(
      PERSONAL_BEST_FIELDS.map(({ field, distance }) => [
        field,
        bestText(bests[distance] ?? bests[snakeCase(distance)]),
      ]),
    ),
    lsdTraining: habit('lsdTraining'),
    lsdTrainingTime: habit('lsdTrainingTime'),
    easyLongRunPace: habit('easyLongRunPace'),
    lsdStrategies: Array.isArray(strategies) ? strategies.filter((code) => typeof code === 'string') : [],
    raceGoals: raceGoalsFromProfile(profile.raceGoals, today),
  }
}

// ---- To what is stored ----

/** Null for an empty text, NaN for one that is no number. */
export const parseOptionalNumber = (text: string) => (text.trim() ? parseTypedNumber(text) : null)

/**
 * Rounds a parsed 60.4 to 60. Null stays null, and NaN passes through `Math.round` unchanged.
 */
const wholeIn = (text: string) => {
  const number = parseOptionalNumber(text)
  return number === null ? null : Math.round(number)
}

/**
 * The number 0, false and NaN don't count as blank.
 */
const isBlank = (value: unknown) =>
  value === null ||
  value === undefined ||
  (typeof value === 'string' && !value.trim()) ||
  (Array.isArray(value) && !value.length)

/** Keeps stored values that the form doesn't have, and drops the old names of those that it has. */
function mergeProfileSection(stored: unknown, values: Stored, oldKeys: readonly string[]): Stored | null {
  // The values of the form come last and replace stored ones even if they are blank; only then are
  // blank ones removed. This is how emptying a field deletes its stored value. If blank values
  // were removed before the merge, the stored value would come back.
  const merged = Object.entries({ ...sectionOf(stored), ...values }).filter(
    ([key, value]) => !isBlank(value) && !oldKeys.includes(key),
  )
  // A section with nothing left is null rather than an empty record.
  return merged.length ? Object.fromEntries(merged) : null
}

/**
 * Top-level values that the form lacks are copied from `stored`, with null in place of undefined.
 * The old names passed for each section have to cover those that `profileFormOf` reads, or a value
 * would be saved under two names and an emptied field could return from the old one. An empty
 * `kind` becomes `unknown`, so an emptied form still saves a threshold section.
 */
export function buildProfilePayload(form: AthleteProfileForm, stored: AthleteProfile): AthleteProfile {
  const { lsdTraining, lsdStrategies, lsdTrainingTime, easyLongRunPace } = form
  return {
    organization: stored.organization ?? null,
    contact: trimmedTextOrNull(form.contact),
    watchBrand: trimmedTextOrNull(form.watchBrand),
    watchAccount: stored.watchAccount ?? null,
    age: wholeIn(form.age),
    birthDate: trimmedTextOrNull(form.birthDate),
    heightCm: parseOptionalNumber(form.heightCm),
    weightKg: parseOptionalNumber(form.weightKg),
    trainingStart: stored.trainingStart ?? null,
    sportBackground: stored.sportBackground ?? null,
    restingHeartRate: wholeIn(form.restingHeartRate),
    maxHeartRate: wholeIn(form.maxHeartRate),
    hrv: trimmedTextOrNull(form.hrv),
    lactateThreshold: mergeProfileSection(
      stored.lactateThreshold,
      {
        pace: form.lactateThresholdPace.trim(),
        heartRate: wholeIn(form.lactateThresholdHeartRate),
        source: form.lactateThresholdSource,
        kind: form.lactateThresholdKind || 'unknown',
      },
      ['lactateThresholdPace', 'lactateThresholdHeartRate'],
    ),
    strengthMetrics: mergeProfileSection(
      stored.strengthMetrics,
      { squatKg: parseOptionalNumber(form.squatKg), deadliftKg: parseOptionalNumber(form.deadliftKg) },
      ['squat_kg', 'deadlift_kg'],
    ),
    injuryStatus: stored.injuryStatus ?? null,
    injurySite: stored.injurySite ?? null,
    personalBests: mergeProfileSection(
      stored.personalBests,
      Object.fromEntries(PERSONAL_BEST_FIELDS.map(({ field, distance }) => [distance, form[field].trim()])),
      ['half_marathon'],
    ),
    paceAbility: stored.paceAbility ?? null,
    trainingPreferences: mergeProfileSection(
      stored.trainingPreferences,
      {
        lsdTraining,
        lsdStrategies,
        lsdTrainingTime: lsdTrainingTime.trim(),
        easyLongRunPace: easyLongRunPace.trim(),
      },
      ['lsd_training', 'lsd_strategies', 'lsd_training_time', 'easy_long_run_pace'],
    ),
    raceGoals: raceGoalsPayload(form.raceGoals),
  }
}

// ---- Summaries of sections ----

const joined = (separator: string, ...pieces: [text: string, write: (text: string) => string][]) =>
  pieces.flatMap(([text, write]) => (text.trim() ? write(text.trim()) : [])).join(separator)

/**
 * An empty text drops its piece together with the separator: with a height of 170 and no weight,
 * `basics` is `170 cm`, and with neither it is empty.
 */
export const profileSectionSummaries = (form: ProfileTexts) => ({
  threshold: joined(
    ' · ',
    [form.lactateThresholdPace, (pace) => `${pace}/km`],
    [form.lactateThresholdHeartRate, (rate) => `${rate} bpm`],
  ),
  basics: joined(' · ', [form.heightCm, (cm) => `${cm} cm`], [form.weightKg, (kg) => `${kg} kg`]),
  heartRate: joined(
    ' / ',
    [form.restingHeartRate, (rate) => `静息 ${rate}`],
    [form.maxHeartRate, (rate) => `最大 ${rate}`],
  ),
})
