import { computed } from 'vue'
import { activityTitle } from '@/training/activity/title'
import type { CoachContextRef } from '@/lib/api/chat'
import { useActivity } from '@/training/reading'

/** What is on the screen, as its own page calls it */
export function useSubjectName(about: () => CoachContextRef | null) {
  const { data: activity } = useActivity(computed(() => about()?.trainResultId ?? null))
  return computed(() => activity.value && activityTitle(activity.value))
}
