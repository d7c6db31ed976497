/*
 * Copies what a discussion shows of a plan or an activity into a reference with a short summary. A
 * plan's title follows the same naming rules as in the lists, while an activity's entry brings its
 * name along. A null participant count means that there is no list of participants, unlike 0 for
 * an empty one.
 */
import type { TrainSet } from '@/lib/api/records'
import type { DiscussionReference } from '@/lib/api/talk'
import type { ActivityEntry } from './entries'
import { planEntryName } from './plan-entries'

/** References to sessions and activities, for messages in a discussion */

export const referenceToPlan = ({ id, date, details, engagedUsers }: TrainSet): DiscussionReference => ({
  kind: 'PLAN',
  id,
  summary: {
    id,
    kind: 'PLAN',
    title: planEntryName(details),
    planDate: date,
    participantCount: engagedUsers?.length ?? null,
  },
})

export const referenceToRun = (run: ActivityEntry, ownerName: string | null = null): DiscussionReference => ({
  kind: 'ACTIVITY',
  id: run.id,
  summary: {
    id: run.id,
    kind: 'ACTIVITY',
    title: run.name,
    activityDate: run.date,
    activityType: run.activityType,
    ownerName,
    distanceKm: run.distanceKm,
    durationSeconds: run.durationSeconds,
    routePolyline: run.routePolyline,
  },
})
