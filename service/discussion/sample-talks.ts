/*
 * Writes the sample messages into the teams' discussions, once for a world. Lines whose time has
 * come are added at once, in order of time, while later ones go to the scheduler and are spoken
 * when due. Messages that need a run, a session, a picture or figures get a function that fills
 * them in afterwards. Within a talk, a map from a line's own id to the id of its message makes
 * quotes possible, so a line has to be written before its answers.
 */
import type { SignupResponse } from '../../src/lib/api/team-discussion.ts'
import { formatClock, formatHoursClock } from '../../src/lib/durations.ts'
import samples from '../data/discussion.json'
import samplePeople from '../data/people.json'
import sampleTeams from '../data/teams.json'
import { sampleId, type SampleName } from '../people.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { isSignedIn } from '../sign-in-sessions.ts'
import { scheduleReply } from '../talk/answering.ts'
import { activityCard, segmentCard } from '../talk/cards.ts'
import { samplePhotoOf } from '../talk/pictures.ts'
import { chatLocationOf, placeName } from '../talk/places.ts'
import { voiceNote } from '../talk/voices.ts'
import { teams } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { momentOf } from '../sample-time.ts'
import { longestRun, placeholderValue, teamSession } from '../sample-placeholders.ts'
import { addMessage, discussionOf, type Message } from './messages.ts'
import type { Signup } from './signups.ts'

/** The sample messages in the teams' discussions: older ones, and those that come while somebody uses the app */

interface Line {
  at: string
  from: SampleName
  text?: string
  id?: string
  /** The `id` of the line that it answers */
  reply?: string
  reactions?: Partial<Record<string, SampleName[]>>
  /**
   * Two words with a space between them, the arguments for `longestRun`.
   */
  run?: string
  session?: string
  photo?: string
  /**
   * Goes to `voiceNote` together with the text, which isn't put into the message's body.
   */
  voice?: number
  place?: string
  segment?: number
  sticker?: string
  signup?: keyof typeof samples.signups
  ask?: string
  answer?: string
  cheer?: SampleName
  poke?: SampleName
  recalled?: boolean
  isPinned?: boolean
}

const idsOf = (names: readonly string[]) => names.map((name) => sampleId[name as SampleName])

// ---- Cards ----

/** The session that was planned for that day, even if it has been moved since */
const sampleSessionId = (teamId: number, day: string) =>
  TEAM_SESSIONS.find((one) => one.teamId === teamId && `${one.week}:${one.weekday}` === day)!.id

function sampleSignup(world: World, teamId: number, name: keyof typeof samples.signups): Signup {
  const signup = samples.signups[name]
  // Just the session's id is kept in this case. The fields below are for sign-ups that stand
  // alone.
  if ('session' in signup) return { teamTrainSetId: sampleSessionId(teamId, signup.session) }
  const { title, start, place, note, going, declined } = signup
  const answersOf = (names: readonly string[], response: SignupResponse) =>
    idsOf(names).map((userId) => [userId, { response, group: null }] as const)
  return {
    title,
    startAt: momentOf(world, start),
    deadline: null,
    place: placeName(place),
    note,
    groups: [],
    nextGroupId: 1,
    answers: new Map([...answersOf(going, 'GOING'), ...answersOf(declined, 'DECLINED')]),
  }
}

/** The people whom a text mentions with an at sign and the beginning of their name */
const calledIn = (text: string): Set<number> =>
  new Set(
    [...text.matchAll(/@([^\s@，。,.!！?？:：]+)/g)].flatMap(([, name]) =>
      samplePeople.people.filter(({ nickname }) => nickname.startsWith(name!)).map(({ id }) => id),
    ),
  )

/**
 * The first field that fits decides the kind, and the caller spreads the result over its defaults.
 * The text becomes the body of cheers, pokes and plain messages, and mentions are looked for in
 * plain ones only. Lines with a run, a session or a photo also end up in the last case and get the
 * rest from `completing`.
 */
const cardOf = (world: World, teamId: number, line: Line): Partial<Message> => {
  const { text = null, place, sticker, signup, ask, answer, cheer, poke } = line
  if (place) return { kind: 'LOCATION', location: chatLocationOf(place) }
  if (line.segment) return { kind: 'SEGMENT_PB' }
  if (sticker) return { kind: 'STICKER', sticker: { builtin: sticker } }
  if (signup) return { kind: 'SIGNUP', signup: sampleSignup(world, teamId, signup) }
  if (ask) return { kind: 'AI', ai: { question: ask, status: 'DONE', answer } }
  if (line.voice) return { kind: 'VOICE' }
  if (cheer) return { kind: 'CHEER', body: text, targetId: sampleId[cheer] }
  if (poke) return { kind: 'POKE', body: text, targetId: sampleId[poke] }
  return { body: text, mentions: calledIn(text ?? '') }
}

// ---- What is looked up only when somebody reads it ----

const clock = (seconds: number) => (seconds < 3600 ? formatClock : formatHoursClock)(seconds)
/**
 * `match` and `replaceAll` start at the beginning in spite of the g flag. With `test`, this shared
 * pattern would remember its position from one text to the next.
 */
const OF_RUN = /\{(km|time|pace|hr)\}/g

function withFigures(world: World, text: string, run: ReturnType<typeof activityCard> | null): string | null {
  if (!run && text.match(OF_RUN)) return null
  // Without a run these values mean nothing, but then the check above has made sure that the text
  // has none of their placeholders. A distance of 10.04 becomes 10 instead of 10.0, because
  // `Number` drops the zero.
  const figures: Record<string, string> = {
    km: String(Number(run?.distanceKm?.toFixed(1))),
    time: clock(run?.durationSeconds ?? 0),
    pace: formatClock(run?.avgPaceSecPerKm),
    hr: String(run?.avgBpm),
  }
  // The run's placeholders go first, since the second pattern matches any braces and would send
  // them to `placeholderValue`.
  return text
    .replaceAll(OF_RUN, (_, name: string) => figures[name]!)
    .replaceAll(/\{([^}]*)\}/g, (_, inside: string) => String(placeholderValue(world, inside)))
}

/**
 * The returned function changes the message it is given, and its result tells whether that worked.
 * False means that there is no segment card, or that the text wants figures of a run that isn't
 * found. Otherwise, a run or session that isn't found just leaves the message without that
 * reference.
 */
const completing = (
  world: World,
  { from, run, session, photo, voice, text, segment }: Line,
  teamId: number,
) =>
  function complete(message: Message): boolean {
    if (segment) {
      message.segmentPb = segmentCard(
        world,
        segment,
        sampleId[from],
        teams(world).find(({ id }) => id === teamId),
      )
      return message.segmentPb !== null
    }
    if (voice) message.attachments = [voiceNote(world, voice, text ?? '')]
    if (photo) message.attachments = [samplePhotoOf(world, photo)]
    const found = run && longestRun(world, ...(run.split(' ') as [string, string]))
    if (found) message.reference = { kind: 'ACTIVITY', id: found.item.trainResult.id }
    const planned = session && teamSession(world, teamId, session)
    if (planned) message.reference = { kind: 'PLAN', id: planned.id }
    if (!message.body?.includes('{')) return true
    message.body = withFigures(world, message.body, found ? activityCard(world, found) : null)
    return message.body !== null
  }

/**
 * Has to name what `complete` handles, because a line that fails this test gets no such function
 * and would stay unfilled.
 */
const needsLook = ({ run, session, photo, voice, segment, text }: Line) =>
  Boolean(run || session || photo || voice || segment || text?.includes('{'))

// ---- Adding the messages ----

const signupIds = worldPart('written-signups', () => new Map<string, number>())

function speaker(world: World, teamId: number) {
  const said = new Map<string, number>()
  return (line: Line, createdAt: string, isLive: boolean) => {
    const userId = sampleId[line.from]
    // New messages in the name of somebody who is signed in are left out, and so are the answers to these.
    const isMuted = isLive && (isSignedIn(world, userId) || (line.reply && !said.has(line.reply)))
    // Looked up anew for each line, because a scheduled one may be due after its speaker has left
    // the team.
    const team = teams(world).find(({ id }) => id === teamId)
    if (isMuted || !team?.members.has(userId)) return
    const reactions = Object.entries(line.reactions ?? {}).map(([emoji, names]) => {
      const givers = idsOf(names!).filter((giver) => !isLive || !isSignedIn(world, giver))
      return [emoji, new Set(givers)] as const
    })
    const message = addMessage(world, {
      teamId,
      authorId: userId,
      createdAt,
      quotedId: (line.reply && said.get(line.reply)) || null,
      reactions: new Map(reactions.filter(([, { size }]) => size)),
      deletedAt: line.recalled ? createdAt : null,
      pinnedAt: line.isPinned ? createdAt : null,
      ...cardOf(world, teamId, line),
      ...(needsLook(line) && { complete: completing(world, line, teamId) }),
    })
    // A line that was left out never gets here, so the silence passes on along a chain of live
    // answers.
    if (line.id) said.set(line.id, message.id)
    if (line.signup) signupIds(world).set(line.signup, message.id)
  }
}

function linesOf(world: World, teamId: number): Line[] {
  const { announcements = [] } = sampleTeams.teams.find(({ id }) => id === teamId)!
  const now = world.now().toISOString()
  // Past its `until`, an announcement is still written, but not pinned. Times are compared as
  // text, which needs `momentOf` to use the same form as `toISOString`.
  const pinned = (announcements as (Line & { until?: string })[]).map(({ until, ...line }) => ({
    ...line,
    isPinned: !until || momentOf(world, until) > now,
  }))
  return [...pinned, ...(samples.talks.find(({ team }) => team === teamId)!.messages as Line[])]
}

/** Call it before a discussion is read or written to. */
export const startSampleDiscussions = worldPart('written-discussions', (world) => {
  const now = world.now().toISOString()
  for (const { team: teamId, readUntil } of samples.talks) {
    const say = speaker(world, teamId)
    // Sorted by time, a line comes before its answers, and the last message that fits `readAt`
    // below is also the latest.
    const lines = linesOf(world, teamId)
      .map((line) => ({ line, at: momentOf(world, line.at) }))
      .sort((one, other) => one.at.localeCompare(other.at))
    for (const { line, at } of lines)
      if (at <= now) say(line, at, false)
      else scheduleReply(world, Date.parse(at), () => say(line, at, true))
    const { messages, read } = discussionOf(world, teamId)
    const readAt = momentOf(world, readUntil)
    const lastRead = messages.filter(({ createdAt }) => createdAt <= readAt).at(-1)?.id ?? 0
    for (const userId of teams(world)
      .find(({ id }) => id === teamId)
      ?.members.keys() ?? [])
      read.set(userId, lastRead)
  }
  return true
})

/** The id of a sign-up's message, once it was sent */
export function signupMessageId(world: World, name: string): number | undefined {
  // The result is undefined while the sign-up's line still waits for its time, or if it was left
  // out.
  startSampleDiscussions(world)
  return signupIds(world).get(name)
}
