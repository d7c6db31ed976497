import type {
  ChatLocation,
  DirectMessage,
  ForwardCard,
  SegmentPbCard,
  SharedActivitySummary,
  StatusCard,
} from '../../src/lib/api/talk.ts'
import { finiteNumberOrNull, trimmedText } from '../../src/lib/checks.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { injuryWithId } from '../body/injuries.ts'
import { bodyForOthers, sharedBodyOf } from '../body/status.ts'
import { people } from '../people.ts'
import type { Activity } from '../runs/activity.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { countedEffortsOf, fastestEffort, rankingOn } from '../segments/boards.ts'
import { defaultCourse, type Effort } from '../segments/efforts.ts'
import { isSelfOrTeammate, nameFor, viewerOf } from '../segments/members.ts'
import { nameIn } from '../segments/names.ts'
import { segmentWithId } from '../segments/segments.ts'
import { canSeeActivity, isHiddenFrom, visibilityFor } from '../visibility/visibility.ts'
import type { Team } from '../teams/teams.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'

/** What a message can contain besides text, in discussions and direct messages */

/** Finds anybody's activity; whether somebody may see it must be checked separately. */
export function findActivity(world: World, id: unknown): { ownerId: number; activity: Activity } | null {
  const ownerId = typeof id === 'number' ? runnerOfActivity(id) : 0
  const activity = people(world).has(ownerId) && activityWithId(diaryOf(world, ownerId), id as number)
  return activity ? { ownerId, activity } : null
}

export function activityCard(
  world: World,
  { item: { trainResult, summary } }: Activity,
  teamId?: number | null,
): SharedActivitySummary {
  const seconds = parseDurationSeconds(summary?.exerciseTime)
  const km = summary?.distance ?? null
  return {
    activityId: trainResult.id,
    teamId: teamId ?? null,
    ownerName: people(world).get(trainResult.userId)?.nickname ?? null,
    name: trainResult.name ?? null,
    distanceKm: km,
    durationSeconds: seconds || null,
    avgPaceSecPerKm: km && seconds ? Math.round(seconds / km) : null,
    avgBpm: summary?.avgBPM ? Math.round(summary.avgBPM) : null,
    routePolyline: summary?.routePolyline ?? null,
  }
}

const isDegrees = (value: unknown, most: number): value is number =>
  finiteNumberOrNull(value) !== null && Math.abs(value as number) <= most

export function placeCard(fields: Record<string, unknown>): ChatLocation | null {
  const { latitude, longitude, placeName, placeAddress } = fields
  if (!isDegrees(latitude, 90) || !isDegrees(longitude, 180)) return null
  const text = (value: unknown) => trimmedText(value).slice(0, 120) || null
  return { latitude, longitude, name: text(placeName), address: text(placeAddress) }
}

/** The runner of a segment time, and the run that it is from; some sample times have none. */
interface TimeSource {
  userId: number
  runId?: number
}
const sourceOf = (effort: Effort | undefined): TimeSource | undefined =>
  effort && { userId: effort.userId, runId: effort.run?.activity.item.trainResult.id }

/** As it is stored, with the sources of its times; readers get `segmentCardNow` */
type StoredSegmentCard = SegmentPbCard & { own?: TimeSource; leader?: TimeSource }

/** The card without times from runs that were hidden or deleted since, and in a team without those of former members */
export function segmentCardNow(world: World, sent: StoredSegmentCard, team?: Team): SegmentPbCard {
  const { own, leader, ...card } = sent
  const isGone = (source: TimeSource | undefined) => {
    if (!source) return false
    if (team && !team.members.has(source.userId)) return true
    const run = source.runId === undefined ? undefined : findActivity(world, source.runId)
    return run === null || run?.activity.item.trainResult.visibility === 'PRIVATE'
  }
  return {
    ...card,
    ...(isGone(own) && { bestMillis: null, rank: null }),
    ...(isGone(leader) && { leaderName: null, leaderMillis: null }),
  }
}

/** With the sender's best time; in a team's discussion, under the name that the team has given the segment */
export function segmentCard(
  world: World,
  segmentId: unknown,
  senderId: number,
  team: Team | null = null,
): StoredSegmentCard | null {
  const segment = typeof segmentId === 'number' && segmentWithId(world, segmentId)
  if (!segment) return null
  const best = fastestEffort(countedEffortsOf(world, senderId, defaultCourse(segment)))
  return {
    segmentId: segment.id,
    name: (team && nameIn(world, segment, team)) ?? segment.name,
    distanceMeters: Math.round(segment.way.length),
    bestMillis: best?.millis ?? null,
    own: sourceOf(best),
  }
}

/** Adds the sender's rank and the leader: in the team or, in a chat with a friend, among everybody. */
export function segmentRankCard(
  world: World,
  segmentId: unknown,
  senderId: number,
  { team = null, friendId = senderId }: { team?: Team | null; friendId?: number },
): StoredSegmentCard | null {
  const card = segmentCard(world, segmentId, senderId, team)
  if (!card) return null
  const viewer = viewerOf(world, senderId, team)
  const { ranked } = rankingOn(world, defaultCourse(segmentWithId(world, card.segmentId)!), viewer)
  const index = ranked.findIndex(({ userId }) => userId === senderId)
  const [leader] = ranked
  // The friend may not know the sender's teammates.
  const isKnownToBoth = leader && isSelfOrTeammate(viewerOf(world, friendId), leader.userId)
  const reader = isKnownToBoth ? viewer : { ...viewer, teammates: new Set<number>() }
  return {
    ...card,
    ...(index >= 0 && { rank: index + 1, entryCount: ranked.length, bestMillis: ranked[index]!.millis }),
    ...(leader && {
      leaderName: nameFor(world, reader, leader.userId),
      leaderMillis: leader.millis,
      leader: sourceOf(leader),
    }),
  }
}

/** As it is stored, with the ids of its injuries in the same order; readers get `statusCardNow` */
type StoredStatusCard = StatusCard & { injuryIds?: readonly number[] }

/** The sender's own status, or what they may see of somebody else's; null if that is nothing */
export function statusCard(
  world: World,
  viewerId: number,
  userId: number,
  through?: readonly Team[],
): StoredStatusCard | null {
  const isOwn = viewerId === userId
  const body = isOwn ? bodyForOthers(world, userId) : sharedBodyOf(world, viewerId, userId, through)
  const status = body?.status
  if (!status) return null
  const { checkin, injuries, recentRuns, weekRuns, weekKm, stamina } = status
  return {
    userId,
    name: people(world).get(userId)!.nickname,
    checkinAt: checkin?.at ?? null,
    overall: checkin?.overall ?? null,
    note: checkin?.note ?? null,
    injuries: injuries.map(({ bodySite, painScore, trend }) => ({ bodySite, painScore, trend })),
    injuryIds: injuries.map(({ id }) => id),
    runs: recentRuns.slice(0, 3).map(({ trainResultId: _, ...run }) => run),
    weekRuns,
    weekKm,
    stamina: stamina ?? null,
  }
}

/**
 * The card without injuries and runs that were deleted or hidden since it was sent, and with the other runs as they are
 * now; null in a team that its runner has left
 */
export function statusCardNow(world: World, sent: StoredStatusCard, team?: Team): StatusCard | null {
  const { injuryIds = [], ...card } = sent
  if (team && !team.members.has(card.userId)) return null
  const open = diaryOf(world, card.userId).activities.filter((run) => !isHiddenFrom({ isOwn: false }, run))
  const runs = card.runs.flatMap((sent) => {
    const run = open.find(({ item }) => item.trainResult.date === sent.date)
    const { name, distanceKm } = run ? activityCard(world, run) : {}
    return run ? [{ ...sent, activityName: name ?? '', distanceKm: distanceKm ?? null }] : []
  })
  const injuries = card.injuries.filter((_, index) => injuryWithId(world, injuryIds[index]!))
  return { ...card, injuries, runs }
}

/** Whether somebody may see the run: as a friend, through a team, or because it is theirs */
export const canSeeRun = (world: World, userId: number, ownerId: number, activity: Activity): boolean =>
  canSeeActivity(visibilityFor(world, userId, ownerId), activity)

type Source = Pick<
  ForwardCard,
  'sourceType' | 'sourceTeamId' | 'sourceTeamName' | 'sourceMessageId' | 'sourcePeerName'
>

/** The card keeps the message as it was when it was forwarded. */
export function forwardCard(world: World, message: DirectMessage, source: Source): ForwardCard {
  const { kind, senderId, body, attachments, ai, sticker, location, segmentPb, createdAt, forward } = message
  // Forwarding a forwarded message passes on the original.
  if (kind === 'FORWARD' && forward) return forward
  return {
    kind,
    authorId: senderId,
    authorName: people(world).get(senderId)?.nickname ?? null,
    body,
    attachments,
    ai,
    sticker,
    location,
    segmentPb,
    sentAt: createdAt,
    ...source,
  }
}
