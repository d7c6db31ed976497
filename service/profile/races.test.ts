/*
 * Checks through the service's own API that calendar sessions of races follow the goals in the
 * profile. The steps build on each other: an unrelated change, then a new date, then a new
 * distance for the same race, with the calendar read again after each.
 */
import { expect, test } from 'vitest'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { buildProfilePayload, profileFormOf } from '../../src/profile/form.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'

test('saving the profile leaves races in the calendar as they are, except for what has changed about them', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const today = todayOf(service.world, sampleId.runner)
  const [from, to] = [-400, 200].map((days) => shiftDateKey(today, days))
  const races = async () =>
    (
      await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)
    ).data.soloTrainSets.filter(({ details }) => details?.raceGoalId)
  // Loads the profile afresh and sends the whole form back, as a change to one field must not
  // disturb the goals sent along with it.
  const save = async (change: (form: ReturnType<typeof profileFormOf>) => void) => {
    const { data } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
    const form = profileFormOf(data, today)
    change(form)
    await call('PUT', '/ai/athlete-profile', buildProfilePayload(form, data))
  }
  const before = await races()
  const next = before.find(({ date }) => date > today)!
  // Without past races in the sample, the comparisons below would say nothing about them.
  expect(before.filter(({ date }) => date < today).length).toBeGreaterThan(0)
  await save((form) => void (form.weightKg = '51'))
  expect(await races()).toEqual(before)

  const goal = (form: ReturnType<typeof profileFormOf>) =>
    form.raceGoals.find(({ extra }) => extra.goalId === next.details!.raceGoalId)!
  await save((form) => void (goal(form).targetRaceDate = shiftDateKey(next.date, 7)))
  // Only the date may differ: the session keeps its id, workout and pace, because the distance is
  // the same.
  const moved = { ...next, date: shiftDateKey(next.date, 7) }
  expect(await races()).toEqual(before.map((race) => (race === next ? moved : race)))
  // A workout that no longer fits the race's length is replaced by a plain one over 10 km, and the
  // pace range goes with it. The id stays, so the session can still be found.
  await save((form) => void Object.assign(goal(form), { raceType: '10km', distanceKm: '10' }))
  const [shorter] = (await races()).filter(({ id }) => id === next.id)
  expect(shorter!.details!.trainTask).toMatchObject({ targetValue: { value: 10, unit: 'KM' } })
  expect(shorter!.details!.paceRange).toBeUndefined()
})
