import type { ForwardCard } from '../../src/lib/api/talk.ts'
import type { World } from '../world.ts'
import { forwardCard } from './cards.ts'

/** A message goes on from one talk into another, which don't know each other: each says here how its own are found. */

type Found = Parameters<typeof forwardCard>[1]
type Origin = Parameters<typeof forwardCard>[2]
/** Null for what the person can't see, or what can't be forwarded */
type Finder = (
  world: World,
  userId: number,
  messageId: number,
  teamId: number,
) => { message: Found; origin: Origin } | null

const finders: Partial<Record<'TEAM_DISCUSSION' | 'DIRECT_MESSAGE', Finder>> = {}

export const forwardFrom = (talk: keyof typeof finders, find: Finder) => void (finders[talk] = find)

/** As the client asks for it: a team's message names its team. */
export function forwarded(
  world: World,
  userId: number,
  { forwardMessageId, forwardTeamId }: Record<string, unknown>,
): ForwardCard | null {
  const find = finders[forwardTeamId ? 'TEAM_DISCUSSION' : 'DIRECT_MESSAGE']
  const found = find?.(world, userId, Number(forwardMessageId), Number(forwardTeamId ?? 0))
  return found ? forwardCard(world, found.message, found.origin) : null
}
