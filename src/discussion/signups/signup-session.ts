import { computed } from 'vue'
import type { TeamSignup } from '@/lib/api/team-discussion'
import { teamPlansKey } from '@/lib/api/team-schedule'
import { answerWith } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { DEFAULT_TIME_ZONE, toDateKey, todayKey } from '@/lib/time'
import { signupDetails } from '@/sharing/signup/draft'
import { dateInTitle } from '@/sharing/signup/model'
import { findTeamSession } from '@/training/teams/find-session'

/** The session to which a sign-up belongs */
export function sessionOfSignup(teamId: number, { teamTrainSetId, title, startAt }: TeamSignup) {
  const date = startAt ? toDateKey(startAt, DEFAULT_TIME_ZONE) : dateInTitle(title)?.day
  return findTeamSession({ teamId, planId: teamTrainSetId!, date: date ?? todayKey() })
}

const wordsOf = (signup: TeamSignup) => {
  const { teamTrainSetId, title, startAt, place, activity, format, steps, total, note } = signup
  return [teamTrainSetId, title, startAt, place, activity, format, steps, total, note]
}

/**
 * A sign-up may have an outdated copy of its session, so until it is closed it shows what the session says now. The
 * copy is shown until the session has been loaded.
 */
export function useCurrentSignup(teamId: () => number, signup: () => TeamSignup) {
  const { data: session } = useRead(
    () => teamPlansKey(teamId(), 'signup', ...wordsOf(signup())),
    async () => answerWith((await sessionOfSignup(teamId(), signup())) ?? null),
    { when: () => Boolean(signup().teamTrainSetId && !signup().closed), mayBeNone: true },
  )
  return computed<TeamSignup>(() => {
    const sent = signup()
    if (session.value === undefined || sent.closed) return sent
    return session.value
      ? { ...sent, ...signupDetails(session.value) }
      : { ...sent, closed: true, cancelled: true }
  })
}
