/*
 * Presses the buttons of the guided race step through `useNextRace` and reads the result from the
 * form, which it changes in place. The form is reactive, as in a component, so `race` and `weeks`
 * follow each change.
 */
import { expect, test } from 'vitest'
import { reactive, ref } from 'vue'
import { profileFormOf } from '../form'
import { NEXT_RACE_DISTANCES, useNextRace } from './next-race'

const today = ref('2026-12-23')
/**
 * Taken by position, so these names depend on the order of `NEXT_RACE_DISTANCES`.
 */
const [tenKm, half, marathon] = NEXT_RACE_DISTANCES

function begin(...raceGoals: object[]) {
  const form = reactive(profileFormOf({ raceGoals }, today.value))
  const races = () => form.raceGoals.map(({ targetRaceDate, raceType }) => [targetRaceDate, raceType])
  return { races, form, ...useNextRace(form, today) }
}

test('a new race is 14 weeks ahead, and each press moves it by a week, but never closer than two weeks', () => {
  const { races, aimFor, move, weeks } = begin()
  aimFor(half)
  expect(races()).toEqual([['2027-03-31', '半程马拉松']])
  move(1)
  expect(races()).toEqual([['2027-04-07', '半程马拉松']])
  // The race is 15 weeks ahead here, so twenty presses would lead into the past; those that would
  // go below two weeks do nothing.
  for (let press = 0; press < 20; press++) move(-1)
  expect(weeks.value).toBe(2)
})

const spring = { targetRaceDate: '2027-01-27', raceType: '全程马拉松', targetResult: '3:05:00' }
const lastYear = { targetRaceDate: '2025-11-02', raceType: '全程马拉松' }

test('if the runner changes the distance of a stored race, its date stays, and its target returns with the original distance', () => {
  const { races, form, aimFor, move, weeks, isOver } = begin(lastYear, spring)
  // The past race was given first, but `find` skips it; 2027-01-27 is 35 days ahead, which makes 5
  // weeks.
  expect(weeks.value).toBe(5)
  expect(isOver(form.raceGoals[0]!, marathon)).toBe(true)
  aimFor(tenKm)
  expect(form.raceGoals[0]).toMatchObject({ raceType: '10公里', distanceKm: '', targetResult: '' })
  move(1)
  aimFor(marathon)
  expect(form.raceGoals[0]).toMatchObject({ ...spring, targetRaceDate: '2027-02-03' })
  expect(races()[1]).toEqual(['2025-11-02', '全程马拉松'])
})

test('a race that the runner gave up comes back when they choose a distance again, and past races always stay', () => {
  const { races, aimFor, giveUp } = begin(spring, lastYear)
  giveUp()
  // The second press finds no race ahead and must not replace the remembered one with an empty
  // list.
  giveUp()
  expect(races()).toEqual([['2025-11-02', '全程马拉松']])
  aimFor(marathon)
  expect(races()).toEqual([
    ['2027-01-27', '全程马拉松'],
    ['2025-11-02', '全程马拉松'],
  ])
})
