/*
 * Builds a lookup from exercise id to a demo: a camera, the muscle groups worked, and a short list
 * of key poses, with props or a working side where needed. Poses come from the stance helpers,
 * from small builders that fill in a few numbers, or from mapping a list of heights, angles or
 * turns to one pose each. All of it is computed once on import, so a constant must stand above
 * those that read it at once. Base poses are shared between moves and varied by spreading; the
 * spread is shallow, so nested legs and arms remain the same objects.
 */
import type { Pair, Leg, Pose } from '../body.ts'
import type { Move } from '../frame.ts'
import { cosOfDegrees, sinOfDegrees } from '../space.ts'
import {
  framesOfMove,
  handsOf,
  hangingArm,
  interpolate,
  kneeling,
  mirroredHands,
  movedPose,
  plank,
  sameOnBothSides,
  sideLying,
  sidePlank,
  stand,
  supine,
} from '../stances.ts'
import { band, bench, box, mat } from '../things.ts'
import { barOnHips, kettlebellIn, medicineBall } from '../weights.ts'
import { DIAGONAL_VIEW, LYING_VIEW, NEAR_SIDE_VIEW, SIDE_VIEW } from './views.ts'

/**
 * One hand placement mirrored into a pair of arms. Four moves share it: both single-leg bridges,
 * the two-legged bridge and the leg lowers. The arms therefore stay put while hips or legs move,
 * and an edit here shows in all four.
 */
const alongSides = mirroredHands([0.42, 0.04, 0.27], { flat: [1, 0, 0], elbow: [0.1, 0, 1] })
/**
 * The caller's fields are spread last and win, but only as whole fields: passing legs replaces the
 * kneeling pair, not one leg of it. That is why the bird-dog, which stretches leg 0, passes
 * kneeling()[1] again for the leg that stays down. The plank's first frame goes further and
 * overrides the lean of 79 with 108 after the call.
 */
const allFours = (more: Partial<Pose> = {}): Pose => ({
  hips: [0, 0.475, 0],
  lean: 79,
  head: { lean: -18 },
  legs: kneeling(),
  arms: sameOnBothSides({ prop: 'hand' }),
  ...more,
})

/**
 * The reference pose for work on straight arms. Besides serving as a frame itself, it supplies the
 * foot placement in plankFeet, the hip position from which kneeForward measures its ankle, and the
 * hands that the lowered push-up keeps through handsOf. Changing the shoulder height can therefore
 * shift several moves at once.
 */
const onHands = plank({ shoulders: 0.565, arms: sameOnBothSides({ prop: 'hand' }) })
/**
 * Serves as the end of the plank and the start of the up-down, so the two demos show the same
 * forearm position.
 */
const onElbows = plank({ shoulders: 0.31, arms: sameOnBothSides({ prop: 'elbow' }) })
/**
 * The shoulder height lies about midway between the two planks: (0.31 + 0.565) / 2 is 0.4375,
 * rounded to 0.44. Both uses replace the arms with a mixed pair, one on the hand and one on the
 * elbow, so what they take from this pose is the rest of the body.
 */
const halfway = plank({ shoulders: 0.44, arms: sameOnBothSides({ prop: 'elbow' }) })
/**
 * The mountain climber takes one leg from this pair and replaces the other with kneeForward,
 * keeping the order: entry 0 goes with side 1, entry 1 with side -1. The resting foot thus stays
 * exactly where the plank has it.
 */
const plankFeet = onHands.legs

/** One knee pulled under the chest */
const kneeForward = (side: number): Leg => ({
  ankle: [onHands.hips[0] + 0.1, 0.17, 0.09 * side],
  toes: [0.4, -1, 0],
  knee: [1, 0.3, 0],
})

/**
 * Entry 0 has positive z and entry 1 negative z, the order the other leg pairs here follow. The
 * single-leg bridge plants entry 0 alone. The explosive bridge writes out the same 0.82 and 0.09
 * itself because it adds a heel angle, so moving the feet here leaves that one behind.
 */
const bridgeFeet: Pair<Leg> = [{ foot: [0.82, 0, 0.09] }, { foot: [0.82, 0, -0.09] }]

/** Kneeling, the body straight from the knees to the head */
const leaningFromKnees = (lean: number): Pose => ({
  hips: [0.42 * sinOfDegrees(lean), 0.055 + 0.42 * cosOfDegrees(lean), 0],
  lean,
  legs: kneeling(0.09, true),
  arms: mirroredHands([0.2, -0.16, 0.1], { onChest: true, elbow: [0, -1, 0.4] }),
})

/**
 * The key type is plain string, so the compiler won't catch a misspelt id. Some frames depend on
 * the number they are mapped from: the single-leg bridge gives the free leg a hip of 45 at height
 * 0.115 and 4 at 0.36, and the explosive bridge lifts the heel only where the height equals 0.4,
 * so that literal must change in both places. The nordic swings the hips on a 0.42 radius about
 * the knees: a lean of 6 puts them near x 0.04, y 0.47, and 46 near x 0.30, y 0.35.
 */
export const floorMoves: Record<string, Move> = {
  'side-plank': {
    camera: SIDE_VIEW,
    works: ['waist'],
    frames: [
      {
        ...sidePlank(),
        hips: [0.78, 0.19, 0],
        lean: 88,
        spine: { tilt: 54 },
        legs: sameOnBothSides({ hip: 0, aside: -2 }),
      },
      sidePlank(),
    ],
  },
  'glute-bridge': {
    camera: LYING_VIEW,
    works: ['glutes'],
    frames: [0.115, 0.36].map((height) => supine({ height, legs: bridgeFeet, arms: alongSides })),
  },
  'dead-bug': {
    camera: LYING_VIEW,
    works: ['abs'],
    frames: [
      supine({ legs: sameOnBothSides({ hip: 90, knee: 90 }), arms: sameOnBothSides({ swing: 90 }) }),
      supine({
        legs: [
          { hip: 12, knee: 8 },
          { hip: 90, knee: 90 },
        ],
        arms: [{ swing: 90 }, { swing: 168 }],
      }),
    ],
  },
  plank: {
    camera: LYING_VIEW,
    works: ['abs'],
    frames: [
      movedPose({ ...allFours({ arms: sameOnBothSides({ prop: 'elbow' }) }), lean: 108 }, [0.72, -0.02, 0]),
      onElbows,
    ],
  },
  'bird-dog': {
    camera: LYING_VIEW,
    works: ['back', 'glutes'],
    frames: [
      allFours(),
      allFours({ legs: [{ hip: -10, knee: 2 }, kneeling()[1]], arms: [{ prop: 'hand' }, { swing: 172 }] }),
    ],
  },
  'single-leg-bridge': {
    camera: LYING_VIEW,
    works: ['glutes'],
    side: 'right',
    frames: [0.115, 0.36].map((height) =>
      supine({ height, legs: [bridgeFeet[0], { hip: height > 0.2 ? 4 : 45 }], arms: alongSides }),
    ),
  },
  'side-lying-hip-abduction': {
    camera: SIDE_VIEW,
    works: ['hips'],
    side: 'right',
    frames: [0, 42].map((up) =>
      sideLying({
        legs: [
          { hip: 0, aside: up - 5 },
          { hip: 0, aside: 0 },
        ],
        head: { tilt: -14 },
        arms: [
          { hand: [0.25, 0.04, 0.3], flat: [1, 0, 0], elbow: [1, 0, 1] },
          { swing: 170, aside: 0 },
        ],
      }),
    ),
  },
  'push-up': {
    camera: LYING_VIEW,
    works: ['chest', 'arms'],
    frames: [onHands, plank({ shoulders: 0.2, arms: handsOf(onHands) })],
  },
  'hip-thrust': {
    camera: LYING_VIEW,
    works: ['glutes'],
    things: [box([-0.06, 0, 0], [0.34, 0.36, 0.7]), barOnHips],
    frames: [0.2, 0.46].map((height) =>
      supine({
        height,
        shoulders: 0.45,
        legs: bridgeFeet,
        head: { lean: 14 },
        arms: mirroredHands([0.14, -0.4, 0.25], { onChest: true }),
      }),
    ),
  },
  nordic: {
    camera: NEAR_SIDE_VIEW,
    works: ['hamstrings'],
    things: [mat([0, 0, 0], 1.1, 0.5), box([-0.5, 0, 0], [0.1, 0.24, 0.5])],
    frames: [leaningFromKnees(6), leaningFromKnees(46)],
  },
  'side-plank-abduction': {
    camera: SIDE_VIEW,
    works: ['waist', 'hips'],
    side: 'right',
    frames: [
      sidePlank(),
      sidePlank({
        legs: [
          { hip: 0, aside: 34 },
          { hip: 0, aside: -4 },
        ],
      }),
    ],
  },
  copenhagen: {
    camera: SIDE_VIEW,
    works: ['waist', 'hips'],
    things: [bench([-0.72, 0, -0.05], 0.5, 0.4)],
    frames: [8, -1].map((down) => ({
      ...sidePlank(),
      hips: [0, interpolate(0.44, 0.36, down / 8), 0],
      lean: interpolate(88, 80, down / 8),
      legs: [
        { ankle: [-0.82, 0.45, 0], toes: [0, 0, 1], knee: [0, 0, 1] },
        { hip: 0, aside: down },
      ],
    })),
  },
  'plank-shoulder-tap': {
    camera: { turn: 52, above: 14 },
    works: ['abs', 'shoulders'],
    frames: [
      onHands,
      {
        ...onHands,
        arms: [{ hand: [0.1, -0.04, -0.1], onChest: true, elbow: [0.5, -1, 0.6] }, { prop: 'hand' }],
      },
    ],
  },
  'mountain-climber': {
    camera: LYING_VIEW,
    works: ['abs', 'quads'],
    frames: [
      { ...onHands, legs: [kneeForward(1), plankFeet[1]] },
      { ...onHands, legs: [plankFeet[0], kneeForward(-1)] },
    ],
  },
  'prone-ytw': {
    camera: { turn: 0, above: 72 },
    works: ['back', 'shoulders'],
    things: [mat([-0.05, 0, 0], 1.95, 0.75)],
    frames: [
      { aside: 148, elbow: 0 },
      { aside: 68, elbow: 95, inward: -90 },
    ].map((arm) => ({
      hips: [0, 0.13, 0],
      lean: 88,
      head: { lean: -6 },
      legs: sameOnBothSides({ hip: 0, aside: 3, point: 80 }),
      arms: sameOnBothSides({ swing: 0, ...arm }),
    })),
  },
  'ankle-band': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    side: 'right',
    things: [
      band(
        ({ legs }) => legs[0].ball,
        ({ arms }) => arms[0].grip,
      ),
    ],
    frames: [[0.1, 1, 0] as const, [0.9, 0.5, 0] as const].map((toes) => ({
      hips: [0, 0.12, 0],
      lean: -8,
      spine: { lean: 16 },
      legs: [{ ankle: [0.83, 0.08, 0.09], toes, knee: [0, 1, 0] }, { foot: [0.5, 0, -0.14] }],
      arms: mirroredHands([0.3, -0.32, 0.05], { onChest: true }),
    })),
  },
  clamshell: {
    camera: { turn: -20, above: 24 },
    works: ['hips', 'glutes'],
    side: 'right',
    frames: [0, 1].map((open) =>
      sideLying({
        legs: [
          { ankle: [-0.42, 0.16, 0.02], toes: [-0.3, 0, 1], knee: [0, open * 1.1, 1] },
          { ankle: [-0.42, 0.06, 0.02], toes: [-0.3, 0, 1], knee: [0, 0, 1] },
        ],
        head: { tilt: -14 },
        arms: [{ hand: [0.04, -0.44, 0.16], onChest: true, elbow: [0.4, 0, 1] }, { swing: 165 }],
      }),
    ),
  },
  'prone-back-extension': {
    camera: LYING_VIEW,
    works: ['back', 'glutes'],
    things: [mat([-0.1, 0, 0], 1.9, 0.6)],
    frames: framesOfMove((up) => ({
      hips: [0, 0.125, 0],
      lean: 90,
      spine: { lean: interpolate(0, -44, up) },
      head: { lean: interpolate(0, -10, up) },
      legs: sameOnBothSides({ hip: interpolate(0, -10, up), point: 70 }),
      arms: mirroredHands([0.08, 0.14, 0.12], { onChest: true, elbow: [0, 0, 1] }),
    })),
  },
  'leg-lowers': {
    camera: LYING_VIEW,
    works: ['abs'],
    frames: framesOfMove((down) =>
      supine({
        legs: sameOnBothSides({ hip: interpolate(92, 16, down), point: 20 }),
        arms: alongSides,
      }),
    ),
  },
  'russian-twist': {
    camera: DIAGONAL_VIEW,
    works: ['waist'],
    things: [medicineBall({}, 0.1)],
    frames: [0, 34, 58, -58].map((turn) => ({
      hips: [0, 0.13, 0],
      lean: -38,
      spine: { lean: 14, roll: turn },
      legs: sameOnBothSides({ hip: 86, knee: 64, point: 10 }),
      arms: mirroredHands([0.36, -0.22, 0.08], { onChest: true, elbow: [0, -1, 0.8] }),
    })),
  },
  'single-leg-explosive-bridge': {
    camera: LYING_VIEW,
    works: ['glutes', 'hamstrings'],
    side: 'right',
    frames: [0.115, 0.26, 0.4, 0.2].map((height) =>
      supine({
        height,
        legs: [
          { foot: [0.82, 0, 0.09], heel: height === 0.4 ? 34 : 0 },
          { hip: interpolate(60, 96, height / 0.4), knee: 112 },
        ],
        arms: alongSides,
      }),
    ),
  },
  'bicycle-crunch': {
    camera: LYING_VIEW,
    works: ['abs'],
    frames: [-1, 0, 1, 0].map((way) => {
      // The fraction (way + 1) / 2 turns -1, 0 and 1 into 0, 0.5 and 1. At -1 this leg is long,
      // with hip 48 and knee 18; at 1 it is pulled in, with both at 108.
      const near: Leg = {
        hip: interpolate(48, 108, (way + 1) / 2),
        knee: interpolate(18, 108, (way + 1) / 2),
      }
      // Uses the same fraction with the end values exchanged, so one leg stretches as the other
      // folds. If the limits of one leg change, change them here too, or the two halves of the
      // cycle stop matching.
      const other: Leg = {
        hip: interpolate(108, 48, (way + 1) / 2),
        knee: interpolate(108, 18, (way + 1) / 2),
      }
      // The roll follows the same variable as the legs: -26, 0, 26, 0 over the four frames. The
      // twist and the folded leg therefore switch together, and the second 0 brings the body back
      // through the middle before the cycle repeats. Reversing the sign of only one would pair the
      // twist with the wrong knee.
      return supine({
        legs: [near, other],
        spine: { lean: 40, roll: 26 * way },
        head: { lean: 16 },
        arms: mirroredHands([-0.01, 0.2, 0.12], { onChest: true, elbow: [0.3, 0.2, 1] }),
      })
    }),
  },
  'plank-up-down': {
    camera: LYING_VIEW,
    works: ['abs', 'arms'],
    frames: [
      onElbows,
      { ...halfway, arms: [{ prop: 'hand' }, { prop: 'elbow' }] },
      onHands,
      { ...halfway, arms: [{ prop: 'elbow' }, { prop: 'hand' }] },
    ],
  },
  'side-plank-rotation': {
    camera: SIDE_VIEW,
    works: ['waist', 'shoulders'],
    frames: [
      sidePlank({ arm: 'hand', top: { swing: 0, aside: 92 } }),
      sidePlank({ arm: 'hand', top: { swing: 60, aside: 40 }, spine: { roll: -20 }, lower: 0.02 }),
      sidePlank({
        arm: 'hand',
        top: { hand: [0.24, -0.2, -0.3], onChest: true, elbow: [1, 0, 0.4] },
        spine: { roll: -44 },
        roll: 78,
        lower: 0.085,
      }),
      sidePlank({ arm: 'hand', top: { swing: 50, aside: 60 }, spine: { roll: -16 }, lower: 0.02 }),
    ],
  },
  'turkish-get-up': {
    camera: DIAGONAL_VIEW,
    works: ['shoulders', 'abs'],
    things: [kettlebellIn(0, [0, 1, 0])],
    frames: [
      supine({
        legs: [{ foot: [0.8, 0, 0.12] }, { hip: 0, aside: 18 }],
        arms: [{ swing: 90 }, { swing: 0, aside: 45 }],
      }),
      {
        hips: [0.455, 0.14, 0],
        lean: -40,
        roll: -10,
        legs: [{ foot: [0.8, 0, 0.12] }, { hip: 62, aside: 10 }],
        arms: [
          { swing: 138, aside: -6 },
          { hand: [-0.1, 0.04, -0.3], flat: [-1, 0, -0.5] },
        ],
      },
      {
        hips: [0.4, 0.5, 0],
        lean: 8,
        legs: [
          { foot: [0.82, 0, 0.11] },
          { ankle: [-0.02, 0.165, -0.09], toes: [0.1, -1, 0], knee: [1, -0.6, 0] },
        ],
        arms: [
          { swing: 172, aside: 4 },
          { swing: 10, aside: 34 },
        ],
      },
      movedPose(stand({ arms: [{ swing: 178, aside: 4 }, hangingArm] }), [0.4, 0, 0]),
    ],
  },
}
