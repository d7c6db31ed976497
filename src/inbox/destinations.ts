/*
 * Decides what opening a notice does, in two stages. `destinationOf` picks a builder by the
 * notice's type and gives it the content; the builder returns null if an id that it needs is
 * missing, otherwise a function that the inbox runs with its own actions. So the inbox can tell
 * whether a notice leads anywhere without opening anything. Destinations in another view close the
 * inbox first, while an injury is shown over it.
 */
import { openDiscussion } from '@/discussion/open'
import { openChat, openFriends } from '@/friends/open'
import { openGrowth } from '@/growth/open'
import { GROWTH_OFFLINE } from '@/lib/account/growth'
import type { AppNotification } from '@/lib/api/notifications'
import { openPage, openView } from '@/lib/navigation'
import { isDateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { openLibraryThought } from '@/library/thoughts/open'
import { openSegmentReport } from '@/segments/open'
import { openTeam, openTeamPlan } from '@/teams/open'
import { readOwnTeams } from '@/training/teams/own-teams'
import { isKnownType, type NoticeType } from './notices/kinds'
import { asksForAnswer, contentOf, idIn, type NoticeContent } from './notices/notice'

/**
 * What the inbox does for a notice that is opened: it shows an injury over itself, or closes before another view opens.
 */
export interface InboxActions {
  showInjury: (injuryId: number) => void
  close: () => void
}
type Destination = (desk: InboxActions) => unknown

const toRun = (content: NoticeContent): Destination | null => {
  const id = idIn(content, 'trainResultId')
  if (!id) return null
  return ({ close }) => {
    close()
    openPage('activity', { id, teamId: idIn(content, 'teamId') })
  }
}

/**
 * A missing team is known at once and gives null. Membership is only checked when the notice is
 * opened, since the runner may have left the team after the notice was sent.
 */
function toMembersOnly(content: NoticeContent, open: (teamId: number) => unknown): Destination | null {
  const teamId = idIn(content, 'teamId')
  if (!teamId) return null
  return async ({ close }) => {
    const isMember = (await readOwnTeams()).some(({ id }) => id === teamId)
    if (!isMember) return toast.info('你不在这个团队里')
    // Closing waits for the check, so that somebody who isn't a member stays in the inbox and sees
    // the message there.
    close()
    open(teamId)
  }
}
/**
 * The outer call happens once, when the table below is built, and fixes the page; the inner one
 * runs for each notice.
 */
const toTeam = (page?: string) => (content: NoticeContent) =>
  toMembersOnly(content, (teamId) => openTeam(teamId, page))

/** The session may have been moved since then; the team's week finds its present day. */
const toSession = (content: NoticeContent): Destination | null => {
  const { date } = content
  const planId = idIn(content, 'trainSetId')
  // Without a session id or a valid date, the team's week is the next best place. For example, a
  // content with only `teamId` 501 opens the week of team 501; without a team id even this gives
  // null.
  if (!planId || !isDateKey(date)) return toTeam('week')(content)
  return toMembersOnly(content, (teamId) => openTeamPlan({ teamId, planId, date }))
}

const toInjury = (content: NoticeContent): Destination | null => {
  const injuryId = idIn(content, 'injuryId')
  return injuryId ? ({ showInjury }) => showInjury(injuryId) : null
}

/** Opens the message itself, if the notice has its id. */
const toDiscussion = (content: NoticeContent): Destination | null =>
  toMembersOnly(content, (teamId) => openDiscussion(teamId, idIn(content, 'messageId')))

/** Friend requests are answered among the friends, not in a chat. */
const toFriend = (content: NoticeContent): Destination | null => {
  const userId = idIn(content, 'fromUserId')
  const asksToBeFriends = content.event === 'FRIEND_REQUEST'
  // A friend request needs no sender's id, because it opens the whole list of friends. Any other
  // event needs one for the chat, which is why `userId` can't be null further down.
  if (!userId && !asksToBeFriends) return null
  return ({ close }) => {
    close()
    if (asksToBeFriends) openFriends()
    else openChat(userId!)
  }
}

const toThought = (content: NoticeContent): Destination | null => {
  const thoughtId = idIn(content, 'thoughtId')
  if (!thoughtId) return null
  return ({ close }) => {
    close()
    openLibraryThought(thoughtId, 'notification')
  }
}

/**
 * Needs nothing from the content, so there is a destination for every notice of this type.
 */
const toPlan = (): Destination => (desk) => {
  desk.close()
  openView('training', { focus: 'plan' })
}

const toSegmentReport = (): Destination => (desk) => {
  desk.close()
  openSegmentReport()
}

const toGrowth = (): Destination => (desk) => {
  desk.close()
  openGrowth()
}

/**
 * As a `Record` over `NoticeType`, this doesn't compile until a newly added type has its entry.
 * The choice by `GROWTH_OFFLINE` is made once, when the module loads.
 */
const DESTINATIONS: Record<NoticeType, (content: NoticeContent) => Destination | null> = {
  TEAM_ACTIVITY_UPLOADED: toRun,
  TEAM_PLAN_JOINED: toSession,
  TEAM_PLAN_CHANGED: toSession,
  TRAIN: toSession,
  TEAM_PLAN_DECLINED: toSession,
  TEAM_INVITATION: toTeam(),
  TEAM_JOIN_REQUEST: toTeam('members'),
  TEAM_JOINED: toTeam(),
  TEAM_GROWTH_WEEKLY: toTeam('overview'),
  TEAM_ROLE: toTeam('members'),
  TEAM_STATUS: toTeam('members'),
  TEAM_MENTION: toDiscussion,
  TEAM_SIGNUP: toDiscussion,
  TEAM_SEGMENT: toDiscussion,
  SOCIAL: toFriend,
  TEAM_INJURY: toInjury,
  LIBRARY_THOUGHT: toThought,
  PLAN_READY: toPlan,
  SEGMENT_WEEKLY: toSegmentReport,
  GROWTH_BREAKTHROUGH: GROWTH_OFFLINE ? () => null : toGrowth,
}

/** Null if there is nothing to open, as for notices that still wait for an answer in the inbox */
export const destinationOf = (notice: AppNotification): Destination | null =>
  isKnownType(notice.type) && !asksForAnswer(notice) ? DESTINATIONS[notice.type](contentOf(notice)) : null
