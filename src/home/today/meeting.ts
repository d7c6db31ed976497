import { withTimeZone } from '@/lib/account/clock'
import { DEFAULT_TIME_ZONE } from '@/lib/time'
import type { PlannedSession } from '@/training/days/sessions'
import { sessionTimeAndPlace } from '@/training/workout/time-place'

/** 07:00 · 四桥南口 · 23 人; empty if the session has neither time nor place, and nobody else takes part */
export function meetingText({ entry }: PlannedSession): string {
  const { source, details, participantCount } = entry
  if (source === 'personal' && !details.scheduledTime && !details.location) return ''
  const { time, location } = sessionTimeAndPlace(details)
  const when = time && source === 'team' ? withTimeZone(time, DEFAULT_TIME_ZONE) : time
  return [when, location, participantCount && `${participantCount} 人`].filter(Boolean).join(' · ')
}
