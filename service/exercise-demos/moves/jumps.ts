/*
 * Builds the lookup of jump demos, from squats and box jumps to drops, throws and turns. A demo
 * usually goes from a loaded pose, or a step off a box, to the flight or the landing. Flights
 * mostly pass through jumpingPose, landings on a box through movedPose with the height of the box,
 * and the long leap uses a pose with its own hip position. Two complete moves are defined once and
 * listed under several ids. Boxes, hurdles and arrows are placed by hand, so their numbers must be
 * kept in step with the poses.
 */
import type { Pair, Arm, Pose } from '../body.ts'
import type { Move } from '../frame.ts'
import { cosOfDegrees, sinOfDegrees, type Vec } from '../space.ts'
import {
  feetApart,
  handsOnHips,
  hangingArm,
  jumpingPose,
  mirroredHands,
  movedPose,
  runningArms,
  sameOnBothSides,
  stand,
  swapSides,
} from '../stances.ts'
import { arrow, leapPath, leapsPath } from '../marks.ts'
import { box, hurdle } from '../things.ts'
import { dumbbells, medicineBall } from '../weights.ts'
import {
  backSwing,
  bentArms,
  crouchedPose,
  footBack,
  forwardSwing,
  kneeUp,
  onOneLeg,
  stretchedPose,
  tuckedPose,
} from './jumping.ts'
import { DIAGONAL_VIEW, NEAR_SIDE_VIEW } from './views.ts'

/**
 * Pass the same height to steppingOff, or the standing foot floats above the box or sinks into it;
 * the demos pair 0.3, 0.15 and 0.2 this way. Where a drop arrow is drawn, it starts 0.04 above the
 * top: 0.34 for the 0.3 box and 0.19 for the 0.15 one.
 */
const dropBox = (high: number) => box([-0.1, 0, 0], [0.44, high, 0.5])

/** At the edge of a box, one foot already in the air */
const steppingOff = (high: number, arms: Pair<Arm> = backSwing) =>
  movedPose(stand({ legs: [{ hip: 30, knee: 12, point: 10 }, { foot: [0, 0, -0.06] }], arms }), [
    -0.02,
    high,
    0,
  ])
/**
 * Leg 0 is in front at x 0.34 and leg 1 behind at -0.44 with its heel up. With leg 0 forward the
 * running arms have to be swapped, so that the opposite arm leads.
 */
const lungeDown = stand({
  legs: [
    { foot: [0.34, 0, 0.09], out: 2 },
    { foot: [-0.44, 0, -0.09], heel: 54, out: 0 },
  ],
  sink: 0.3,
  arms: swapSides(runningArms()),
})

/**
 * The reverse of the lunge: leg 0 now trails at hip -26 and leg 1 leads at 50, so the arms are no
 * longer swapped. The legs are set after the spread to replace the planted ones from stand, and
 * they use joint angles because both feet are off the ground.
 */
const lungeSwitched: Pose = {
  ...stand({ arms: runningArms() }),
  legs: [
    { hip: -26, knee: 40, point: 40 },
    { hip: 50, knee: 44, point: 20 },
  ],
}

/** Near the end of a leap, the feet already reaching for the ground */
const flight: Pose = {
  ...stand({ lean: 34 }),
  hips: [1.05, 0.86, 0],
  legs: sameOnBothSides({ hip: 104, knee: 42, point: -4 }),
  arms: sameOnBothSides({ swing: 126, elbow: 6 }),
  hair: [-0.9, 0.3, 0],
}

/**
 * One object stands under two ids, and the repeated version spreads it and adds only the arrow
 * path. An edit here reaches all three demos. The flight pose isn't passed through jumpingPose
 * because its hips already hold the distance and height; the drop into a broad jump reuses it with
 * hips further ahead, at 1.32 instead of 1.05.
 */
const broadJump: Move = {
  camera: NEAR_SIDE_VIEW,
  works: ['quads', 'glutes'],
  frames: [crouchedPose(), flight],
}
/**
 * Listed under two ids as the same object, so both demos change together. The legs trade places
 * between the frames, which shows the switch in the air.
 */
const splitJump: Move = {
  camera: NEAR_SIDE_VIEW,
  works: ['quads', 'glutes'],
  frames: [lungeDown, jumpingPose(lungeSwitched, 0.3)],
}

/**
 * Deeper than the default crouch, with a sink of 0.42 against 0.24, and with the feet wider apart
 * and turned out. Only the plain jump squat uses it; the similar squats further down write their
 * own stance.
 */
const wideSquat = stand({ legs: feetApart(0.13, { out: 16 }), sink: 0.42, lean: 40, arms: backSwing })
/**
 * Both arms hang down for the last frame of the step jump, where the body has straightened up
 * after landing.
 */
const loose: Pair<Arm> = sameOnBothSides(hangingArm)
/**
 * The step jump builds stairs from three overlapping boxes. Their centres at 0.76, 0.94 and 1.12
 * and depths of 1.08, 0.72 and 0.36 put every back edge at 1.30, while the fronts fall at 0.22,
 * 0.58 and 0.94. The landing at x 0.42, height 0.2 is thus on the lowest step. The rotational jump
 * draws its arrow from 15 points, 9 degrees apart from -74 to 52, on a circle of radius 0.44. Its
 * flight sets turn and legs after the spread, because earlier they would be overwritten by the
 * jumping pose.
 */
export const jumpMoves: Record<string, Move> = {
  'jump-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    frames: [
      wideSquat,
      jumpingPose(stretchedPose({ arms: sameOnBothSides({ swing: -14, elbow: 6, aside: 8 }) }), 0.3),
    ],
  },
  'step-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [0, 1, 2].map((step) =>
      box([0.76 + step * 0.18, 0, 0], [0.36 * (3 - step), 0.2 * (step + 1), 0.6]),
    ),
    frames: [
      stand({ legs: feetApart(0.11), sink: 0.2, lean: 34, arms: sameOnBothSides({ swing: -44, elbow: 8 }) }),
      jumpingPose(
        stand({
          legs: feetApart(0.1, { heel: 50 }),
          sink: 0.1,
          lean: 14,
          arms: sameOnBothSides({ swing: 90, elbow: 30 }),
        }),
        0.28,
        0.2,
      ),
      movedPose(
        stand({
          legs: feetApart(0.11),
          sink: 0.22,
          lean: 34,
          arms: sameOnBothSides({ swing: 84, elbow: 20 }),
        }),
        [0.42, 0.2, 0],
      ),
      movedPose(stand({ legs: feetApart(0.11), sink: 0.04, arms: loose }), [0.42, 0.2, 0]),
    ],
  },
  'box-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [box([0.72, 0, 0], [0.5, 0.46, 0.55])],
    frames: [crouchedPose(), movedPose(crouchedPose({ arms: forwardSwing, sink: 0.3 }), [0.66, 0.46, 0])],
  },
  'broad-jump': broadJump,
  'lunge-jump': splitJump,

  'ssc-drop-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves', 'quads'],
    things: [
      dropBox(0.3),
      arrow(...leapPath([0.14, 0.34, 0.3], [0.5, 0.02, 0.3], 0.06)),
      arrow([0.86, 0.05, 0.3], [0.86, 0.4, 0.3]),
    ],
    frames: [steppingOff(0.3, handsOnHips), jumpingPose(stretchedPose({ arms: handsOnHips }), 0.34, 0.55)],
  },
  'ssc-single-leg-drop-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves', 'quads'],
    side: 'right',
    things: [
      dropBox(0.15),
      arrow(...leapPath([0.14, 0.19, 0.3], [0.5, 0.02, 0.3], 0.06)),
      arrow([0.86, 0.05, 0.3], [0.86, 0.4, 0.3]),
    ],
    frames: [steppingOff(0.15), jumpingPose(onOneLeg(kneeUp, { arms: runningArms() }, 62), 0.26, 0.55)],
  },
  'ssc-countermovement-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    frames: [crouchedPose({ sink: 0.28 }), jumpingPose(stretchedPose(), 0.32)],
  },
  'ssc-standing-broad-jump': broadJump,
  'ssc-repeated-broad-jumps': {
    ...broadJump,
    things: [arrow(...leapsPath(0, 0.7, 0.22, 3))],
  },
  'ssc-hurdle-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [0.6, 1.5].map((x) => hurdle(x, 0.44, 0.6)),
    frames: [crouchedPose({ sink: 0.2 }), jumpingPose(tuckedPose(forwardSwing, 96, 112), 0.62, 0.56)],
  },
  'ssc-tuck-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'abs'],
    frames: [
      crouchedPose({ sink: 0.2 }),
      jumpingPose(tuckedPose(mirroredHands([0.32, -0.28, 0.12], { onChest: true }), 122, 118), 0.55),
    ],
  },
  'ssc-split-squat-jump': splitJump,
  'ssc-frog-jumps': {
    camera: DIAGONAL_VIEW,
    works: ['quads', 'glutes'],
    frames: [
      stand({
        legs: feetApart(0.24, { out: 34 }),
        sink: 0.5,
        lean: 42,
        arms: mirroredHands([0.26, 0.16, 0.04]),
      }),
      jumpingPose(stretchedPose({ lean: 16 }), 0.3, 0.5),
    ],
  },
  'ssc-repeated-depth-jumps': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [
      box([-0.1, 0, 0], [0.4, 0.3, 0.5]),
      box([1.05, 0, 0], [0.4, 0.3, 0.5]),
      arrow(
        ...leapPath([0.12, 0.34, 0.3], [0.48, 0.02, 0.3], 0.06),
        ...leapPath([0.48, 0.02, 0.3], [1, 0.34, 0.3], 0.2),
      ),
    ],
    frames: [steppingOff(0.3), movedPose(crouchedPose({ arms: forwardSwing }), [1.02, 0.3, 0])],
  },
  'ssc-depth-jump-to-vertical': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [
      dropBox(0.3),
      arrow(...leapPath([0.14, 0.34, 0.3], [0.5, 0.02, 0.3], 0.06)),
      arrow([0.9, 0.05, 0.3], [0.9, 1.2, 0.3]),
    ],
    frames: [
      steppingOff(0.3),
      jumpingPose(stretchedPose({ arms: sameOnBothSides({ swing: 172, elbow: 4 }) }), 0.42, 0.52),
    ],
  },
  'ssc-drop-jump-to-broad-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [dropBox(0.2)],
    frames: [steppingOff(0.2), { ...flight, hips: [1.32, 0.82, 0] }],
  },
  'ssc-drop-jump-to-hurdle-hop': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [dropBox(0.2), hurdle(1.1, 0.36, 0.6)],
    frames: [steppingOff(0.2), jumpingPose(tuckedPose(forwardSwing, 96, 112), 0.56, 1.06)],
  },
  'ssc-squat-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    frames: [
      stand({ legs: feetApart(0.13, { out: 14 }), sink: 0.42, lean: 34, arms: handsOnHips }),
      jumpingPose(stretchedPose({ arms: handsOnHips }), 0.3),
    ],
  },
  'ssc-half-squat-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    frames: [
      crouchedPose({ legs: feetApart(0.13, { out: 12 }), sink: 0.22, lean: 30 }),
      jumpingPose(stretchedPose({ arms: forwardSwing }), 0.26),
    ],
  },
  'ssc-loaded-jump-squat': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [dumbbells],
    frames: [
      stand({
        legs: feetApart(0.13, { out: 12 }),
        sink: 0.26,
        lean: 30,
        arms: sameOnBothSides({ swing: 30, aside: 8 }),
      }),
      jumpingPose(stretchedPose({ arms: sameOnBothSides({ swing: 0, aside: 8 }) }), 0.2),
    ],
  },
  'ssc-low-box-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    things: [box([0.66, 0, 0], [0.5, 0.28, 0.55])],
    frames: [crouchedPose({ sink: 0.16 }), movedPose(stand({ arms: bentArms, sink: 0.06 }), [0.62, 0.28, 0])],
  },
  'ssc-high-box-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'glutes'],
    things: [box([0.78, 0, 0], [0.5, 0.68, 0.55])],
    frames: [
      crouchedPose({ sink: 0.3 }),
      movedPose(crouchedPose({ arms: forwardSwing, sink: 0.42, lean: 44 }), [0.74, 0.68, 0]),
    ],
  },
  'ssc-single-leg-box-jump': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    side: 'right',
    things: [box([0.66, 0, 0], [0.5, 0.24, 0.55])],
    frames: [
      onOneLeg(footBack, { sink: 0.12, lean: 22, arms: backSwing }),
      movedPose(onOneLeg(footBack, { sink: 0.1, lean: 18, arms: forwardSwing }), [0.62, 0.24, 0]),
    ],
  },
  'ssc-medicine-ball-throws': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'shoulders'],
    things: [medicineBall({ 1: [0.2, 2.35, 0] })],
    frames: [
      stand({
        legs: feetApart(0.14, { out: 12 }),
        sink: 0.3,
        lean: 48,
        arms: mirroredHands([0.3, 0.42, 0.13]),
      }),
      stretchedPose({ arms: sameOnBothSides({ swing: 164, elbow: 6, aside: 10 }), lean: -4 }),
    ],
  },
  'ssc-rotational-jumps': {
    camera: { turn: 76, above: 18 },
    works: ['quads', 'waist'],
    things: [
      arrow(
        ...Array.from({ length: 15 }, (_, index): Vec => [
          0.44 * cosOfDegrees(index * 9 - 74),
          0.02,
          0.44 * sinOfDegrees(index * 9 - 74),
        ]),
      ),
    ],
    frames: [
      crouchedPose({ sink: 0.16, lean: 22, arms: bentArms }),
      {
        ...jumpingPose(stretchedPose({ arms: bentArms }), 0.26),
        turn: 90,
        legs: sameOnBothSides({ hip: 0, knee: 4, point: 52 }),
      },
    ],
  },
}
