import { expect, test } from 'vitest'
import { reactive, ref } from 'vue'
import { profileFormOf } from '../form'
import { RACE_TARGETS, useNextRace } from './next-race'

const today = ref('2026-12-23')
const [tenKm, half, marathon] = RACE_TARGETS

function begin(...raceGoals: object[]) {
  const form = reactive(profileFormOf({ raceGoals }, today.value))
  const races = () => form.raceGoals.map(({ targetRaceDate, raceType }) => [targetRaceDate, raceType])
  return { races, form, ...useNextRace(form, today) }
}

test('the first race is 14 weeks ahead, and each press moves it by one week', () => {
  const { races, aimFor, move, weeks } = begin()
  aimFor(half)
  expect(races()).toEqual([['2027-03-31', '半程马拉松']])
  move(1)
  expect(races()).toEqual([['2027-04-07', '半程马拉松']])
  for (let press = 0; press < 20; press++) move(-1)
  expect(weeks.value).toBe(2)
})

const spring = { targetRaceDate: '2027-01-27', raceType: '全程马拉松', targetResult: '3:05:00' }
const lastYear = { targetRaceDate: '2025-11-02', raceType: '全程马拉松' }

test('a stored race keeps its date with another distance, and gets its target back with its own', () => {
  const { races, form, aimFor, move, weeks, isOver } = begin(lastYear, spring)
  expect(weeks.value).toBe(5)
  expect(isOver(form.raceGoals[0]!, marathon)).toBe(true)
  aimFor(tenKm)
  expect(form.raceGoals[0]).toMatchObject({ raceType: '10公里', distanceKm: '', targetResult: '' })
  move(1)
  aimFor(marathon)
  expect(form.raceGoals[0]).toMatchObject({ ...spring, targetRaceDate: '2027-02-03' })
  expect(races()[1]).toEqual(['2025-11-02', '全程马拉松'])
})

test('giving up the next race keeps past ones, and choosing a distance again brings it back', () => {
  const { races, aimFor, giveUp } = begin(spring, lastYear)
  giveUp()
  giveUp()
  expect(races()).toEqual([['2025-11-02', '全程马拉松']])
  aimFor(marathon)
  expect(races()).toEqual([
    ['2027-01-27', '全程马拉松'],
    ['2025-11-02', '全程马拉松'],
  ])
})
