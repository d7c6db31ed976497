import { paceClockText } from '@/training/quantities'

/** A scale of paces from the slowest at the left to the fastest; a `place` on it is in per cent. */
export interface PaceScale {
  placeOf(pace: number): number
  ticks: { text: string; place: number }[]
}

const STEPS = [1, 2, 5, 10, 15, 30, 60, 120]
const MAX_TICKS = 5
const MARGIN = 0.12

export function paceScale(paces: readonly number[]): PaceScale {
  const [fastest, slowest] = [Math.min(...paces), Math.max(...paces)]
  const margin = Math.max(slowest - fastest, fastest * 0.02) * MARGIN
  const [start, end] = [slowest + margin, fastest - margin]
  const placeOf = (pace: number) => ((start - pace) / (start - end)) * 100
  const step = STEPS.find((seconds) => (start - end) / seconds < MAX_TICKS) ?? STEPS.at(-1)!
  const ticks = []
  for (let pace = Math.floor(start / step) * step; pace > end; pace -= step) {
    ticks.push({ text: paceClockText(pace)!, place: placeOf(pace) })
  }
  return { placeOf, ticks }
}
