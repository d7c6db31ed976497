import { computed } from 'vue'
import { useStored } from '@/lib/storage'

/** How a team's sessions are shown: a week or a month at a time, or as a timeline */
export type TrainingView = 'week' | 'month' | 'timeline'

export const TRAINING_VIEWS: readonly { value: TrainingView; name: string }[] = [
  { value: 'week', name: '日历 · 周' },
  { value: 'month', name: '日历 · 月' },
  { value: 'timeline', name: '时间线' },
]

export function useTrainingView() {
  const calendar = useStored('klvr.team.calendarMode', (stored) => (stored === 'off' ? 'off' : 'on'))
  const span = useStored('klvr.team.calendarSpan', (stored) => (stored === 'month' ? 'month' : 'week'))
  return computed<TrainingView>({
    get: () => (calendar.value === 'off' ? 'timeline' : span.value),
    set(wanted) {
      calendar.value = wanted === 'timeline' ? 'off' : 'on'
      if (wanted !== 'timeline') span.value = wanted
    },
  })
}
