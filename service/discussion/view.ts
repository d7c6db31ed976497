/*
 * Builds what one person is shown of a team's discussion, reading names, runs, sessions and
 * sign-ups afresh from the world on each call. messageFor puts the view together and passes the
 * viewer and team down to the helpers for people, references and quotes, which decide what this
 * viewer may see. Since such views depend on data kept outside the messages,
 * markChangedDiscussionCards computes the same cards again and marks the messages whose cards now
 * differ. Loading the module also registers how a discussion message is forwarded, with its own
 * access checks.
 */
import type { DiscussionMessage, QuotedMessage } from '../../src/lib/api/team-discussion.ts'
import type {
  DirectMessage,
  DiscussionReference,
  DiscussionReferenceSummary,
  ForwardCard,
} from '../../src/lib/api/talk.ts'
import { isBlocked } from '../friendships.ts'
import { thoughtCardFor } from '../library/thoughts/records.ts'
import { people } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { canSeeActivity, visibilityFor } from '../visibility/visibility.ts'
import { activityCard, findActivity, segmentCardNow, statusCardNow } from '../talk/cards.ts'
import { registerForwarding } from '../talk/forwarding.ts'
import { reactionsFor } from '../talk/reactions.ts'
import { changeDetector } from '../talk/shown-changes.ts'
import { stretchNow } from '../talk/stretches.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { managesTeam, teams, teamsOf, type Team } from '../teams/teams.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { World } from '../world.ts'
import { cardsOf, discussionOf, markMessageAndQuotesChanged, messageIn, type Message } from './messages.ts'
import { signupFor, signupState } from './signups.ts'

/** A message as one member of the team sees it */

export function personIn(world: World, { nicknames }: Team, userId: number) {
  // The person may be missing here, so both uses below allow for it. The nickname in the team wins
  // over the person's own, and the fixed label comes last.
  const person = people(world).get(userId)
  return {
    userId,
    displayName: nicknames.get(userId) ?? person?.nickname ?? '已注销的跑者',
    avatarObject: person?.avatarObject ?? null,
  }
}

// ---- What a message refers to ----

export const planSummary = ({ id, date, details, engagedUsers }: TrainSet): DiscussionReferenceSummary => ({
  id,
  kind: 'PLAN',
  title: details?.name ?? '团队训练计划',
  planDate: date,
  participantCount: engagedUsers?.length ?? 0,
})

/**
 * Checks no access itself. referenceFor and markChangedDiscussionCards call it only with a run
 * that visibleRun has let through, and a new caller has to do the same.
 */
export function activitySummary(world: World, team: Team, activity: Activity): DiscussionReferenceSummary {
  const { trainResult } = activity.item
  const { distanceKm, durationSeconds, name } = activityCard(world, activity)
  return {
    id: trainResult.id,
    kind: 'ACTIVITY',
    title: name ?? '训练活动',
    activityDate: dayOf(activity),
    activityType: trainResult.activityType,
    ownerId: trainResult.userId,
    ownerName: personIn(world, team, trainResult.userId).displayName,
    distanceKm,
    durationSeconds,
    routePolyline: activity.item.summary?.routePolyline ?? null,
  }
}

/** A run, if the viewer may see it in this team's discussion */
export function visibleRun(world: World, viewerId: number, team: Team, id: unknown): Activity | null {
  // Null stands both for a run that isn't found and for one that the viewer may not see, so
  // callers can't tell the two apart.
  const found = findActivity(world, id)
  return found && canSeeActivity(visibilityFor(world, viewerId, found.ownerId, [team]), found.activity)
    ? found.activity
    : null
}

export function referenceFor(
  world: World,
  viewerId: number,
  team: Team,
  { kind, id }: NonNullable<Message['reference']>,
): DiscussionReference {
  // A plan is looked up through the viewer's own sessions and `team` plays no part; any other kind
  // is treated as a run. In both cases the summary is null exactly when `available` is false.
  if (kind === 'PLAN') {
    const session = ownTeamSession(world, viewerId, id)?.session
    return { kind, id, available: Boolean(session), summary: session ? planSummary(session) : null }
  }
  const run = visibleRun(world, viewerId, team, id)
  return { kind, id, available: Boolean(run), summary: run && activitySummary(world, team, run) }
}

// ---- The message ----

const REFUSES_EDITING: readonly Message['kind'][] = ['SIGNUP', 'AI', 'POKE', 'CHEER']
/**
 * Managers get no exception here, although they may delete. A message without text, such as a bare
 * card, can't be edited even by its author.
 */
export const mayEdit = ({ authorId, kind, body }: Message, userId: number) =>
  authorId === userId && Boolean(body) && !REFUSES_EDITING.includes(kind)
export const mayDelete = ({ authorId }: Message, team: Team, userId: number) =>
  authorId === userId || managesTeam(team, userId)

/**
 * Goes one level deep: the result leaves out what the quoted message itself quotes, so a chain of
 * quotes can't recurse.
 */
function quoted(world: World, viewerId: number, team: Team, id: number | null): QuotedMessage | null {
  const message = id === null ? undefined : messageIn(world, team.id, id)
  if (!message) return null
  const { body, deletedAt, authorId, attachments, reference } = message
  const author = personIn(world, team, authorId)
  // A block gives the same shape as a deletion. If a message created at 10:00 was never deleted
  // but a block applies, its `deletedAt` reads 10:00, and neither text nor attachments are passed
  // on.
  if (deletedAt || isBlocked(world, viewerId, authorId))
    return { id: message.id, deletedAt: deletedAt ?? message.createdAt, author }
  return {
    id: message.id,
    body: body ?? wordsFor(world, team, message),
    author,
    attachments,
    reference: reference && referenceFor(world, viewerId, team, reference),
  }
}

/**
 * Read from the sign-up's present state, so the title of a session's sign-up follows the session.
 * Undefined lets wordsFor go on to its next choice.
 */
export const titleOf = (world: World, team: Team, { signup }: Message): string | undefined =>
  signup ? signupState(world, team, signup).told.title : undefined

/** What a quote shows of a message without text, such as a card's title or question */
const wordsFor = (world: World, team: Team, message: Message): string | null => {
  const { kind, ai, location } = message
  return (
    titleOf(world, team, message) ?? ai?.question ?? location?.name ?? (kind === 'STICKER' ? '[表情]' : null)
  )
}

/**
 * Whether the source can be opened is decided for this viewer on each call: after leaving the
 * source team they still get the card, but with `canOpen` false.
 */
const withAccess = (world: World, viewerId: number, card: ForwardCard | null | undefined) =>
  card && {
    ...card,
    canOpen:
      card.sourceType === 'TEAM_DISCUSSION' &&
      teamsOf(world, viewerId).some(({ id }) => id === card.sourceTeamId),
  }

export function messageFor(world: World, viewerId: number, team: Team, message: Message): DiscussionMessage {
  const { id, teamId, kind, createdAt, editedAt, deletedAt, authorId, clientRequestId } = message
  const author = personIn(world, team, authorId)
  const head = { id, teamId, kind, createdAt, deletedAt, author }
  // Returning here keeps text, attachments, reactions and cards of a deleted message out of the
  // answer.
  if (deletedAt) return head
  const { body, pinnedAt, attachments, reference, quotedId, mentions, targetId, reactions, signup } = message
  const { segment, segmentPb, statusCard } = message
  // Decides about the segment below: if this viewer can't see the run, no segment is shown, while
  // the rest of the message stays.
  const run = visibleRun(world, viewerId, team, segment?.activity?.activityId)
  // The order of the spreads matters: keys written after cardsOf replace any of the same name that
  // it returns.
  return {
    ...head,
    body,
    editedAt,
    updatedAt: editedAt ?? createdAt,
    pinnedAt,
    // Only the author gets the id that they sent.
    clientRequestId: authorId === viewerId ? clientRequestId : null,
    target: targetId === null ? null : personIn(world, team, targetId),
    mentionsMe: mentions.has(viewerId),
    viewerCanEdit: mayEdit(message, viewerId),
    viewerCanDelete: mayDelete(message, team, viewerId),
    attachments: attachments.map((attachment) => ({ ...attachment, teamId, messageId: id })),
    quotedMessage: quoted(world, viewerId, team, quotedId),
    reference: reference && referenceFor(world, viewerId, team, reference),
    reactions: reactionsFor(reactions, viewerId),
    signup: signup && signupFor(world, team, signup, viewerId),
    ...cardsOf(message),
    segment: segment && run && stretchNow(world, segment, run),
    segmentPb: segmentPb && segmentCardNow(world, segmentPb, team),
    statusCard: statusCard && statusCardNow(world, statusCard, team),
    forward: withAccess(world, viewerId, message.forward),
    thought: message.thought && thoughtCardFor(world, viewerId, message.thought.thoughtId!),
  }
}

// ---- Changed elsewhere ----

const hasChanged = changeDetector()
/** Nobody's id. A member's would be wrong, because members always see their own runs. */
const NOBODY = 0

/**
 * Marks messages as changed if the session, sign-up, runs or injuries that they show have changed, or are hidden or
 * shown again.
 */
export function markChangedDiscussionCards(world: World, team: Team) {
  // signupFor and referenceFor need a viewer, so the first member stands in for all. Answers by
  // others still show in the sign-up's counts.
  const [anybody = 0] = team.members.keys()
  // `first` differs from `shown` only for a run that is hidden now, where it is 'visible'.
  const follow = (message: Message, shown: unknown, first = shown) => {
    // Quotes show the reference or title of the message they quote, so they have to be marked
    // along with it.
    if (hasChanged(message, shown, first)) markMessageAndQuotesChanged(world, message)
  }
  // Each message is followed through one card at most, and a run comes first. A plan's id is not
  // taken for a run's: with a PLAN reference and no segment, `runId` is undefined and the last
  // branch applies.
  for (const message of discussionOf(world, team.id).messages) {
    const { signup, reference, segment, segmentPb, statusCard } = message
    const runId = reference?.kind === 'ACTIVITY' ? reference.id : segment?.activity?.activityId
    if (runId) {
      const run = visibleRun(world, NOBODY, team, runId)
      const shown = run && activitySummary(world, team, run)
      // Nobody can send a hidden run, so it was hidden since.
      follow(message, shown, shown ?? 'visible')
    } else if (signup) follow(message, signupFor(world, team, signup, anybody))
    else if (statusCard) follow(message, statusCardNow(world, statusCard, team))
    else if (segmentPb) follow(message, segmentCardNow(world, segmentPb, team))
    else if (reference) follow(message, referenceFor(world, anybody, team, reference))
  }
}

registerForwarding('TEAM_DISCUSSION', (world, userId, messageId, teamId) => {
  // Whoever forwards must be a member of the source team now; otherwise the result is null, as for
  // a deleted message or a block.
  const team = teams(world).find(({ id, members }) => id === teamId && members.has(userId))
  const message = team && messageIn(world, teamId, messageId)
  if (!message || message.deletedAt || isBlocked(world, userId, message.authorId)) return null
  const { id, kind, authorId: senderId, body, attachments, createdAt } = message
  // Takes the shape of a direct message, though there is no single recipient, hence the 0. The
  // sender's own request id is not handed on, just as messageFor keeps it from everyone but the
  // author.
  const said: DirectMessage = {
    id,
    senderId,
    recipientId: 0,
    clientRequestId: '',
    mine: senderId === userId,
    kind,
    body,
    attachments,
    createdAt,
    ...cardsOf(message),
    segmentPb: message.segmentPb && segmentCardNow(world, message.segmentPb, team),
  }
  // withAccess later compares this type and team id with the viewer's teams to set `canOpen`.
  const origin = { sourceType: 'TEAM_DISCUSSION', sourceTeamId: teamId, sourceTeamName: team.name }
  return { message: said, origin: { ...origin, sourceMessageId: id } }
})
