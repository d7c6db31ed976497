import { isRecord } from '../../src/lib/checks.ts'
import type { AthleteProfile, PaceReading } from '../../src/lib/api/profile.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { isDateKey, type DateKey } from '../../src/lib/time.ts'
import { toHalfWidth } from '../../src/lib/typed-text.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { anchorStateOf, PERSONAL_BESTS, profileFormOf } from '../../src/profile/form.ts'
import { NUMBER_RULES } from '../../src/profile/rules.ts'
import { asRecordList, raceGoalDistanceKm, raceGoalFormRow } from '../../src/training/races/race-goals.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { isRun } from '../training/activity.ts'
import { keepProfile, profileOf, type StoredGoal, type StoredProfile } from '../training/athlete-profile.ts'
import { diaryOf, replace, type Diary } from '../training/diary.ts'
import { orvPowerOf, orvPowerTable } from '../training/orv-power.ts'
import { anchorPromptOf, undisturbed } from '../training/pace-anchor.ts'

// ---- What can't be true ----

const NUMBER_CODES = [
  ['age', 'invalid-age'],
  ['heightCm', 'invalid-height'],
  ['weightKg', 'invalid-weight'],
  ['restingHeartRate', 'invalid-resting-heart-rate'],
  ['maxHeartRate', 'invalid-max-heart-rate'],
] as const

/** Seconds that nobody has run, a little below the world's best */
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
/** Times the world's best: slower than walking */
const SLOWEST = 8

/** 12.80 is a time as well. */
const secondsOf = (time: string) => (/^\d+(\.\d+)?$/.test(time) ? Number(time) : parseClockTime(time))

function refusalOf(profile: AthleteProfile, today: DateKey): string | null {
  if (profile.birthDate && profile.birthDate > today) return 'invalid-birth-date'
  for (const [field, code] of NUMBER_CODES) {
    const value = profile[field] ?? null
    const { min, max } = NUMBER_RULES[field]
    if (value !== null && !(value >= min && value <= max)) return code
  }
  const { restingHeartRate, maxHeartRate } = profile
  if (restingHeartRate && maxHeartRate && maxHeartRate <= restingHeartRate) return 'invalid-heart-rate-range'
  const form = profileFormOf(profile, today)
  const wrong = PERSONAL_BESTS.find(({ field, distance }) => {
    const seconds = form[field] && secondsOf(form[field])
    return (
      seconds !== '' && !(seconds && seconds > TOO_FAST[distance]! && seconds < TOO_FAST[distance]! * SLOWEST)
    )
  })
  return wrong ? `invalid-personal-best-${wrong.distance}` : null
}

// ---- What the profile says about itself ----

function answerWith(c: ServiceContext, profile: StoredProfile) {
  const world = c.get('world')
  const today = todayOf(world, userOf(c))
  const anchor = anchorStateOf(profileFormOf(profile, today))
  const isAnchored = anchor !== 'unknown'
  const isStale = isAnchored && anchorPromptOf(world, userOf(c)).candidates.length > 0
  const lastRun = diaryOf(world, userOf(c)).activities.filter(isRun).at(-1)
  const watchThreshold = lastRun?.outings[0]?.threshold ?? null
  return ok<AthleteProfile>(c, {
    ...profile,
    profileCompleted: profile.id !== undefined && isAnchored,
    paceAnchorSource: isAnchored ? anchor : 'missing',
    planPaceAnchorReady: isAnchored,
    ...(isAnchored && {
      capability_state: { has_anchor: true, evidence_gap_type: isStale ? 'stale_reference' : 'none' },
    }),
    orvPower: orvPowerOf(profile, today, { watchThreshold, isStale }),
  })
}

// ---- Races in the calendar ----

/** A race stands there as a session of its own. */
function putInCalendar(diary: Diary, goal: StoredGoal) {
  const session = diary.trainSets.find(({ details }) => details?.raceGoalId === goal.goalId)
  const date = String(goal.targetRaceDate)
  const details: TrainSetDetails = {
    setType: 'SINGLE',
    activityType: 'RUN',
    purpose: '比赛',
    ...session?.details,
    raceGoalId: String(goal.goalId),
    name: String(goal.targetRaceName ?? goal.raceType),
    scheduledTime: goal.scheduledTime ? String(goal.scheduledTime) : null,
    trainTask: {
      kind: 'SINGLE',
      name: '比赛',
      targetType: 'DISTANCE',
      targetValue: {
        targetType: 'DISTANCE',
        value: raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0,
        unit: 'KM',
      },
    },
  }
  if (session) replace(diary.trainSets, session, { ...session, date, details })
  else diary.trainSets.push({ id: diary.nextTrainSetId++, ownerId: diary.userId, date, details })
}

/** Past races stay where they were run, whatever becomes of the goal. */
function followGoals(
  diary: Diary,
  before: readonly StoredGoal[],
  now: readonly StoredGoal[],
  today: DateKey,
) {
  const known = new Set(before.map((goal) => JSON.stringify(goal)))
  for (const goal of now)
    if (goal.planRace && isDateKey(goal.targetRaceDate) && !known.has(JSON.stringify(goal)))
      putInCalendar(diary, goal)
  const kept = new Set(now.map(({ goalId }) => goalId))
  const given = before.filter(({ goalId }) => !kept.has(goalId)).map(({ goalId }) => goalId)
  diary.trainSets = diary.trainSets.filter(
    ({ date, details }) => date < today || !details?.raceGoalId || !given.includes(details.raceGoalId),
  )
}

// ---- Paces in words ----

/** 4:30 and its like are clear; 4.30 and 430 may mean something else. */
function readingOf(typed: string): PaceReading {
  const text = toHalfWidth(typed)
    .replaceAll(/\s|\/?(km|公里|千米)$|秒$/gi, '')
    .replaceAll(/分钟?/g, ':')
  const clear = parseClockTime(text)
  const loose = /^(\d{1,2})\.?([0-5]\d)$/.exec(text)
  const seconds = clear ?? (loose ? Number(loose[1]) * 60 + Number(loose[2]) : 0)
  const readable = seconds >= 120 && seconds <= 720
  const canonical = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  return { readable, canonical: readable ? canonical : null, ambiguous: readable && clear === null }
}

const routes: Routes = (api) => {
  const ownProfile = (c: ServiceContext) => profileOf(c.get('world'), userOf(c))

  api.get('/ai/athlete-profile', requireUser, (c) => answerWith(c, ownProfile(c)))

  api.put('/ai/athlete-profile', requireUser, async (c) => {
    const body = await c.req.json()
    if (!isRecord(body)) return refuse(c, 'invalid-request')
    const world = c.get('world')
    const before = ownProfile(c)
    const today = todayOf(world, userOf(c))
    const refusal = refusalOf(body, today)
    if (refusal) return refuse(c, refusal)
    const raceGoals = asRecordList(body.raceGoals)
    followGoals(diaryOf(world, userOf(c)), before.raceGoals, raceGoals, today)
    const profile = {
      ...before,
      ...body,
      id: before.id ?? userOf(c),
      updatedAt: world.now().toISOString(),
      raceGoals,
    }
    return answerWith(c, keepProfile(world, userOf(c), profile))
  })

  api.post('/ai/athlete-profile/confirm-current', requireUser, (c) => {
    const updatedAt = c.get('world').now().toISOString()
    return answerWith(c, keepProfile(c.get('world'), userOf(c), { ...ownProfile(c), updatedAt }))
  })

  // ---- A run that says more than the profile ----

  api.get('/ai/athlete-profile/pace-anchor-prompt', requireUser, (c) =>
    ok(c, anchorPromptOf(c.get('world'), userOf(c))),
  )
  api.post('/ai/athlete-profile/pace-anchor-prompt/confirm', requireUser, async (c) => {
    const world = c.get('world')
    const { distanceKey, trainResultId } = await c.req.json()
    const chosen = anchorPromptOf(world, userOf(c)).candidates.find(
      (one) => one.distanceKey === distanceKey && one.trainResultId === trainResultId,
    )
    if (!chosen) return refuse(c, 'pace-anchor-candidate-not-found', 404)
    const profile = ownProfile(c)
    keepProfile(world, userOf(c), {
      ...profile,
      id: profile.id ?? userOf(c),
      updatedAt: world.now().toISOString(),
      personalBests: { ...profile.personalBests, [chosen.distanceKey]: chosen.durationText },
    })
    return ok(c)
  })
  api.post('/ai/athlete-profile/pace-anchor-prompt/dismiss', requireUser, (c) => {
    undisturbed(c.get('world')).add(userOf(c))
    return ok(c)
  })

  api.get('/ai/athlete-profile/orv-power-table', requireUser, (c) => ok(c, { rows: orvPowerTable() }))
  api.get('/ai/athlete-profile/pace-reading', requireUser, (c) => ok(c, readingOf(c.req.query('text') ?? '')))

  api.put('/ai/athlete-profile/races/:goalId', requireUser, async (c) => {
    const body = await c.req.json()
    if (!isRecord(body) || !isDateKey(body.targetRaceDate)) return refuse(c, 'invalid-request')
    const goal = { ...body, goalId: c.req.param('goalId') }
    const { raceGoals } = ownProfile(c)
    const stored = raceGoals.find(({ goalId }) => goalId === goal.goalId)
    if (stored) replace(raceGoals, stored, goal)
    else raceGoals.push(goal)
    putInCalendar(diaryOf(c.get('world'), userOf(c)), goal)
    return ok(c, goal)
  })
}

export default routes
