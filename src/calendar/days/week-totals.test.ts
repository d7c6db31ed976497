/*
 * Follows one small period through summarizePeriod: activities 1 and 2 share session 7 and
 * activity 3 has none, so three activities make two completed sessions.
 */
import { expect, test } from 'vitest'
import { activity, plan } from '@/training/test-records'
import { summarizePeriod } from './week-totals'

test('two runs for one session count as one completed session, even if they took place a day later', () => {
  const forSession = { correspondingTrainSetId: 7, date: '2026-03-11T06:30:00+08:00' }
  const trainResults = [
    activity(1, forSession, { distance: 3 }),
    activity(2, forSession, { distance: 9 }),
    activity(3, { date: '2026-03-12T06:30:00+08:00' }, { distance: 5 }),
  ]
  // The day of session 7 counts as trained because its activities name it; nothing is matched to
  // 14 March.
  const soloTrainSets = [plan(7), plan(8, { date: '2026-03-14' })]
  expect(summarizePeriod({ soloTrainSets, teamTrainSets: [], trainResults })).toMatchObject({
    km: 17,
    completed: 2,
    plannedDays: 2,
    plannedDaysTrained: 1,
  })
})
