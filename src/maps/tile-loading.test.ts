/*
 * Drives the tile loader with a fake `Image`, whose requests are collected in `loads` and ended by
 * hand, and with fake timers for pauses and timeouts. The loader's cache and slots outlive a test,
 * so the tests use different addresses and leave no request open.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { preloadTiles } from './tile-loading'

/** The images that the page has requested; they never finish by themselves. */
const loads: { address: string; end: (width: number) => void }[] = []
class Picture extends EventTarget {
  naturalWidth = 0
  set src(address: string) {
    // The loader empties `src` after a timeout, which isn't a request.
    if (!address) return
    loads.push({
      address,
      end: (width) => {
        this.naturalWidth = width
        this.dispatchEvent(new Event(width ? 'load' : 'error'))
      },
    })
  }
}

beforeEach(() => {
  loads.length = 0
  vi.stubGlobal('Image', Picture)
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

test('at most eight tiles load at the same time, and each is loaded only once', async () => {
  const addresses = Array.from({ length: 9 }, (_, index) => `tile-${index}`)
  const both = Promise.all([preloadTiles(addresses), preloadTiles(addresses)])
  // The first eight requests start synchronously; the ninth waits for a slot.
  expect(loads.map(({ address }) => address)).toEqual(addresses.slice(0, 8))
  loads[3]!.end(256)
  await vi.advanceTimersByTimeAsync(0)
  expect(loads.at(-1)!.address).toBe('tile-8')
  // Ending the fourth image again has no effect, as its promise is already settled.
  for (const { end } of loads) end(256)
  expect(await both).toEqual([true, true])
  expect(await preloadTiles(addresses)).toBe(true)
  expect(loads).toHaveLength(9)
})

test('a tile that fails or hangs is tried four times, and again when it is next needed', async () => {
  const first = preloadTiles(['lost'])
  loads[0]!.end(0)
  // Longer than three timeouts of 10 seconds plus the longest pauses, about 36 seconds together.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await first).toBe(false)
  expect(loads).toHaveLength(4)
  const second = preloadTiles(['lost'])
  loads[4]!.end(256)
  expect(await second).toBe(true)
})
