/*
 * Lists the pinned messages of a team's discussion and lets its managers pin and unpin them. A pin
 * is just the time in pinnedAt on the message, so no separate list has to be kept in step.
 */
import { ok, type Routes, type ServiceContext } from '../responses.ts'
import {
  changeRequestedMessage,
  DISCUSSION_PATH,
  forMembers,
  MESSAGE_PATH,
  messageForViewer,
  visibleTo,
} from '../discussion/calls.ts'
import { discussionOf, firstOrLastMessages } from '../discussion/messages.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownTeam } from '../teams/team-access.ts'
import { managesTeam } from '../teams/teams.ts'

const MAX_PINS = 5

/**
 * Sorted by the time of pinning, latest first. ISO times in UTC sort correctly as text.
 */
const pinsOf = (c: ServiceContext) =>
  firstOrLastMessages(
    discussionOf(c.get('world'), ownTeam(c)!.id).messages,
    MAX_PINS,
    'end',
    ({ pinnedAt, deletedAt }) => Boolean(pinnedAt && !deletedAt),
  ).sort((one, other) => other.pinnedAt!.localeCompare(one.pinnedAt!))

/** Pinned messages of a team's discussion */
const routes: Routes = (api) => {
  api.get(`${DISCUSSION_PATH}/pins`, forMembers, (c) =>
    ok(c, pinsOf(c).filter(visibleTo(c)).map(messageForViewer(c))),
  )

  api.put(
    `${MESSAGE_PATH}/pin`,
    forMembers,
    changeRequestedMessage((c, message) => {
      const isPinned = c.req.query('pinned') === 'true'
      if (!managesTeam(ownTeam(c)!, userIdOf(c))) return 'permission-denied'
      // Pinning a pinned message again is allowed at the limit, as it only renews the time.
      if (isPinned && !message.pinnedAt && pinsOf(c).length >= MAX_PINS) return 'too-many-pins'
      message.pinnedAt = isPinned ? c.get('world').now().toISOString() : null
    }),
  )
}

export default routes
