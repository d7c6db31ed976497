import { seededRandom } from '../random.ts'
import { worldPart, type World } from '../world.ts'

/** Sample people write by the world's own clock: messages that are due are added when a request next needs them. */

/** Sends a message or responds in another way; `at` is the time at which this was due. */
export type SendReply = (at: string) => void

const SECOND = 1000

export const replyBehaviour = worldPart('talk-manner', () => ({
  /** Whether sample people reply */
  answers: true,
  /** 1 as people write, 0 at once */
  pace: 1,
}))

const scheduled = worldPart('talk-lines', () => ({
  /** The next one first */
  waiting: [] as { at: number; say: SendReply }[],
  random: seededRandom(7),
}))

export function scheduleReply(world: World, at: number, say: SendReply) {
  const { waiting } = scheduled(world)
  const later = waiting.findIndex((line) => line.at > at)
  waiting.splice(later < 0 ? waiting.length : later, 0, { at, say })
}

/** Schedules replies: at a `pace` of 1, the first after 4 to 15 seconds, and the others 3 to 10 seconds apart. */
export function scheduleReplies(world: World, lines: readonly SendReply[]) {
  const { answers, pace } = replyBehaviour(world)
  if (!answers) return
  const { random } = scheduled(world)
  let at = world.now().getTime()
  for (const [index, say] of lines.entries()) {
    at += SECOND * pace * (index ? random.between(3, 10) : random.between(4, 15))
    scheduleReply(world, at, say)
  }
}

/** Call it before a conversation is read or written to. */
export function sendDueReplies(world: World) {
  const { waiting } = scheduled(world)
  const now = world.now().getTime()
  while (waiting.length && waiting[0]!.at <= now) {
    const { at, say } = waiting.shift()!
    say(new Date(at).toISOString())
  }
}
