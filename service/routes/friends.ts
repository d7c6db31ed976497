/*
 * Serves friendships, requests, blocks and the caller's friend settings. The relation between two
 * people steers most of it: a request leads from no relation to `OUTGOING`, which the other person
 * sees as `INCOMING`, and accepting leads to `FRIEND`. Notices follow these steps, so routes that
 * settle a request also mark its notices as read. Loading the module also registers where agreed
 * runs come from.
 */
import { setAgreedRunsSource } from '../agreed-runs.ts'
import type { FriendSettings } from '../../src/lib/api/friends.ts'
import { isRecord, trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { scheduleRequestAcceptance } from '../friends/sample-replies.ts'
import { markRequestNoticesRead, notifyFriend } from '../friends/notices.ts'
import {
  friendProfile,
  friendsOverview,
  recentActivityCards,
  searchPeople,
  suggestedPeople,
  runInvites,
} from '../friends/overview.ts'
import { runsTogether } from '../friends/together.ts'
import { startSampleTalks } from '../friends/sample-talks.ts'
import {
  befriend,
  block,
  blockedBy,
  changeFriendSettings,
  friendSettings,
  isFoundBy,
  relationOf,
  requestFriendship,
  setRemark,
  unblock,
  unfriend,
} from '../friendships.ts'
import { people } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { sendDueReplies } from '../talk/answering.ts'
import { diaryOf } from '../training/diary.ts'

/**
 * A request's message that is longer than this is cut, while a suffix that is too long is refused.
 */
const LONGEST_REQUEST = 80
const LONGEST_SUFFIX = 16

/** Null for invalid settings, but not for a `pokeSuffix` that is too long */
function settingsIn(body: unknown): Partial<FriendSettings> | null {
  if (!isRecord(body)) return null
  const { searchable, friendsCanSeeTraining, pokeSuffix } = body
  // Settings that weren't sent are left out, so they can't overwrite stored ones. A null does
  // count as sent, and is refused below because it isn't a boolean.
  const switches = Object.entries({ searchable, friendsCanSeeTraining }).filter(
    ([, value]) => value !== undefined,
  )
  if (switches.some(([, value]) => typeof value !== 'boolean')) return null
  return {
    ...Object.fromEntries(switches),
    ...(pokeSuffix !== undefined && { pokeSuffix: trimmedText(pokeSuffix) }),
  }
}

// This runs once, when the module is loaded. The sample talks start first, so that their
// invitations can be among the results.
setAgreedRunsSource((world, userId) => {
  startSampleTalks(world)
  return runInvites(world, userId)
})

/** Friendships, and a summary of each friend's training. `member-training.ts` has the details. */
const routes: Routes = (api) => {
  const them = (c: ServiceContext) => Number(c.req.param('userId'))

  api.get('/friends', (c) => {
    // The hook of the direct messages doesn't cover this path, so the talks are brought up to date
    // here as well.
    startSampleTalks(c.get('world'))
    sendDueReplies(c.get('world'))
    return ok(c, friendsOverview(c.get('world'), userIdOf(c)))
  })
  api.get('/friends/search', (c) => ok(c, searchPeople(c.get('world'), userIdOf(c), c.req.query('q') ?? '')))
  api.get('/friends/suggestions', (c) => ok(c, suggestedPeople(c.get('world'), userIdOf(c))))
  api.get('/friends/run-together', (c) => ok(c, runsTogether(c.get('world'), userIdOf(c))))
  api.get('/friends/my-recent-activities', (c) => {
    const { activities } = diaryOf(c.get('world'), userIdOf(c))
    // Private runs are left out even though the caller owns them.
    const shown = activities.filter(({ item }) => item.trainResult.visibility !== 'PRIVATE')
    return ok(c, recentActivityCards(c.get('world'), userIdOf(c), shown))
  })

  api.get('/friends/settings', (c) => ok(c, friendSettings(c.get('world'), userIdOf(c))))
  api.put('/friends/settings', async (c) => {
    const changes = settingsIn(await c.req.json())
    if (!changes) return refuse(c, 'invalid-request')
    // The length is that of the trimmed text in UTF-16 units: 16 pass, 17 don't, and one emoji
    // counts as at least 2 in most cases.
    if ((changes.pokeSuffix?.length ?? 0) > LONGEST_SUFFIX) return refuse(c, 'poke-suffix-too-long')
    return ok(c, changeFriendSettings(c.get('world'), userIdOf(c), changes))
  })

  // ---- One other person ----

  const friend = '/friends/:userId{[0-9]+}'

  api.post(`${friend}/request`, async (c) => {
    const [world, userId, other] = [c.get('world'), userIdOf(c), them(c)]
    const { message } = await c.req.json()
    // Somebody whom the caller can't find is treated as if they didn't exist.
    if (!people(world).has(other) || !isFoundBy(world, other, userId)) return refuse(c, 'user-not-found')
    // This is read before `requestFriendship` changes it, because the notice below depends on the
    // earlier relation.
    const relation = relationOf(world, userId, other)
    if (relation === 'FRIEND') return ok(c, { relation })
    // If the other person has already asked, a request from the caller accepts theirs instead of
    // adding a second one.
    if (relation === 'INCOMING') return accept(c)
    // A message of 100 characters keeps its first 80, and one that is empty after trimming is
    // stored as null.
    requestFriendship(world, userId, other, trimmedText(message).slice(0, LONGEST_REQUEST) || null)
    // Asking again while a request is open gives no second notice.
    if (!relation) notifyFriend(world, 'FRIEND_REQUEST', userId, other)
    scheduleRequestAcceptance(world, userId, other)
    return ok(c, { relation: 'OUTGOING' })
  })

  // Also called by the request route. Accepting somebody who is already a friend succeeds without
  // another notice, so a repeated tap does no harm.
  function accept(c: ServiceContext) {
    const [world, userId, other] = [c.get('world'), userIdOf(c), them(c)]
    const relation = relationOf(world, userId, other)
    if (relation !== 'INCOMING' && relation !== 'FRIEND') return refuse(c, 'friend-request-not-found')
    if (relation === 'INCOMING') notifyFriend(world, 'FRIEND_ACCEPTED', userId, other)
    befriend(world, userId, other)
    markRequestNoticesRead(world, userId, other)
    return ok(c, { relation: 'FRIEND' })
  }
  api.post(`${friend}/accept`, accept)

  api.delete(friend, (c) => {
    unfriend(c.get('world'), userIdOf(c), them(c))
    // The same route serves for declining a request, whose notice would otherwise stay unread.
    markRequestNoticesRead(c.get('world'), userIdOf(c), them(c))
    return ok(c)
  })

  const isFriend = (c: ServiceContext) => relationOf(c.get('world'), userIdOf(c), them(c)) === 'FRIEND'
  api.put(`${friend}/remark`, async (c) => {
    if (!isFriend(c)) return refuse(c, 'friend-not-found')
    const { remark } = await c.req.json()
    return ok(c, { remark: setRemark(c.get('world'), userIdOf(c), them(c), trimmedText(remark)) })
  })
  api.get(`${friend}/profile`, (c) =>
    isFriend(c) ? ok(c, friendProfile(c.get('world'), userIdOf(c), them(c))) : refuse(c, 'friend-not-found'),
  )

  // ---- Blocked ----

  const blocked = '/users/:userId{[0-9]+}/block'
  api.post(blocked, (c) => {
    // Blocking needs no friendship, only another person who exists.
    if (!people(c.get('world')).has(them(c)) || them(c) === userIdOf(c)) return refuse(c, 'user-not-found')
    block(c.get('world'), userIdOf(c), them(c))
    return ok(c)
  })
  api.delete(blocked, (c) => {
    unblock(c.get('world'), userIdOf(c), them(c))
    return ok(c)
  })
  api.get('/users/blocked', (c) =>
    ok(
      c,
      [...blockedBy(c.get('world'), userIdOf(c))].flatMap((userId) => {
        // Ids without a person are left out of the list.
        const person = people(c.get('world')).get(userId)
        return person ? [{ userId, displayName: person.nickname }] : []
      }),
    ),
  )
}

export default routes
