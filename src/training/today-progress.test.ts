/*
 * Checks how `todayProgress` adds up planned and finished training. One schedule builder supplies
 * today's plan and run together with entries of the neighbouring days, and the tests vary the
 * steps and the load methods.
 */
import { expect, test } from 'vitest'
import type { ScheduleData, TrainTaskNode } from '@/lib/api/records'
import { todayProgress } from './today-progress'

const today = '2026-12-23'

const step = (km: number, load: number, method: string): TrainTaskNode => ({
  targetType: 'LOAD',
  trainingTargets: [
    { type: 'DISTANCE', value: km, unit: 'KM' },
    { type: 'LOAD', value: load, method },
  ],
})

/**
 * The plan for the 24th and the run at 23:59 on the 22nd must not leak into any sum; their large
 * values would show at once.
 */
const day = (children: TrainTaskNode[], trainLoadMethod: string): ScheduleData => ({
  soloTrainSets: [
    { id: 1, date: today, details: { trainTask: { repeatance: 4, children } } },
    { id: 2, date: '2026-12-24', details: { trainTask: step(30, 300, 'HR') } },
  ],
  teamTrainSets: [],
  trainResults: [
    {
      trainResult: { id: 1, userId: 1, date: `${today}T06:30:00` },
      summary: { distance: 3.456, avgTrainLoad: 41.6, trainLoadMethod },
    },
    {
      trainResult: { id: 2, userId: 1, date: '2026-12-22T23:59:00' },
      summary: { distance: 9, avgTrainLoad: 90 },
    },
  ],
})

test('only today counts; the planned distance includes every repetition, the planned load each step only once', () => {
  // The distance is 4 × (1 + 0.5) = 6 km, but the load is 30 + 20 = 50 without the factor 4. What
  // was done is rounded: 3.456 to 3.46 and 41.6 to 42.
  expect(todayProgress(day([step(1, 30, 'HR'), step(0.5, 20, 'HR')], 'HR'), today)).toEqual({
    distance: 3.46,
    targetDistance: 6,
    load: 42,
    targetLoad: 50,
    loadTargetComparable: true,
  })
})

test('a planned load is no target if the runs were rated by another method', () => {
  expect(todayProgress(day([step(1, 30, 'PACE')], 'HR'), today)).toMatchObject({
    load: 42,
    targetLoad: 0,
    loadTargetComparable: false,
  })
  expect(todayProgress(null, today)).toEqual({ distance: 0, targetDistance: 0, load: 0, targetLoad: 0 })
})
