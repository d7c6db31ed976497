/*
 * Builds calendar days from test records with `runnerCalendar` and checks the length of each
 * session's bar. A run and the planned session it belongs to must not both count in full.
 */
import { expect, test } from 'vitest'
import { runnerCalendar } from '@/training/days/runner-calendar'
import { activity, plan, runner, today } from '@/training/test-records'
import { barKm } from './season-bars'

const details = { trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } } }
const date = '2026-03-10'

test.each([
  ['half of its session', 4, 5, 50, [4, 4]],
  ['almost all of it', 7.8, 5, 97, [7.8]],
  ['a session to which nobody has linked it', 7.8, null, null, [7.8]],
])('a run that was %s isn’t drawn twice in the season', (_, distance, planId, completionPercentage, bars) => {
  // The plan is for 8 km. After 4 km, the other 4 are still drawn; after 7.8 km, the 0.2 left are
  // under the 1 km limit, so that bar is 0 and `filter(Boolean)` drops it.
  const { sessions } = runnerCalendar(
    {
      trainResults: [activity(1, { date, correspondingTrainSetId: planId }, { distance })],
      soloTrainSets: [plan(5, { date, details, completionPercentage })],
      teamTrainSets: [],
    },
    today,
    { id: runner, joined: '' },
  ).day(date)
  expect(sessions.map(barKm).filter(Boolean)).toEqual(bars)
})

test('a very short session is drawn as long as nothing was run for it', () => {
  const short = { trainTask: { targetType: 'DISTANCE', targetValue: { value: 0.8, unit: 'KM' } } }
  const source = {
    trainResults: [],
    soloTrainSets: [plan(5, { date: today, details: short })],
    teamTrainSets: [],
  }
  const { sessions } = runnerCalendar(source, today, { id: runner, joined: '' }).day(today)
  // 0.8 km is also under that limit, but the limit applies only to sessions that were begun.
  expect(sessions.map(barKm)).toEqual([0.8])
})
