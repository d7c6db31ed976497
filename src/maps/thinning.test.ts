/*
 * Checks the weights by using them as a filter, at three tolerances, and measuring how far the
 * omitted points are from the line that remains.
 */
import { expect, test } from 'vitest'
import { distanceToSegment, pointWeights } from './thinning'

test('no point that is left out is farther from the simplified line than the tolerance', () => {
  // Three rounds of a curved route, so that the line crosses and repeats itself
  const x = Array.from({ length: 900 }, (_, step) => Math.sin(step / 48) * 100 + Math.sin(step * 7) * 2)
  const y = Array.from({ length: 900 }, (_, step) => Math.cos(step / 48) * 60 + Math.cos(step * 5) * 2)
  const weights = pointWeights(x, y)
  for (const tolerance of [1, 5, 20]) {
    // Both ends have an infinite weight and are therefore kept at any tolerance.
    const kept = x.flatMap((_, index) => (weights[index]! >= tolerance ? [index] : []))
    // Keeping nearly everything would also pass the distance check.
    expect(kept.length).toBeLessThan(600)
    // `slice(1)` shifts the indexes by one, so `kept[at]` is the point before `to`.
    for (const [at, to] of kept.slice(1).entries()) {
      const from = kept[at]!
      for (let index = from + 1; index < to; index++) {
        const away = distanceToSegment(x[index]!, y[index]!, x[from]!, y[from]!, x[to]!, y[to]!)
        expect(away).toBeLessThan(tolerance)
      }
    }
  }
})
