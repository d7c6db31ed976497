import type { MessageReaction } from '../../src/lib/api/talk.ts'

/** The people who gave each emoji; the emoji that was given first comes first. */
export type Reactions = Map<string, Set<number>>

const LONGEST = 16

/** Adds a reaction, or takes it back if the person had given it before. Returns false if `emoji` is refused. */
export function toggleReaction(reactions: Reactions, userId: number, emoji: unknown): boolean {
  if (typeof emoji !== 'string' || emoji.length > LONGEST || !/^\p{Extended_Pictographic}/u.test(emoji))
    return false
  const givers = reactions.get(emoji) ?? new Set()
  if (!givers.delete(userId)) givers.add(userId)
  if (givers.size) reactions.set(emoji, givers)
  else reactions.delete(emoji)
  return true
}

export const reactionsFor = (reactions: Reactions, viewerId: number): MessageReaction[] =>
  [...reactions].map(([emoji, givers]) => ({ emoji, count: givers.size, mine: givers.has(viewerId) }))
