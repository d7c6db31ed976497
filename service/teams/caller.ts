import { createMiddleware } from 'hono/factory'
import { refuse, type ServiceContext, type ServiceEnv } from '../answers.ts'
import { userOf } from '../sessions.ts'
import { looksAfter, ownsTeam, teamsOf, type Team } from './teams.ts'

/** The team that the address names, if whoever calls belongs to it */
export const ownTeam = (c: ServiceContext): Team | undefined =>
  teamsOf(c.get('world'), userOf(c)).find(({ id }) => id === Number(c.req.param('teamId')))

const allow = (may: (team: Team, userId: number) => boolean, why: string) =>
  createMiddleware<ServiceEnv>(async (c, next) => {
    const team = ownTeam(c)
    if (!team) return refuse(c, 'member-not-in-team')
    return may(team, userOf(c)) ? next() : refuse(c, why)
  })

/** Who may call, for routes whose address names a team */
export const members = allow(() => true, '')
export const keepers = allow(looksAfter, 'team-admin-required')
export const captain = allow(ownsTeam, 'not-authorized')
