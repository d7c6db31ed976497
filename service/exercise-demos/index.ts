/*
 * Gathers the moves of all groups under their keys and draws a move when it is first asked for. If
 * two groups share a key, the later one wins.
 */
import { drawMove, type Move } from './frame.ts'
import { armMoves } from './moves/arms.ts'
import { floorMoves } from './moves/floor.ts'
import { hopMoves } from './moves/hops.ts'
import { jumpMoves } from './moves/jumps.ts'
import { legMoves } from './moves/legs.ts'
import { stretchMoves } from './moves/stretches.ts'

export const demos = new Map<string, Move>(
  Object.entries({ ...legMoves, ...floorMoves, ...armMoves, ...stretchMoves, ...hopMoves, ...jumpMoves }),
)

const drawn = new Map<Move, string[]>()

/** One SVG picture for each frame of a move; empty for an unknown move */
export function demoFrames(key: string): string[] {
  const move = demos.get(key)
  if (!move) return []
  // The pictures are kept for later calls, which get the same array, so callers must not change
  // it.
  const frames = drawn.get(move) ?? drawMove(move)
  drawn.set(move, frames)
  return frames
}
