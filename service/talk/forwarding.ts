import type { ForwardCard } from '../../src/lib/api/talk.ts'
import type { World } from '../world.ts'
import { forwardCard } from './cards.ts'

/**
 * Forwards messages between conversations. Discussions and chats don't import each other, so each registers here how
 * its messages are found.
 */

type Found = Parameters<typeof forwardCard>[1]
type Origin = Parameters<typeof forwardCard>[2]
/** Null if the person can't see the message, or if it can't be forwarded */
type Finder = (
  world: World,
  userId: number,
  messageId: number,
  teamId: number,
) => { message: Found; origin: Origin } | null

const finders: Partial<Record<'TEAM_DISCUSSION' | 'DIRECT_MESSAGE', Finder>> = {}

export const registerForwarding = (talk: keyof typeof finders, find: Finder) => void (finders[talk] = find)

/** Reads the fields that the client sends: a message of a discussion comes with its team. */
export function forwardedCard(
  world: World,
  userId: number,
  { forwardMessageId, forwardTeamId }: Record<string, unknown>,
): ForwardCard | null {
  const find = finders[forwardTeamId ? 'TEAM_DISCUSSION' : 'DIRECT_MESSAGE']
  const found = find?.(world, userId, Number(forwardMessageId), Number(forwardTeamId ?? 0))
  return found ? forwardCard(world, found.message, found.origin) : null
}
