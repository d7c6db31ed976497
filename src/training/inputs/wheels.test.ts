/*
 * Checks the rows of the workout wheels, the reading of typed paces, the choice of zones and
 * presets, and the grouping of scroll events into steps. The functions need no setup, so the tests
 * call them directly with literal values. Only the scroll test carries state from call to call, on
 * a clock that it advances itself.
 */
import { expect, test } from 'vitest'
import {
  nearestZoneByPace,
  noWheelSteps,
  paceBandPresets,
  paceRangeFromValues,
  parsePaceRangeText,
  SHORT_MINUTE_SECOND_WHEEL,
  wheelStepAccumulator,
  withCurrentOption,
  WORKOUT_WHEELS,
} from './wheels'

test.each([
  ['repeats', 99, []],
  ['workMeters', 54, [1000, 1100, 3000, 3500]],
  ['recoverySeconds', 57, [60, 75, 300, 330, 600, 660]],
  ['recoveryMeters', 30, [1000, 1200]],
  ['bookendMinutes', 49, [30, 35]],
  ['durationMinutes', 182, [120, 125, 300, 310]],
  ['distanceKm', 118, [30, 31, 60, 65]],
] as const)(
  'the wheel for %s offers %i values, and its steps grow at these pairs of neighbours: %j',
  (wheel, count, joints) => {
    const values = WORKOUT_WHEELS[wheel].columns[0]!.options.map(({ value }) => value)
    expect(values).toHaveLength(count)
    // The joints come in pairs of a row and the row after it: 1000, 1100 means that 1100 follows
    // 1000 directly.
    for (let index = 0; index < joints.length; index += 2) {
      expect(values[values.indexOf(joints[index]!) + 1]).toBe(joints[index + 1])
    }
    expect(values.every((value) => Number.isInteger(value * 100))).toBe(true)
  },
)

test('a value between two rows gets a row of its own, written like its neighbours', () => {
  const [, seconds] = SHORT_MINUTE_SECOND_WHEEL.columns
  const labels = withCurrentOption(seconds!, 3).options.map(({ label }) => label)
  expect(labels.slice(0, 3)).toEqual(['00', '03', '05'])
})

test.each([
  ['5:00-5:15/km', { fast: 300, slow: 315 }],
  ['5:15～5:00', { fast: 300, slow: 315 }],
  ['4：30 / 公里', { fast: 270, slow: 270 }],
  ['5:60', null],
  ['5:0', null],
])('the pace %s is read as %o', (text, pace) => {
  expect(parsePaceRangeText(text)).toEqual(pace)
})

test('a pace range may be picked the wrong way round, and belongs to a zone that is at most ten seconds away', () => {
  expect(paceRangeFromValues([5, 30, 5, 10])).toEqual({ fast: 310, slow: 330 })
  const zones = [{ fast: 300, slow: 320 }]
  // The middle, 330, lies 10 seconds beyond the slow end, 320, which is still accepted; 331 is 11
  // away.
  expect(nearestZoneByPace(zones, { fast: 330, slow: 330 })).toBe(zones[0])
  expect(nearestZoneByPace(zones, { fast: 331, slow: 331 })).toBeNull()
})

test('the presets are the pace bands nearest to the requested zone, the fastest first', () => {
  const band = (zone: string, fast: number) => ({ key: zone, zone, name: zone, fast, slow: fast + 10 })
  const rows = [band('Z3', 260), band('Z4', 245), band('Z5', 230), band('Z6', 215), band('Z2', 300)]
  const keys = (limit: number) => paceBandPresets(rows, 'Z5', limit).map(({ key }) => key)
  expect(keys(3)).toEqual(['Z6', 'Z5', 'Z4'])
  // Z4 and Z6 are both one zone from Z5. With room for two, the row given later, Z6, wins the tie.
  expect(keys(2)).toEqual(['Z6', 'Z5'])
  // 240 to 230 runs backwards, so the band is left out.
  expect(paceBandPresets([{ ...band('Z5', 240), slow: 230 }])).toEqual([])
})

test.each<[string, [delta: number, mode: number, after: number][], number[]]>([
  [
    'small scrolls in a row add up to a single step',
    [
      [30, 0, 0],
      [30, 0, 100],
      [30, 0, 100],
    ],
    [0, 1, 0],
  ],
  [
    'each notch of a mouse wheel is a step at once',
    [
      [120, 0, 0],
      [3, 1, 10],
    ],
    [1, 1],
  ],
  [
    'scrolling to and fro never steps',
    [
      [30, 0, 0],
      [-30, 0, 50],
      [30, 0, 50],
    ],
    [0, 0, 0],
  ],
  [
    'a pause resets the sum',
    [
      [30, 0, 0],
      [30, 0, 181],
    ],
    [0, 0],
  ],
])('%s', (_, events, expected) => {
  let state = noWheelSteps
  // Starts well above 0, the time of the last step in `noWheelSteps`; otherwise the 150 ms wait
  // between steps would hold back the first one.
  let now = 10_000
  const steps = events.map(([delta, mode, after]) => {
    // `after` counts from the previous event, so 181 in the last case is just over the 180 ms that
    // end a scroll.
    now += after
    const result = wheelStepAccumulator(state, 0, delta, mode, now)
    state = result.state
    return result.step
  })
  expect(steps).toEqual(expected)
})
