import { randomInt, randomUUID } from 'node:crypto'
import type { QqBotBinding, QqBotCode } from '../../src/lib/api/connections.ts'
import { people } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** A runner's link to the QQ account from which a team's bot accepts their trainings */
interface Link {
  code?: QqBotCode
  /** The QQ account that sent the code, and the team in whose group it did */
  attempt?: { id: string; qqNumber: string; teamName: string }
  qqNumber?: string
}

const CODE_VALID_FOR = 10 * 60_000

const links = worldPart('qq-bot', () => new Map<number, Link>())
const linkOf = (world: World, userId: number): Link => links(world).get(userId) ?? {}

const hintOf = (qqNumber: string) => `${qqNumber.slice(0, 2)}***${qqNumber.slice(-2)}`

export function qqBotOf(world: World, userId: number): QqBotBinding {
  const { attempt, qqNumber } = linkOf(world, userId)
  if (qqNumber) return { enabled: true, status: 'BOUND', identityHint: hintOf(qqNumber) }
  if (!attempt) return { enabled: true, status: 'UNBOUND' }
  return {
    enabled: true,
    status: 'PENDING_CONFIRMATION',
    identityHint: hintOf(attempt.qqNumber),
    teamName: attempt.teamName,
    attemptId: attempt.id,
  }
}

/** A QQ account that waits for confirmation is only replaced when somebody sends the new code to the bot. */
export function makeBindingCode(world: World, userId: number): QqBotCode | string {
  const link = linkOf(world, userId)
  if (link.qqNumber) return 'qq-personal-already-bound'
  const code = {
    bindCommand: `@Bot 绑定 ${randomInt(100_000_000).toString().padStart(8, '0')}`,
    expiresAt: new Date(world.now().getTime() + CODE_VALID_FOR).toISOString(),
  }
  links(world).set(userId, { ...link, code })
  return code
}

/**
 * A message to the bot in a QQ group. Returns the bot's answer: the sender's masked number, or why the code is refused.
 */
export function receiveGroupMessage(world: World, qqNumber: string, teamName: string, words: string): string {
  const [userId] = [...links(world)].find(([, { code }]) => code?.bindCommand === words.trim()) ?? []
  const link = userId === undefined ? undefined : linkOf(world, userId)
  if (!link?.code || Date.parse(link.code.expiresAt) <= world.now().getTime()) {
    return 'invalid-personal-binding-code'
  }
  links(world).set(userId!, { attempt: { id: randomUUID(), qqNumber, teamName } })
  return hintOf(qqNumber)
}

/** Returns why the link can't be confirmed, or null. */
export function confirmQqBot(world: World, userId: number, attemptId: unknown): string | null {
  const { attempt } = linkOf(world, userId)
  if (!attempt || attempt.id !== attemptId) return 'invalid-personal-binding-code'
  const everyone = people(world)
  const isTaken = [...links(world)].some(
    ([id, { qqNumber }]) => qqNumber === attempt.qqNumber && everyone.has(id),
  )
  if (isTaken) return 'qq-personal-binding-conflict'
  links(world).set(userId, { qqNumber: attempt.qqNumber })
  return null
}

export const unbindQqBot = (world: World, userId: number) => void links(world).delete(userId)
