/*
 * Checks how lap corrections are validated, worded, edited and read back. The tests of editing
 * share one set of edits and the rows built from it, which works because no edit changes its
 * input.
 */
import { expect, test } from 'vitest'
import {
  isValidLapGroupDraft,
  lapDeviationPercentText,
  lapGroupsText,
  lapMetersText,
  readLapCorrection,
  totalDistanceDeltaText,
} from './lap-correction'
import {
  appliedLapGroups,
  assignLapDistance,
  buildLapUnits,
  draftFromLapGroups,
  lapEditsToGroups,
  mergeSelectedLaps,
  restoreSelectedLaps,
  validateLapGroups,
  type LapEdits,
} from './lap-edits'

const reps = (...groups: [count: number, distanceMeters: number][]) =>
  groups.map(([count, distanceMeters]) => ({ count, distanceMeters }))

test('a runner can enter 1 to 60 reps, each of 100 to 10,000 whole metres', () => {
  // The second draft has exactly 60 reps, counted over both of its groups.
  const usable = [reps([12, 400]), reps([30, 400], [30, 200]), reps([1, 10_000])]
  // In order: no reps, 61 in total although neither group exceeds 60, a metre too short, half a
  // metre, and a group of no reps.
  const unusable = [[], reps([30, 400], [31, 200]), reps([1, 99]), reps([1, 400.5]), reps([0, 400])]
  expect([...usable, ...unusable].map(isValidLapGroupDraft)).toEqual([
    ...usable.map(() => true),
    ...unusable.map(() => false),
  ])
})

test('a change of the total distance is shown with its sign, and one that rounds to 0 as no change', () => {
  // Halves are rounded upwards, as by `Math.round`: 12.5 becomes 13, but −12.5 becomes −12, and
  // −0.5 counts as no change.
  expect([12.5, -12.6, -12.5, 0.4, -0.5, undefined].map(totalDistanceDeltaText)).toEqual([
    '总距离 +13 米',
    '总距离 −13 米',
    '总距离 −12 米',
    '总距离不变',
    '总距离不变',
    '总距离不变',
  ])
  // The input is a ratio, so 1.1 means 10% too long; 0 stands for no ratio.
  expect([1.1, 0.97, 1, 0].map(lapDeviationPercentText)).toEqual(['+10.0%', '−3.0%', '0.0%', '-'])
  expect([412, 412.36, 0].map(lapMetersText)).toEqual(['412 米', '412.4 米', '-'])
  // A group of 0 reps isn't mentioned.
  expect(lapGroupsText(reps([6, 400], [0, 300], [4, 200]))).toBe('6 × 400 米 + 4 × 200 米')
  // Neighbouring groups of the same distance are added up: 1 and 1 become 2 × 1000.
  expect(lapGroupsText(reps([1, 1000], [1, 1000], [2, 400]))).toBe('2 × 1000 米 + 2 × 400 米')
})

test('a stored correction without an id is ignored', () => {
  const stored = { correctionId: 7, correctedLapCount: 12, deltaMeters: -84 }
  // A missing `streamCorrected` is read as true.
  expect(readLapCorrection({ lapCorrection: stored })).toEqual({ ...stored, streamCorrected: true })
  expect(readLapCorrection({ lapCorrection: { streamCorrected: false } })).toBeNull()
})

// ---- Six laps, of which 2 and 3 are merged ----

const edits: LapEdits = { assign: { 5: 400 }, merges: [{ lapNumbers: [2, 3], distanceMeters: null }] }
const units = buildLapUnits(6, edits)

test('merged laps share one row and one distance', () => {
  expect(units.map(({ key }) => key)).toEqual([1, 2, 4, 5, 6])
  // Key 2 stands for laps 2 and 3 together, so 800 is the length of both, not of each. Lap 5
  // wasn't selected and keeps its 400.
  expect(lapEditsToGroups(assignLapDistance(edits, units, new Set([2, 4]), 800))).toEqual([
    { lapNumbers: [2, 3], distanceMeters: 800 },
    { lapNumbers: [4], distanceMeters: 800 },
    { lapNumbers: [5], distanceMeters: 400 },
  ])
})

test('only neighbouring laps can be merged, including laps that are merged already', () => {
  expect(mergeSelectedLaps(edits, units, new Set([4, 6]))).toBeNull()
  expect(mergeSelectedLaps(edits, units, new Set([4]))).toBeNull()
  // The selection is deliberately out of order. Row 2 brings lap 3 along, and the 400 metres of
  // lap 5 are given up.
  expect(mergeSelectedLaps(edits, units, new Set([5, 2, 4]))).toEqual({
    assign: {},
    merges: [{ lapNumbers: [2, 3, 4, 5], distanceMeters: null }],
  })
  expect(restoreSelectedLaps(edits, new Set([2, 5]))).toEqual({ assign: {}, merges: [] })
})

test('a correction is invalid if a lap doesn’t exist, occurs twice or is too short, or if merged laps aren’t neighbours', () => {
  const group = (distanceMeters: number | null, ...lapNumbers: number[]) => ({ lapNumbers, distanceMeters })
  // Merged laps may go without a distance.
  expect(validateLapGroups([group(null, 2, 3), group(400, 4)], 6)).toBe(true)
  for (const groups of [
    [],
    [group(400, 7)],
    [group(400, 2), group(400, 2)],
    [group(null, 2, 4)],
    [group(99, 2)],
    [group(400)],
  ])
    expect(validateLapGroups(groups, 6)).toBe(false)
})

test('older corrections, which list merged and single laps separately, can still be read', () => {
  const laps = Array.from({ length: 6 }, () => ({ totalDistanceMeters: 195.4 }))
  const groups = appliedLapGroups(
    {
      id: 1,
      trainResultId: 1,
      spec: {
        mergeGroups: [
          [4, 5],
          [2, 3],
        ],
      },
      preview: {
        matches: [
          { lapNumber: 6, nominalMeters: 400 },
          { lapNumber: 2, nominalMeters: 200 },
        ],
      },
    },
    laps,
  )
  // Lap 2 counts with its matched 200 metres and lap 3 with its recorded 195.4, which makes 395.4,
  // rounded to 395. Neither 4 nor 5 has a match, so their distance is null. The result is sorted,
  // though the merges were stored the other way round.
  expect(groups).toEqual([
    { lapNumbers: [2, 3], distanceMeters: 395 },
    { lapNumbers: [4, 5], distanceMeters: null },
    { lapNumbers: [6], distanceMeters: 400 },
  ])
  // Only lap 6 stands alone; the other groups become merges.
  expect(draftFromLapGroups(groups).assign).toEqual({ 6: 400 })
})
