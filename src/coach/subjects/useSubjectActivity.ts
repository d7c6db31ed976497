import { computed } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { activityTitle } from '@/training/activity/title'
import { useActivity } from '@/training/reading'

/** The activity that the coach is asked about, and its name. Neither is loaded if `about` names a team. */
export function useSubjectActivity(about: () => CoachContextRef | null) {
  const { data: activity } = useActivity(() => {
    const { trainResultId = null, teamId } = about() ?? {}
    return teamId ? null : trainResultId
  })
  return { activity, name: computed(() => activity.value && activityTitle(activity.value)) }
}
