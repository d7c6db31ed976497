/*
 * Serves readers' thoughts about books and topics: listing, posting, agreeing, commenting,
 * removing and reporting. Nearly all routes first find the thought through the caller's eyes, so
 * one that is hidden from them is answered like one that doesn't exist. Posting also puts messages
 * into the conversations it is shared with, and removing marks those messages as changed. Notices
 * about agreement and comments go through `tell`, which checks again that the receiver can see the
 * thought.
 */
import { THOUGHT_REPORT_REASONS, type ThoughtScope } from '../../src/lib/api/thoughts.ts'
import { knownValueOrNull, trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { addMessage, discussionOf, markMessageChanged } from '../discussion/messages.ts'
import { startSampleDiscussions } from '../discussion/sample-talks.ts'
import { changeMessage, messagesBetween, saveMessage } from '../friends/messages.ts'
import { notifyFriend } from '../friends/notices.ts'
import { startSampleTalks } from '../friends/sample-talks.ts'
import { bookTitled } from '../library/books.ts'
import { countUploadReaders, uploadFor } from '../library/own/uploads.ts'
import { countBookReaders } from '../library/shelf.ts'
import { arenaOf } from '../library/thoughts/arena.ts'
import { LONGEST_COMMENT, postThought } from '../library/thoughts/posting.ts'
import { commentFor, publicThoughtOf, thoughtFor } from '../library/thoughts/records.ts'
import {
  addComment,
  isInScope,
  nameOf,
  removeThought,
  sharedVia,
  thoughtsFor,
  thoughtWithId,
  type Comment,
  type Thought,
} from '../library/thoughts/thoughts.ts'
import { notify } from '../notices.ts'
import { people } from '../people.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { readerOf } from '../teams/reader.ts'
import { teammatesOf } from '../teams/teams.ts'
import type { World } from '../world.ts'

const PAGE = 10
/**
 * `satisfies` makes the compiler check these against ThoughtScope, while `as const` keeps the
 * exact values for the lookup in the query.
 */
const SCOPES = ['all', 'team', 'friend', 'public'] as const satisfies ThoughtScope[]
const REASONS = Object.keys(THOUGHT_REPORT_REASONS)

// ---- Messages and notices about thoughts ----

/** Posts a thought to the teams and friends with whom it is shared. */
function postInConversations(
  world: World,
  { id: thoughtId, authorId, teamIds, friendIds, createdAt }: Thought,
) {
  startSampleDiscussions(world)
  startSampleTalks(world)
  // Messages carry only the thought's id and no copy of its text. `markAsChanged` later finds them
  // by this id.
  const said = { kind: 'THOUGHT', thought: { thoughtId } } as const
  // Messages to teams take the thought's own time. Friends also get a notice for their message,
  // while teams get none here.
  for (const teamId of teamIds) addMessage(world, { teamId, authorId, createdAt, ...said })
  for (const to of friendIds) {
    saveMessage(world, { from: authorId, to, ...said })
    notifyFriend(world, 'DIRECT_MESSAGE', authorId, to)
  }
}

/** Marks the messages with a deleted thought as changed, so that open pages show that it is gone. */
function markAsChanged(world: World, { id, authorId, teamIds, friendIds }: Thought) {
  for (const teamId of teamIds)
    for (const message of discussionOf(world, teamId).messages)
      if (message.thought?.thoughtId === id) markMessageChanged(world, message)
  for (const friendId of friendIds)
    for (const message of messagesBetween(world, authorId, friendId))
      if (message.thought?.thoughtId === id) changeMessage(world, message)
}

/** With `comment`, the notice quotes it. */
function tell(
  world: World,
  userId: number,
  thought: Thought,
  senderId: number,
  deed: string,
  comment?: Comment,
) {
  // Sharing may have ended since the receiver wrote or commented, so somebody who can no longer
  // see the thought hears nothing more about it.
  if (!people(world).has(userId) || sharedVia(world, userId, thought) === null) return
  // Without a comment the second part is dropped, so no colon trails. With the comment "好", a name
  // and deed become "name 回了你的想法：好".
  const text = [`${nameOf(world, senderId)} ${deed}`, comment?.body].filter(Boolean).join('：')
  const content = { thoughtId: thought.id, commentId: comment?.id, text }
  notify(world, userId, { type: 'LIBRARY_THOUGHT', title: '读书想法', content, senderId })
}

/** Readers' thoughts about books and topics, with comments */
const routes: Routes = (api) => {
  const path = '/library/thoughts'
  // The digits pattern keeps words such as "arena" and "book" from being taken for an id.
  const one = `${path}/:id{[0-9]+}`
  const comment = `${path}/comments/:id{[0-9]+}`

  // Returned as a fixed pair so that it can be spread into the first two arguments of the helpers.
  const caller = (c: ServiceContext) => [c.get('world'), userIdOf(c)] as const
  const idIn = (c: ServiceContext) => Number(c.req.param('id'))
  /** Undefined if the thought doesn't exist or the caller may not see it */
  function visibleThought(c: ServiceContext): Thought | undefined {
    const thought = thoughtWithId(c.get('world'), idIn(c))
    return thought && sharedVia(...caller(c), thought) !== null ? thought : undefined
  }
  // `Promise.all` keeps the order of the thoughts, whichever record is ready first.
  const recordsOf = (c: ServiceContext, thoughts: readonly Thought[]) =>
    Promise.all(thoughts.map((thought) => thoughtFor(...caller(c), thought)))

  api.get(path, async (c) => {
    // An unknown or missing scope falls back to 'all' instead of being refused.
    const scope = knownValueOrNull(SCOPES, c.req.query('scope')) ?? 'all'
    // Without `before` every id is below Infinity, which gives the first page. Text that isn't a
    // number becomes NaN, and no id compares as smaller, so the page is empty.
    const before = Number(c.req.query('before') ?? Infinity)
    const topicKey = c.req.query('topicKey')
    const all = thoughtsFor(...caller(c)).filter(
      (thought) =>
        thought.id < before &&
        (!topicKey || thought.topicKey === topicKey) &&
        isInScope(...caller(c), thought, scope),
    )
    const page = all.slice(0, PAGE)
    // The last id shown is where the next page starts. With ids 12 down to 1, the first page holds
    // 12 to 3 and gives `nextBefore` 3; the next holds 2 and 1 and gives null. This relies on
    // `thoughtsFor` listing ids in falling order.
    return ok(c, { items: await recordsOf(c, page), nextBefore: all.length > PAGE ? page.at(-1)!.id : null })
  })
  api.get(`${path}/arena`, (c) => ok(c, arenaOf(c.get('world'))))
  api.get(`${path}/book`, async (c) => {
    const [world, userId] = caller(c)
    const teammates = teammatesOf(world, userId)
    const about = (isMeant: (thought: Thought) => boolean) =>
      recordsOf(c, thoughtsFor(world, userId).filter(isMeant))
    const uploadId = Number(c.req.query('uploadId'))
    // A missing `uploadId` becomes NaN and skips the lookup. If no upload is found for this
    // reader, the search goes on by title.
    const upload = uploadId ? uploadFor(world, readerOf(world, userId), uploadId) : undefined
    if (upload)
      return ok(c, {
        thoughts: await about((one) => one.uploadId === uploadId),
        teammatesReading: countUploadReaders(upload, teammates),
      })
    const book = bookTitled(c.req.query('title') ?? '')
    // An unknown title is no error: it gets an empty list and zero readers.
    return ok(c, {
      thoughts: book ? await about((one) => one.book === book) : [],
      teammatesReading: book ? countBookReaders(world, teammates, book.title) : 0,
    })
  })

  api.get(`${path}/public/:id{[0-9]+}`, publicRoute, async (c) => {
    const thought = thoughtWithId(c.get('world'), idIn(c))
    // This route never asks who is calling, so the thought's own `isPublic` has to decide alone.
    return thought?.isPublic
      ? ok(c, await publicThoughtOf(c.get('world'), thought))
      : refuse(c, 'thought-not-found')
  })

  api.post(path, async (c) => {
    const posted = await postThought(...caller(c), await c.req.json())
    // A string is a refusal code. Returning here keeps refused thoughts out of the conversations.
    if (typeof posted === 'string') return refuse(c, posted)
    postInConversations(c.get('world'), posted)
    return ok(c, await thoughtFor(...caller(c), posted, { whole: true }))
  })

  api.get(one, async (c) => {
    const thought = visibleThought(c)
    return thought
      ? ok(c, await thoughtFor(...caller(c), thought, { whole: true }))
      : refuse(c, 'thought-not-found')
  })
  api.post(`${one}/remove`, (c) => {
    const thought = visibleThought(c)
    // Covers two cases at once: without a visible thought the author is undefined, which no user
    // id equals. Others' thoughts get the same answer as missing ones.
    if (thought?.authorId !== userIdOf(c)) return refuse(c, 'thought-not-found')
    removeThought(c.get('world'), thought)
    // Works from the object still in hand after the removal, as it needs the id and the lists of
    // teams and friends.
    markAsChanged(c.get('world'), thought)
    return ok(c)
  })

  api.post(`${one}/agree`, async (c) => {
    const [world, userId] = caller(c)
    const thought = visibleThought(c)
    if (!thought) return refuse(c, 'thought-not-found')
    const { on } = await c.req.json<{ on?: unknown }>()
    // Read before the set changes. Sending `on: true` twice tells the author once, but agreeing
    // anew after withdrawing tells them again.
    const isNew = on === true && !thought.agreed.has(userId)
    // Only the value true agrees; false, a missing field or the text "true" withdraws.
    if (on === true) thought.agreed.add(userId)
    else thought.agreed.delete(userId)
    if (isNew) tell(world, thought.authorId, thought, userId, '赞同了你的想法')
    return ok(c, await thoughtFor(world, userId, thought))
  })

  // ---- Comments ----

  api.post(`${one}/comments`, async (c) => {
    const [world, userId] = caller(c)
    const thought = visibleThought(c)
    if (!thought) return refuse(c, 'thought-not-found')
    const { body: sent, replyToId } = await c.req.json()
    const body = trimmedText(sent)
    if (!body) return refuse(c, 'message-empty')
    if (body.length > LONGEST_COMMENT) return refuse(c, 'message-too-long')
    // Three outcomes: null for a comment that answers nobody, the comment answered, or undefined
    // if its id isn't under this thought. Only the last is refused.
    const answered = replyToId ? thought.comments.find(({ id }) => id === replyToId) : null
    if (answered === undefined) return refuse(c, 'reply-target-not-found')
    const added = addComment(world, thought, { authorId: userId, body, replyToId: answered?.id ?? null })
    tell(world, thought.authorId, thought, userId, '回了你的想法', added)
    // The author of the thought was told just above, so an answer to the author's own comment
    // doesn't bring a second notice.
    if (answered && answered.authorId !== thought.authorId)
      tell(world, answered.authorId, thought, userId, '回复了你', added)
    return ok(c, commentFor(world, userId, thought, added))
  })

  /** The thought to which the comment belongs, if the caller may see it */
  const thoughtOfComment = (c: ServiceContext) =>
    thoughtsFor(...caller(c)).find(({ comments }) => comments.some(({ id }) => id === idIn(c)))

  api.post(`${comment}/remove`, (c) => {
    const thought = thoughtOfComment(c)
    const place = thought?.comments.findIndex(({ id }) => id === idIn(c)) ?? -1
    // The author of the thought and the author of the comment may both remove it. If nothing was
    // found, both entries are undefined and match no caller.
    const isTheirs = [thought?.authorId, thought?.comments[place]?.authorId].includes(userIdOf(c))
    if (!thought || !isTheirs) return refuse(c, 'comment-not-found')
    thought.comments.splice(place, 1)
    return ok(c)
  })

  // Registers the same report route for thoughts and for comments, each with its own way to check
  // that the caller can see the target.
  for (const [target, find] of [
    [one, visibleThought],
    [comment, thoughtOfComment],
  ] as const) {
    api.post(`${target}/report`, async (c) => {
      const { reason } = await c.req.json<{ reason?: unknown }>()
      // Visibility is checked before the reason, so a hidden target gives 'thought-not-found'
      // whatever reason was sent.
      if (!find(c)) return refuse(c, 'thought-not-found')
      return knownValueOrNull(REASONS, reason) ? ok(c) : refuse(c, 'invalid-request')
    })
  }
}

export default routes
