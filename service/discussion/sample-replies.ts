/*
 * Decides what sample teammates say to a message and hands their lines to the reply scheduler. The
 * choice goes by the text, the people it mentions and the card it carries, and counters kept with
 * the world move each reply on to its next text. Whether a speaker is signed in is checked only
 * when the line is due, since that can change in between.
 */
import samples from '../data/discussion.json'
import samplePeople from '../data/people.json'
import { sampleId, type SampleName } from '../people.ts'
import { isSignedIn } from '../sign-in-sessions.ts'
import { scheduleReplies } from '../talk/answering.ts'
import type { Team } from '../teams/teams.ts'
import { worldPart, type World } from '../world.ts'
import { addMessage, type Message } from './messages.ts'

/** Which of the sample people reply to a message, and what they say */

type Words = readonly [from: string, text: string]

const replies = samples.replies.map(({ id, asks, on, answers }) => ({
  id,
  pattern: asks ? new RegExp(asks, 'iu') : null,
  on: on ?? [],
  answers: answers as unknown as readonly (readonly Words[])[],
}))

/** These replies are only given every third time, because no group replies to everything. */
const SELDOM = ['question', 'fallback']
const EVERY = 3

const CARDS: Partial<Record<Message['kind'], string>> = {
  SIGNUP: 'signup',
  STICKER: 'sticker',
  VOICE: 'voice',
  CHEER: 'cheer',
  POKE: 'poke',
  LOCATION: 'place',
  SEGMENT_PB: 'segment',
}

function cardIn({ kind, attachments, reference }: Message): string | null {
  if (reference) return reference.kind === 'PLAN' ? 'session' : 'run'
  return attachments.some(({ mediaType }) => mediaType === 'IMAGE') ? 'photo' : (CARDS[kind] ?? null)
}

/** How often each reply or person was due, so that their texts take turns */
const turns = worldPart('discussion-answers', () => new Map<string, number>())
function nextTurn(world: World, of: string): number {
  const turn = turns(world).get(of) ?? 0
  turns(world).set(of, turn + 1)
  return turn
}

function wordsFor(world: World, message: Message): readonly Words[] {
  // Patterns are matched without white space, so a gap inside a phrase doesn't matter.
  const text = (message.body ?? '').replaceAll(/\s/g, '')
  const card = cardIn(message)
  const isAsked = ({ pattern }: (typeof replies)[number]) => Boolean(text && pattern?.test(text))
  // This reply is tried before the mentions, so calling somebody by name can't displace it.
  const doctor = replies.find((reply) => reply.id === 'doctor' && isAsked(reply))
  if (!doctor) {
    const [called] = samplePeople.people.filter(({ id }) => message.mentions.has(id))
    if (called) return [[called.name, called.says[nextTurn(world, called.name) % called.says.length]!]]
  }
  // The first match in the order of the data wins, whether by card or by text, so broad patterns
  // belong at the end.
  const reply = doctor ?? replies.find((one) => (card && one.on.includes(card)) || isAsked(one))
  if (!reply) return []
  const turn = nextTurn(world, reply.id)
  if (!SELDOM.includes(reply.id)) return reply.answers[turn % reply.answers.length]!
  // Turns 0, 3 and 6 give the first, second and third answer, if there are that many. The turns
  // between stay silent, but they count too.
  return turn % EVERY ? [] : reply.answers[(turn / EVERY) % reply.answers.length]!
}

export function scheduleDiscussionReplies(world: World, team: Team, message: Message) {
  const lines = wordsFor(world, message)
    .map(([from, text]) => ({ authorId: sampleId[from as SampleName], body: text }))
    .filter(({ authorId }) => authorId !== message.authorId && team.members.has(authorId))
  scheduleReplies(
    world,
    lines.map((line) => (createdAt) => {
      if (!isSignedIn(world, line.authorId)) addMessage(world, { ...line, teamId: team.id, createdAt })
    }),
  )
}
