/*
 * Builds profiles for the sample runners from their activities, calendar and body data, and keeps
 * one for each user of a world. `profileOf` fills a profile at its first reading and stores it, so
 * later activities don't change it. Saves merge into that stored profile, and `withLoadSource`
 * reads it to tell whether training loads are only rough. Users without a sample runner start with
 * nothing but an empty list of races.
 */
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { formatClock } from '../../src/lib/durations.ts'
import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { anchorStateOf, PERSONAL_BEST_FIELDS, profileFormOf } from '../../src/profile/form.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { RACE_DISTANCE_OPTIONS } from '../../src/training/races/race-goals.ts'
import { taskDistanceKm } from '../../src/training/workout/targets.ts'
import { sampleId, todayOf, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { bestEfforts } from '../runs/efforts.ts'
import { heartRateAt, raceEffortOver } from '../fitness.ts'
import { SAMPLE_RUNNERS, type SampleRunner } from '../runs/runners.ts'

export type StoredGoal = Record<string, unknown>
export type StoredProfile = AthleteProfile & { raceGoals: StoredGoal[] }

/** What can't be derived from activities */
const ABOUT: Partial<Record<SampleName, AthleteProfile>> = {
  runner: {
    birthDate: '1996-05-18',
    heightCm: 165,
    watchBrand: 'coros',
    lactateThreshold: { source: 'coros_estimated', kind: 'lt2' },
    strengthMetrics: { squatKg: 55, deadliftKg: 70 },
    trainingPreferences: { lsdTraining: 'yes', lsdStrategies: ['steady_lsd', 'mixed_marathon_pace'] },
  },
  veteran: {
    birthDate: '1979-10-03',
    heightCm: 174,
    watchBrand: 'coros',
    hrv: '58',
    lactateThreshold: { source: 'lab_test', kind: 'lt2' },
    strengthMetrics: { squatKg: 80, deadliftKg: 95 },
    personalBests: { '400m': '69.4' },
    trainingPreferences: { lsdTraining: 'yes', lsdStrategies: ['progressive', 'hilly'] },
  },
  captain: { birthDate: '1990-02-11', heightCm: 178, watchBrand: 'garmin' },
  admin: { birthDate: '1993-08-26', heightCm: 162, watchBrand: 'huawei' },
  // These two have no threshold pace.
  member: { birthDate: '1998-12-05', heightCm: 181, watchBrand: 'huawei', lactateThreshold: { pace: null } },
  rentian: { lactateThreshold: { pace: null } },
  friend: { birthDate: '1995-03-30', heightCm: 160, watchBrand: 'other_or_none' },
}

/**
 * The keys must match the `distance` names in `PERSONAL_BEST_FIELDS`: a distance that is missing
 * here gets no best time from activities.
 */
export const METRES: Record<string, number> = {
  '800m': 800,
  '1000m': 1000,
  '1500m': 1500,
  '5k': 5000,
  '10k': 10_000,
  halfMarathon: 21_097,
  marathon: 42_195,
}

/**
 * How many weeks ago these people last edited their profile, which therefore lacks later best times. All other profiles
 * are up to date.
 */
const WEEKS_UNTOUCHED: Partial<Record<SampleName, number>> = { member: 6, rentian: 2 }

export const roadRaceFields = (km: number) => {
  // Allows for less than 10 m of difference, so rounded distances still find their option. Without
  // a match, `raceType` is undefined and the distance stays as given.
  const option = RACE_DISTANCE_OPTIONS.ROAD.find((known) => Math.abs(known.km - km) < 0.01)
  return { raceCategory: 'ROAD', raceType: option?.label, distanceKm: option?.km ?? km }
}

/** A realistic target time, rounded up to full minutes */
const hopedFor = (km: number, threshold: number) =>
  formatClockDuration(Math.ceil((km * threshold) / raceEffortOver(km * 1000, threshold) / 60) * 60)

const goalOfSession =
  (threshold: number, today: DateKey) =>
  ({ date, details }: TrainSet): StoredGoal[] => {
    // Gives an empty list for sessions that aren't races, which `flatMap` then drops.
    if (!details?.raceGoalId) return []
    const km = taskDistanceKm(details.trainTask) ?? 0
    return [
      {
        goalId: details.raceGoalId,
        planRace: true,
        targetRaceName: details.name,
        targetRaceDate: date,
        scheduledTime: details.scheduledTime,
        ...roadRaceFields(km),
        ...(date >= today && { targetResult: hopedFor(km, threshold) }),
      },
    ]
  }

/** The only race goal of runners who have no races in their calendar */
function nextGoal({ races: { next, metres } }: SampleRunner, threshold: number, today: DateKey): StoredGoal {
  const km = metres[0]! / 1000
  // Six days after a Monday is a Sunday: with `next` at 2, the race is 20 days after this week's
  // Monday.
  return {
    goalId: 'race-next',
    targetRaceDate: shiftDateKey(mondayOf(today), next * 7 + 6),
    ...roadRaceFields(km),
    targetResult: hopedFor(km, threshold),
  }
}

function filledProfile(world: World, userId: number, name: SampleName, runner: SampleRunner): StoredProfile {
  const diary = diaryOf(world, userId)
  const today = todayOf(world, userId)
  const threshold = runner.threshold(1)
  const weeks = WEEKS_UNTOUCHED[name]
  // For `member`, whose last edit was 6 weeks ago, this is 42 days plus the index of today's
  // weekday. For up-to-date profiles the 12 days only set `updatedAt`, as all their activities
  // count.
  const untouched = weeks ? weekdayIndex(today) + weeks * 7 : 12
  const known = weeks
    ? diary.activities.filter((activity) => dayOf(activity) < shiftDateKey(today, -untouched))
    : diary.activities
  const { distances } = bestEfforts(known, today)
  const bests = PERSONAL_BEST_FIELDS.flatMap(({ distance }) => {
    // A distance that the runner has never covered has no best, and its field is left out rather
    // than set to null.
    const seconds = distances.find(({ distanceM }) => distanceM === METRES[distance])?.best?.elapsedSeconds
    return seconds ? [[distance, formatClockDuration(seconds)]] : []
  })
  const goals = diary.trainSets.flatMap(goalOfSession(threshold, today))
  // The order of the spreads decides who wins. A threshold in `ABOUT` goes over the derived one,
  // so `pace: null` removes the pace but keeps the heart rate. With best times it's the reverse:
  // those from activities replace the ones in `ABOUT`. Both objects are merged here because the
  // later key would otherwise drop what `ABOUT` has.
  return {
    id: userId,
    userId,
    updatedAt: new Date(world.now().getTime() - untouched * 86_400_000).toISOString(),
    ...ABOUT[name],
    weightKg: runner.body.kilograms,
    restingHeartRate: runner.body.restingHeartRate,
    maxHeartRate: runner.body.maxHeartRate,
    lactateThreshold: {
      pace: formatClock(threshold),
      heartRate: Math.round(heartRateAt(1, runner.body)),
      ...ABOUT[name]?.lactateThreshold,
    },
    personalBests: { ...ABOUT[name]?.personalBests, ...Object.fromEntries(bests) },
    raceGoals: goals.length ? goals : [nextGoal(runner, threshold, today)],
  }
}

const profiles = worldPart('athlete-profiles', () => new Map<number, StoredProfile>())
const sampleNames = new Map(Object.entries(sampleId).map(([name, id]) => [id, name as SampleName]))

/** A profile without `id` was never saved, but may have races. */
export function profileOf(world: World, userId: number): StoredProfile {
  let own = profiles(world).get(userId)
  if (!own) {
    const name = sampleNames.get(userId)
    const runner = name && SAMPLE_RUNNERS[name]
    own = runner ? filledProfile(world, userId, name, runner) : { userId, raceGoals: [] }
    // Empty profiles are stored, too, so each later call gets the same object.
    profiles(world).set(userId, own)
  }
  return own
}

/**
 * Replaces the whole profile and sets neither `id` nor `updatedAt`, unlike `saveProfile`.
 */
export function storeProfile(world: World, userId: number, profile: StoredProfile): StoredProfile {
  profiles(world).set(userId, profile)
  return profile
}

/** Afterwards the profile has an `id`, so it counts as saved. */
export function saveProfile(world: World, userId: number, changes: Partial<StoredProfile>) {
  const before = profileOf(world, userId)
  const updatedAt = world.now().toISOString()
  // `id` and `updatedAt` come last, so `changes` can't override them. Fields that `changes`
  // doesn't have, such as the races, stay.
  return storeProfile(world, userId, { ...before, ...changes, id: before.id ?? userId, updatedAt })
}

/** If the profile has nothing from which to derive the runner's paces, loads are only rough, and the records say so. */
export function withLoadSource(world: World, userId: number): (item: TrainResultItem) => TrainResultItem {
  const today = todayOf(world, userId)
  // Decided once, when the function is made: after a change of the profile, callers need a new
  // one.
  if (anchorStateOf(profileFormOf(profileOf(world, userId), today)) !== 'unknown') return (item) => item
  // Returns a copy, so the record itself keeps its source. Items that name no source stay as they
  // are.
  return (item) =>
    item.summary?.trainLoadThresholdSource
      ? { ...item, summary: { ...item.summary, trainLoadThresholdSource: 'missing' } }
      : item
}
