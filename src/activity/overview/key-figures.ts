import { pace, type Quantity } from '@/training/quantities'
import type { HighlightMetric } from '../model/highlight-metric'
import type { ActivityViewModel } from '../model/view-model'

export interface KeyFigure extends Quantity {
  label: string
}

type Figures = Pick<
  ActivityViewModel,
  'distance' | 'duration' | 'avgPace' | 'avgSpeed' | 'avgHeartRate' | 'isCycling'
>

/** The one figure that leads; null where nothing was measured. */
export function heroFigure(
  { distance, duration }: Figures,
  highlight: HighlightMetric | null,
): KeyFigure | null {
  if (distance) return { label: '距离', ...distance }
  return highlight ?? (duration ? { label: '时长', value: duration, unit: '' } : null)
}

/** The average over work and jogs together says nothing: a session with reps has that of its reps. */
function paceFigure(
  { avgPace, avgSpeed, isCycling }: Figures,
  session: { isStructured: boolean; repAverage?: number },
): KeyFigure | null {
  if (session.isStructured) {
    const average = pace(session.repAverage)
    return average && { label: '组均配速', ...average }
  }
  const average = avgPace ?? avgSpeed
  return average && { label: isCycling ? '平均速度' : '平均配速', ...average }
}

export function keyFigures(
  figures: Figures,
  hero: KeyFigure | null,
  session: { isStructured: boolean; repAverage?: number },
): KeyFigure[] {
  const { duration, avgHeartRate } = figures
  return [
    duration && hero?.label !== '时长' ? { label: '运动时间', value: duration, unit: '' } : null,
    paceFigure(figures, session),
    avgHeartRate === null ? null : { label: '平均心率', value: String(avgHeartRate), unit: 'bpm' },
  ].filter((figure) => figure !== null)
}
