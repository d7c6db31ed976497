import { dragStepCount, roundedRatio } from '@/lib/time'

/**
 * A strip under a finger. Its position is the pixel that stands at the left edge; columns follow each other at one
 * distance, and at rest one of them begins there. No page, no clock: whoever has them tells what happened.
 */

export interface Strip {
  /** From one column to the next */
  step: number
  /** The last column that may stand in front; the first is 0. */
  last: number
  /** A quick flick carries on by so many at most. */
  farthestFlick: number
}

export interface Drag {
  position: number
  /** The column in front, or the one on its way there */
  front: number
  phase: 'rest' | 'held' | 'dragged' | 'settling'
  isWheel: boolean
  /** Where the finger and the strip were when they met */
  grip: number
  origin: number
  /** Pixels in a millisecond, the finger's own way */
  speed: number
  x: number
  time: number
}

export type Gesture =
  | {
      kind: 'take'
      x: number
      time: number
      /** Where the eye sees the strip, which may be on its way */ position: number
      /** A wheel never taps. */
      isWheel?: true
    }
  | { kind: 'move'; x: number; time: number }
  | { kind: 'let-go'; time: number }
  /** Somebody turned the page without a finger. */
  | { kind: 'go'; front: number }
  | { kind: 'settled' }

/** A tap is no drag. */
const TAP = 6
/** Beyond its ends a strip follows reluctantly. */
const ELASTICITY = 0.3
/** One notch of a wheel is meant as a step, however wide the columns are. */
const NOTCH = 50
/** A finger that rests before it lets go flicks nothing. */
const RESTING = 90

export const atRest = (front: number, { step }: Pick<Strip, 'step'>): Drag => ({
  position: front * step,
  front,
  phase: 'rest',
  isWheel: false,
  grip: 0,
  origin: 0,
  speed: 0,
  x: 0,
  time: 0,
})

function stretched(position: number, end: number): number {
  if (position < 0) return position * ELASTICITY
  return position > end ? end + (position - end) * ELASTICITY : position
}

function settle(drag: Drag, wanted: number, { step, last }: Strip): Drag {
  const front = Math.max(0, Math.min(last, wanted))
  const position = front * step
  return { ...drag, phase: Math.abs(position - drag.position) < 0.5 ? 'rest' : 'settling', front, position }
}

export function follow(drag: Drag, gesture: Gesture, strip: Strip): Drag {
  const { step, last, farthestFlick } = strip
  if (gesture.kind === 'take') {
    const { x, time, position, isWheel = false } = gesture
    const phase = isWheel ? 'dragged' : 'held'
    return { ...drag, phase, isWheel, position, origin: position, grip: x, x, time, speed: 0 }
  }
  if (gesture.kind === 'settled') return drag.phase === 'settling' ? atRest(drag.front, strip) : drag
  if (gesture.kind === 'go') return settle(drag, gesture.front, strip)
  if (drag.phase !== 'held' && drag.phase !== 'dragged') return drag

  if (gesture.kind === 'move') {
    const { x, time } = gesture
    if (drag.phase === 'held') {
      // It begins here, so that the strip doesn't jump by what told the drag from a tap.
      return Math.abs(x - drag.grip) <= TAP ? drag : { ...drag, phase: 'dragged', grip: x, x, time }
    }
    const speed = time > drag.time ? (x - drag.x) / (time - drag.time) : drag.speed
    return { ...drag, position: stretched(drag.origin + drag.grip - x, last * step), x, time, speed }
  }

  const way = drag.position - drag.front * step
  const notched = drag.isWheel && Math.abs(way) >= NOTCH ? Math.sign(way) : 0
  const moved = roundedRatio(way, step) || notched
  const isFlick = gesture.time - drag.time <= RESTING
  const flicked = isFlick ? -dragStepCount(drag.speed, step, undefined, farthestFlick) : 0
  return settle(drag, drag.front + (moved || flicked), strip)
}
