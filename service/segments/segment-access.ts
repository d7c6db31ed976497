import { people } from '../people.ts'
import { refuse, type ServiceContext } from '../responses.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { teamsOf } from '../teams/teams.ts'
import { prepareHistories } from './prepare-histories.ts'
import { allEffortsOf, coursesOn, type Effort } from './efforts.ts'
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

/**
 * The effort that the request names by its activity and its time, if the caller may see it. One activity can have
 * several: in both directions, over several distances, or on foot and during a drive.
 */
export function requestedAttempt(c: ServiceContext): Effort | undefined {
  const trainResultId = Number(c.req.param('trainResultId'))
  const [world, userId, owner] = [c.get('world'), userIdOf(c), runnerOfActivity(trainResultId)]
  const segment = requestedSegment(c)!
  if (!people(world).has(owner) || !isSelfOrTeammate(viewerOf(world, userId), owner)) return undefined
  if (owner !== userId && !hasJoined(world, segment, owner)) return undefined
  const efforts = coursesOn(segment)
    .flatMap((course) => allEffortsOf(world, owner, course))
    .filter(({ run }) => run?.activity.item.trainResult.id === trainResultId)
  const elapsedMillis = c.req.query('elapsedMillis')
  if (elapsedMillis !== undefined) return efforts.find(({ millis }) => millis === Number(elapsedMillis))
  // Older apps don't send the time. They see the activity's first effort, but only change it if there is no other.
  return c.req.method === 'GET' || efforts.length === 1 ? efforts[0] : undefined
}
