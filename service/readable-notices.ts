import type { AppNotification } from '../src/lib/api/notifications.ts'
import { isRecord } from '../src/lib/checks.ts'
import { injuryWithId } from './body/injuries.ts'
import { isBlocked } from './friendships.ts'
import { commentsFor, sharedVia, thoughtWithId } from './library/thoughts/thoughts.ts'
import { noticesOf } from './notices.ts'
import { isRunStillShared } from './visibility/following.ts'
import { visibilityFor } from './visibility/visibility.ts'
import type { World } from './world.ts'

type Question = (world: World, readerId: number, about: Record<string, unknown>) => boolean

/** Notices name somebody's runs, injuries or words. By type: may the reader still see what the notice names? */
const MAY_STILL_SEE: Record<string, Question> = {
  TEAM_ACTIVITY_UPLOADED: isRunStillShared,
  TEAM_STATUS: (world, readerId, { actorId }) => visibilityFor(world, readerId, Number(actorId)).body,
  TEAM_INJURY(world, readerId, { injuryId }) {
    const injury = injuryWithId(world, Number(injuryId))
    if (!injury) return false
    // The summary of the runner's health lists the injuries, too.
    const { body, injuries } = visibilityFor(world, readerId, injury.userId)
    return body || injuries
  },
  LIBRARY_THOUGHT(world, readerId, { thoughtId, commentId }) {
    const thought = thoughtWithId(world, Number(thoughtId))
    if (!thought || sharedVia(world, readerId, thought) === null) return false
    return !commentId || commentsFor(world, readerId, thought).some(({ id }) => id === commentId)
  },
  TEAM_MENTION: (world, readerId, { actorId }) => !isBlocked(world, readerId, Number(actorId)),
  SOCIAL: (world, readerId, { fromUserId }) => !isBlocked(world, readerId, Number(fromUserId)),
}

/** A notice that is hidden comes back if its subject is shared again. */
export const readableNotices = (world: World, readerId: number): AppNotification[] =>
  noticesOf(world, readerId).filter(
    ({ type, content }) => !isRecord(content) || (MAY_STILL_SEE[type]?.(world, readerId, content) ?? true),
  )
