/*
 * Checks the way from a stored profile to its form and back, the choice of what the paces are
 * based on, and the mistakes found in typed texts. The forms come from `profileFormOf` or from the
 * empty form with a few texts replaced, so the defaults are covered too. The day is fixed, so that
 * the rules about dates give the same result whenever the tests run.
 */
import { expect, test } from 'vitest'
import type { AthleteProfile } from '@/lib/api/profile'
import { anchorStateOf, buildProfilePayload, emptyProfileForm, profileFormOf } from './form'
import { profileMistakes } from './rules'

const TODAY = '2026-12-23'

test('a profile with old field names is read and saved under the present names, and stored values that the form lacks are kept', () => {
  const old: AthleteProfile = {
    organization: '江城跑团',
    birthDate: '1990-05-01T00:00:00Z',
    lactateThreshold: { lactateThresholdPace: '4:30', measuredOn: '2024-05-01' },
    strengthMetrics: { squat_kg: 60 },
    personalBests: { '5k': { rawInput: '19:30' }, half_marathon: '1:28:45', '3k': '11:20' },
    trainingPreferences: { lsd_training: 'yes', lsd_strategies: ['hilly', 7] },
    raceGoals: { targetRaceDate: '明年春天', raceType: '全程马拉松' },
  }
  const form = profileFormOf(old, TODAY)
  expect(form).toMatchObject({
    birthDate: '1990-05-01',
    lactateThresholdPace: '4:30',
    lactateThresholdKind: 'unknown',
    squatKg: '60',
    pb5k: '19:30',
    pbHalfMarathon: '1:28:45',
    lsdTraining: 'yes',
    lsdStrategies: ['hilly'],
  })
  // Full-width digits, as a Chinese keyboard can type them, must be saved as the number 52.
  form.restingHeartRate = '５２'
  expect(buildProfilePayload(form, old)).toMatchObject({
    organization: '江城跑团',
    restingHeartRate: 52,
    hrv: null,
    lactateThreshold: { pace: '4:30', kind: 'unknown', measuredOn: '2024-05-01' },
    strengthMetrics: { squatKg: 60 },
    personalBests: { '5k': '19:30', halfMarathon: '1:28:45', '3k': '11:20' },
    trainingPreferences: { lsdTraining: 'yes', lsdStrategies: ['hilly'] },
    raceGoals: [{ targetRaceDate: '明年春天', raceType: '全程马拉松' }],
  })
  // Saving an emptied form over the same profile shows what survives: `measuredOn` and the 3k
  // time, for which the form has no field, and the default `kind`. Sections without any value left
  // become null.
  const emptied = buildProfilePayload(emptyProfileForm(), old)
  expect(emptied.lactateThreshold).toEqual({ kind: 'unknown', measuredOn: '2024-05-01' })
  expect(emptied.personalBests).toEqual({ '3k': '11:20' })
  expect([emptied.strengthMetrics, emptied.trainingPreferences, emptied.raceGoals]).toEqual([
    null,
    null,
    null,
  ])
})

// A time over 800 m alone is no basis, one over 1500 m is, and a threshold pace wins over a best
// time.
test.each([
  [{ pb800m: '2:30' }, 'unknown'],
  [{ pb800m: '2:30', pb1500m: '5:20' }, 'performance'],
  [{ pb10k: '40:00', lactateThresholdPace: '4:10' }, 'threshold'],
])('in a profile with %o, the basis of the paces is: %s', (texts, state) => {
  expect(anchorStateOf({ ...emptyProfileForm(), ...texts })).toBe(state)
})

// `60.0` passes as a whole number, while `60.5` doesn't. Equal resting and maximum heart rates are
// already a mistake, and today is the last birth date allowed.
test.each([
  [{ weightKg: '62.5', restingHeartRate: '60.0', birthDate: TODAY }, {}],
  [{ heightCm: '261' }, { heightCm: '身高需要在 50-260 之间' }],
  [{ heightCm: '一米七' }, { heightCm: '身高需要在 50-260 之间' }],
  [{ restingHeartRate: '60.5' }, { restingHeartRate: '静息心率需要是 30-120 之间的整数' }],
  [{ restingHeartRate: '110', maxHeartRate: '110' }, { maxHeartRate: '最大心率需要高于静息心率' }],
  [{ birthDate: '2026-12-24' }, { birthDate: '出生日期不能晚于今天' }],
])('the form with %o has the mistakes %o', (texts, mistakes) => {
  const form = { ...emptyProfileForm(), ...texts }
  expect(profileMistakes(form, emptyProfileForm(), TODAY)).toEqual(mistakes)
})

test('a stored race may stay in the past, but cannot be moved to another past day', () => {
  const goal = (targetRaceDate: string) => ({ targetRaceDate, raceType: '10 公里', planRace: true })
  const formWith = (...dates: string[]) => profileFormOf({ raceGoals: dates.map(goal) }, TODAY)
  const stored = formWith('2026-11-01')
  expect(profileMistakes(stored, stored, TODAY)).toEqual({})
  // The indexes are those of the form, not of the input: the race without a date was given second,
  // but is found at index 0.
  expect(profileMistakes(formWith('2026-11-08', ''), stored, TODAY)).toEqual({
    'raceGoals.0.targetRaceDate': '请选择比赛日期',
    'raceGoals.1.targetRaceDate': '目标比赛日期不能早于今天',
  })
})
