/*
 * Turns a run's heart rate into SVG paths, bands and ticks for a box of 100 by 100. The recorded
 * curve comes from peakLine and is split into the parts outside and inside the windows, while the
 * repaired line is computed from all samples. All of them share the same two scales, so they line
 * up when drawn on top of each other.
 */
import { DECIMAL_STEPS, ticksWithin } from '@/charts/plot/scale'
import { LINE_GAP, peakLine, type Point } from '../../chart/bins'
import type { ActivityTrack } from '@/training/track'
import { correctedHeartRate, isWithinWindows, type HeartRateWindow } from './corrected-heart-rate'

/** What the curve consists of, in a box of 100 by 100 */
interface HeartRateLines {
  /** The heart rate outside the windows */
  kept: string
  /** The heart rate inside the windows, before the correction */
  replaced: string
  repaired: string
  bands: { x: number; width: number }[]
  ticks: { bpm: number; y: number }[]
}

/**
 * Added above and below, which also keeps the bounds apart if the heart rate is constant: a level
 * 150 gets bounds of 144 and 156 and is drawn at half height.
 */
const ROOM_BPM = 6
const MIN_TICK_GAP = 18

export function heartRateLines(
  { seconds, heartRate }: ActivityTrack,
  windows: readonly HeartRateWindow[],
): HeartRateLines {
  // Prevents a division by zero if there are no samples or the last one is at second 0.
  const length = seconds.at(-1) || 1
  const whole = { min: 0, max: length }
  const shown = peakLine(seconds, heartRate, whole)
  const beats = shown.map(([, bpm]) => bpm)
  const bounds = { min: Math.min(...beats) - ROOM_BPM, max: Math.max(...beats) + ROOM_BPM }

  const x = (second: number) => (second / length) * 100
  // SVG counts downwards, so the highest value gets the smallest y.
  const y = (bpm: number) => ((bounds.max - bpm) / (bounds.max - bounds.min)) * 100
  function draw(points: readonly Point[]): string {
    let isDrawing = false
    return points
      .map(([second, bpm]) => {
        // Depends on the point before, so it must be read before isDrawing is updated: the first
        // point after a gap starts a new line with M.
        const move = isDrawing ? 'L' : 'M'
        isDrawing = !Number.isNaN(bpm)
        return isDrawing ? `${move}${x(second).toFixed(2)} ${y(bpm).toFixed(2)}` : ''
      })
      .join('')
  }
  // Points of the other kind become gaps instead of being left out; otherwise a straight line
  // would join the two sides of a window.
  const only = (isReplaced: boolean) =>
    shown.map((point) => (isWithinWindows(point[0], windows) === isReplaced ? point : LINE_GAP))
  const repaired = correctedHeartRate(seconds, heartRate, windows)
  return {
    kept: draw(only(false)),
    replaced: draw(only(true)),
    repaired: draw(Array.from(repaired, (bpm, index): Point => [seconds[index]!, bpm])),
    bands: windows.map(({ fromSecond, toSecond }) => ({
      x: x(fromSecond),
      width: x(toSecond - fromSecond),
    })),
    ticks: ticksWithin(bounds, DECIMAL_STEPS, MIN_TICK_GAP).map((bpm) => ({ bpm, y: y(bpm) })),
  }
}
