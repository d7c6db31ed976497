import { drawMove, type Move } from './frame.ts'
import { arms } from './moves/arms.ts'
import { floor } from './moves/floor.ts'
import { hops } from './moves/hops.ts'
import { jumps } from './moves/jumps.ts'
import { legs } from './moves/legs.ts'
import { stretches } from './moves/stretches.ts'

export const demos = new Map<string, Move>(
  Object.entries({ ...legs, ...floor, ...arms, ...stretches, ...hops, ...jumps }),
)

const drawn = new Map<Move, string[]>()

/** The pictures of a move's frames; none for a move that nobody has drawn. */
export function demoFrames(key: string): string[] {
  const move = demos.get(key)
  if (!move) return []
  const frames = drawn.get(move) ?? drawMove(move)
  drawn.set(move, frames)
  return frames
}
