/*
 * Checks how logged strength sets relate to activities, planned sessions, feedback and the
 * summary. Entries go in through HTTP calls, while the tests also read the diary directly from the
 * service's world to pick suitable sessions and to see the effects. Expected values mostly depend
 * on the sample data, so tests compare with what was there before instead of using fixed counts.
 */
import { expect, test } from 'vitest'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { feedbackFormOf, feedbackFromForm } from '../../src/activity/feeling/answers.ts'
import type { TrainResultItem } from '../../src/lib/api/records.ts'
import type { StrengthLogPayload, StrengthRecord, StrengthSummary } from '../../src/lib/api/strength.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { sampleId, todayOf } from '../people.ts'
import { dayOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'

/**
 * One set has a volume of 6 × 60 = 360 kg.
 */
const set = {
  weightKg: 60,
  reps: 6,
  rpe: null,
  durationSec: null,
  restSec: 90,
  distanceM: null,
  rounds: null,
}
const squat = { exerciseId: null, name: '深蹲', nameZh: null, target: null, bodyPart: null, equipment: null }
/**
 * The draft id follows from the date, so two logs for one date count as the same draft unless
 * `changes` gives another id.
 */
const logOn = (date: string, changes: Partial<StrengthLogPayload> = {}): StrengthLogPayload => ({
  draftId: `draft-${date}`,
  date,
  startTime: '19:30',
  title: '下肢',
  kind: 'STRENGTH',
  durationMin: 45,
  rpe: 7,
  note: null,
  exercises: [{ ...squat, sets: [set, set] }],
  ...changes,
})

async function begin() {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  await call('GET', '/strength/records')
  // The service works on this same world, so the diary also shows what later calls change.
  const diary = diaryOf(service.world, sampleId.runner)
  const today = todayOf(service.world, sampleId.runner)
  const log = async (entry: object) =>
    call<{ trainResultId: number; alreadyThere: boolean }>('POST', '/strength/log', entry)
  const records = async (days = 28) =>
    (await call<StrengthRecord[]>('GET', `/strength/records?days=${days}`)).data
  return { call, diary, today, log, records }
}

test('a strength log is stored once, fulfils the session planned for its day, and is deleted with its activity', async () => {
  const { call, diary, today, log, records } = await begin()
  // Takes the last past strength session in the list that nobody fulfilled. The test needs the
  // sample data to contain one, within the 60 days read below.
  const missed = diary.trainSets
    .filter(
      (plan) =>
        plan.details?.activityType === 'STRENGTH' && plan.date < today && !plan.correspondingTrainResultId,
    )
    .at(-1)!
  const before = await records(60)
  const { data } = await log(logOn(missed.date))
  // The same date means the same draft id, so the other title doesn't make it a new log: the first
  // activity's id comes back.
  expect((await log(logOn(missed.date, { title: '又一次' }))).data).toEqual({ ...data, alreadyThere: true })
  expect(await records(60)).toHaveLength(before.length + 1)
  // Nothing in the log names the planned session; it is found by day and kind.
  expect(diary.trainSets.find(({ id }) => id === missed.id)).toMatchObject({
    correspondingTrainResultId: data.trainResultId,
    completionPercentage: 100,
  })
  // Only the activity is deleted. The log drops out of the records because its activity can't be
  // found any more, and the draft counts as not recorded for the same reason.
  await call('DELETE', `/statistic/train/${data.trainResultId}`)
  expect(await records(60)).toHaveLength(before.length)
  expect((await call('GET', `/strength/draft-status?draftId=draft-${missed.date}`)).data).toEqual({
    recorded: false,
    trainResultId: null,
  })
})

test('if a watch has recorded the strength session, the log’s sets and note are added to that activity, and earlier answers about it stay', async () => {
  const { call, diary, log, records } = await begin()
  // Sample logs reach back 26 weeks from this week's Monday, at most 188 days, so 200 days cover
  // them all.
  const known = new Set((await records(200)).map(({ trainResultId }) => trainResultId))
  // The sample data leaves some recorded sessions without sets; this picks the last of them.
  const bare = diary.activities
    .filter(({ item }) => item.trainResult.activityType === 'STRENGTH' && !known.has(item.trainResult.id))
    .at(-1)!
  const { id } = bare.item.trainResult
  // HARD is chosen because the log's effort of 7 would give OK by itself, so the check below
  // proves that the earlier answer wins.
  const felt = { ...feedbackFromForm(feedbackFormOf()), completionFeeling: 'HARD', illnessPresent: false }
  const pain = { painPresent: true, painLocations: ['右膝'], note: '深蹲时刺痛' }
  await call('PUT', `/statistic/activity-feedback/${id}`, { ...felt, ...pain, perceivedEffort: 5 })
  // The same id shows that the sets joined the recorded activity and no second one was made.
  expect((await log(logOn(dayOf(bare), { note: '换了杠铃' }))).data.trainResultId).toBe(id)
  // Only the effort changes, from 5 to the log's 7.
  expect((await call('GET', `/statistic/activity-feedback/${id}`)).data).toMatchObject({
    ...felt,
    ...pain,
    perceivedEffort: 7,
  })
  const { data } = await call<TrainResultItem>('GET', `/statistic/train/${id}`)
  expect(data.trainResult.description).toContain('换了杠铃')
})

test('an invalid strength log is refused, and the summary adds up the valid ones', async () => {
  const { call, today, log, records } = await begin()
  // Each entry breaks one rule: a date in the future, an effort above 10, an unknown kind, no
  // exercises.
  for (const wrong of [{ date: shiftDateKey(today, 1) }, { rpe: 11 }, { kind: 'YOGA' }, { exercises: [] }])
    expect((await log(logOn(today, wrong))).msg).toBe('invalid-request')
  await log(logOn(today))
  const { data } = await call<StrengthSummary>('GET', '/strength/summary?days=1')
  // The array must match in length too, so this also shows that none of the refused entries was
  // stored. The volume is 2 × 6 × 60 = 720 kg.
  expect(await records(1)).toMatchObject([{ totalSets: 2, volumeKg: 720 }])
  expect(data).toEqual({
    sessionCount: 1,
    totalSets: 2,
    totalVolumeKg: 720,
    topE1rm: [{ name: '深蹲', e1rmKg: 70 }],
    flags: [],
  })
})

test('a strength session that was typed in has no sets, but counts as training', async () => {
  const newcomer = clientFor(await startOwnService(), 'newcomer')
  const flags = async () => (await newcomer<StrengthSummary>('GET', '/strength/summary')).data.flags
  // Creates the activity without going through the strength log, so there are no sets to add up.
  const { data } = await newcomer<TrainResultItem>('POST', '/statistic/train/manual', {
    date: `${todayKey()}T07:00`,
    activityType: 'STRENGTH',
    durationSeconds: 1800,
  })
  expect(await flags()).toEqual([])
  await newcomer('DELETE', `/statistic/train/${data.trainResult.id}`)
  // With its only strength activity gone, the newcomer gets the flag that the typed-in session had
  // prevented.
  expect(await flags()).toHaveLength(1)
})
