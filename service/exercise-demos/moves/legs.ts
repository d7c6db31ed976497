/*
 * Computes, once as the module loads, the poses for a table of leg exercises, each kept with its
 * camera, the body parts it works and, where needed, the objects around it. Small helpers fix arms
 * or feet, and their results go into `stand`, which balances the hips over the legs that have a
 * `foot` and works out the hip height. Objects share the scene coordinates of the feet, so a box
 * and the foot on it must be changed together. Several poses refer to the same arm and leg pairs,
 * so nothing may modify those in place.
 */
import type { Pair, Leg } from '../body.ts'
import type { Move } from '../frame.ts'
import { pointBetween } from '../space.ts'
import {
  feetApart,
  framesOfMove,
  handsOnHips,
  hangingArm,
  interpolate,
  mirroredHands,
  runningArms,
  sameOnBothSides,
  stand,
  swapSides,
  wideStance,
} from '../stances.ts'
import { box, legBand, wall } from '../things.ts'
import { barbell, barOnBack, dumbbellIn, dumbbells, kettlebell, kettlebells } from '../weights.ts'
import { DIAGONAL_VIEW, NEAR_FRONT_VIEW, NEAR_SIDE_VIEW } from './views.ts'

/**
 * The swing counts from the trunk, as in `hang`, so the lean has to be taken off to see where the
 * arms point. With the 40 degrees of `squat`, 126 - 40 leaves 86 degrees from hanging, just short
 * of level. The box squat leans only 32, which brings the same arms to 94, slightly above level.
 */
const reach = sameOnBothSides({ swing: 126, elbow: 8 })
/**
 * `more` is spread last, so it replaces the defaults key by key: the goblet squat changes `arms`
 * and `lean` but keeps the sink of 0.46. The replacement is shallow, so new `arms` or `legs` must
 * be a complete pair. The sink is taken off the height the hips would have on straight legs in
 * this stance. As no `head` is given here, `stand` gives it a lean of -20, half the trunk's 40 in
 * the other direction.
 */
const squat = (more = {}) => stand({ legs: wideStance, sink: 0.46, lean: 40, arms: reach, ...more })

/** The right foot in front, the left one behind on its toes */
const split = (front: number, back: number, heel = 52): Pair<Leg> => [
  { foot: [front, 0, 0.09], out: 2 },
  { foot: [back, 0, -0.09], heel, out: 0 },
]

/**
 * `onChest` measures the hands from the middle of the shoulders, so they follow the trunk and one
 * constant serves both the nearly upright frame and the squat that leans 38 degrees. Without it,
 * as at the start of the deadlift, the hands are at a fixed point of the scene. The point given is
 * the right hand's: z 0.3 becomes -0.3 for the left. `mirroredHands` passes the `elbow` value to
 * both arms unchanged.
 */
const onBar = mirroredHands([-0.06, 0, 0.3], { onChest: true, elbow: [-0.8, -1, 0.1] })
const atChest = mirroredHands([0.2, -0.1, 0.05], { onChest: true, elbow: [0, -1, 0.35] })

/** Arms that hang down while the trunk leans forward by `lean` degrees; `more` swings them further forward. */
const hang = (lean: number, more = 0) => sameOnBothSides({ swing: lean + more, elbow: 4, aside: 4 })
/**
 * A default `stand()` has both feet at 0, so one foot should stay there for the move to read as a
 * step: `lunge(0.78, 0)` sends the right foot forward, and `lunge(0, -0.78)` sends the left one
 * back. `split` puts the right foot in front, so the walking lunge has to write out its second
 * frame: the right foot stays at 0.2 while the left goes from -0.58 to 0.98, again 0.78 away from
 * it.
 */
const lunge = (front: number, back: number, more = {}) =>
  stand({ legs: split(front, back), sink: 0.3, ...more })
/**
 * Legs are listed right first. `stand` needs at least one with a `foot`, since it divides by their
 * number. With two, the leg that allows less height limits the hips: in the first frame of the
 * step-up that is the one on the ground, not the one at 0.36. `shift` is added after balancing, so
 * the box squat can move its hips 0.1 back towards the seat. The wall sit sets its hips directly,
 * because balancing would pull them from 0 towards the feet at 0.42, away from the wall's face at
 * -0.13.
 */
export const legMoves: Record<string, Move> = {
  'calf-raise': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [0, 48].map((heel) => stand({ arms: handsOnHips, legs: feetApart(0.1, { heel }) })),
  },
  'bodyweight-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    frames: [stand({ legs: wideStance }), squat()],
  },
  'split-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    frames: [
      stand({ legs: split(0.36, -0.4, 35), arms: handsOnHips }),
      stand({ legs: split(0.36, -0.4), sink: 0.32, arms: handsOnHips }),
    ],
  },
  rdl: {
    camera: NEAR_SIDE_VIEW,
    works: ['hamstrings', 'glutes'],
    things: [barbell],
    frames: [
      stand({ arms: hang(0, 14) }),
      stand({ lean: 78, sink: 0.05, arms: hang(78, -3), head: { lean: -14 } }),
    ],
  },
  'goblet-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [kettlebell([0, -1, 0])],
    frames: [stand({ legs: wideStance, arms: atChest }), squat({ arms: atChest, lean: 28 })],
  },
  'single-leg-calf-raise': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    side: 'right',
    frames: [0, 48].map((heel) =>
      stand({
        arms: handsOnHips,
        legs: [
          { foot: [0, 0, 0.02], heel },
          { hip: 12, knee: 75 },
        ],
      }),
    ),
  },
  bulgarian: {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    things: [box([-0.62, 0, 0], [0.3, 0.4, 0.5]), dumbbells],
    frames: [0.06, 0.33].map((sink) =>
      stand({
        legs: [
          { foot: [0.22, 0, 0.09] },
          { ankle: [-0.52, 0.47, -0.09], toes: [-1, -0.3, 0], knee: [1, -1, 0] },
        ],
        sink,
        lean: 12,
        shift: [-0.08, 0, 0],
        arms: hang(12),
      }),
    ),
  },
  'lateral-band-walk': {
    camera: NEAR_FRONT_VIEW,
    works: ['hips'],
    things: [legBand(0.15)],
    frames: [
      stand({ legs: feetApart(0.13), sink: 0.14, lean: 20, arms: atChest }),
      stand({ legs: feetApart(0.3), sink: 0.14, lean: 20, arms: atChest }),
    ],
  },
  'single-leg-rdl': {
    camera: NEAR_SIDE_VIEW,
    works: ['hamstrings', 'glutes'],
    side: 'right',
    things: [dumbbellIn(1)],
    frames: [
      stand({ legs: [{ foot: [0, 0, 0.03] }, { hip: -6, knee: 25 }], arms: hang(0) }),
      stand({
        legs: [{ foot: [0, 0, 0.03] }, { hip: 0, knee: 4 }],
        lean: 80,
        sink: 0.03,
        arms: hang(80),
        head: { lean: -14 },
      }),
    ],
  },
  'step-up': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    things: [box([0.42, 0, 0], [0.4, 0.36, 0.5])],
    frames: [
      stand({
        legs: [{ foot: [0.36, 0.36, 0.09] }, { foot: [-0.06, 0, -0.09], heel: 10 }],
        shift: [-0.08, 0, 0],
        lean: 14,
        arms: runningArms(0.7),
      }),
      stand({
        legs: [{ foot: [0.36, 0.36, 0.06] }, { hip: 78, knee: 88 }],
        arms: swapSides(runningArms(0.8)),
      }),
    ],
  },
  'box-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [box([-0.42, 0, 0], [0.4, 0.4, 0.5])],
    frames: [stand({ legs: wideStance }), squat({ sink: 0.37, lean: 32, shift: [-0.1, 0, 0] })],
  },
  'back-squat': {
    camera: { turn: 38, above: 8 },
    works: ['quads', 'glutes'],
    things: [barOnBack],
    frames: [stand({ legs: wideStance, lean: 4, arms: onBar }), squat({ arms: onBar, lean: 38 })],
  },
  'forward-lunge': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: [stand({ arms: handsOnHips }), lunge(0.78, 0, { arms: handsOnHips })],
  },
  deadlift: {
    camera: NEAR_SIDE_VIEW,
    works: ['hamstrings', 'glutes', 'back'],
    things: [barbell],
    frames: [
      stand({
        legs: feetApart(0.11),
        lean: 64,
        sink: 0.36,
        arms: mirroredHands([0.16, 0.2, 0.2]),
        head: { lean: -24 },
      }),
      stand({ legs: feetApart(0.11), arms: hang(0, 14) }),
    ],
  },
  'lateral-lunge': {
    camera: NEAR_FRONT_VIEW,
    works: ['quads'],
    side: 'right',
    frames: [
      stand({ arms: atChest }),
      stand({
        legs: [
          { foot: [0, 0, 0.42], out: 12 },
          { foot: [0, 0, -0.42], out: 8 },
        ],
        sink: 0.3,
        lean: 32,
        shift: [0, 0, 0.3],
        arms: atChest,
      }),
    ],
  },
  'reverse-lunge': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: [stand(), lunge(0, -0.78)],
  },
  'walking-lunge': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [dumbbells],
    frames: [
      lunge(0.2, -0.58),
      stand({
        legs: [
          { foot: [0.2, 0, 0.09], heel: 52, out: 0 },
          { foot: [0.98, 0, -0.09], out: 2 },
        ],
        sink: 0.3,
      }),
    ],
  },
  'wall-sit': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads'],
    things: [wall(-0.13)],
    frames: [0.8, 0.5].map((height) => ({
      hips: [0, height, 0],
      legs: [{ foot: [0.42, 0, 0.09] }, { foot: [0.42, 0, -0.09] }],
      arms: sameOnBothSides(hangingArm),
    })),
  },
  'step-down': {
    camera: DIAGONAL_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    things: [box([-0.04, 0, 0.04], [0.36, 0.26, 0.4])],
    frames: [
      stand({ legs: [{ foot: [0, 0.26, 0.03] }, { hip: 16, knee: 6, point: -10 }], arms: handsOnHips }),
      stand({
        legs: [{ foot: [0, 0.26, 0.03] }, { hip: 44, knee: 2, point: -6 }],
        sink: 0.24,
        lean: 22,
        arms: handsOnHips,
      }),
    ],
  },
  'kettlebell-swing': {
    camera: NEAR_SIDE_VIEW,
    works: ['glutes', 'hamstrings'],
    things: [kettlebell()],
    frames: [
      stand({
        legs: wideStance,
        lean: 62,
        sink: 0.14,
        arms: sameOnBothSides({ swing: 28, aside: -14 }),
        head: { lean: -20 },
      }),
      stand({ legs: wideStance, arms: sameOnBothSides({ swing: 88, aside: -16 }) }),
    ],
  },
  'farmers-walk': {
    camera: NEAR_SIDE_VIEW,
    works: ['shoulders', 'arms'],
    things: [kettlebells],
    frames: [
      stand({
        legs: [
          { foot: [0.26, 0, 0.08], heel: -14 },
          { foot: [-0.26, 0, -0.08], heel: 38 },
        ],
        arms: hang(0),
      }),
      stand({
        legs: [
          { foot: [-0.26, 0, 0.08], heel: 38 },
          { foot: [0.26, 0, -0.08], heel: -14 },
        ],
        arms: hang(0),
      }),
    ],
  },
  'single-leg-balance': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    side: 'right',
    frames: [
      stand(),
      stand({
        legs: [{ foot: [0, 0, 0.02] }, { hip: 80, knee: 95 }],
        arms: sameOnBothSides({ swing: 10, aside: 62 }),
      }),
    ],
  },
  'bent-knee-calf-hold': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [
      stand({ arms: handsOnHips }),
      ...[0, 40, 30].map((heel) =>
        stand({ arms: handsOnHips, legs: feetApart(0.1, { heel }), sink: 0.13, lean: 10 }),
      ),
    ],
  },
  'standing-hip-abduction': {
    camera: NEAR_FRONT_VIEW,
    works: ['hips'],
    side: 'right',
    frames: framesOfMove((out) =>
      stand({
        legs: [{ hip: 0, knee: 2, aside: interpolate(2, 42, out) }, { foot: [0, 0, -0.03] }],
        tilt: interpolate(0, -6, out),
        arms: handsOnHips,
      }),
    ),
  },
  'single-leg-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: framesOfMove((down) =>
      stand({
        legs: [
          { foot: [0, 0, 0.02] },
          {
            ankle: pointBetween([0.16, 0.14, -0.09], [0.5, 0.3, -0.09], down),
            toes: pointBetween([1, 0, 0], [0.5, 1, 0], down),
            knee: [1, 1, 0],
          },
        ],
        sink: interpolate(0, 0.42, down),
        lean: interpolate(0, 36, down),
        arms: sameOnBothSides({ swing: interpolate(20, 122, down), elbow: 8 }),
      }),
    ),
  },
}
