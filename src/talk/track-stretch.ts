/*
 * Turns the samples of a run into figures for a chosen part, and those figures into a line of text
 * and a small chart. `summarizeTrackStretch` measures the part, its first and last third and the
 * whole run with the same two functions, and `curveOf` thins the run to a few points. Text and
 * chart work from that summary alone and don't need the samples again. The rows must be sorted by
 * distance, because the first and last of them are taken as the ends. Null stands for a figure
 * that can't be measured.
 */
import type { StretchPoint, TrackStretch } from '@/lib/api/talk'
import { meanOf } from '@/lib/checks'
import { paceText } from '@/training/quantities'
import type { ActivityTrack } from '@/training/track'
import { kmShortText } from './quantities'

/** A part of a run, compared with the whole run */

/** Metres and seconds since the start, and the heart rate (0 if unknown); a run's rows are sorted by distance. */
export type SampleRow = readonly [metres: number, seconds: number, heartRate: number]

/**
 * The three lists are read at the same index, and the distances decide how many rows there are. A
 * missing heart rate becomes 0.
 */
export const sampleRowsOf = ({
  filledDistance,
  seconds,
  heartRate,
}: Pick<ActivityTrack, 'filledDistance' | 'seconds' | 'heartRate'>): SampleRow[] =>
  Array.from(filledDistance, (metres, at) => [metres, seconds[at]!, heartRate[at]! || 0])

const SHORTEST_METRES = 150
/**
 * In metres; over less than this, no pace is given.
 */
const SHORTEST_MEASURED = 20
/**
 * In seconds per kilometre, so 30:00; anything slower counts as no pace.
 */
const SLOWEST_PACE = 1800
const LOWEST_HEART_RATE = 30
const MAX_POINTS = 60

/**
 * Just the first and last row count: 540 s over 2000 m give 270 s per km. A single row covers 0 m
 * and so gives null.
 */
export function paceOfSamples(rows: readonly SampleRow[]): number | null {
  const [first, last] = [rows[0], rows.at(-1)]
  if (!first || !last) return null
  const [metres, seconds] = [last[0] - first[0], last[1] - first[1]]
  if (metres < SHORTEST_MEASURED || seconds <= 0) return null
  const pace = Math.round((seconds / metres) * 1000)
  return pace > SLOWEST_PACE ? null : pace
}

export function avgHeartRateOfSamples(rows: readonly SampleRow[]): number | null {
  // Values up to 30 are passed on as null, so that the 0 of an unknown heart rate isn't taken for
  // a measurement.
  const mean = meanOf(rows.map(([, , heartRate]) => (heartRate > LOWEST_HEART_RATE ? heartRate : null)))
  return mean === null ? null : Math.round(mean)
}

/**
 * Rounds to 10 m: 1234 m become 1.23.
 */
const inKm = (metres: number) => Number((metres / 1000).toFixed(2))

export function summarizeTrackStretch(
  rows: readonly SampleRow[],
  fromKm: number,
  toKm: number,
): TrackStretch | null {
  const end = rows.at(-1)?.[0] ?? 0
  // Decimal kilometres aren't exact, so they are rounded to metres.
  const from = Math.round(fromKm * 1000)
  // A part that reaches beyond the run ends with the run, and the summary then reports this
  // shorter end.
  const to = Math.min(Math.round(toKm * 1000), end)
  const chosen = rows.filter(([metres]) => metres >= from && metres <= to)
  // Also rejects a part that begins beyond the end, since `to` is clipped. What passes is longer
  // than 150 m, so each third covers more than 50 m.
  if (rows.length < 3 || from >= to - SHORTEST_METRES || chosen.length < 3) return null
  const third = (to - from) / 3
  // With widely spaced samples, a third may hold fewer than two rows; its pace is then null while
  // the rest of the summary stands.
  const first = chosen.filter(([metres]) => metres <= from + third)
  const last = chosen.filter(([metres]) => metres >= to - third)
  return {
    fromKm: inKm(from),
    toKm: inKm(to),
    durationSeconds: Math.round(chosen.at(-1)![1] - chosen[0]![1]),
    avgPaceSecPerKm: paceOfSamples(chosen),
    firstThirdPaceSecPerKm: paceOfSamples(first),
    lastThirdPaceSecPerKm: paceOfSamples(last),
    avgBpm: avgHeartRateOfSamples(chosen),
    startBpm: avgHeartRateOfSamples(first),
    endBpm: avgHeartRateOfSamples(last),
    wholeAvgPaceSecPerKm: paceOfSamples(rows),
    wholeAvgBpm: avgHeartRateOfSamples(rows),
    points: curveOf(rows, end),
  }
}

/** The whole run in at most `MAX_POINTS` steps; a step without a sample is joined to the next one. */
function curveOf(rows: readonly SampleRow[], end: number): StretchPoint[] {
  const points: StretchPoint[] = []
  const step = end / MAX_POINTS
  // No rows, or a run without distance: there is nothing to divide.
  if (!step) return points
  let from = 0
  let to = 0
  for (let at = 1; at <= MAX_POINTS; at += 1) {
    // Moves to the last sample within this step. The tiny addition keeps a sample that lies
    // exactly on the border in its step despite inexact decimals.
    while (to + 1 < rows.length && rows[to + 1]![0] <= at * step + 1e-6) to += 1
    // `from` stays where it is, so the next window also covers this step's distance.
    if (to <= from) continue
    const window = rows.slice(from, to + 1)
    const pace = paceOfSamples(window)
    if (pace !== null) points.push([inKm(at * step), pace, avgHeartRateOfSamples(window) ?? 0])
    // The next window starts with the last row of this one; otherwise the distance between the two
    // rows would be lost. This also happens if the step had no valid pace and gave no point.
    from = to
  }
  return points
}

/** 第 2～3.3 公里 · 4:55/公里（整趟 5:10/公里） · 心率 150→162 */
export function trackStretchText(stretch: TrackStretch | null | undefined): string {
  if (!stretch) return ''
  const { fromKm, toKm, startBpm, endBpm, avgBpm } = stretch
  const [pace, whole] = [paceText(stretch.avgPaceSecPerKm), paceText(stretch.wholeAvgPaceSecPerKm)]
  // Parts without a value are dropped. The whole run's pace appears just beside the part's own,
  // and the average heart rate stands in if the start or the end is unknown.
  return [
    `第 ${kmShortText(fromKm)}～${kmShortText(toKm)} 公里`,
    pace && pace + (whole && `（整趟 ${whole}）`),
    startBpm && endBpm ? `心率 ${startBpm}→${endBpm}` : avgBpm && `心率 ${avgBpm}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

// ---- The chart ----

const EDGE = 4
/**
 * Least ranges of the vertical scale, in seconds per kilometre and beats per minute. Without them,
 * a change of two seconds would fill the whole height.
 */
const MIN_PACE_SPAN = 30
const MIN_HEART_RATE_SPAN = 10
const tenth = (value: number) => Number(value.toFixed(1))

/** If the values hardly change, the line is nearly flat and in the middle. */
function scaleOf(values: readonly number[], minSpan: number, height: number) {
  const [low, high] = [Math.min(...values), Math.max(...values)]
  const span = Math.max(high - low, minSpan)
  // Centres a small range: paces from 290 to 300 with a span of 30 start at 280, so they lie at
  // one third and two thirds of the height.
  const start = low - Math.max(0, (minSpan - (high - low)) / 2)
  return (value: number, isUpward: boolean) => {
    const share = (value - start) / span
    // y grows downwards. A low pace value is a fast one and is already at the top, so just the
    // heart rate is turned round. At a height of 96, y runs from 4 to 92.
    return tenth(EDGE + (isUpward ? 1 - share : share) * (height - 2 * EDGE))
  }
}

/**
 * The lines for pace and heart rate, with faster paces and higher heart rates further up, and the band that marks the
 * chosen part
 */
export function segmentSparklinePaths(
  stretch: Pick<TrackStretch, 'fromKm' | 'toKm' | 'points'>,
  width: number,
  height: number,
) {
  const points = (stretch.points ?? []).filter((point) => point?.length >= 3 && point[1] > 0)
  // The last usable point gives the length of the run, which is the full width of the chart.
  const totalKm = points.at(-1)?.[0] ?? stretch.toKm
  if (points.length < 2 || !(totalKm > 0)) return { pace: '', hr: '', bandX: 0, bandW: 0, totalKm }
  const xOf = (km: number) => tenth((km / totalKm) * width)
  // Points without a heart rate are left out, and the line runs straight across the gap. Both
  // lines share `xOf`, so they stay aligned.
  const beating = points.filter(([, , heartRate]) => heartRate > 0)
  const lineOf = (those: readonly StretchPoint[], column: 1 | 2, minSpan: number) => {
    const yOf = scaleOf(
      those.map((point) => point[column]),
      minSpan,
      height,
    )
    return those.map((point) => `${xOf(point[0])},${yOf(point[column], column === 2)}`).join(' ')
  }
  // The width is taken from rounded positions, so the band ends where the lines have that
  // kilometre; a very short part still gets a width of 2.
  const bandX = xOf(stretch.fromKm)
  return {
    pace: lineOf(points, 1, MIN_PACE_SPAN),
    hr: beating.length ? lineOf(beating, 2, MIN_HEART_RATE_SPAN) : '',
    bandX,
    bandW: Math.max(2, tenth(xOf(stretch.toKm) - bandX)),
    totalKm,
  }
}
