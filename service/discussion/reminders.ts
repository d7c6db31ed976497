import { glanceAt } from '../figures/glance.ts'
import { mayRun } from '../figures/limits.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import { teams, type Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { discussionOf, type Message } from './messages.ts'
import { signupState } from './signups.ts'

/**
 * In the last hour before the team meets, everybody who is expected gets a reminder. For a team's session, people who
 * mustn't run are left out.
 */

const MINUTE = 60_000
const AHEAD = 60
/** With at least this many minutes left, the reminder still says 一小时. */
const ABOUT_AN_HOUR = 50

/** The reminders that were sent, by message and starting time: if the time changes, there is another one. */
const sentReminders = worldPart('signup-reminders', () => new Set<string>())

function remind(world: World, team: Team, { id: messageId, signup }: Message) {
  const { told: details, expected, isWithdrawn } = signupState(world, team, signup!)
  const left = Math.ceil((Date.parse(details.startAt ?? '') - world.now().getTime()) / MINUTE)
  const hour = `${messageId} ${details.startAt}`
  if (isWithdrawn || !(left > 0 && left <= AHEAD) || sentReminders(world).has(hour)) return
  sentReminders(world).add(hour)
  const text = `${details.title} ${left < ABOUT_AN_HOUR ? `${left} 分钟` : '一小时'}后开始`
  const isCalled = (userId: number) =>
    people(world).has(userId) && (!details.teamTrainSetId || mayRun(glanceAt(world, userId)))
  for (const userId of expected)
    if (isCalled(userId))
      notify(world, userId, {
        type: 'TEAM_SIGNUP',
        title: '报名的活动快开始了',
        content: { teamId: team.id, messageId, text },
      })
}

/** Call it before an inbox is read. */
export function remindOfSignups(world: World) {
  for (const team of teams(world))
    for (const message of discussionOf(world, team.id).messages)
      if (message.signup && !message.deletedAt) remind(world, team, message)
}
