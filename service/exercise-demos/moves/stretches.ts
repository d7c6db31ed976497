/*
 * Builds a table of stretches in which each pose is a function of one share, from 0 at the start
 * to 1 at the full stretch. `framesOfMove` calls that function for 0, 0.5, 1 and 0.45, so changing
 * an end value also moves the frames in between. The standing stretches go through `stand`, which
 * balances the hips again for each frame; the lying one uses `sideLying`, whose hips stay at a set
 * place.
 */
import type { Move } from '../frame.ts'
import { cosOfDegrees, pointBetween, sinOfDegrees } from '../space.ts'
import {
  framesOfMove,
  handsBetween,
  hangingArm,
  interpolate,
  mirroredHands,
  sameOnBothSides,
  sideLying,
  stand,
} from '../stances.ts'
import { box, mat } from '../things.ts'
import { NEAR_FRONT_VIEW, NEAR_SIDE_VIEW } from './views.ts'

/**
 * In the chest stretch the right hand has no `onChest`, so it stays at its scene point, 0.04 in
 * front of the post's face at x -0.08, while the trunk turns left away from it. The open book
 * moves its right hand along an arc by sine and cosine: from height 0.12 at z 0.54, over 0.6 at z
 * 0, to 0.12 at z -0.54. A straight path with `pointBetween` would keep it at 0.12 all the way, at
 * the level of the lying body instead of above it.
 */
export const stretchMoves: Record<string, Move> = {
  'scm-stretch': {
    camera: NEAR_FRONT_VIEW,
    works: ['neck'],
    close: true,
    frames: framesOfMove((far) =>
      stand({
        head: {
          roll: interpolate(0, 48, far),
          tilt: interpolate(0, 24, far),
          lean: interpolate(0, -24, far),
        },
        arms: mirroredHands([0.12, -0.06, 0.02], { onChest: true, elbow: [0.3, -1, 1] }),
      }),
    ),
  },
  'upper-trap-stretch': {
    camera: NEAR_FRONT_VIEW,
    works: ['nape'],
    close: true,
    frames: framesOfMove((far) =>
      stand({
        head: { tilt: interpolate(0, 32, far) },
        arms: [
          {
            hand: pointBetween([0.03, 0.36, -0.05], [0.03, 0.36, 0.1], far),
            onChest: true,
            elbow: [0.1, 0.6, 1],
          },
          { swing: 0, aside: 8 },
        ],
      }),
    ),
  },
  'front-delt-stretch': {
    camera: NEAR_SIDE_VIEW,
    works: ['shoulders', 'chest'],
    close: true,
    frames: framesOfMove((far) =>
      stand({
        lean: interpolate(0, 4, far),
        arms: handsBetween([-0.16, -0.5, 0.02], [-0.44, -0.3, 0.02], far, [-0.4, 0, 1]),
      }),
    ),
  },
  'rear-delt-stretch': {
    camera: NEAR_FRONT_VIEW,
    works: ['shoulders'],
    side: 'right',
    close: true,
    frames: framesOfMove((far) =>
      stand({
        arms: [
          {
            hand: pointBetween([0.42, -0.1, 0.1], [0.2, -0.06, -0.36], far),
            onChest: true,
            elbow: [1, 0, 0],
          },
          {
            hand: pointBetween([0.3, -0.3, -0.1], [0.3, -0.04, 0.03], far),
            onChest: true,
            elbow: [0.3, -1, 0.5],
          },
        ],
      }),
    ),
  },
  'chest-stretch': {
    camera: { turn: 62, above: 8 },
    works: ['chest', 'shoulders'],
    side: 'right',
    things: [box([-0.14, 0, 0.52], [0.12, 1.95, 0.14])],
    frames: framesOfMove((far) =>
      stand({
        legs: [
          { foot: [interpolate(0, -0.12, far), 0, 0.1] },
          { foot: [interpolate(0, 0.24, far), 0, -0.1] },
        ],
        turn: interpolate(0, -22, far),
        spine: { roll: interpolate(0, -16, far) },
        arms: [{ hand: [-0.04, 1.68, 0.5], elbow: [-0.4, -1, 0.6] }, hangingArm],
      }),
    ),
  },
  'thoracic-open-book': {
    camera: { turn: -90, above: 68 },
    works: ['chest'],
    things: [mat([0.08, 0, 0.1], 1.5, 0.9)],
    frames: framesOfMove((open) =>
      sideLying({
        spine: { roll: interpolate(0, 78, open) },
        head: { tilt: interpolate(-14, 0, open) },
        legs: sameOnBothSides({ hip: 86, knee: 88 }),
        arms: [
          {
            hand: [0.5, 0.12 + 0.48 * sinOfDegrees(180 * open), 0.54 * cosOfDegrees(180 * open)],
            elbow: [0.2, 0, 1],
          },
          { hand: [0.47, 0.05, interpolate(0.6, 0.74, open)], elbow: [0, 1, 0] },
        ],
      }),
    ),
  },
}
