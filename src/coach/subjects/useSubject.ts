import { computed } from 'vue'
import type { CoachContextRef } from '@/lib/api/chat'
import { activityTitle } from '@/training/activity/title'
import { useActivity } from '@/training/reading'

/** What the coach is asked about, as its own page knows it */
export function useSubject(about: () => CoachContextRef | null) {
  const { data: activity } = useActivity(computed(() => about()?.trainResultId ?? null))
  return { activity, name: computed(() => activity.value && activityTitle(activity.value)) }
}
