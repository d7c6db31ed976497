/*
 * Runs the search for slopes on made-up height profiles and checks the kinds and lengths found, or
 * the reason why there is no result. `profileOf` builds the samples and `slopesIn` condenses the
 * analysis to short texts for the table. The other tests look at single spans, missing values and
 * the smoothing itself.
 */
import { expect, test } from 'vitest'
import { fillDistance } from '@/training/track'
import { findSlopeSegments, movingAverageByDistance } from './slopes'

/** Each stretch has a length and a grade in per cent; there is a sample every two metres. */
function profileOf(stretches: [metres: number, grade: number][]) {
  const distance = [0]
  const elevation = [100]
  for (const [metres, grade] of stretches) {
    for (let run = 2; run <= metres; run += 2) {
      distance.push(distance.at(-1)! + 2)
      // The rise over two metres: a grade of 5 % adds 0.1 m.
      elevation.push(elevation.at(-1)! + grade / 50)
    }
  }
  return { filledDistance: Float64Array.from(distance), elevation: Float64Array.from(elevation) }
}

const slopesIn = (...stretches: [number, number][]) => {
  const { available, unavailableReason, spans } = findSlopeSegments(profileOf(stretches))
  // Rounded to 50 m, because the smoothing shifts where a slope begins and ends.
  return available
    ? spans.map(({ kind, distanceM }) => `${kind} ${Math.round(distanceM / 50) * 50}`)
    : unavailableReason
}

// Several cases sit close to a limit: a grade of 1 % is too low to begin a climb but enough to
// continue one, 36 m yield only 19 of the 20 samples needed, and 39 % is accepted for single
// points but not as the average of a slope.
test.each<[string, [number, number][], string[] | string]>([
  [
    'a climb and the descent after it',
    [
      [300, 5],
      [300, -4],
    ],
    ['climb 300', 'descent 300'],
  ],
  [
    'one climb if it only eases off for a while',
    [
      [200, 3],
      [100, 1],
      [200, 3],
    ],
    ['climb 500'],
  ],
  [
    'two climbs if there is a level stretch between them',
    [
      [200, 3],
      [100, 0],
      [200, 3],
    ],
    ['climb 200', 'climb 200'],
  ],
  ['nothing in a gentle rise', [[500, 1.5]], []],
  [
    'nothing in a short rise',
    [
      [300, 0],
      [70, 5],
      [300, 0],
    ],
    [],
  ],
  [
    'nothing in an implausibly steep rise',
    [
      [800, 0],
      [600, 39],
      [800, 0],
    ],
    [],
  ],
  ['too few samples', [[36, 5]], 'not_enough_points'],
  [
    'only noise',
    Array.from({ length: 20 }, (_, index): [number, number] => [40, index % 2 ? 30 : -30]),
    'too_noisy',
  ],
])('the search for slopes finds %s', (_, stretches, found) => {
  expect(slopesIn(...stretches)).toEqual(found)
})

test('of two equally long climbs the first counts as the longest', () => {
  const { longestClimb, longestDescent } = findSlopeSegments(
    profileOf([
      [400, 6],
      [300, -6],
      [400, 6],
    ]),
  )
  // Sample 0 has no predecessor and so no grade, which makes 1 the earliest possible start.
  expect(longestClimb?.from).toBe(1)
  expect(longestClimb?.avgGradePct).toBeCloseTo(6, 0)
  expect(longestDescent?.elevationGainM).toBeLessThan(-15)
})

test('a climb is found even if a sample in it has no distance', () => {
  const { filledDistance: complete, elevation } = profileOf([[300, 5]])
  const distance = complete.map((metres, index) => (index === 70 ? NaN : metres))
  const seconds = complete.map((_, second) => second)
  expect(
    findSlopeSegments({ filledDistance: fillDistance(distance, seconds), elevation }).spans,
  ).toHaveLength(1)
})

test('no slopes are found without any movement, and only short gaps in the elevation are filled', () => {
  const { elevation } = profileOf([[100, 5]])
  expect(findSlopeSegments({ filledDistance: elevation.map(() => 7), elevation }).unavailableReason).toBe(
    'no_distance',
  )
  // The window reaches 15 m each way: the gap at 10 m gets the mean of 4 and 6, while no known
  // height lies near enough to 60 m.
  const gaps = { filledDistance: Float64Array.of(0, 10, 20, 60), elevation: Float64Array.of(4, NaN, 6, NaN) }
  expect([...movingAverageByDistance(gaps, 30)]).toEqual([4, 5, 6, NaN])
})
