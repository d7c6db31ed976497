/*
 * Makes new segments out of the tracks of outings, either at a runner's request or from several
 * activities of a team. `createSegment` checks the name, the source, the range, the privacy zones
 * and the creator's limit in turn, and stores nothing until all of them pass.
 * `findSharedStretches` takes the shortest run, trims its ends and adds the rest only if at least
 * two runs cover it and existing segments don't already serve. Both leave it to `shapeOf` to cut
 * the path and to tell hills from other segments.
 */
import { finiteNumberOrNull, trimmedText } from '../../src/lib/checks.ts'
import type { Activity } from '../runs/activity.ts'
import { courseName, routeReader } from '../runs/courses.ts'
import type { Outing } from '../runs/outing.ts'
import { teamsOf, type Team } from '../teams/teams.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import type { World } from '../world.ts'
import { joinSegment } from './members.ts'
import { passesOver, trackOf } from './passes.ts'
import { distanceBetween, pathSection, pointOn, type Path } from './paths.ts'
import { addSegment, isLoop, segments, type Segment } from './segments.ts'
import { isInPrivacyZone } from './zones.ts'

/** New segments: cut from an activity by its owner, or found where teammates ran the same way */

const SHORTEST = 100
const LONGEST_NAME = 80
const MAX_OWN_SEGMENTS = 20

function climbBetween({ recorded, route }: Outing, from: number, to: number): number {
  if (!recorded) return routeReader(route!).ascent(to) - routeReader(route!).ascent(from)
  const heights = recorded.samples
    .filter(({ distance }) => distance! >= from && distance! <= to)
    .flatMap(({ elevationMeters }) => elevationMeters ?? [])
  // Only rises add up. `index` counts from the second height, so `heights[index]` is the one
  // before: 10, 14, 12, 15 gives 4 + 0 + 3 = 7.
  return heights.slice(1).reduce((sum, height, index) => sum + Math.max(0, height - heights[index]!), 0)
}

const STEEP = 0.03
const MIN_CLIMB = 15

function shapeOf(
  outing: Outing,
  track: Path,
  from: number,
  to: number,
): Pick<Segment, 'way' | 'gain' | 'kind'> {
  const gain = climbBetween(outing, from, to)
  // Both limits must be met: 20 m over 500 m is 4% and makes a hill, 20 m over 1000 m is only 2%,
  // and a steep 10 m is too little.
  const isHill = gain >= MIN_CLIMB && gain / (to - from) >= STEEP
  return { way: pathSection(track, from, to), gain, kind: isHill ? 'HILL' : null }
}

/** The requested end may be so many metres past the track, because the activity's total distance can be longer. */
const SLACK = 60

/** The part in which the distance lies, and the distance at which this part starts; merged activities have several. */
function partAt({ outings }: Activity, metres: number) {
  let start = 0
  for (const outing of outings) {
    const track = trackOf(outing)
    // Without this part's length, the start of later parts is unknown, so the search ends.
    if (!track) return null
    // With parts of 3000 m and 2000 m, 3500 lies in the second, which starts at 3000; exactly 3000
    // does too.
    if (metres < start + track.length) return { outing, track, start }
    start += track.length
  }
  return null
}

interface Wish {
  name?: unknown
  sourceTrainResultId?: unknown
  startDistanceMeters?: unknown
  endDistanceMeters?: unknown
  representedTeamId?: unknown
}

/** The new segment, or an error code */
export function createSegment(world: World, userId: number, wish: Wish): Segment | string {
  const name = trimmedText(wish.name)
  if (!name || name.length > LONGEST_NAME) return 'segment-name-invalid'
  const activity = activityWithId(diaryOf(world, userId), Number(wish.sourceTrainResultId))
  if (!activity) return 'segment-source-not-found'
  if (activity.item.trainResult.visibility === 'PRIVATE') return 'segment-private-source-not-allowed'
  const [asked, end] = [
    finiteNumberOrNull(wish.startDistanceMeters),
    finiteNumberOrNull(wish.endDistanceMeters),
  ]
  const part = asked !== null && asked >= 0 && partAt(activity, asked)
  if (!part || end === null || end - part.start > part.track.length + SLACK) return 'segment-range-invalid'
  const { outing, track, start } = part
  // From here on, metres count from the start of the part. If it starts at 3000 and is 2000 long,
  // a request for 4500 to 5040 becomes 1500 to 2000, as the end is cut to the track.
  const [from, to] = [asked - start, Math.min(end - start, track.length)]
  // This also refuses an end before the start, where the difference is negative.
  if (to - from < SHORTEST) return 'segment-range-invalid'
  if ([from, to].some((metres) => isInPrivacyZone(world, userId, pointOn(track, metres))))
    return 'segment-in-privacy-zone'
  if (segments(world).filter(({ creatorId }) => creatorId === userId).length >= MAX_OWN_SEGMENTS)
    return 'segment-creation-limit'
  // A team to which the runner doesn't belong becomes null, and they then run for none on this
  // segment.
  const teamId = teamsOf(world, userId).find(({ id }) => id === wish.representedTeamId)?.id ?? null
  const segment = addSegment(world, {
    name,
    sport: outing.sport === 'RIDE' ? 'RIDE' : 'RUN',
    ...shapeOf(outing, track, from, to),
    placeName: outing.route && courseName(outing.route.course),
    sourceTeamId: teamId,
    creatorId: userId,
  })
  joinSegment(world, segment, userId, teamId)
  return segment
}

// ---- Found where teammates ran the same way ----

const SHORTEST_FOUND = 400

/** Leaves out ends that are in the privacy zone of one of the runners. */
function shownPart(world: World, runners: readonly number[], track: Path, length: number) {
  const isOpen = (metres: number) =>
    !runners.some((userId) => isInPrivacyZone(world, userId, pointOn(track, metres)))
  let [from, to] = [0, length]
  // If all of it is hidden, the ends meet, and the caller drops the stretch as too short.
  while (from < to && !isOpen(from)) from += track.spacing
  while (to > from && !isOpen(to)) to -= track.spacing
  return { from, to }
}

const isShared = ({ item }: Activity) => item.trainResult.visibility !== 'PRIVATE'

const NEAR = 35

/** Whether existing running segments already cover most of the path */
function isKnown(world: World, { points }: Path): boolean {
  const known = segments(world).flatMap(({ sport, way }) => (sport === 'RUN' ? way.points : []))
  const near = points.filter((point) => known.some((other) => distanceBetween(point, other) <= NEAR))
  return near.length > points.length / 2
}

export function findSharedStretches(world: World, team: Team, activityIds: readonly number[]) {
  const runs = activityIds.flatMap((id) => {
    const userId = runnerOfActivity(id)
    const activity = team.members.has(userId) && activityWithId(diaryOf(world, userId), id)
    const outing = activity && isShared(activity) && activity.outings[0]
    const track = outing && outing.sport === 'RUN' && trackOf(outing)
    return track ? [{ userId, outing, track }] : []
  })
  // Counts runs, not passes: one run that goes over the way twice is still one.
  const covers = (way: Path) => runs.filter(({ outing }) => passesOver(way, outing).length).length >= 2
  const reused = segments(world).filter(({ sport, way }) => sport === 'RUN' && covers(way)).length
  // The others may cover the whole of the shortest run, but it can't cover the whole of a much
  // longer one.
  const [shortest] = runs.sort((one, other) => one.track.length - other.track.length)
  if (reused || runs.length < 2 || !shortest) return { created: 0, reused }
  const { outing, track } = shortest
  // Sample runs that end where they began are mostly out and back, so the second half would repeat the first.
  const length = isLoop(track) && !outing.recorded ? track.length / 2 : track.length
  const { from, to } = shownPart(
    world,
    runs.map(({ userId }) => userId),
    track,
    length,
  )
  const shape = to - from >= SHORTEST_FOUND ? shapeOf(outing, track, from, to) : null
  // The test is on the final path, after halving and trimming, as that is what will be stored.
  if (!shape || !covers(shape.way)) return { created: 0, reused: 0 }
  if (isKnown(world, shape.way)) return { created: 0, reused: 1 }
  const placeName = outing.route && courseName(outing.route.course)
  // Without a creator, the segment doesn't count towards anyone's `MAX_OWN_SEGMENTS`.
  addSegment(world, {
    name: ['起点至终点', placeName].filter(Boolean).join(' · '),
    sport: 'RUN',
    ...shape,
    placeName,
    sourceTeamId: team.id,
    creatorId: null,
  })
  return { created: 1, reused: 0 }
}
