import type { ServiceContext } from '../answers.ts'
import { userOf } from '../sessions.ts'
import { teamsOf, type Team } from './teams.ts'

/** The team that the address names, if whoever calls belongs to it */
export const ownTeam = (c: ServiceContext): Team | undefined =>
  teamsOf(c.get('world'), userOf(c)).find(({ id }) => id === Number(c.req.param('teamId')))
