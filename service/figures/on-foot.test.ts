/*
 * Checks on the sample runner's last 21 days that a recorded drive affects a run's total but not
 * its halves.
 */
import { expect, test } from 'vitest'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { kilometresOf } from '../runs/activity.ts'
import { glanceAt, runsOfDays } from './glance.ts'
import { halvesOf } from './runs.ts'

test('if the watch kept recording in the car, the halves of the run leave out the drive, but the run’s distance includes it', () => {
  const runs = runsOfDays(glanceAt(createWorld(), sampleId.runner), 21)
  const paceGap = (run: (typeof runs)[number]) => {
    const { first, second } = halvesOf(run)!
    // Seconds per kilometre: halves at 360 and 350 against 340 overall give 15, above the
    // threshold of 5.
    return (first.pace! + second.pace!) / 2 - run.entry.paceSecondsPerKm!
  }
  const driven = runs.filter((run) => halvesOf(run) && paceGap(run) > 5)
  expect(driven).toHaveLength(1)
  expect(driven[0]!.entry.distanceKm).toBeCloseTo(kilometresOf(driven[0]!.activity), 1)
})
