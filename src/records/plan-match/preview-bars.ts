/*
 * Turns a recorded run into bars for a small pace chart. `matchPreviewBars` picks the case by the
 * recognised structure: one bar for a continuous run, one per work bout for intervals, none
 * otherwise. `barHeights` then scales the paces of the bars it is given against each other.
 */
import type { TrainResultItem } from '@/lib/api/records'
import { parseDurationSeconds } from '@/lib/durations'
import { intensityColor } from '@/training/zones/anchors'
import { positiveNumberOrNull } from '@/lib/checks'
import { isContinuousStructure } from '@/training/zones/reps'
import {
  boutAggregate,
  isIntensityColor,
  segmentsIntensity,
  UNKNOWN_INTENSITY,
  usableSegmentation,
  workBoutPaceBars,
  type BoutAggregate,
} from './work-bouts'

/** The paces of a run's repetitions; for a continuous run, the pace of its steady part or of the whole run */

export interface MatchPreviewBar {
  label: string
  /** Seconds per km */
  seconds: number | null
  color: string
  intensityLabel: string
  description: string
}

const MAX_BARS = 80

const unknownColor = intensityColor('unknown')

/** Colour and label of a known intensity; otherwise both say that it is unknown. */
const shownEffort = ({ color, intensityLabel }: { color: string; intensityLabel: string }) =>
  isIntensityColor(color) && color !== unknownColor
    ? { color, intensityLabel }
    : { color: unknownColor, intensityLabel: UNKNOWN_INTENSITY }

/**
 * A missing or zero exercise time falls back to the total time. Without a distance or a time the
 * pace stays empty: 10 km in 3000 s give 300 s per km, 10 km without a time give none.
 */
function wholeRun({ summary }: TrainResultItem): BoutAggregate {
  const km = positiveNumberOrNull(summary?.distance)
  const durationS =
    parseDurationSeconds(summary?.exerciseTime) || parseDurationSeconds(summary?.totalTime) || null
  return { distanceM: km && km * 1000, durationS, pace: km && durationS && durationS / km, heartRate: null }
}

function continuousBar(activity: TrainResultItem): MatchPreviewBar[] {
  const segments = (usableSegmentation(activity)?.segments ?? []).filter(
    ({ role }) => (role as string) === 'CONTINUOUS',
  )
  // Without continuous segments, the bar stands for the whole run, and its label and description
  // say so.
  const isPart = segments.length > 0
  const totals = isPart ? boutAggregate(segments) : wholeRun(activity)
  // Without a pace there is nothing to draw, so the list stays empty.
  if (!totals.pace) return []
  return [
    {
      label: isPart ? '持续跑' : '全程',
      seconds: totals.pace,
      ...shownEffort(segmentsIntensity(activity, segments, totals, 'CONTINUOUS')),
      description: isPart ? '记录中持续跑段的实际配速' : '记录全程的实际平均配速',
    },
  ]
}

export function matchPreviewBars(activity: TrainResultItem | null | undefined): {
  bars: MatchPreviewBar[]
  truncated: boolean
} {
  const segmentation = usableSegmentation(activity)
  if (isContinuousStructure(segmentation)) return { bars: continuousBar(activity!), truncated: false }
  if (segmentation?.structure?.type !== 'INTERVAL') return { bars: [], truncated: false }

  const { bars: bouts } = workBoutPaceBars(activity)
  const bars = bouts.slice(0, MAX_BARS).map((bout) => {
    const label = `第 ${bout.ordinal} 组`
    const effort = shownEffort(bout)
    return { label, seconds: bout.pace, ...effort, description: `${label} · ${effort.intensityLabel}` }
  })
  // Counted before the cut: 80 bouts are complete, 81 give 80 bars and `truncated`.
  return { bars, truncated: bouts.length > MAX_BARS }
}

const TALLEST = 64
const LOWEST = 16
const WITHOUT_PACE = 8

/** In px; the fastest is the tallest. */
export function barHeights(bars: readonly Pick<MatchPreviewBar, 'seconds'>[]): number[] {
  // Compares speeds, not seconds, since a lower pace is faster. Paces of 240 and 300 become 64 and
  // 51 px; 1200 beside 240 would be 13 and is raised to 16. A bar without a pace gets 8 and is
  // never divided, even if no bar has one.
  const speeds = bars.map(({ seconds }) => (seconds ? 1 / seconds : 0))
  const fastest = Math.max(...speeds)
  return speeds.map((speed) =>
    speed ? Math.max(LOWEST, Math.round((speed / fastest) * TALLEST)) : WITHOUT_PACE,
  )
}
