import type { LoadSegment } from '@/lib/api/records'
import { formatClockDuration } from '@/training/format'
import type { ActivitySegmentation, LapRecord } from '@/training/zones/segmentation'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import { effortsOf, type Effort } from './efforts'
import { equivalentPaceSeries, lapLevels, type StretchPace } from './levels'
import { kmPerHour, minutesPerKm, seriesOf, type Averages, type Series } from './series'

export interface ChartedActivity extends Averages {
  track: ActivityTrack
  laps: readonly LapRecord[]
  trainingLoadSegments: readonly LoadSegment[]
  segmentation: ActivitySegmentation | null
  isRide: boolean
}

/** An activity's figures for the small chart on its page and the large one, derived once for both */
export interface ChartFigures {
  track: ActivityTrack
  series: Series[]
  efforts: Effort[]
  laps: PaceLevel[]
  /** The grade-adjusted paces; rides have none. */
  equivalents: PaceLevel[]
  /** From m/s to the unit of the pace's lane */
  toPaceAxis: (speed: number) => number
}

/** One value for a whole stretch, in the unit of the pace's lane */
export interface PaceLevel {
  span: SampleSpan
  value: number
}

export function chartFiguresOf(activity: ChartedActivity): ChartFigures {
  const { track, laps, trainingLoadSegments, segmentation, isRide } = activity
  const toPaceAxis = isRide ? kmPerHour : minutesPerKm
  const onAxis = (levels: StretchPace[]) =>
    levels.map(({ span, secondsPerKm }) => ({ span, value: toPaceAxis(1000 / secondsPerKm) }))
  return {
    track,
    series: seriesOf(track, isRide, activity),
    efforts: effortsOf(track, segmentation, trainingLoadSegments),
    laps: onAxis(lapLevels(laps, track)),
    equivalents: isRide ? [] : onAxis(equivalentPaceSeries(track, trainingLoadSegments)),
    toPaceAxis,
  }
}

/** Where two stretches meet, the later one counts. */
export const stretchAt = <T extends { span: SampleSpan }>(
  stretches: readonly T[],
  sample: number,
): T | undefined => stretches.filter(({ span }) => span.from <= sample && sample <= span.to).at(-1)

/** 时间 32:10 · 第 4 组 */
export function momentText({ track, efforts }: ChartFigures, sample: number): string {
  const name = stretchAt(efforts, sample)?.name
  return `时间 ${formatClockDuration(track.seconds[sample])}${name ? ` · ${name}` : ''}`
}
