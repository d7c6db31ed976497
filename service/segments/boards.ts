/*
 * Ranks the participants of a segment by their best times and shapes the result for one viewer.
 * Efforts come from the diaries, and each is judged by its review status; `rankingOn` then sorts
 * them into ranked and held ones and notes who has no valid time. The board and the list record
 * are both built from such rankings, with ids and names passed through the viewer so that
 * strangers stay masked. No ranking is kept between calls: one board computes several.
 */
import type {
  BoardPeriod,
  HeldAttempt,
  SegmentBoard,
  SegmentBoardEntry,
  SegmentDirection,
  SegmentParticipant,
  TrainingSegment,
} from '../../src/lib/api/segments.ts'
import { medianOf } from '../../src/lib/checks.ts'
import { mondayOf, type DateKey } from '../../src/lib/time.ts'
import { utcOffsetOn } from '../clock.ts'
import { people, todayOf } from '../people.ts'
import { seededRandom } from '../random.ts'
import { managesTeam, type Team } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import {
  allEffortsOf,
  coursesOn,
  defaultCourse,
  metresOf,
  plausibleEffortsOf,
  TRACK_DISTANCES,
  type Course,
  type Effort,
} from './efforts.ts'
import {
  hasJoined,
  idFor,
  isSelfOrTeammate,
  nameFor,
  representedTeam,
  visibleRunners,
  type Viewer,
} from './members.ts'
import { nameIn } from './names.ts'
import { turnedBackOn } from './passes.ts'
import { isReported, reviewOf, reviewStatusFor } from './reviews.ts'
import { directionLabel, isLoop, type Segment } from './segments.ts'

// ---- Periods ----

const FIRST_DAYS: Record<Exclude<BoardPeriod, 'ALL'>, (today: DateKey) => DateKey> = {
  WEEK: mondayOf,
  // Date keys look like `2027-03-18`: eight characters keep `2027-03-`, and five keep `2027-` for
  // the year below.
  MONTH: (today) => `${today.slice(0, 8)}01`,
  YEAR: (today) => `${today.slice(0, 5)}01-01`,
}

/** In the viewer's time zone */
function startOf(world: World, period: BoardPeriod, viewerId: number): number {
  if (period === 'ALL') return 0
  const day = FIRST_DAYS[period](todayOf(world, viewerId))
  // Reads the day as midnight UTC, then subtracts the zone's offset, which is in seconds. At
  // +08:00 that is 28,800 s, so the period starts at 16:00 UTC on the day before.
  return Date.parse(`${day}T00:00Z`) - utcOffsetOn(day, people(world).get(viewerId)!.timezone) * 1000
}

// ---- The ranking ----

export const fastestEffort = (efforts: readonly Effort[]): Effort | undefined =>
  efforts.reduce<Effort | undefined>(
    (best, one) => (best && best.millis <= one.millis ? best : one),
    undefined,
  )

/** The best time of all other participants; whoever beats it sets a new record. */
function recordWithout(world: World, course: Course, userId: number): number {
  // Looks at everybody in the world rather than at the runners a viewer can see, so a record
  // doesn't depend on who is asking.
  const others = [...people(world).keys()].filter(
    (other) => other !== userId && hasJoined(world, course.segment, other),
  )
  // Takes plausible efforts, not counted ones: `countedEffortsOf` asks `statusOf`, which can call
  // this function again without end. If nobody else has a time, the result is Infinity, which
  // every time beats.
  return Math.min(
    ...others.map((other) => fastestEffort(plausibleEffortsOf(world, other, course))?.millis ?? Infinity),
  )
}

/** Why an effort isn't on the board, or null. Only participants have to confirm a new record. */
const statusOf = (world: World, course: Course, effort: Effort) =>
  reviewStatusFor(world, course, effort, () =>
    hasJoined(world, course.segment, effort.userId) ? recordWithout(world, course, effort.userId) : 0,
  )

/** The efforts with which somebody is ranked, or would be if they took part */
export const countedEffortsOf = (world: World, userId: number, course: Course): Effort[] =>
  plausibleEffortsOf(world, userId, course).filter((effort) => !statusOf(world, course, effort))

/**
 * `ranked` and `without` share no runner and together hold every visible participant. `held` is
 * separate: its runners also appear in one of the other two, and one runner can have several
 * entries.
 */
interface Ranking {
  /** Each runner's best effort that counts, the fastest first */
  ranked: Effort[]
  /** Efforts that don't count, or don't count yet */
  held: { effort: Effort; status: HeldAttempt['status'] }[]
  /** Participants without an effort that counts */
  without: number[]
}

/**
 * Goes through each runner's efforts from the fastest on and takes the first without a status as
 * their best. With 60 s held, 62 s valid and 65 s valid, the best is 62 s and the 60 s go to
 * `held`. `since` is in milliseconds, and its default of 0 takes in all times.
 */
export function rankingOn(world: World, course: Course, viewer: Viewer, since = 0): Ranking {
  const standing: Ranking = { ranked: [], held: [], without: [] }
  for (const userId of visibleRunners(world, viewer)) {
    if (!hasJoined(world, course.segment, userId)) continue
    // The order is what makes the first valid effort the best one, and what lets the loop below
    // stop early.
    const efforts = allEffortsOf(world, userId, course)
      .filter(({ startedAt }) => startedAt >= since)
      .sort((one, other) => one.millis - other.millis)
    let best: Effort | undefined
    for (const effort of efforts) {
      // Viewers see all their own held efforts, but of another runner only those faster than that runner's best.
      if (best && userId !== viewer.id) break
      // For the viewer the loop goes on after the best is found, to collect slower held efforts;
      // `??=` then keeps the best from being replaced.
      const status = statusOf(world, course, effort)
      if (status) standing.held.push({ effort, status })
      else best ??= effort
    }
    if (best) standing.ranked.push(best)
    else standing.without.push(userId)
  }
  // Of two equal times the earlier run comes first. They still get different ranks, because a rank
  // is the position in this list.
  standing.ranked.sort((one, other) => one.millis - other.millis || one.startedAt - other.startedAt)
  return standing
}

/**
 * The moment of the finish, not of the start.
 */
const achievedAt = ({ startedAt, millis }: Effort) => new Date(startedAt + millis).toISOString()
const runOf = ({ run }: Effort) => run?.activity.item.trainResult.id ?? null

/** All times on the segment about which the managers of a team have to decide, also those that nobody sees on a board */
export const effortsToReview = (world: World, segment: Segment, team: Team) =>
  coursesOn(segment).flatMap((course) =>
    [...team.members.keys()]
      .filter((userId) => hasJoined(world, segment, userId))
      .flatMap((userId) => allEffortsOf(world, userId, course))
      .flatMap((effort) => {
        // A report belongs to the team named in its review. For other teams the effort falls back
        // to its ordinary status, so it may still be listed for another reason.
        const isReportedHere =
          isReported(world, segment, effort) && reviewOf(world, segment, effort)?.teamId === team.id
        const status = isReportedHere ? 'REPORTED' : statusOf(world, course, effort)
        // Efforts that count have no status, and revoked ones need no further decision; both drop
        // out as empty lists.
        return status && status !== 'REVOKED' ? [{ course, effort, status }] : []
      }),
  )

// ---- A segment in lists ----

/** The length of a flat segment, as the runners' watches measured it */
function measured(segment: Segment, runners: readonly number[]) {
  // The caller spreads the result, so an empty object leaves the three fields out altogether
  // instead of setting them to null.
  if (segment.kind !== 'FLAT' || !runners.length) return {}
  // The seed is made of runner and segment, so a runner's watch gives the same length on every
  // call. A draw of 1 turns 1,000 m into 1,003 m.
  const lengths = runners.map(
    (userId) => segment.way.length * (1 + 0.003 * seededRandom(userId + segment.id).normal()),
  )
  const measuredMeters = medianOf(lengths)!
  // The spread is the median distance from the median. Lengths of 998, 1,000 and 1,005 m give
  // 1,000 with deviations of 2, 0 and 5, so a spread of 2.
  return {
    measuredMeters,
    measuredCount: lengths.length,
    measuredSpread: medianOf(lengths.map((length) => Math.abs(length - measuredMeters))),
  }
}

/**
 * Describes the segment by its default course and over all time, so the period, distance or
 * direction chosen on a board doesn't change these figures. The personal best doesn't require
 * taking part, whereas the rank does.
 */
export function segmentRecordFor(world: World, segment: Segment, viewer: Viewer): TrainingSegment {
  const course = defaultCourse(segment)
  const { ranked, without } = rankingOn(world, course, viewer)
  // Is -1 for a viewer who isn't ranked, and 0 for the fastest, so the test further down has to be
  // `own < 0` rather than a check for a falsy value.
  const own = ranked.findIndex(({ userId }) => userId === viewer.id)
  const team = viewer.team ?? representedTeam(world, segment, viewer.id)
  return {
    id: segment.id,
    name: segment.name,
    displayName: team ? nameIn(world, segment, team) : null,
    kind: segment.kind,
    activityType: segment.sport,
    distanceMeters: Math.round(segment.way.length),
    gainMeters: Math.round(segment.gain),
    ...measured(
      segment,
      ranked.map(({ userId }) => userId),
    ),
    closed: isLoop(segment.way),
    placeName: segment.placeName,
    routePolyline: segment.polyline,
    participantCount: ranked.length + without.length,
    validResultCount: ranked.length,
    personalRank: own < 0 ? null : own + 1,
    personalBestMillis: fastestEffort(countedEffortsOf(world, viewer.id, course))?.millis ?? null,
    joined: hasJoined(world, segment, viewer.id),
    representedTeamId: representedTeam(world, segment, viewer.id)?.id ?? null,
    sourceTeamId: segment.sourceTeamId,
  }
}

// ---- The board itself ----

interface BoardWish {
  period: BoardPeriod
  /**
   * Null asks for the segment's usual distance. Off the track any value is ignored.
   */
  distance: number | null
  direction: SegmentDirection
}

/**
 * `place` counts from 0 and is also what `idFor` receives. For runners who are neither the viewer
 * nor a teammate, team and run stay null, so that the entry doesn't lead to them.
 */
function entryOf(world: World, segment: Segment, viewer: Viewer, effort: Effort, place: number) {
  const { userId, millis, stopped, lane } = effort
  const isKnown = isSelfOrTeammate(viewer, userId)
  return {
    userId: idFor(viewer, userId, place),
    rank: place + 1,
    displayName: nameFor(world, viewer, userId),
    masked: !isKnown,
    currentUser: userId === viewer.id,
    teamName: isKnown ? (representedTeam(world, segment, userId)?.name ?? null) : null,
    reported: isReported(world, segment, effort),
    lane,
    stopped,
    achievedAt: achievedAt(effort),
    elapsedMillis: millis,
    trainResultId: isKnown ? runOf(effort) : null,
  } satisfies SegmentBoardEntry
}

/** Whether a sample run in this period covered more than half of the segment, but not all; private runs don't count. */
function notCounted(world: World, { segment }: Course, userId: number, since: number): boolean {
  return diaryOf(world, userId).activities.some(
    ({ item, outings }) =>
      item.trainResult.visibility !== 'PRIVATE' &&
      outings.some((outing) => outing.startedAt >= since && turnedBackOn(segment.way, outing)),
  )
}

export function boardOf(world: World, segment: Segment, viewer: Viewer, wish: BoardWish): SegmentBoard {
  const since = startOf(world, wish.period, viewer.id)
  const usual = defaultCourse(segment)
  const isTrack = segment.kind === 'TRACK_400'
  // Brings the wish into line with the segment before it becomes a course: a distance exists just
  // on a track, and a direction other than `FORWARD` just where the segment has a way back.
  const distance = isTrack ? (wish.distance ?? usual.distance) : null
  const direction = segment.back ? wish.direction : 'FORWARD'
  const course: Course = { segment, direction, distance }
  const { ranked, held, without } = rankingOn(world, course, viewer, since)
  // Computes a whole ranking for one number. It is called for each distance or direction offered,
  // with the same viewer and period, and leaves out participants without a valid time.
  const runnersOver = (other: Course) => rankingOn(world, other, viewer, since).ranked.length
  // The index has to match the one used for the entries, so that `idFor` gets the same input for
  // the same runner in both lists. Runners without a result continue after the ranked ones: after
  // 12 ranked, the first gets index 12.
  const participant = (userId: number, index: number): SegmentParticipant => ({
    userId: idFor(viewer, userId, index),
    displayName: nameFor(world, viewer, userId),
    currentUser: userId === viewer.id,
    validResult: true,
  })
  // `held` in the ranking covers all visible runners, so it is narrowed here to the viewer and
  // teammates. The fields for distances and directions are spread in at the end and are absent
  // where the segment has no such choice.
  return {
    segment: segmentRecordFor(world, segment, viewer),
    entries: ranked.map((effort, place) => entryOf(world, segment, viewer, effort, place)),
    participants: [
      ...ranked.map(({ userId }, place) => participant(userId, place)),
      ...without
        .filter((userId) => notCounted(world, course, userId, since))
        .map((userId, index): SegmentParticipant => ({
          ...participant(userId, ranked.length + index),
          validResult: false,
          status: 'NO_COMPLETE_TRAVERSAL',
        })),
    ],
    held: held
      .filter(({ effort }) => isSelfOrTeammate(viewer, effort.userId))
      .map(({ effort, status }) => ({
        trainResultId: runOf(effort)!,
        status,
        currentUser: effort.userId === viewer.id,
        displayName: nameFor(world, viewer, effort.userId),
        elapsedMillis: effort.millis,
        ownerConfirmed: reviewOf(world, segment, effort)?.confirmedAt !== undefined,
        speedKmh: speedOf(course, effort),
      })),
    canReview: viewer.team !== null && managesTeam(viewer.team, viewer.id),
    ...(isTrack && {
      distanceMeters: distance,
      distances: TRACK_DISTANCES.map((metres) => ({
        distanceMeters: metres,
        runnerCount: runnersOver({ ...course, distance: metres }),
      })),
    }),
    ...(segment.back && {
      direction,
      directions: (['FORWARD', 'BACKWARD'] as const).map((one) => ({
        direction: one,
        label: directionLabel(segment, one),
        runnerCount: runnersOver({ ...course, direction: one }),
      })),
    }),
  }
}

/**
 * Metres per millisecond times 3,600 are km/h; the factor of 36,000 and the division by 10 keep
 * one decimal. 1,000 m in 240,000 ms give 150, so 15 km/h.
 */
export const speedOf = (course: Course, { millis }: Effort) =>
  Math.round((metresOf(course) / millis) * 36_000) / 10
