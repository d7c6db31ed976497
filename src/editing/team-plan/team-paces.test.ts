/*
 * Checks how a team's paces get into a workout and out again, using plain workout objects and a
 * lookup function for the paces. The first test fills, refills and strips them; the second follows
 * a picked pace from the workout into the finished task.
 */
import { expect, test } from 'vitest'
import { defaultQuickRun, type QuickRunWorkout } from '../run/quick-run'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { containsPace, pickedPaces, withoutTeamPaces, withTeamPaces } from './team-paces'

const usual = { fast: 230, slow: 240 }
const own = { fast: 220, slow: 225 }
const intervals = (work = {}): QuickRunWorkout => {
  const run = { ...defaultQuickRun(), kind: 'INTERVAL' as const }
  return { ...run, segments: run.segments.map((segment) => ({ ...segment, ...work })) }
}
const paceIn = ({ segments }: QuickRunWorkout) => segments[0]!.pace

test('the team’s pace is filled in unless somebody picked one, and doesn’t count as an edit', () => {
  const filled = withTeamPaces(intervals(), () => usual)
  expect(paceIn(filled)).toEqual(usual)
  // The earlier fill left `_autoPace: true`, so a lookup that finds nothing clears that pace
  // instead of keeping it.
  expect(paceIn(withTeamPaces(filled, () => null))).toBeNull()
  expect(withoutTeamPaces(filled)).toEqual(intervals())
  // A pace without a flag counts as picked, and so does a null pace whose flag is false.
  for (const picked of [{ pace: own, _autoPace: false }, { pace: own }, { pace: null, _autoPace: false }])
    expect(paceIn(withTeamPaces(intervals(picked), () => usual))).toEqual(picked.pace)
})

test('only paces that were picked by hand and are still in the workout are remembered for the team', () => {
  expect(pickedPaces(withTeamPaces(intervals(), () => usual))).toEqual([])
  const run = intervals({ pace: own, _autoPace: false })
  const [pace] = pickedPaces(run)
  expect(pace).toEqual({ zone: 'Z5', ...own })
  expect(containsPace(quickRunToTrainTask(run)!.task, pace!)).toBe(true)
  expect(containsPace(quickRunToTrainTask(intervals())!.task, pace!)).toBe(false)
})
