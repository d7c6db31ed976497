/*
 * Checks the time of each full kilometre as computed from samples of seconds and metres. The cases
 * cover marks that fall between two samples, pauses, and tracks that must give no splits at all.
 */
import { expect, test } from 'vitest'
import { kmSplitsFromSamples } from './km-splits'
import { trackOfSamples } from '../test-tracks'

const secondsOf = (...samples: Parameters<typeof trackOfSamples>) =>
  kmSplitsFromSamples(trackOfSamples(...samples)).map(({ seconds }) => seconds)

test('each full kilometre has its time, and the samples at which it starts and ends', () => {
  // The sample without a distance is skipped but keeps its index, so kilometre 1 ends at 3. The
  // last 300 m are no full kilometre and give no split.
  const track = trackOfSamples([0, 0], [150, 500], [200, null], [300, 1000], [620, 2000], [700, 2300])
  expect(kmSplitsFromSamples(track)).toEqual([
    { km: 1, seconds: 300, fromIndex: 0, toIndex: 3 },
    { km: 2, seconds: 320, fromIndex: 3, toIndex: 4 },
  ])
})

test.each([8, 35])('kilometre times are right even if the watch records only every %d s', (every) => {
  // Five minutes for the first kilometre, four for the second, five for the third
  const metresAt = (second: number) =>
    second < 300 ? second / 0.3 : second < 540 ? 1000 + (second - 300) / 0.24 : 2000 + (second - 540) / 0.3
  const samples = Array.from({ length: Math.ceil(880 / every) }, (_, index): [number, number] => [
    index * every,
    metresAt(index * every),
  ])
  // Marks fall between samples, so their times are interpolated. A step across a change of pace
  // makes that slightly wrong, hence the tolerance: 1 s for samples every 8 s, about 4.4 s for
  // every 35 s.
  const seconds = secondsOf(...samples)
  expect(seconds).toHaveLength(3)
  for (const [index, expected] of [300, 240, 300].entries()) {
    expect(Math.abs(seconds[index]! - expected)).toBeLessThan(every / 8)
  }
})

test('kilometre times leave out the pauses that the watch reported, even between samples that are far apart', () => {
  // The step from 270 to 365 s loses the 50 s pause, leaving 45 s for 150 m. A third of it lies
  // beyond 1000 m, so 15 s go to kilometre 2 and 270 + 30 = 300 s remain.
  const track = trackOfSamples([0, 0], [270, 900], [365, 1050], [650, 2000])
  const pauses = [{ elapsedStartS: 300, elapsedEndS: 350 }]
  expect(kmSplitsFromSamples(track, pauses).map(({ seconds }) => Math.round(seconds))).toEqual([300, 300])
})

test.each<[string, Parameters<typeof trackOfSamples>, number[]]>([
  [
    'a pause is left out',
    [
      [0, 0],
      [100, 500],
      [1000, 514],
      [1200, 1000],
      [1500, 2000],
    ],
    [300, 300],
  ],
  [
    'very slow running and a short stop count',
    [
      [0, 0],
      [100, 500],
      [120, 515],
      [135, 515],
      [335, 1000],
      [635, 2000],
    ],
    [335, 300],
  ],
  [
    'there are none if only one kilometre is complete',
    [
      [0, 0],
      [300, 1000],
      [500, 1900],
    ],
    [],
  ],
  [
    'there are none if a sample skips a kilometre',
    [
      [0, 0],
      [300, 1000],
      [600, 3000],
      [900, 4000],
    ],
    [],
  ],
  [
    'there are none if the clock runs backwards',
    [
      [0, 0],
      [300, 1000],
      [200, 1500],
      [600, 2000],
    ],
    [],
  ],
])('the times of the kilometres: %s', (_, samples, expected) => {
  expect(secondsOf(...samples)).toEqual(expected)
})
