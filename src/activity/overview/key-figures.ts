import { paceClockText } from '@/training/zones/pace-texts'
import type { HighlightMetric } from '../model/highlight-metric'
import type { ActivityViewModel } from '../model/view-model'

export interface KeyFigure {
  label: string
  value: string
  unit: string
}

/** 12.61 公里 as its number and unit */
function splitFigure(label: string, text: string): KeyFigure {
  const [, value, unit] = /^(\d[\d:'".,]*)\s*(.*)$/.exec(text) ?? []
  return { label, value: value ?? text, unit: unit ?? '' }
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
  if (distance) return splitFigure('距离', distance)
  return highlight ?? (duration ? { label: '时长', value: duration, unit: '' } : null)
}

/** The average over work and jogs together says nothing: a session with reps has that of its reps. */
function paceFigure(
  { avgPace, avgSpeed, isCycling }: Figures,
  session: { isStructured: boolean; repAverage?: number },
): KeyFigure | null {
  if (session.isStructured) {
    const pace = paceClockText(session.repAverage)
    return pace ? { label: '组均配速', value: pace, unit: '/公里' } : null
  }
  const label = isCycling ? '平均速度' : '平均配速'
  if (avgPace) return { label, value: avgPace, unit: '/公里' }
  return avgSpeed ? { label, value: avgSpeed, unit: '公里/时' } : null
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
    avgHeartRate ? { label: '平均心率', value: avgHeartRate, unit: 'bpm' } : null,
  ].filter((figure) => figure !== null)
}
