/*
 * Describes the arm exercises purely as data: a camera, the muscles to highlight, the objects and
 * the poses. Some moves list two poses or map two numbers to them; the others give framesOfMove a
 * function that builds the pose for a given share of the movement, so that start, goal and
 * anything between come from one formula. The keys are what the service looks moves up by, so they
 * must match the catalogue. The drawing code treats the second pose of two as the goal, and
 * therefore the starting pose has to come first.
 */
import type { Pair, Leg, Arm, Pose } from '../body.ts'
import type { Move } from '../frame.ts'
import { cosOfDegrees, sinOfDegrees } from '../space.ts'
import {
  feetApart,
  framesOfMove,
  handsBetween,
  interpolate,
  mirroredHands,
  sameOnBothSides,
  stand,
  supine,
  wideStance,
} from '../stances.ts'
import { arrow } from '../marks.ts'
import { band, bench, box, machine, straps, verticalPole } from '../things.ts'
import { barbell, dumbbellIn, dumbbells, dumbbellsAcross, medicineBall } from '../weights.ts'
import { DIAGONAL_VIEW, LYING_VIEW, NEAR_SIDE_VIEW } from './views.ts'

/**
 * Feet flat on the floor for somebody sitting, 0.13 m to either side of the middle and x metres
 * ahead of the origin. The right leg comes first, with positive z, as in the other pairs here;
 * swapping them would cross the legs and put highlights for one side on the wrong leg. Knees
 * aren't given, so they follow from the feet and the hips, and the seat's height has to be set
 * with the hips in the pose itself.
 */
const seat = (x: number): Pair<Leg> => [{ foot: [x, 0, 0.13] }, { foot: [x, 0, -0.13] }]

/** Straight from the heels to the head, hanging on straps. */
const hangingBack = (lean: number, arms: Pair<Arm>): Pose => ({
  ...stand({ legs: feetApart(0.09, { heel: -12 }) }),
  hips: [sinOfDegrees(lean) * 0.88, cosOfDegrees(lean) * 0.88 + 0.04, 0],
  lean,
  head: { lean: 0 },
  arms,
})

/**
 * Bands take functions for their ends, so the end at the grip is computed from each frame's body,
 * while the other stays fixed and must agree with the pole: in the band row both have x 1.15. In
 * the one-arm row 0 and 1 serve as a switch between hanging and pulled. For the hanging row the
 * hips stay 0.88 m from a point 0.04 m above the origin: a lean of -44 puts them at about x -0.61
 * and height 0.67, and -34 at -0.49 and 0.77, so pulling lifts the body by 10 cm.
 */
export const armMoves: Record<string, Move> = {
  'pallof-press': {
    camera: { turn: 50, above: 8 },
    works: ['waist'],
    things: [
      verticalPole([0, 0, 1.1], 1.7),
      band(
        () => [0, 1.2, 1.1],
        ({ arms }) => arms[0].grip,
      ),
    ],
    frames: [0.16, 0.54].map((out) =>
      stand({
        legs: wideStance,
        sink: 0.04,
        arms: mirroredHands([out, -0.16, 0.02], { onChest: true, elbow: [0, -1, 0.6] }),
      }),
    ),
  },
  'one-arm-db-row': {
    camera: NEAR_SIDE_VIEW,
    works: ['lats', 'shoulders'],
    side: 'right',
    things: [bench([0.08, 0, -0.12], 1.15), dumbbellIn(0)],
    frames: [0, 1].map((pulled) => ({
      hips: [0, 0.87, 0],
      lean: 82,
      head: { lean: -12 },
      legs: [
        { foot: [0.02, 0, 0.17] },
        { ankle: [-0.4, 0.47, -0.09], toes: [-1, -0.1, 0], knee: [1, -1, 0] },
      ],
      arms: [
        pulled ? { hand: [0.13, -0.28, 0.2], onChest: true, elbow: [-1, 0, 0.1] } : { swing: 82 },
        { hand: [0.47, 0.46, -0.16], flat: [1, 0, 0] },
      ],
    })),
  },
  'band-row': {
    camera: NEAR_SIDE_VIEW,
    works: ['lats', 'shoulders'],
    things: [
      verticalPole([1.15, 0, 0], 1.5),
      band(
        () => [1.15, 1.1, 0],
        ({ arms }) => arms[0].grip,
      ),
      band(
        () => [1.15, 1.1, 0],
        ({ arms }) => arms[1].grip,
      ),
    ],
    frames: [0.54, 0.12].map((out) =>
      stand({
        sink: 0.05,
        arms: mirroredHands([out, -0.24, 0.17], { onChest: true, elbow: [-1, -0.3, 0.2] }),
      }),
    ),
  },
  'med-ball-slam': {
    camera: NEAR_SIDE_VIEW,
    works: ['lats'],
    things: [medicineBall({ 1: [0.5, 0.12, 0] }), arrow([0.78, 0.9, 0], [0.78, 0.25, 0])],
    frames: [
      stand({
        legs: feetApart(0.12, { heel: 30 }),
        arms: mirroredHands([0.06, 0.56, 0.1], { onChest: true, elbow: [1, 0, 1] }),
      }),
      stand({
        legs: wideStance,
        lean: 66,
        sink: 0.3,
        arms: mirroredHands([0.44, 0.36, 0.13]),
        head: { lean: -8 },
      }),
    ],
  },
  'standing-db-press': {
    camera: { turn: 62, above: 8 },
    works: ['shoulders', 'arms'],
    things: [dumbbellsAcross],
    frames: framesOfMove((up) =>
      stand({
        legs: wideStance,
        arms: handsBetween([0.04, 0.02, 0.27], [0.02, 0.58, 0.2], up, [0.1, -1, 0.6]),
      }),
    ),
  },
  'bent-over-reverse-fly': {
    camera: DIAGONAL_VIEW,
    works: ['shoulders', 'back'],
    things: [dumbbells],
    frames: framesOfMove((up) =>
      stand({
        legs: wideStance,
        lean: 68,
        sink: 0.08,
        head: { lean: -14 },
        arms: sameOnBothSides({ swing: interpolate(68, 82, up), aside: interpolate(0, 84, up), elbow: 12 }),
      }),
    ),
  },
  'db-bench-press': {
    camera: LYING_VIEW,
    works: ['chest', 'arms'],
    things: [bench([0.22, 0, 0], 1.2, 0.42), dumbbellsAcross],
    frames: framesOfMove((up) =>
      supine({
        height: 0.53,
        shoulders: 0.52,
        legs: [{ foot: [0.86, 0, 0.2] }, { foot: [0.86, 0, -0.2] }],
        arms: handsBetween([0.2, -0.08, 0.3], [0.6, -0.02, 0.18], up, [-1, -0.5, 0.8]),
      }),
    ),
  },
  'trx-row': {
    camera: NEAR_SIDE_VIEW,
    works: ['lats', 'arms'],
    things: [straps([1.05, 2.2, 0])],
    frames: framesOfMove((up) =>
      hangingBack(
        interpolate(-44, -34, up),
        handsBetween([0.57, -0.02, 0.13], [0.1, -0.18, 0.2], up, [-1, -0.4, 0.3]),
      ),
    ),
  },
  'barbell-overhead-press': {
    camera: { turn: 40, above: 8 },
    works: ['shoulders', 'arms'],
    things: [barbell],
    frames: framesOfMove((up) =>
      stand({
        legs: wideStance,
        arms: handsBetween([0.13, -0.01, 0.22], [0.02, 0.58, 0.24], up, [0.2, -1, 0.3]),
      }),
    ),
  },
  'lat-pulldown': {
    camera: { turn: 50, above: 8 },
    works: ['lats', 'arms'],
    things: [box([0, 0, 0], [0.34, 0.44, 0.4]), machine([0.42, 1.95, 0])],
    frames: framesOfMove((down) => ({
      hips: [0, 0.55, 0],
      lean: interpolate(0, -8, down),
      legs: seat(0.4),
      arms: handsBetween([0.16, 0.56, 0.34], [0.18, 0.02, 0.3], down, [-0.4, -1, 0.5]),
    })),
  },
  'seated-cable-row': {
    camera: NEAR_SIDE_VIEW,
    works: ['lats', 'arms'],
    things: [box([0, 0, 0], [0.5, 0.2, 0.4]), machine([1.2, 0.62, 0])],
    frames: framesOfMove((pulled) => ({
      hips: [0, 0.31, 0],
      lean: interpolate(18, -4, pulled),
      legs: [
        { ankle: [0.8, 0.16, 0.1], toes: [0.2, 1, 0], knee: [0, 1, 0] },
        { ankle: [0.8, 0.16, -0.1], toes: [0.2, 1, 0], knee: [0, 1, 0] },
      ],
      arms: handsBetween([0.54, -0.1, 0.07], [0.14, -0.28, 0.12], pulled, [-1, -0.3, 0.3]),
    })),
  },
}
