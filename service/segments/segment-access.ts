import { people } from '../people.ts'
import { refuse, type ServiceContext } from '../responses.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { teamsOf } from '../teams/teams.ts'
import { prepareHistories } from './prepare-histories.ts'
import { defaultCourse, plausibleEffortsOf, vehicleEffortsOf, type Effort } from './efforts.ts'
import { hasJoined, isSelfOrTeammate, viewerOf } from './members.ts'
import { segmentWithId, type Segment } from './segments.ts'

/** Finds what a request about segments names, if the caller may see it. */

/** Boards need the activities of everybody. */
export async function afterPreparing(c: ServiceContext, next: () => Promise<void>) {
  await prepareHistories(c.get('world'))
  await next()
}

export const SEGMENT_PATH = '/segments/:segmentId{[0-9]+}'

/** The team that the request names: undefined if it names none, null if the caller isn't in it */
export function requestedTeam(c: ServiceContext, id: unknown = c.req.query('teamId')) {
  if (id === undefined || id === null || id === '') return undefined
  return teamsOf(c.get('world'), userIdOf(c)).find((team) => team.id === Number(id)) ?? null
}

export const requestedSegment = (c: ServiceContext): Segment | undefined =>
  segmentWithId(c.get('world'), Number(c.req.param('segmentId')))

/** Refuses requests about a segment that doesn't exist. */
export const requireSegment = async (c: ServiceContext, next: () => Promise<void>) =>
  requestedSegment(c) ? afterPreparing(c, next) : refuse(c, 'segment-not-found')

/** An activity's efforts on the segment, drives last; none if the caller may not see them */
export const requestedAttempts = (c: ServiceContext): Effort[] => {
  const trainResultId = Number(c.req.param('trainResultId'))
  const [world, userId, owner] = [c.get('world'), userIdOf(c), runnerOfActivity(trainResultId)]
  const segment = requestedSegment(c)!
  if (!people(world).has(owner) || !isSelfOrTeammate(viewerOf(world, userId), owner)) return []
  if (owner !== userId && !hasJoined(world, segment, owner)) return []
  const course = defaultCourse(segment)
  const ways = segment.back ? [course, { ...course, direction: 'BACKWARD' as const }] : [course]
  return [plausibleEffortsOf, vehicleEffortsOf]
    .flatMap((read) => ways.flatMap((way) => read(world, owner, way)))
    .filter(({ run }) => run?.activity.item.trainResult.id === trainResultId)
}
export const requestedAttempt = (c: ServiceContext) => requestedAttempts(c).at(0)
