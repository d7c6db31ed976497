import { mayRunWith } from '../../src/training/body/injury.ts'
import { injuriesOf } from '../body/injuries.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import { teams, type Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { talkOf, type Message } from './messages.ts'
import { signupState } from './signups.ts'

/**
 * An hour before the team meets, by what a sign-up says then, everybody hears of it who is expected. Nobody is called to a
 * session who must not run.
 */

const MINUTE = 60_000
const AHEAD = 60
/** Who looks a little later hears the same. */
const ABOUT_AN_HOUR = 50

/** For which hour of which sign-up they have been told */
const told = worldPart('signup-reminders', () => new Set<string>())

function remind(world: World, team: Team, { id: messageId, signup }: Message) {
  const { told: what, expected, isWithdrawn } = signupState(world, team, signup!)
  const left = Math.ceil((Date.parse(what.startAt ?? '') - world.now().getTime()) / MINUTE)
  const hour = `${messageId} ${what.startAt}`
  if (isWithdrawn || !(left > 0 && left <= AHEAD) || told(world).has(hour)) return
  told(world).add(hour)
  const text = `${what.title} ${left < ABOUT_AN_HOUR ? `${left} 分钟` : '一小时'}后开始`
  const isCalled = (userId: number) =>
    people(world).has(userId) && (!what.teamTrainSetId || mayRunWith(injuriesOf(world, userId)))
  for (const userId of expected)
    if (isCalled(userId))
      notify(world, userId, {
        type: 'TEAM_SIGNUP',
        title: '活动报名',
        content: { teamId: team.id, messageId, text },
      })
}

/** Call it before an inbox is read. */
export function remindOfSignups(world: World) {
  for (const team of teams(world))
    for (const message of talkOf(world, team.id).messages)
      if (message.signup && !message.deletedAt) remind(world, team, message)
}
