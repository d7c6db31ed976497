import { paceClockText } from '@/training/zones/pace-texts'
import type { RepBout } from '@/training/zones/segmentation'
import { summarizeReps } from './rep-rows'
import type { ActivityViewModel } from './view-model'

export interface HighlightMetric {
  kind: 'rep' | 'fastest-km'
  label: string
  value: string
  unit: string
  support: string
}

/** 400 米, 1.00 公里; empty without a distance */
export function formatMetersOrKm(metres: number | null | undefined): string {
  if (!Number.isFinite(metres) || metres! <= 0) return ''
  return metres! < 1000 ? `${Math.round(metres!)} 米` : `${(metres! / 1000).toFixed(2)} 公里`
}

const joined = (...parts: (string | null | undefined)[]) => parts.filter(Boolean).join(' · ')

function fastestRep(reps: readonly RepBout[]): HighlightMetric | null {
  const { avgPaceSecPerKm, bestPaceSecPerKm } = summarizeReps(reps)
  const value = paceClockText(bestPaceSecPerKm)
  if (!value) return null
  const average = paceClockText(avgPaceSecPerKm)
  const best = reps.filter(({ paceSecPerKm }) => paceSecPerKm === bestPaceSecPerKm).at(-1)
  return {
    kind: 'rep',
    label: joined('最快一组', formatMetersOrKm(best?.distanceM)),
    value,
    unit: '/公里',
    support: joined(average && `组均 ${average}/公里`, `共 ${reps.length} 组`),
  }
}

/** What the runner will want to see first: the best rep, or else the fastest kilometre. */
export function activityHighlightMetric(
  activityData: Pick<ActivityViewModel, 'fastestKm' | 'fastestKmSpeed' | 'avgPace' | 'avgSpeed' | 'duration'>,
  reps: readonly RepBout[],
): HighlightMetric | null {
  const { fastestKm, fastestKmSpeed, avgPace, avgSpeed, duration } = activityData
  const time = duration ? `用时 ${duration}` : ''
  const rep = fastestRep(reps)
  if (rep) return rep
  if (fastestKmSpeed) {
    const support = avgSpeed ? `均速 ${avgSpeed} 公里/时` : time
    return { kind: 'fastest-km', label: '最快 1 公里', value: fastestKmSpeed, unit: '公里/时', support }
  }
  if (!fastestKm) return null
  const support = avgPace ? `均配 ${avgPace}/公里` : time
  return { kind: 'fastest-km', label: '最快公里', value: fastestKm, unit: '/公里', support }
}
