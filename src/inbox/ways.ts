/*
 * Turns a notice into the action that a press on it performs. This happens in two steps: a builder
 * from `WAYS` reads the ids from the content at once and gives null if they are missing, and the
 * `Way` it returns runs on the press with a `Desk`. The list can thus tell which notices lead
 * somewhere before anything is loaded.
 */
import type { AppNotification } from '@/lib/api/notifications'
import type { TrainSet } from '@/lib/api/records'
import { openPage, openView } from '@/lib/navigation'
import { isDateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { openTeam } from '@/teams/open'
import { readTraining } from '@/training/reading'
import { readOwnTeams } from '@/training/teams/own-teams'
import { asksForAnswer, contentOf, idIn, type Content } from './notices/notice'

/** Where a notice leads. What lies over the inbox is shown by it; rooms to come add their way here. */
export interface Desk {
  showInjury: (injuryId: number) => void
  showSession: (session: TrainSet) => void
  close: () => void
}
type Way = (desk: Desk) => unknown

const toRun = (content: Content): Way | null => {
  const id = idIn(content, 'trainResultId')
  if (!id) return null
  return ({ close }) => {
    close()
    openPage('activity', { id, teamId: idIn(content, 'teamId') })
  }
}

const toTeam =
  (page?: string) =>
  (content: Content): Way | null => {
    const teamId = idIn(content, 'teamId')
    if (!teamId) return null
    return async ({ close }) => {
      // Membership is checked on the press, since the runner may have left after the notice came.
      // The inbox closes only after that, so a refusal leaves it open.
      const isMember = (await readOwnTeams()).some(({ id }) => id === teamId)
      if (!isMember) return toast.info('你已经不在这个团队了')
      close()
      openTeam(teamId, page)
    }
  }

/** Whoever takes part has the session in the own calendar. */
const toSession = (content: Content): Way | null => {
  const { date } = content
  const id = idIn(content, 'trainSetId')
  // Without a session id or a valid date the team's page is the next best target, and without a
  // team there is no way at all.
  if (!id || !isDateKey(date)) return toTeam()(content)
  return async ({ close, showSession }) => {
    // Both ends are the same date, so only that one day is read.
    const { teamTrainSets } = await readTraining({ dateFrom: date, dateTo: date })
    const session = teamTrainSets.find((one) => one.id === id)
    if (!session) return toast.info('这节课已经取消，或者你不再参加了')
    close()
    showSession(session)
  }
}

const toInjury = (content: Content): Way | null => {
  const injuryId = idIn(content, 'injuryId')
  // The inbox isn't closed here, because the injury is shown over it.
  return injuryId ? ({ showInjury }) => showInjury(injuryId) : null
}

const toPlan = (): Way => (desk) => {
  desk.close()
  openView('training', { focus: 'plan' })
}

/**
 * A type that isn't listed leads nowhere. The entries for invitations and join requests count only
 * once `asksForAnswer` is false, because `wayOf` checks that first.
 */
const WAYS: Record<string, (content: Content) => Way | null> = {
  TEAM_ACTIVITY_UPLOADED: toRun,
  TEAM_PLAN_JOINED: toSession,
  TEAM_PLAN_CHANGED: toSession,
  TRAIN: toSession,
  TEAM_PLAN_DECLINED: toTeam(),
  TEAM_INVITATION: toTeam(),
  TEAM_JOIN_REQUEST: toTeam('members'),
  TEAM_JOINED: toTeam(),
  TEAM_ROLE: toTeam('members'),
  TEAM_STATUS: toTeam('members'),
  TEAM_INJURY: toInjury,
  PLAN_READY: toPlan,
}

/** Null for what is answered or read in the inbox itself */
export const wayOf = (notice: AppNotification): Way | null =>
  asksForAnswer(notice) ? null : (WAYS[notice.type]?.(contentOf(notice)) ?? null)
