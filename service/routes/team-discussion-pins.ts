import { ok, type Routes, type ServiceContext } from '../answers.ts'
import { changing, listeners, ofMessage, ofTalk, show } from '../discussion/calls.ts'
import { take, talkOf } from '../discussion/messages.ts'
import { userOf } from '../sessions.ts'
import { ownTeam } from '../teams/caller.ts'
import { looksAfter } from '../teams/teams.ts'

const MOST_PINS = 5

const pinsOf = (c: ServiceContext) =>
  take(talkOf(c.get('world'), ownTeam(c)!.id).messages, MOST_PINS, 'end', ({ pinnedAt, deletedAt }) =>
    Boolean(pinnedAt && !deletedAt),
  ).sort((one, other) => other.pinnedAt!.localeCompare(one.pinnedAt!))

/** What stays on top of a team's talk */
const routes: Routes = (api) => {
  api.get(`${ofTalk}/pins`, listeners, (c) => ok(c, pinsOf(c).map(show(c))))

  api.put(
    `${ofMessage}/pin`,
    listeners,
    changing((c, message) => {
      const isPinned = c.req.query('pinned') === 'true'
      if (!looksAfter(ownTeam(c)!, userOf(c))) return 'permission-denied'
      if (isPinned && !message.pinnedAt && pinsOf(c).length >= MOST_PINS) return 'too-many-pins'
      message.pinnedAt = isPinned ? c.get('world').now().toISOString() : null
    }),
  )
}

export default routes
