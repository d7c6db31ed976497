import { createMiddleware } from 'hono/factory'
import { refuse, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { managesTeam, ownsTeam, teamsOf, type Team } from './teams.ts'

/** The team that the address names, if the caller belongs to it */
export const ownTeam = (c: ServiceContext): Team | undefined =>
  teamsOf(c.get('world'), userIdOf(c)).find(({ id }) => id === Number(c.req.param('teamId')))

const allow = (may: (team: Team, userId: number) => boolean, why: string) =>
  createMiddleware<ServiceEnv>(async (c, next) => {
    const team = ownTeam(c)
    if (!team) return refuse(c, 'member-not-in-team')
    return may(team, userIdOf(c)) ? next() : refuse(c, why)
  })

/** For routes whose address names a team */
export const membersOnly = allow(() => true, '')
export const managersOnly = allow(managesTeam, 'team-admin-required')
export const captainOnly = allow(ownsTeam, 'not-authorized')
