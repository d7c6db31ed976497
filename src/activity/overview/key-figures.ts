import type { Quantity } from '@/training/quantities'
import type { HighlightMetric } from '../model/highlight-metric'
import type { ActivityViewModel } from '../model/view-model'

export interface KeyFigure extends Quantity {
  label: string
}

type Figures = Pick<
  ActivityViewModel,
  'distance' | 'duration' | 'avgPace' | 'avgSpeed' | 'avgHeartRate' | 'isCycling'
>

/** The figure in very large type; null if distance, duration and highlight are all missing */
export function heroFigure(
  { distance, duration }: Figures,
  highlight: HighlightMetric | null,
  isRace: boolean,
): KeyFigure | null {
  // A race's distance was known before; its time is the news.
  if (isRace && duration) return { label: '用时', value: duration, unit: '' }
  if (distance) return { label: '距离', ...distance }
  return highlight ?? (duration ? { label: '时长', value: duration, unit: '' } : null)
}

export function keyFigures(figures: Figures, hero: KeyFigure | null, isStructured: boolean): KeyFigure[] {
  const { distance, duration, avgHeartRate, avgPace, avgSpeed, isCycling } = figures
  // An average over reps and recovery jogs says little.
  const average = isStructured ? null : (avgPace ?? avgSpeed)
  return [
    distance && hero?.value !== distance.value ? { label: '距离', ...distance } : null,
    duration && hero?.value !== duration ? { label: '运动时间', value: duration, unit: '' } : null,
    average && { label: isCycling ? '平均速度' : '平均配速', ...average },
    avgHeartRate === null ? null : { label: '平均心率', value: String(avgHeartRate), unit: 'bpm' },
  ].filter((figure) => figure !== null)
}
