import { injuriesOf } from '../body/injuries.ts'
import { draftPlan } from '../plans/draft.ts'
import { teamWeek } from '../plans/team-week.ts'
import { writtenSessions } from '../plans/written.ts'
import { sightOf } from '../sight/sight.ts'
import { looksAfter, teamsOf, type Team } from '../teams/teams.ts'
import { thresholdOf } from './plan-changes.ts'
import type { Glance } from '../figures/glance.ts'
import { draftInJob } from './plan-cards.ts'

/** Plans for a team, which only those who look after it may have drafted */

function teamMeant({ world, userId, question }: Glance): Team | undefined {
  const own = teamsOf(world, userId).filter((team) => looksAfter(team, userId))
  return own.find(({ name }) => question.includes(name)) ?? own[0]
}
export const looksAfterTeam = (glance: Glance) => teamMeant(glance) !== undefined

export function startTeamWeek(glance: Glance) {
  const { world, userId, today } = glance
  const { id: teamId, members } = teamMeant(glance)!
  const everybody = [...members.keys()]
  /** As far as they let the asking one know */
  const isHurt = (memberId: number) =>
    sightOf(world, userId, memberId).injuries &&
    injuriesOf(world, memberId).some(({ status }) => status !== 'RECOVERED')
  const sessions = teamWeek(
    today,
    everybody,
    everybody.filter((memberId) => !isHurt(memberId)),
  )
  return draftInJob(glance, { userId, teamId, sessions, isWritten: false })
}

const sessionsWritten = (glance: Glance) =>
  writtenSessions(glance.question, glance.today, thresholdOf(glance))

export const canWriteForTeam = (glance: Glance) =>
  looksAfterTeam(glance) && sessionsWritten(glance).length > 0

export function draftForTeam(glance: Glance) {
  const { world, userId } = glance
  const sessions = sessionsWritten(glance)
  const teamId = teamMeant(glance)!.id
  const generatedPlanId = draftPlan(world, { userId, teamId, sessions, isWritten: true })
  return { status: 'draft', generatedPlanId, sessionCount: sessions.length }
}
