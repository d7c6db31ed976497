import { computed } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import { activityTitle } from '@/training/activity/title'
import { useActivity } from '@/training/reading'

/** What the coach is asked about, as its own page knows it; whoever asks about a teammate's says what it is called. */
export function useSubject(about: () => CoachContextRef | null) {
  const { data: activity } = useActivity(() => {
    const { trainResultId = null, teamId } = about() ?? {}
    return teamId ? null : trainResultId
  })
  return { activity, name: computed(() => activity.value && activityTitle(activity.value)) }
}
