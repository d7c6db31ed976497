import { computed } from 'vue'
import type { DockRequest } from '@/coach/docked/open'
import { isUnderReview } from '@/lib/host/review'
import { personName } from '@/lib/person-name'
import { monthDayWithYear } from '@/lib/time'
import { activityTitle } from '@/training/activity/title'
import { dayOfActivity, useOtherPerson, useSubject, type Activity } from '@/training/reading'

/**
 * What the coach is asked about on an activity's page. Null until the activity is known, if it was opened through a
 * friendship or a message, and in a review, which has no coach.
 */
export function useCoachSubject(activity: () => Activity | undefined) {
  const { otherRunner } = useSubject()
  const { data: person } = useOtherPerson()
  return computed((): Pick<DockRequest, 'about' | 'label'> | null => {
    const run = activity()
    const teamId = otherRunner.value?.teamId ?? undefined
    if (!run || (otherRunner.value && !teamId) || isUnderReview()) return null
    const about = { kind: 'ACTIVITY', trainResultId: run.trainResult.id, teamId } as const
    // The runner's own activity needs no label: the coach's panel shows its name.
    if (!teamId) return { about }
    const owner = personName(person.value) || '队友'
    return { about, label: [owner, monthDayWithYear(dayOfActivity(run)), activityTitle(run)].join(' · ') }
  })
}
