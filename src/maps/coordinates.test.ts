/*
 * Checks the conversion from WGS-84 to GCJ-02, both by formula and through a map SDK. `sdkThat`
 * imitates the SDK with a shift of one degree, which can't be confused with the formula's much
 * smaller one. Its answers can be replaced for single batches, to show that one bad batch sends
 * the whole track through the formula.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  gcj02Offset,
  gcj02OffsetPoints,
  wgs84ToGcj02,
  type LngLatPoint,
  type PositionConverter,
} from './coordinates'

// Runs even after a failed test, so that fake timers don't reach the next one.
afterEach(() => void vi.useRealTimers())

test.each([
  [
    [116.397, 39.908],
    [116.40324, 39.9094],
  ],
  [
    [121.4737, 31.2304],
    [121.47822, 31.22846],
  ],
] as const)(
  'the WGS-84 position %j becomes the GCJ-02 position %j',
  ([longitude, latitude], [east, north]) => {
    const [lng, lat] = gcj02Offset(longitude, latitude)
    // Five digits allow a difference of 0.000005 degrees, about half a metre.
    expect(lng).toBeCloseTo(east, 5)
    expect(lat).toBeCloseTo(north, 5)
  },
)

test('only positions within the bounding box of China are moved, including those on its edge', () => {
  // Each point lies exactly on one edge; those in `outside` are 0.0001 degrees beyond it.
  const inside: LngLatPoint[] = [
    [72.004, 30],
    [137.8347, 30],
    [100, 0.8293],
    [100, 55.8271],
  ]
  const outside: LngLatPoint[] = [
    [72.0039, 30],
    [137.8348, 30],
    [100, 0.8292],
    [100, 55.8272],
    [0, 0],
  ]
  expect(gcj02OffsetPoints(inside)).toEqual(inside.map((point) => gcj02Offset(...point)))
  expect(gcj02OffsetPoints(outside)).toEqual(outside)
})

/**
 * Points 0.001 degrees apart along latitude 30, all of them within the box, so the formula moves
 * each one.
 */
const track = (count: number) =>
  Array.from({ length: count }, (_, index): LngLatPoint => [120 + index / 1000, 30])

type Answer = Parameters<NonNullable<PositionConverter['convertPositions']>>[2]

/** An SDK that moves each point one degree to the east. If `answerTo` returns true, the SDK itself doesn't answer. */
function sdkThat(answerTo?: (batch: number, answer: Answer) => boolean) {
  const sizes: number[] = []
  const sdk: PositionConverter = {
    convertPositions(points, _, answer) {
      // Recorded before `answerTo` is called, so batches are numbered from 1.
      sizes.push(points.length)
      if (answerTo?.(sizes.length, answer)) return
      // Odd points are plain objects and even ones have getters, so each larger batch covers both
      // forms of location.
      answer('complete', {
        locations: points.map(([lng, lat], index) =>
          index % 2 ? { lng: lng + 1, lat } : { getLng: () => lng + 1, getLat: () => lat },
        ),
      })
    },
  }
  return { sdk, sizes }
}

// No points means no call at all, and 81 leave a last batch of one.
test.each([
  [0, []],
  [40, [40]],
  [81, [40, 40, 1]],
])('the SDK converts %i points in batches of %j', async (count, batches) => {
  const { sdk, sizes } = sdkThat()
  expect(await wgs84ToGcj02(sdk, track(count))).toEqual(track(count).map(([lng, lat]) => [lng + 1, lat]))
  expect(sizes).toEqual(batches)
})

// A batch with a single location is only noticed by the total: 40 + 1 + 10 = 51 instead of 90.
test.each<[string, (answer: Answer) => void]>([
  ['reports an error', (answer) => answer('error', null)],
  ['leaves points out', (answer) => answer('complete', { locations: [{ lng: 1, lat: 1 }] })],
  ['returns NaN', (answer) => answer('complete', { locations: [{ lng: Number.NaN, lat: 1 }] })],
  ['returns null instead of a position', (answer) => answer('complete', { locations: [null as never] })],
  [
    'throws',
    () => {
      throw new Error('No conversion today')
    },
  ],
  ['never answers', () => {}],
])('if the SDK %s for one batch, the whole track is converted by the formula', async (_, answerBadly) => {
  vi.useFakeTimers()
  const { sdk } = sdkThat((batch, answer) => {
    // The first batch has succeeded by then, so its 40 points have to be thrown away too.
    if (batch === 2) answerBadly(answer)
    return batch === 2
  })
  // Not awaited yet: the case without an answer ends only when the fake clock has moved on by the
  // default 4000 ms.
  const converted = wgs84ToGcj02(sdk, track(90))
  await vi.advanceTimersByTimeAsync(4000)
  expect(await converted).toEqual(gcj02OffsetPoints(track(90)))
  // Each batch has to clear its timer, whether it succeeded or failed.
  expect(vi.getTimerCount()).toBe(0)
})
