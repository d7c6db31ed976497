/*
 * Shows a sign-up to holders of the invite code, takes members' answers and changes the groups.
 * The preview is open to callers who aren't signed in and makes its own checks. The two writes run
 * behind forMembers and return a refusal code to changeRequestedMessage if they can't go ahead.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { addDueMessages, changeRequestedMessage, forMembers, MESSAGE_PATH } from '../discussion/calls.ts'
import { messageIn } from '../discussion/messages.ts'
import { answerSignup, changeGroups, publicSignupOf } from '../discussion/signups.ts'
import { mayDelete } from '../discussion/view.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { ownTeam } from '../teams/team-access.ts'
import { teamWithCode } from '../teams/joining.ts'
import { teams } from '../teams/teams.ts'

/** Sign-ups in a team's discussion */
const routes: Routes = (api) => {
  // With the team's invite code, people outside the team see an outline of the sign-up.
  api.get(`${MESSAGE_PATH}/signup-preview`, publicRoute, (c) => {
    const world = c.get('world')
    addDueMessages(world)
    const teamId = Number(c.req.param('teamId'))
    const team = teams(world).find(({ id }) => id === teamId)
    const member = Boolean(team?.members.has(c.get('userId') ?? 0))
    // The code must lead to this very team, so another team's code doesn't help. An unknown team
    // gets the same refusal, which doesn't reveal that it is unknown.
    if (!member && (!team || teamWithCode(world, c.req.query('code')) !== team))
      return refuse(c, 'signup-members-only')
    const message = messageIn(world, teamId, Number(c.req.param('messageId')))
    if (!team || !message?.signup || message.deletedAt) return refuse(c, 'signup-not-found')
    const outline = publicSignupOf(world, team, message.signup)
    // Members still get the team's details if there is no outline, because spreading an empty one
    // adds no fields.
    if (!outline && !member) return refuse(c, 'signup-not-found')
    return ok(c, { ...outline, teamName: team.name, teamAvatarObject: team.avatarObject, member })
  })

  api.put(
    `${MESSAGE_PATH}/signup`,
    forMembers,
    changeRequestedMessage(async (c, { signup }) =>
      signup
        ? answerSignup(c.get('world'), ownTeam(c)!, signup, userIdOf(c), await c.req.json())
        : 'message-not-found',
    ),
  )

  api.put(
    `${MESSAGE_PATH}/signup-groups`,
    forMembers,
    changeRequestedMessage(async (c, message) => {
      if (!message.signup) return 'message-not-found'
      // The right to delete the message also decides who may change its groups.
      if (!mayDelete(message, ownTeam(c)!, userIdOf(c))) return 'permission-denied'
      return changeGroups(
        c.get('world'),
        ownTeam(c)!,
        message.signup,
        userIdOf(c),
        (await c.req.json()).groups,
      )
    }),
  )
}

export default routes
