import { formatClock, formatMetres } from '@/lib/durations'
import type { LoadProfile } from '@/training/zones/anchors'
import type { RepBout } from '@/training/zones/reps'
import { paceBar, paceHeightScale, type PaceBar } from '@/training/activity/pace-bars'
import { summarizeReps } from './rep-rows'

/** The paces of an interval session's reps, as bars */

export interface RepBar extends PaceBar {
  rep: RepBout
  /** Among the bars, from 0 */
  index: number
}

export interface RepBars {
  bars: RepBar[]
  fastestIndex: number
  heightOf: (pace: number) => number
  /** The average pace of the reps, and the height of its line in the chart */
  average: number
  averageHeight: number
  /** The median distance of the reps; if two are in the middle, the longer one */
  repDistanceM: number
}

const LOWEST_PER_CENT = 38

/** Null if fewer than two reps have a pace */
export function repPaceBars(
  reps: readonly RepBout[],
  profile: LoadProfile | null | undefined,
): RepBars | null {
  const paced = reps.filter(({ paceSecPerKm }) => paceSecPerKm)
  if (paced.length < 2) return null
  const paces = paced.map(({ paceSecPerKm }) => paceSecPerKm!)
  const heightOf = paceHeightScale(paces, LOWEST_PER_CENT)
  const average = summarizeReps(paced).avgPaceSecPerKm!
  const distances = paced.map(({ distanceM }) => distanceM).sort((a, b) => a - b)
  return {
    bars: paced.map((rep, index) => ({
      ...paceBar(paces[index]!, heightOf(paces[index]!), profile),
      rep,
      index,
    })),
    fastestIndex: paces.indexOf(Math.min(...paces)),
    heightOf,
    average,
    averageHeight: heightOf(average),
    repDistanceM: distances[distances.length >> 1]!,
  }
}

// ---- Texts ----

/** 1:20; a dash without a time */
export const durationText = (seconds: number): string => (seconds > 0 && formatClock(seconds)) || '-'

const toTens = (metres: number) => Math.round(metres / 10) * 10
const distanceText = (metres: number) => formatMetres(metres < 1000 ? toTens(metres) : metres)

export function repBarsHeading({ bars, repDistanceM }: RepBars): string {
  const distances = bars.map(({ rep }) => rep.distanceM)
  const [shortest, longest] = [Math.min(...distances), Math.max(...distances)]
  if (longest - shortest > 20) return `每组 ${distanceText(shortest)}–${distanceText(longest)} 的配速`
  const about = Math.abs(repDistanceM - toTens(repDistanceM)) > 3 ? '约' : ''
  return `每组${about} ${distanceText(repDistanceM)} 的配速`
}

/** Compares the paces as the screen shows them, in whole seconds: 慢 2 秒, 快 4 秒 or 相同 */
export function paceDifference(pace: number, average: number): string {
  const seconds = Math.round(pace) - Math.round(average)
  if (!seconds) return '相同'
  return seconds > 0 ? `慢 ${seconds} 秒` : `快 ${-seconds} 秒`
}

export const repTooltipRows = ({ rep, pace, paceText }: RepBar, average: number) => [
  { label: '配速', value: paceText },
  { label: '距离', value: `${Math.round(rep.distanceM)} 米` },
  { label: '用时', value: durationText(rep.durationS) },
  ...(rep.avgHeartRate ? [{ label: '平均心率', value: `${Math.round(rep.avgHeartRate)} bpm` }] : []),
  { label: '与组均', value: paceDifference(pace, average) },
]

/** 第 4 组 · 3'51 · 后半程 · 与组均相同 */
export function repReadout({ bars, average }: RepBars, index: number): string {
  const { pace, paceText } = bars[index]!
  const difference = paceDifference(pace, average)
  return [
    `第 ${index + 1} 组`,
    paceText,
    index < bars.length / 2 ? '前半程' : '后半程',
    difference === '相同' ? '与组均相同' : `比组均${difference}`,
  ].join(' · ')
}
