import type { TeamPlanVariant, TrainSet } from '../../src/lib/api/records.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { assignedPlanVariant } from '../../src/training/entries/team-plans.ts'
import { inboxOf, notify, type NewNotice } from '../notices.ts'
import { people } from '../people.ts'
import type { World } from '../world.ts'
import { sessionSummary } from './session-summary.ts'
import { displacedMembers } from './sessions.ts'
import { managersOf, type Team } from './teams.ts'

const nameOf = ({ details }: TrainSet) => details?.name ?? null

type Summary = ReturnType<typeof sessionSummary>
type Tell = (userId: number, notice: Pick<NewNotice, 'type' | 'title'> & { content?: object }) => void

const notifierFor =
  (world: World, { id: teamId, name: teamName, members }: Team, where: object, senderId: number): Tell =>
  (userId, { content, ...notice }) =>
    members.has(userId) &&
    notify(world, userId, { ...notice, senderId, content: { teamId, teamName, ...where, ...content } })

/** Everybody who is told about changes: those who come, and those who lost their place and haven't answered since */
const listeners = (world: World, session: TrainSet): number[] => [
  ...(session.engagedUsers ?? []),
  ...displacedMembers(world, session),
]
/** Must be taken before the session changes, for `notifyOfSession`. */
export const sessionSnapshot = (world: World, session: TrainSet) => ({
  session: { ...session },
  listeners: listeners(world, session),
})

/** Notifies new participants and, unless the session was over anyway, those affected by a change; never the author. */
export function notifyOfSession(
  world: World,
  team: Team,
  session: TrainSet,
  authorId: number,
  snapshot?: ReturnType<typeof sessionSnapshot>,
) {
  const { id: trainSetId, date, engagedUsers = [] } = session
  const tell = notifierFor(world, team, { date, trainSetId }, authorId)
  const joined = engagedUsers!.filter((userId) => !snapshot?.session.engagedUsers?.includes(userId))
  for (const userId of joined) tell(userId, { type: 'TEAM_PLAN_JOINED', title: '已加入团队训练' })
  if (!snapshot) return
  const { session: before } = snapshot
  const [was, is] = [sessionSummary(world, before), sessionSummary(world, session)]
  if (was.isOver && is.isOver) return
  const { nickname: athleteName } = people(world).get(authorId)!
  for (const userId of snapshot.listeners.filter((userId) => !joined.includes(userId))) {
    const text = newsFor(userId, { session: before, ...was }, { session, ...is })
    const planName = was.name === is.name ? undefined : is.name
    const isOther = trainingOf(userId, before) !== trainingOf(userId, session)
    const content = text ? { text } : isOther && { athleteName, originalPlanName: was.name, planName }
    if (content) tell(userId, { type: 'TEAM_PLAN_CHANGED', title: '团队训练有变', content })
  }
}

/** Why somebody is no longer on the list. If the session has groups, they may have to choose one. */
function whyOut(old: TeamPlanVariant | null | undefined, { details }: TrainSet): string {
  const variants = details?.teamPlanGroups?.variants
  if (!variants) return '的名单里没有你了'
  if (!old) return '分组了，选一组'
  return variants.some(({ id }) => id === old.id)
    ? `的${old.name}里没有你了`
    : `没有${old.name}了，重新选一组`
}

/** What has changed for somebody: time, place, group, or whether they take part; null if none of these has */
function newsFor(
  userId: number,
  { session: before, ...was }: Summary & { session: TrainSet },
  { session, ...is }: Summary & { session: TrainSet },
): string | null {
  const [old, own] = [before, session].map((one) => assignedPlanVariant(one, userId))
  const isOut = !session.engagedUsers?.includes(userId)
  const isSeeking = isOut && !before.engagedUsers?.includes(userId) && session.details?.teamPlanGroups
  if (isOut && !isSeeking) return `${is.when} ${is.name}${whyOut(old, session)}`
  const isElsewhere = was.told.place !== is.told.place
  const place = isElsewhere ? ` · ${is.told.place ?? '地点待定'}` : ''
  const move = (was.when !== is.when || isElsewhere) && `改到 ${is.when}${place}`
  const groups = [
    own && own.id !== old?.id && `你分到${own.name}`,
    isSeeking && move && '选一组',
    own && own.id === old?.id && own.name !== old.name && `${old.name}改叫${own.name}`,
  ].filter(Boolean)
  if (!move && !groups.length) return null
  return `${was.name}${move ? [move, ...groups].join('，') : `：${groups.join('，')}`}`
}

/** A text for comparison, which changes if somebody's training in the session does */
function trainingOf(userId: number, session: TrainSet): string {
  const { name, description } = session.details ?? {}
  const own = assignedPlanVariant(session, userId)?.details ?? session.details
  return JSON.stringify([name, description, own?.activityType, own?.trainTask])
}

/** Marks invitations as read that no longer apply: those to one session, or to any session of a team. */
export function markInvitationsRead(
  world: World,
  userId: number,
  field: 'trainSetId' | 'teamId',
  id: number,
) {
  for (const notice of inboxOf(world, userId).notices) {
    const { type, content } = notice
    if (type === 'TEAM_PLAN_JOINED' && isRecord(content) && content[field] === id) notice.isRead = true
  }
}

/** Tells the `listeners` that a session is cancelled, unless it is over. */
export function notifyOfWithdrawal(world: World, team: Team, session: TrainSet, authorId: number) {
  for (const userId of listeners(world, session)) markInvitationsRead(world, userId, 'trainSetId', session.id)
  const { name, when, isOver } = sessionSummary(world, session)
  if (isOver) return
  const tell = notifierFor(world, team, {}, authorId)
  const content = { text: `${when} ${name}取消了` }
  for (const userId of listeners(world, session))
    tell(userId, { type: 'TEAM_PLAN_CHANGED', title: '团队训练取消', content })
}

/** Tells the managers what a member has decided about a session. */
function notifyManagers(
  world: World,
  team: Team,
  session: TrainSet,
  notice: NewNotice & { content: object },
) {
  const where = { teamId: team.id, teamName: team.name, date: session.date, trainSetId: session.id }
  for (const { userId } of managersOf(world, team))
    notify(world, userId, { ...notice, content: { ...where, ...notice.content } })
}

export function notifyOfDecline(world: World, team: Team, session: TrainSet, userId: number) {
  markInvitationsRead(world, userId, 'trainSetId', session.id)
  notifyManagers(world, team, session, {
    senderId: userId,
    type: 'TEAM_PLAN_DECLINED',
    title: '队员不参加训练',
    content: { userId, userName: people(world).get(userId)?.nickname, planName: nameOf(session) },
  })
}

export const notifyOfMemberVersion = (
  world: World,
  team: Team,
  session: TrainSet,
  userId: number,
  planName: string,
) =>
  notifyManagers(world, team, session, {
    senderId: userId,
    type: 'TEAM_PLAN_CHANGED',
    title: '队员临时调整了训练计划',
    content: {
      athleteId: userId,
      athleteName: people(world).get(userId)?.nickname,
      originalPlanName: nameOf(session),
      planName,
    },
  })
