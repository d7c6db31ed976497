/*
 * Checks the planned rest of a week with one session half done, one missed, two on the same day
 * and one after the end.
 */
import { expect, test } from 'vitest'
import { buildTrainingEntries } from '@/training/entries/entries'
import { activity, plan, today } from '@/training/test-records'
import { plannedRemainder } from './planned-week'
import type { WeekBucket } from '@/training/load/training-weeks'

/**
 * Gives 5 minutes and a load of 10 per kilometre.
 */
const weeks = [{ km: 40, minutes: 200, load: 400 }] as WeekBucket[]
const km = (value: number) => ({
  category: '有氧',
  trainTask: { targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } },
})

test('the rest of the week contains what is left of a session that was cut short, but no missed session', () => {
  const entries = buildTrainingEntries(
    [activity(1, { date: `${today}T07:00:00+08:00`, correspondingTrainSetId: 12 })],
    [
      plan(11, { date: '2026-03-10', details: km(8) }),
      plan(12, { date: today, details: km(10), completionPercentage: 50 }),
      plan(13, { date: '2026-03-14', details: km(20) }),
      plan(14, { date: '2026-03-14', details: km(4) }),
      plan(15, { date: '2026-03-16', details: km(8) }),
    ],
    today,
  )
  // Half of today's 10 km and the 20 and 4 km of the 14th make 29 km, hence 145 minutes. Today
  // already has an activity, so only the 14th counts as a day.
  const rest = plannedRemainder(entries, today, weeks, '2026-03-15')
  expect(rest).toMatchObject({ km: 29, minutes: 145, load: 290, daysTrained: 1, kmBy: { aerobic: 29 } })
  expect(rest.byDay.get('2026-03-14')).toEqual({ purpose: 'aerobic', km: 24, minutes: 120, load: 240 })
})
