/*
 * Turns efforts on segments into news: what an effort meant when it was run, who overtook whom,
 * and which segments are busy. Two views of the same efforts are combined. The joined runners'
 * efforts, in the order in which they were finished, are replayed to find records and personal
 * bests as they stood at the time, while the rankings of the boards give the present places. Names
 * and ids of runners are passed through `nameFor` and `idFor` with the viewer just before they are
 * returned. Nothing is kept between calls, so changed reviews or memberships count at the next
 * one.
 */
import type {
  SegmentFeedEntry,
  SegmentHighlight,
  SegmentMoment,
  SegmentNotice,
  SegmentResult,
  SegmentResultTag,
} from '../../src/lib/api/segments.ts'
import { preferencesOf } from '../account/preferences.ts'
import type { Activity } from '../runs/activity.ts'
import type { World } from '../world.ts'
import { fastestEffort, rankingOn, segmentRecordFor } from './boards.ts'
import { defaultCourse, plausibleEffortsOf, type Effort } from './efforts.ts'
import {
  hasJoined,
  idFor,
  nameFor,
  representedTeam,
  viewerOf,
  visibleRunners,
  type Viewer,
} from './members.ts'
import { nameIn } from './names.ts'
import { reviewStatusFor } from './reviews.ts'
import { segments, type Segment } from './segments.ts'

/** What runners achieved on segments: for the feed, notices, the page of an activity, and the popular segments */

const DAY = 86_400_000
const endOf = ({ startedAt, millis }: Effort) => startedAt + millis
const runIdOf = ({ run }: Effort) => run?.activity.item.trainResult.id ?? null

/**
 * Because of `||`, an empty team name falls back to the segment's own name too.
 */
const nameOf = (world: World, segment: Segment, { team }: Viewer) =>
  (team && nameIn(world, segment, team)) || segment.name

/** Somebody's efforts, except those held back by a review. New records are news before they are confirmed. */
function effortsOf(world: World, segment: Segment, userId: number): Effort[] {
  // The record is given as 0, which no time can beat, so `reviewStatusFor` never answers PENDING
  // merely because a new time is fast. A stored PENDING that still waits, a revoked or appealed
  // effort and an implausible time are held back all the same.
  const course = defaultCourse(segment)
  return plausibleEffortsOf(world, userId, course).filter(
    (effort) => !reviewStatusFor(world, course, effort, () => 0),
  )
}

/** The efforts of all participants whom the viewer may see; the oldest first */
function history(world: World, segment: Segment, viewer: Viewer): Effort[] {
  return visibleRunners(world, viewer)
    .filter((userId) => hasJoined(world, segment, userId))
    .flatMap((userId) => effortsOf(world, segment, userId))
    .sort((one, other) => endOf(one) - endOf(other))
}

/** What each effort was when it was run: a record, the runner's best, or their first */
function results(efforts: readonly Effort[]): (SegmentResult & { effort: Effort })[] {
  // The efforts must come oldest first, since each is compared only with those before it. Example:
  // A runs 600 s, B 590 s, then A 580 s. The first is RECORD and FIRST without margins, the second
  // RECORD and FIRST with a record margin of 10 s, the third RECORD and PB with a margin of 10 s
  // and an improvement of 20 s.
  const bests = new Map<number, number>()
  let record: number | null = null
  return efforts.map((effort) => {
    const { userId, millis } = effort
    const best = bests.get(userId)
    const tags: SegmentResultTag[] = []
    // An equal time is no record, so whoever ran it first keeps it.
    const isRecord = record === null || millis < record
    if (isRecord) tags.push('RECORD')
    if (best === undefined) tags.push('FIRST')
    else if (millis < best) tags.push('PB')
    const result = {
      effort,
      tags,
      recordMarginMillis: isRecord && record !== null ? record - millis : null,
      improvementMillis: best !== undefined && millis < best ? best - millis : null,
    }
    // Both values change only after the result is built; earlier, the margins would compare the
    // effort with itself.
    if (isRecord) record = millis
    bests.set(userId, Math.min(best ?? Infinity, millis))
    return result
  })
}

// ---- The feed ----

const FEED_DAYS = 14
const MAX_ENTRIES = 40

export function feedFor(world: World, viewer: Viewer, days = FEED_DAYS): SegmentFeedEntry[] {
  const since = world.now().getTime() - days * DAY
  const hides = (userId: number) =>
    userId !== viewer.id && preferencesOf(world, userId).segmentFeedHidden === true
  // The whole history is replayed before old efforts are filtered out. Otherwise the first effort
  // within the period would look like a record. Efforts without a run count in the replay but get
  // no entry, which is why the id may be asserted below. Ids are replaced last, because `idFor`
  // takes the final position in the feed, and `hides` and `currentUser` need the real ones.
  return segments(world)
    .flatMap((segment) =>
      results(history(world, segment, viewer))
        .filter(
          ({ effort, tags }) =>
            tags!.length && effort.run && effort.startedAt >= since && !hides(effort.userId),
        )
        .map(({ effort, ...result }): SegmentFeedEntry => ({
          ...result,
          segmentId: segment.id,
          segmentName: nameOf(world, segment, viewer),
          userId: effort.userId,
          displayName: nameFor(world, viewer, effort.userId),
          currentUser: effort.userId === viewer.id,
          trainResultId: runIdOf(effort)!,
          elapsedMillis: effort.millis,
          achievedAt: new Date(endOf(effort)).toISOString(),
        })),
    )
    .sort((one, other) => other.achievedAt.localeCompare(one.achievedAt))
    .slice(0, MAX_ENTRIES)
    .map((entry, index) => ({
      ...entry,
      userId: idFor(viewer, entry.userId, index),
      trainResultId: idFor(viewer, entry.userId, index, entry.trainResultId),
    }))
}

// ---- Notices ----

/** A runner who is slower by no more than this share is close. */
const CLOSE = 0.02
const MAX_PER_KIND = 3

export function noticesFor(world: World, userId: number, days: number): SegmentNotice[] {
  const now = world.now().getTime()
  const since = now - days * DAY
  const notices = segments(world).flatMap((segment): SegmentNotice[] => {
    if (!hasJoined(world, segment, userId)) return []
    const viewer = viewerOf(world, userId, representedTeam(world, segment, userId) ?? null)
    const { ranked } = rankingOn(world, defaultCourse(segment), viewer)
    // Without an effort of their own the place is -1, `ranked[-1]` is undefined, and the segment
    // yields no notices.
    const place = ranked.findIndex((effort) => effort.userId === userId)
    const own = ranked[place]
    if (!own) return []
    const common = {
      segmentId: segment.id,
      segmentName: nameOf(world, segment, viewer),
      myElapsedMillis: own.millis,
      rank: place + 1,
    }
    const noticeOf = (kind: SegmentNotice['kind'], other: Effort): SegmentNotice => ({
      ...common,
      kind,
      otherUserId: idFor(viewer, other.userId, ranked.indexOf(other)),
      otherName: nameFor(world, viewer, other.userId),
      otherElapsedMillis: other.millis,
      at: new Date(endOf(other)).toISOString(),
    })
    // The runner's fastest time from before this effort, or undefined if it was their first.
    const bestBefore = (effort: Effort) =>
      fastestEffort(
        effortsOf(world, segment, effort.userId).filter(({ startedAt }) => startedAt < effort.startedAt),
      )?.millis
    const isNew = (effort: Effort | undefined): effort is Effort =>
      effort !== undefined && effort.startedAt >= since
    // Being ahead isn't enough: the other must have been slower than `own` until this effort. With
    // an own time of 600 s, somebody who improves from 610 to 590 s has overtaken, and so has a
    // newcomer with 590 s, but somebody who improves from 595 s was ahead already.
    const overtakers = ranked
      .slice(0, place)
      .filter((other) => isNew(other) && own.startedAt < other.startedAt)
      .filter((other) => (bestBefore(other) ?? Infinity) > own.millis)
      .map((other) => noticeOf('OVERTAKEN', other))
    const next = ranked[place + 1]
    // With an own time of 600 s, the next runner is close up to 612 s. The last on the board has
    // no next, which `isNew` rules out.
    const isClose = isNew(next) && next.millis <= own.millis * (1 + CLOSE)
    const before = isNew(own) ? bestBefore(own) : undefined
    // Whole days since the leading time was finished. HOLDING needs an older own time and PB a new
    // one, so a segment never gives both.
    const heldDays = Math.floor((now - endOf(own)) / DAY)
    return [
      ...overtakers,
      ...(isClose ? [noticeOf('CLOSE', next)] : []),
      ...(isNew(own)
        ? [
            {
              ...common,
              kind: 'PB' as const,
              otherElapsedMillis: before ?? null,
              first: before === undefined,
              at: new Date(endOf(own)).toISOString(),
            },
          ]
        : []),
      ...(place === 0 && ranked.length > 1 && !isNew(own) && heldDays > 0
        ? [{ ...common, kind: 'HOLDING' as const, days: heldDays, at: null }]
        : []),
    ]
  })
  // HOLDING has no moment, so its empty string sorts behind all dated notices.
  const newest = notices.sort((one, other) => (other.at ?? '').localeCompare(one.at ?? ''))
  // The limit holds across all segments together: of five PB notices the three newest stay,
  // whatever other kinds stand between them.
  return newest.filter(
    ({ kind }, place) => newest.slice(0, place).filter((other) => other.kind === kind).length < MAX_PER_KIND,
  )
}

// ---- The run itself ----

export function momentsOf(world: World, userId: number, { item }: Activity): SegmentMoment[] {
  const { id } = item.trainResult
  const moments = segments(world).flatMap((segment) => {
    const efforts = effortsOf(world, segment, userId)
    // If the activity has several efforts on this course, the first one found is taken.
    const effort = efforts.find((one) => runIdOf(one) === id)
    if (!effort) return []
    const joined = hasJoined(world, segment, userId)
    const team = representedTeam(world, segment, userId)
    const viewer = viewerOf(world, userId, team ?? null)
    const { ranked } = rankingOn(world, defaultCourse(segment), viewer)
    const place = ranked.findIndex((one) => one.userId === userId)
    // The effort is found again by identity, not by its values, so `history` has to hand out the
    // same objects as the call above. Without a match the moment has no tags.
    const result = results(joined ? history(world, segment, viewer) : efforts).find(
      (one) => one.effort === effort,
    )
    const best = fastestEffort(efforts.filter(({ startedAt }) => startedAt < effort.startedAt))
    // The neighbours are the runner and whoever is directly before and after. At index 4 the slice
    // covers 3 to 5 and gives the ranks 4 to 6; at index 0 it starts with the runner and has at
    // most two rows. Without a place on the board, the neighbours, rank and size are left out
    // entirely.
    const moment: SegmentMoment = {
      segmentId: segment.id,
      segmentName: nameOf(world, segment, viewer),
      distanceMeters: Math.round(segment.way.length),
      elapsedMillis: effort.millis,
      previousBestMillis: best?.millis ?? null,
      // Somebody who doesn't take part is only compared with themselves, so there is no record.
      tags: result?.tags?.filter((tag) => joined || tag !== 'RECORD') ?? [],
      joined,
      ...(joined &&
        place >= 0 && {
          neighbours: ranked.slice(Math.max(0, place - 1), place + 2).map((one, index) => ({
            userId: idFor(viewer, one.userId, index),
            rank: Math.max(0, place - 1) + index + 1,
            displayName: nameFor(world, viewer, one.userId),
            elapsedMillis: one.millis,
            currentUser: one.userId === userId,
          })),
          rank: place + 1,
          boardSize: ranked.length,
        }),
      boardTeamId: team?.id ?? null,
      boardTeamName: team?.name ?? null,
    }
    return [moment]
  })
  // Records come first, then other tagged moments, then the rest. The sort is stable, so equal
  // weights keep the order of the segments.
  const weight = ({ tags }: SegmentMoment) => (tags?.includes('RECORD') ? 2 : Number(Boolean(tags?.length)))
  return moments.sort((one, other) => weight(other) - weight(one))
}

// ---- Popular segments ----

const RECENT_DAYS = 30

export function highlightsOf(world: World, viewer: Viewer, most: number): SegmentHighlight[] {
  const since = world.now().getTime() - RECENT_DAYS * DAY
  return segments(world)
    .flatMap((segment): SegmentHighlight[] => {
      const { ranked } = rankingOn(world, defaultCourse(segment), viewer)
      const [leader] = ranked
      // A leader alone on the board is no competition to show, and an empty board has no leader.
      if (ranked.length < 2 || !leader) return []
      // This counts efforts, not runners: somebody who came by three times within the period adds
      // three.
      const recentRuns = history(world, segment, viewer).filter(({ startedAt }) => startedAt >= since).length
      return [
        {
          segment: segmentRecordFor(world, segment, viewer),
          teamRunners: ranked.length,
          recentRuns,
          leaderName: nameFor(world, viewer, leader.userId),
          leaderMillis: leader.millis,
          teamName: viewer.team?.name ?? null,
        },
      ]
    })
    .sort((one, other) => other.recentRuns - one.recentRuns)
    .slice(0, most)
}
