import { clamp } from '@/lib/checks'
import { roundedRatio } from '@/lib/time'

/**
 * The state of a strip that can be dragged. `position` is how many pixels it has moved from its start; at rest, that is
 * a multiple of `step`. Nothing here reads the page or the clock: `useStrip` passes on the gestures.
 */

export interface Strip {
  /** Pixels from one column to the next */
  step: number
  /** The last column that can be in front; the first is 0. */
  last: number
  /** How many columns a quick flick moves at most */
  farthestFlick: number
}

export interface Drag {
  position: number
  /** The column in front, or on its way there; it stays the same during a drag. */
  front: number
  phase: 'rest' | 'held' | 'dragged' | 'settling'
  isWheel: boolean
  /** The finger's x when the drag began */
  grip: number
  /** The strip's position when the drag began */
  origin: number
  /** Pixels per millisecond; positive if the finger moves to the right */
  speed: number
  x: number
  time: number
}

export type Gesture =
  | {
      kind: 'take'
      x: number
      time: number
      /** Where the strip is on the screen, even during an animation */
      position: number
      /** The drag begins at once, because a wheel never taps. */
      isWheel?: true
    }
  | { kind: 'move'; x: number; time: number }
  | { kind: 'let-go'; time: number }
  /** Moved by anything but a drag, such as a key or another strip */
  | { kind: 'go'; front: number }
  | { kind: 'settled' }

/** If the finger moves no further than this, it is a tap. */
const TAP_PX = 6
/** The share of a drag that the strip follows beyond its ends */
const ELASTICITY = 0.3
/** Turning the wheel by this much moves the strip by at least one column, however wide the columns are. */
const NOTCH_PX = 50
/** A finger that has rested for longer when it lifts doesn't flick. */
const RESTING_MS = 90

export const restingDrag = (front: number, { step }: Pick<Strip, 'step'>): Drag => ({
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
  const front = clamp(wanted, 0, last)
  const position = front * step
  return { ...drag, phase: Math.abs(position - drag.position) < 0.5 ? 'rest' : 'settling', front, position }
}

/** How many steps a flick scrolls, from its speed on release */
export function dragStepCount(velocity: number, stepWidth: number, projection = 260, limit = 3): number {
  return clamp(roundedRatio(velocity * projection, stepWidth), -limit, limit)
}

export function applyGesture(drag: Drag, gesture: Gesture, strip: Strip): Drag {
  const { step, last, farthestFlick } = strip
  if (gesture.kind === 'take') {
    const { x, time, position, isWheel = false } = gesture
    const phase = isWheel ? 'dragged' : 'held'
    return { ...drag, phase, isWheel, position, origin: position, grip: x, x, time, speed: 0 }
  }
  if (gesture.kind === 'settled') return drag.phase === 'settling' ? restingDrag(drag.front, strip) : drag
  if (gesture.kind === 'go') return settle(drag, gesture.front, strip)
  if (drag.phase !== 'held' && drag.phase !== 'dragged') return drag

  if (gesture.kind === 'move') {
    const { x, time } = gesture
    if (drag.phase === 'held') {
      // The drag begins here, so that the strip doesn't jump by the pixels that distinguished it from a tap.
      return Math.abs(x - drag.grip) <= TAP_PX ? drag : { ...drag, phase: 'dragged', grip: x, x, time }
    }
    const speed = time > drag.time ? (x - drag.x) / (time - drag.time) : drag.speed
    return { ...drag, position: stretched(drag.origin + drag.grip - x, last * step), x, time, speed }
  }

  const distance = drag.position - drag.front * step
  const notched = drag.isWheel && Math.abs(distance) >= NOTCH_PX ? Math.sign(distance) : 0
  const moved = roundedRatio(distance, step) || notched
  const isFlick = gesture.time - drag.time <= RESTING_MS
  const flicked = isFlick ? -dragStepCount(drag.speed, step, undefined, farthestFlick) : 0
  return settle(drag, drag.front + (moved || flicked), strip)
}
