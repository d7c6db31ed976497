import type { DiscussionPage } from '../../src/lib/api/team-discussion.ts'
import { trimmedText } from '../../src/lib/checks.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { digestOf } from '../discussion/digest.ts'
import {
  keepUpload,
  lastChange,
  messageIn,
  take,
  talkOf,
  touch,
  type Message,
} from '../discussion/messages.ts'
import { post } from '../discussion/posting.ts'
import { referencesFor } from '../discussion/references.ts'
import { changeGroups, outlineOf, respond } from '../discussion/signups.ts'
import { followSessions, mayDelete, mayEdit, messageFor, personIn, titleOf } from '../discussion/view.ts'
import { beginDiscussions } from '../discussion/written.ts'
import { isBlocked } from '../friendships.ts'
import { open, userOf } from '../sessions.ts'
import { sayWhatIsDue, talkManner } from '../talk/answering.ts'
import { react } from '../talk/reactions.ts'
import { takeAttachment } from '../talk/uploads.ts'
import { wordsOf } from '../talk/voices.ts'
import { members, ownTeam } from '../teams/caller.ts'
import { teamWithCode } from '../teams/joining.ts'
import { looksAfter, teams, teamsOf, type Team } from '../teams/teams.ts'
import type { World } from '../world.ts'

const MOST_PINS = 5
const PAGE = 40
const LARGEST_PAGE = 100

/** What a team says to each other */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}/discussion'
  const one = `${path}/messages/:messageId{[0-9]+}`

  const listen = (world: World) => {
    beginDiscussions(world)
    sayWhatIsDue(world)
  }
  const visibleTo = (c: ServiceContext) => {
    const [world, userId] = [c.get('world'), userOf(c)]
    return ({ authorId }: Message) => !isBlocked(world, userId, authorId)
  }
  const show = (c: ServiceContext) => (message: Message) =>
    messageFor(c.get('world'), userOf(c), ownTeam(c)!, message)

  const unreadBy = (c: ServiceContext, { id }: Team) => {
    const { messages, read } = talkOf(c.get('world'), id)
    const userId = userOf(c)
    // Who has joined since the talk began starts with what comes.
    if (!read.has(userId)) read.set(userId, messages.at(-1)?.id ?? 0)
    const isVisible = visibleTo(c)
    return take(messages, Infinity, 'start', (message) => {
      const isNew = message.id > read.get(userId)! && message.authorId !== userId
      return isNew && !message.deletedAt && isVisible(message)
    })
  }

  // Others may see what a link tells of a sign-up.
  api.get(`${one}/signup-preview`, open, (c) => {
    const world = c.get('world')
    listen(world)
    const teamId = Number(c.req.param('teamId'))
    const team = teams(world).find(({ id }) => id === teamId)
    const member = Boolean(team?.members.has(c.get('userId') ?? 0))
    if (!member && (!team || teamWithCode(world, c.req.query('code')) !== team))
      return refuse(c, 'signup-members-only')
    const message = messageIn(world, teamId, Number(c.req.param('messageId')))
    if (!team || !message?.signup || message.deletedAt) return refuse(c, 'signup-not-found')
    const outline = outlineOf(world, team, message.signup)
    if (!outline && !member) return refuse(c, 'signup-not-found')
    return ok(c, { ...outline, teamName: team.name, teamAvatarObject: team.avatarObject, member })
  })

  api.get('/team/discussion/unread-summary', (c) => {
    listen(c.get('world'))
    const counts = teamsOf(c.get('world'), userOf(c)).map((team) => [team.id, unreadBy(c, team).length])
    return ok(c, { countsByTeamId: Object.fromEntries(counts) })
  })

  api.use(`${path}/*`, members, async (c, next) => {
    listen(c.get('world'))
    await next()
  })

  api.get(`${path}/messages`, (c) => {
    const world = c.get('world')
    const team = ownTeam(c)!
    const { beforeId, afterId, updatedSince, limit: asked } = c.req.query()
    const limit = Math.min(LARGEST_PAGE, Number(asked) || PAGE)
    followSessions(world, team)
    const { messages } = talkOf(world, team.id)
    const isVisible = visibleTo(c)
    const wanted = updatedSince
      ? take(
          messages,
          Infinity,
          'start',
          (message) => message.change > Number(updatedSince) && isVisible(message),
        )
      : afterId
        ? take(messages, limit, 'start', (message) => message.id > Number(afterId) && isVisible(message))
        : take(
            messages,
            limit,
            'end',
            (message) => (!beforeId || message.id < Number(beforeId)) && isVisible(message),
          )
    const first = wanted[0]?.id ?? 0
    const unread = unreadBy(c, team)
    const page: DiscussionPage = {
      items: wanted.map(show(c)),
      cursor: String(lastChange(world)),
      hasMoreBefore:
        take(messages, 1, 'end', (message) => message.id < first && isVisible(message)).length > 0,
      firstUnreadMessageId: unread[0]?.id ?? null,
      unreadCount: unread.length,
    }
    return ok(c, page)
  })

  api.post(`${path}/attachments`, async (c) => {
    const attachment = await takeAttachment(c, 'discussion')
    if (typeof attachment === 'string') return refuse(c, attachment)
    return ok(c, keepUpload(c.get('world'), ownTeam(c)!.id, userOf(c), attachment))
  })
  api.post(`${path}/messages`, async (c) => {
    const said = post(c.get('world'), ownTeam(c)!, userOf(c), await c.req.json())
    return typeof said === 'string' ? refuse(c, said) : ok(c, show(c)(said))
  })

  // ---- One message ----

  type Change = (c: ServiceContext, message: Message) => string | null | void | Promise<string | null | void>
  /** Answers the message as it is then, or why it can't be changed. */
  const changing = (change: Change) => async (c: ServiceContext) => {
    const message = messageIn(c.get('world'), ownTeam(c)!.id, Number(c.req.param('messageId')))
    if (!message || message.deletedAt) return refuse(c, 'message-not-found')
    const refusal = await change(c, message)
    if (refusal) return refuse(c, refusal)
    return ok(c, show(c)(touch(c.get('world'), message)))
  }

  api.get(one, (c) => {
    const message = messageIn(c.get('world'), ownTeam(c)!.id, Number(c.req.param('messageId')))
    return message ? ok(c, show(c)(message)) : refuse(c, 'message-not-found')
  })
  api.patch(
    one,
    changing(async (c, message) => {
      const body = trimmedText((await c.req.json()).body)
      if (!mayEdit(message, userOf(c))) return 'permission-denied'
      if (!body || body.length > 2000) return 'invalid-request'
      Object.assign(message, { body, editedAt: c.get('world').now().toISOString() })
    }),
  )
  api.delete(
    one,
    changing((c, message) => {
      if (!mayDelete(message, ownTeam(c)!, userOf(c))) return 'permission-denied'
      Object.assign(message, { deletedAt: c.get('world').now().toISOString(), pinnedAt: null })
    }),
  )
  api.put(
    `${one}/reaction`,
    changing(async (c, { reactions }) => {
      const { emoji } = await c.req.json()
      return react(reactions, userOf(c), emoji) ? null : 'invalid-reaction'
    }),
  )
  api.post(
    `${one}/transcribe`,
    changing((c, message) => {
      const [voice] = message.attachments
      const transcript = voice && wordsOf(c.get('world'), voice.id)
      if (!transcript) return 'transcribe-empty'
      message.attachments = [{ ...voice, transcript }]
    }),
  )
  api.post(
    `${one}/kb-submit`,
    changing((c, message) => {
      const id = Number(c.req.query('attachmentId'))
      message.attachments = message.attachments.map((file) =>
        !id || file.id === id ? { ...file, kbStatus: 'SUBMITTED' } : file,
      )
    }),
  )

  // ---- Sign-ups ----

  api.put(
    `${one}/signup`,
    changing(async (c, { signup }) =>
      signup
        ? respond(c.get('world'), ownTeam(c)!, signup, userOf(c), await c.req.json())
        : 'message-not-found',
    ),
  )
  api.put(
    `${one}/signup-groups`,
    changing(async (c, message) => {
      if (!message.signup) return 'message-not-found'
      if (!mayDelete(message, ownTeam(c)!, userOf(c))) return 'permission-denied'
      return changeGroups(c.get('world'), ownTeam(c)!, message.signup, userOf(c), (await c.req.json()).groups)
    }),
  )

  // ---- Pins ----

  const pinsOf = (c: ServiceContext) =>
    take(talkOf(c.get('world'), ownTeam(c)!.id).messages, MOST_PINS, 'end', ({ pinnedAt, deletedAt }) =>
      Boolean(pinnedAt && !deletedAt),
    ).sort((one, other) => other.pinnedAt!.localeCompare(one.pinnedAt!))
  api.get(`${path}/pins`, (c) => ok(c, pinsOf(c).map(show(c))))
  api.put(
    `${one}/pin`,
    changing((c, message) => {
      const isPinned = c.req.query('pinned') === 'true'
      if (!looksAfter(ownTeam(c)!, userOf(c))) return 'permission-denied'
      if (isPinned && !message.pinnedAt && pinsOf(c).length >= MOST_PINS) return 'too-many-pins'
      message.pinnedAt = isPinned ? c.get('world').now().toISOString() : null
    }),
  )

  // ---- The whole talk ----

  api.put(`${path}/read`, async (c) => {
    const { read } = talkOf(c.get('world'), ownTeam(c)!.id)
    const { lastReadMessageId } = await c.req.json()
    // Two pages may tell it in the wrong order.
    read.set(userOf(c), Math.max(read.get(userOf(c)) ?? 0, Number(lastReadMessageId) || 0))
    return ok(c)
  })
  api.get(`${path}/search`, (c) => {
    const words = (c.req.query('q') ?? '').trim().toLowerCase()
    const isVisible = visibleTo(c)
    const [world, team] = [c.get('world'), ownTeam(c)!]
    const found = words
      ? take(talkOf(world, team.id).messages, LARGEST_PAGE, 'end', (message) => {
          const text = `${message.body ?? ''} ${titleOf(world, team, message) ?? ''} ${message.ai?.question ?? ''}`
          return !message.deletedAt && isVisible(message) && text.toLowerCase().includes(words)
        })
      : []
    return ok(
      c,
      found.map(({ id }) => id),
    )
  })
  api.post(`${path}/digest`, (c) => {
    const from = Number(c.req.query('fromMessageId'))
    const world = c.get('world')
    const team = ownTeam(c)!
    const isVisible = visibleTo(c)
    const missed = take(
      talkOf(world, team.id).messages,
      Infinity,
      'start',
      (message) => message.id >= from && isVisible(message),
    )
    const summary = digestOf(
      missed,
      (userId) => personIn(world, team, userId).displayName,
      (message) => titleOf(world, team, message),
    )
    return ok(c, { summary, count: missed.length })
  })
  api.get(`${path}/references`, (c) =>
    ok(c, referencesFor(c.get('world'), userOf(c), ownTeam(c)!, c.req.query())),
  )

  api.post('/discussion/messages/:messageId{[0-9]+}/report', (c) => ok(c))

  /**
   *   POST talk  {answers: false}    nobody answers what is written to a team or a friend
   *   POST talk  {pace: 0}           they answer at once; 1 is as people write
   */
  api.post('/sample/talk', async (c) => ok(c, Object.assign(talkManner(c.get('world')), await c.req.json())))
}

export default routes
