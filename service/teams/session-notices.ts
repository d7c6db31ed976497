import type { TrainSet } from '../../src/lib/api/records.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import type { World } from '../world.ts'
import type { Team } from './teams.ts'

const nameOf = ({ details }: TrainSet) => details?.name ?? null

/** Whoever takes part hears that a session is new to them or another one now; who planned it knows. */
export function tellOfSession(
  world: World,
  { id: teamId, name: teamName }: Team,
  session: TrainSet,
  authorId: number,
  before?: TrainSet,
) {
  const { id: trainSetId, date, engagedUsers } = session
  const where = { teamId, teamName, date, trainSetId }
  const author = { athleteId: authorId, athleteName: people(world).get(authorId)?.nickname }
  for (const userId of engagedUsers ?? []) {
    if (userId === authorId) continue
    const knewIt = before?.engagedUsers?.includes(userId)
    notify(world, userId, {
      senderId: authorId,
      ...(knewIt
        ? {
            type: 'TEAM_PLAN_CHANGED',
            title: '团队训练有变',
            content: { ...where, ...author, originalPlanName: nameOf(before!), planName: nameOf(session) },
          }
        : { type: 'TEAM_PLAN_JOINED', title: '已加入团队训练', content: where }),
    })
  }
}
