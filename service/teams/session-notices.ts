import type { TrainSet } from '../../src/lib/api/records.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import type { World } from '../world.ts'
import { keepersOf, type Team } from './teams.ts'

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

/** What a member decided about a session, for whoever leads the team */
function tellKeepers(
  world: World,
  team: Team,
  session: TrainSet,
  notice: { senderId: number; type: string; title: string; content: object },
) {
  const where = { teamId: team.id, teamName: team.name, date: session.date, trainSetId: session.id }
  for (const { userId } of keepersOf(world, team))
    notify(world, userId, { ...notice, content: { ...where, ...notice.content } })
}

export const tellOfDecline = (world: World, team: Team, session: TrainSet, userId: number) =>
  tellKeepers(world, team, session, {
    senderId: userId,
    type: 'TEAM_PLAN_DECLINED',
    title: '队员不参加训练',
    content: { userId, userName: people(world).get(userId)?.nickname, planName: nameOf(session) },
  })

export const tellOfChange = (world: World, team: Team, session: TrainSet, userId: number, planName: string) =>
  tellKeepers(world, team, session, {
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
