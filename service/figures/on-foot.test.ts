import { expect, test } from 'vitest'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { kilometresOf } from '../runs/activity.ts'
import { glanceAt, runsOfDays } from './glance.ts'
import { halvesOf } from './runs.ts'
import { hopesDone } from './done-already.ts'

const world = createWorld()

test('a run that ends in a car is told without the drive, and counted with it', () => {
  const runs = runsOfDays(glanceAt(world, sampleId.runner), 21)
  const driven = runs.filter(({ recorded }) => recorded)
  expect(driven).toHaveLength(1)
  const [run] = driven
  const { entry, recorded, activity } = run!
  expect(recorded!.distanceKm! - entry.distanceKm!).toBeCloseTo(2.6, 1)
  expect(recorded!.distanceKm).toBe(kilometresOf(activity))
  // All that is told of it agrees.
  const { first, second } = halvesOf(run!)!
  expect(entry.paceSecondsPerKm).toBeCloseTo((first.pace! + second.pace!) / 2, 0)
  expect(entry.heartRate).toBeGreaterThan(first.heartRate!)
  expect(entry.heartRate).toBeLessThan(second.heartRate!)
})

test('a time that was run once is no hope any more, over its own distance', () => {
  const isDone = (question: string, name: keyof typeof sampleId = 'veteran') =>
    hopesDone(glanceAt(world, sampleId[name], { question }))
  expect(isDone('我能跑进330吗')).toBe(true)
  expect(isDone('10公里能跑进45分钟吗')).toBe(true)
  expect(isDone('全马能跑进2小时30分吗')).toBe(false)
  expect(isDone('我能跑进330吗', 'newcomer')).toBe(false)
})
