import { computed } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { activityTitle } from '@/training/activity/title'
import { useActivity } from '@/training/reading'

/**
 * The runner's own activity that the coach is asked about, with its name. For a teammate's, the caller knows the name.
 */
export function useSubject(about: () => CoachContextRef | null) {
  const { data: activity } = useActivity(() => {
    const { trainResultId = null, teamId } = about() ?? {}
    return teamId ? null : trainResultId
  })
  return { activity, name: computed(() => activity.value && activityTitle(activity.value)) }
}
