import { expect, test } from 'vitest'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { kilometresOf } from '../runs/activity.ts'
import { glanceAt, runsOfDays } from './glance.ts'
import { halvesOf } from './runs.ts'

test('a run that ends in a car is told without the drive', () => {
  const runs = runsOfDays(glanceAt(createWorld(), sampleId.runner), 21)
  const drivenKm = ({ entry, activity }: (typeof runs)[number]) =>
    kilometresOf(activity) - (entry.distanceKm ?? 0)
  const driven = runs.filter((run) => drivenKm(run) > 0.1)
  expect(driven.map((run) => drivenKm(run).toFixed(1))).toEqual(['2.6'])
  const { entry } = driven[0]!
  // All that is told of it agrees.
  const { first, second } = halvesOf(driven[0]!)!
  expect(entry.paceSecondsPerKm).toBeCloseTo((first.pace! + second.pace!) / 2, 0)
  expect(entry.heartRate).toBeGreaterThan(first.heartRate!)
  expect(entry.heartRate).toBeLessThan(second.heartRate!)
})
