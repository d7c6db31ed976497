import type { DateKey } from '../time'
import { backgroundOptions, get, post, put, remove } from '../requests/requests'
import { readList, readRecord } from './forms'

/** All cache keys about segments begin with it. */
export const SEGMENTS_KEY = 'segments'
export const segmentKey = (segmentId: number, ...part: unknown[]) => [SEGMENTS_KEY, 'one', segmentId, ...part]

// ---- The records; durations are in milliseconds and lengths in metres, unless a name says otherwise ----

/** A 400 m running track, a flat stretch, or a climb */
export type SegmentKind = 'TRACK_400' | 'FLAT' | 'HILL'

/** A named stretch of a route, on which runners compare their times */
export interface TrainingSegment {
  id: number
  name: string
  /** What the runner's team calls it */
  displayName?: string | null
  kind?: SegmentKind | null
  activityType: string
  distanceMeters: number
  /** How many metres it climbs */
  gainMeters?: number | null
  /** What the runners' watches measured: the median length, how many runners, and the spread */
  measuredMeters?: number | null
  measuredCount?: number | null
  measuredSpread?: number | null
  /** It ends near where it begins. */
  closed?: boolean
  placeName?: string | null
  routePolyline?: string | null
  participantCount: number
  /** How many of the participants are on the leaderboard */
  validResultCount?: number | null
  personalRank?: number | null
  /** On a running track, the best over 400 m */
  personalBestMillis?: number | null
  joined?: boolean
  representedTeamId?: number | null
  /** The team for which it was created */
  sourceTeamId?: number | null
}

export interface NewSegment {
  name: string
  sourceTrainResultId: number
  startDistanceMeters: number
  endDistanceMeters: number
  representedTeamId: number | null
}

export type BoardPeriod = 'WEEK' | 'MONTH' | 'YEAR' | 'ALL'
export type SegmentDirection = 'FORWARD' | 'BACKWARD'

export interface SegmentBoardEntry {
  userId: number
  rank: number
  displayName: string
  /** The runner isn't a team mate, so the name is masked. */
  masked?: boolean
  currentUser?: boolean
  teamName?: string | null
  /** A team mate has reported the time, and it is being checked. */
  reported?: boolean
  lane?: number | null
  /** The runner stopped on the way. */
  stopped?: boolean
  achievedAt: string
  elapsedMillis: number
  /** Only sent if the viewer may see the run's route */
  trainResultId?: number | null
}

/** Why a participant's run doesn't count */
export type NotCountedStatus = 'SOURCE_GPS_UNAVAILABLE' | 'NO_COMPLETE_TRAVERSAL'

export interface SegmentParticipant {
  userId: number
  displayName: string
  currentUser?: boolean
  validResult: boolean
  status?: NotCountedStatus | null
}

export type ReviewStatus = 'PENDING' | 'IMPLAUSIBLE' | 'APPEALED' | 'REPORTED' | 'REVOKED'

/** An attempt that is kept off the leaderboard */
export interface HeldAttempt {
  trainResultId: number
  status: ReviewStatus
  currentUser?: boolean
  displayName: string
  elapsedMillis: number
  ownerConfirmed?: boolean
  speedKmh?: number | null
}

/** An attempt that a manager can accept or reject */
export interface SegmentReviewItem {
  trainResultId: number
  displayName: string
  elapsedMillis: number
  /** On a running track, the distance over which it was run */
  distanceMeters?: number | null
  status: ReviewStatus
  /** What the person who reported it wrote */
  reason?: string | null
  speedKmh?: number | null
}

export interface SegmentBoard {
  segment: TrainingSegment
  entries: SegmentBoardEntry[]
  participants?: SegmentParticipant[] | null
  held?: HeldAttempt[] | null
  canReview?: boolean
  /** On a running track, the distance over which times are ranked */
  distanceMeters?: number | null
  distances?: { distanceMeters?: number | null; runnerCount: number }[] | null
  direction?: SegmentDirection | null
  directions?: { direction: SegmentDirection; label: string; runnerCount: number }[] | null
}

export interface SegmentAttempt {
  /** Null for a time without a recorded run */
  trainResultId: number | null
  startedAt: string
  elapsedMillis: number
  /** On climbs, the time of each pass */
  repMillis?: number[] | null
}

export interface AttemptTrack {
  segmentPolyline: string
  attemptPolyline?: string | null
  /** How much of the attempt lies on the segment, 0 to 1 */
  matchQuality?: number | null
  elapsedMillis: number
}

export type SegmentResultTag = 'RECORD' | 'PB' | 'FIRST'

/** What a run achieved on one segment */
export interface SegmentResult {
  tags?: readonly SegmentResultTag[] | null
  /** How much faster it was than the previous record */
  recordMarginMillis?: number | null
  /** How much faster it was than the runner's previous best */
  improvementMillis?: number | null
}

export interface SegmentFeedEntry extends SegmentResult {
  segmentId: number
  segmentName: string
  userId: number
  displayName: string
  currentUser?: boolean
  trainResultId: number
  elapsedMillis: number
  achievedAt: string
}

/** News for the runner from one segment */
export interface SegmentNotice {
  kind: 'OVERTAKEN' | 'CLOSE' | 'HOLDING' | 'PB'
  segmentId: number
  segmentName: string
  otherUserId?: number | null
  otherName?: string | null
  /** The other runner's time; for `PB`, the runner's own previous best */
  otherElapsedMillis?: number | null
  myElapsedMillis?: number | null
  rank?: number | null
  /** How long the runner has held the record */
  days?: number | null
  /** The runner had no result there before. */
  first?: boolean
  at?: string | null
}

interface MomentNeighbour {
  userId: number
  rank: number
  displayName: string
  elapsedMillis: number
  currentUser?: boolean
}

/** A segment that one run covered */
export interface SegmentMoment {
  segmentId: number
  segmentName: string
  distanceMeters?: number | null
  elapsedMillis: number
  /** Null on the first run there */
  previousBestMillis?: number | null
  tags?: readonly SegmentResultTag[] | null
  joined?: boolean
  neighbours?: MomentNeighbour[] | null
  rank?: number | null
  boardSize?: number | null
  /** The team to whose leaderboard `rank` belongs; null or missing for that of all runners */
  boardTeamId?: number | null
  boardTeamName?: string | null
}

export interface SegmentHighlight {
  segment: TrainingSegment
  teamRunners: number
  /** In the last 30 days */
  recentRuns: number
  leaderName?: string | null
  leaderMillis?: number | null
  teamName?: string | null
}

/** How the runner's pace on one segment changed over twelve weeks */
export interface SegmentFitnessRow {
  segmentId: number
  segmentName: string
  enough: boolean
  /** STEADY: runs at a similar heart rate; FAST: the quick reps */
  kind?: 'STEADY' | 'FAST' | null
  referenceHeartRate?: number | null
  beforePaceSeconds?: number | null
  recentPaceSeconds?: number | null
  /** Positive if the runner has become faster */
  fasterSecondsPerKm?: number | null
  passes: number
  reason?: string | null
}

export interface SegmentTag {
  tag: string
  count: number
  /** Whether enough runners have chosen it */
  shown?: boolean
  mine?: boolean
}

export interface SegmentNameProposal {
  id: number
  name: string
  votes: number
  mine?: boolean
  fromPlace?: boolean
  proposerName?: string | null
}

export interface SegmentComment {
  id: number
  body: string
  mine?: boolean
  displayName: string
  createdAt: string
  canDelete?: boolean
}

/** A circle in which no new segment from its owner's activities starts or ends */
export interface PrivacyZone {
  id: number
  latitude: number
  longitude: number
  radiusMeters: number
  label?: string | null
}

export interface PrivacyZoneSuggestion {
  latitude: number
  longitude: number
  /** How many activities of the last year began there */
  starts: number
}

/** One rep, this time and in the earlier session. */
export interface RepPair {
  /** From 1 */
  index: number
  thisSeconds: number
  thisHeartRate?: number | null
  previousSeconds: number
  previousHeartRate?: number | null
}

/** Compares an interval session with the previous one that had reps of the same length at the same place. */
export interface RepComparison {
  /** Both were on the same running track. */
  track: boolean
  repDistanceMeters?: number | null
  previousDate: DateKey
  pairs: RepPair[]
  /** How many reps were faster this time */
  fasterCount: number
}

// ---- The requests ----

/** These requests can take long, because the service searches many runs. */
const MATCHING = { timeout: 120_000 }

/** One run can have several attempts on a segment: in both directions, or over several distances. */
export type AttemptRef = Pick<HeldAttempt, 'trainResultId' | 'elapsedMillis'>
export const attemptKey = ({ trainResultId, elapsedMillis }: AttemptRef) =>
  `${trainResultId} ${elapsedMillis}`

const review = (segmentId: number, attempt: AttemptRef, action: string, data?: object) =>
  post(`/segments/${segmentId}/reviews/${attempt.trainResultId}/${action}`, data, {
    params: { elapsedMillis: attempt.elapsedMillis },
  })

const ofTeam = (teamId?: number | null) => ({ params: { teamId: teamId ?? undefined } })

export interface LeaderboardQuery {
  teamId?: number | null
  period?: BoardPeriod
  distance?: number | null
  direction?: SegmentDirection | null
}

export const trainingSegmentApi = {
  /** With `near`, only segments around a place */
  list: (teamId?: number | null, near?: { latitude: number; longitude: number; radiusKm: number } | null) =>
    readList<TrainingSegment>(get('/segments', { params: { teamId: teamId ?? undefined, ...near } })),
  create: (segment: NewSegment) => post<TrainingSegment>('/segments', segment, MATCHING),
  join: (segmentId: number, representedTeamId: number | null = null) =>
    post(`/segments/${segmentId}/join`, { representedTeamId }, MATCHING),
  leave: (segmentId: number) => remove(`/segments/${segmentId}/join`),
  refresh: () => post('/segments/refresh', undefined, MATCHING),
  discoverGroupRun: (teamId: number, activityIds: readonly number[]) =>
    post<{ created: number; reused: number }>(
      '/segments/discover-group-run',
      { teamId, activityIds },
      MATCHING,
    ),

  leaderboard: (segmentId: number, { teamId, period, distance, direction }: LeaderboardQuery = {}) =>
    readRecord<SegmentBoard>(
      get(`/segments/${segmentId}/leaderboard`, {
        params: {
          teamId: teamId ?? undefined,
          period: period === 'ALL' ? undefined : period,
          distance: distance ?? undefined,
          direction: direction ?? undefined,
        },
      }),
      { entries: [] },
    ),
  myAttempts: (segmentId: number) => readList<SegmentAttempt>(get(`/segments/${segmentId}/my-attempts`)),
  attemptTrack: (segmentId: number, { trainResultId, elapsedMillis }: AttemptRef, teamId?: number | null) =>
    get<AttemptTrack>(`/segments/${segmentId}/attempts/${trainResultId}/track`, {
      params: { teamId: teamId ?? undefined, elapsedMillis },
    }),

  highlights: (teamId?: number | null, limit?: number) =>
    readList<SegmentHighlight>(
      get('/segments/highlights', { params: { teamId: teamId ?? undefined, limit } }),
    ),
  recommend: (teamId: number, segmentId: number) => post(`/team/${teamId}/segments/${segmentId}/recommend`),
  feed: (teamId?: number | null, days?: number) =>
    readList<SegmentFeedEntry>(get('/segments/feed', { params: { teamId: teamId ?? undefined, days } })),
  /** News for the runner */
  mine: () => readList<SegmentNotice>(get('/segments/feed/mine')),
  weeklyReport: () => readList<SegmentNotice>(get('/segments/weekly-report')),
  fitness: () => readList<SegmentFitnessRow>(get('/segments/fitness')),
  moments: (trainResultId: number) =>
    readList<SegmentMoment>(get('/segments/moments', { params: { trainResultId } })),
  /** Posts the runner's best time and rank in the team's discussion, only once for the same request id */
  tellTeam: (teamId: number, segmentId: number, clientRequestId: string) =>
    post(
      `/team/${teamId}/discussion/messages`,
      { kind: 'SEGMENT_PB', segmentId, clientRequestId },
      backgroundOptions,
    ),
  /** Null if there is nothing to compare */
  repCompare: (trainResultId: number) =>
    readRecord<RepComparison | null>(
      get('/segments/rep-compare', { params: { trainResultId }, timeout: 30_000 }),
      { pairs: [] },
    ),

  reviews: (segmentId: number, teamId: number) =>
    readList<SegmentReviewItem>(get(`/segments/${segmentId}/reviews`, ofTeam(teamId))),
  report: (segmentId: number, attempt: AttemptRef, teamId: number, reason: string | null = null) =>
    review(segmentId, attempt, 'report', { teamId, reason }),
  appeal: (segmentId: number, attempt: AttemptRef) => review(segmentId, attempt, 'appeal'),
  confirm: (segmentId: number, attempt: AttemptRef) => review(segmentId, attempt, 'confirm'),
  decide: (segmentId: number, attempt: AttemptRef, teamId: number, approve: boolean) =>
    review(segmentId, attempt, 'decide', { teamId, approve }),

  // The writes in this block return the whole updated list.
  tags: (segmentId: number) => readList<SegmentTag>(get(`/segments/${segmentId}/tags`)),
  setTag: (segmentId: number, tag: string, on: boolean) =>
    readList<SegmentTag>(put(`/segments/${segmentId}/tags`, { tag, on })),
  names: (segmentId: number, teamId: number) =>
    readList<SegmentNameProposal>(get(`/segments/${segmentId}/names`, ofTeam(teamId))),
  propose: (segmentId: number, teamId: number, name: string) =>
    readList<SegmentNameProposal>(post(`/segments/${segmentId}/names`, { teamId, name })),
  vote: (segmentId: number, nameId: number, teamId: number, on: boolean) =>
    readList<SegmentNameProposal>(post(`/segments/${segmentId}/names/${nameId}/vote`, { teamId, on })),
  comments: (segmentId: number, teamId: number) =>
    readList<SegmentComment>(get(`/segments/${segmentId}/comments`, ofTeam(teamId))),
  comment: (segmentId: number, teamId: number, body: string) =>
    readList<SegmentComment>(post(`/segments/${segmentId}/comments`, { teamId, body })),
  deleteComment: (segmentId: number, teamId: number, commentId: number) =>
    readList<SegmentComment>(remove(`/segments/${segmentId}/comments/${commentId}`, ofTeam(teamId))),

  privacyZones: () => readList<PrivacyZone>(get('/segments/privacy-zones')),
  privacyZoneSuggestions: () => readList<PrivacyZoneSuggestion>(get('/segments/privacy-zones/suggestions')),
  savePrivacyZone: (zone: Omit<PrivacyZone, 'id'>) =>
    post<PrivacyZone[] | null>('/segments/privacy-zones', zone),
  deletePrivacyZone: (zoneId: number) => remove<PrivacyZone[] | null>(`/segments/privacy-zones/${zoneId}`),
}
