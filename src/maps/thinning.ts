import { clamp } from '@/lib/checks'

/**
 * Each point's weight says roughly how far the line would move without it. The point that is farthest from the straight
 * line between both ends gets that distance as its weight, and splits the line into two parts, which are treated alike.
 */
export function pointWeights(x: ArrayLike<number>, y: ArrayLike<number>): Float64Array {
  const weights = new Float64Array(x.length)
  weights[0] = weights[x.length - 1] = Infinity
  const stretches = [{ from: 0, to: x.length - 1, most: Infinity }]
  while (stretches.length) {
    const { from, to, most } = stretches.pop()!
    let farthest = 0
    let split = 0
    for (let index = from + 1; index < to; index++) {
      const distance = distanceToSegment(x[index]!, y[index]!, x[from]!, y[from]!, x[to]!, y[to]!)
      if (distance <= farthest) continue
      farthest = distance
      split = index
    }
    if (!split) continue
    // No more than the weight of either end, or the point could stay although that end is left out.
    const weight = Math.min(most, farthest)
    weights[split] = weight
    stretches.push({ from, to: split, most: weight }, { from: split, to, most: weight })
  }
  return weights
}

export function distanceToSegment(
  x: number,
  y: number,
  fromX: number,
  fromY: number,
  toX: number,
  toY: number,
): number {
  const width = toX - fromX
  const height = toY - fromY
  const length = width * width + height * height
  const along = length && clamp(((x - fromX) * width + (y - fromY) * height) / length, 0, 1)
  const east = x - fromX - along * width
  const south = y - fromY - along * height
  return Math.sqrt(east * east + south * south)
}
