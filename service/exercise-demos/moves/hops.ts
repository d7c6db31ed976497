/*
 * Builds the lookup of hopping, skipping and bounding demos, each with two key poses. Usually the
 * first pose is on the ground and the second in the air, while the alternating drills show the
 * same phase on either leg. Ground poses come from stand, onOneLeg or crouchedPose; most airborne
 * ones pass a finished pose through jumpingPose, and the bounds set the hips directly through
 * stride. Leg entry 0 is the right leg. When it swings forward, the running arms go through
 * swapSides; when entry 1 does, they are used as they come, so arm and leg stay opposed.
 */
import type { Pair, Leg, Pose } from '../body.ts'
import type { Move } from '../frame.ts'
import {
  feetApart,
  handsOnHips,
  jumpingPose,
  mirroredHands,
  movedPose,
  runningArms,
  sameOnBothSides,
  stand,
  swapSides,
} from '../stances.ts'
import { arrow, leapPath, leapsPath } from '../marks.ts'
import { hurdle, mat, rope } from '../things.ts'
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
import { DIAGONAL_VIEW, NEAR_FRONT_VIEW, NEAR_SIDE_VIEW } from './views.ts'

/** A stride through the air. */
const stride = (how: Partial<Pose> = {}): Pose => ({
  ...stand({ lean: 8 }),
  hips: [0, 1.06, 0],
  arms: swapSides(runningArms(1.1)),
  legs: [
    { hip: 76, knee: 78, point: 5 },
    { hip: -32, knee: 14, point: 45 },
  ],
  ...how,
})

/**
 * Used in both frames of both rope demos, so the hands hold one position while the legs and the
 * height of the body change. Moving the hands here alters the two-legged and the single-leg
 * version together.
 */
const ropeArms = mirroredHands([0.14, -0.4, 0.34], { onChest: true, elbow: [-1, -0.4, 0.2] })
/**
 * Props and poses are placed by separate numbers that have to agree. In the mini hurdle hops the
 * jump is set 0.38 forward, close to the first hurdle at 0.35; the single-leg hurdles pair 0.42
 * with 0.4. The four squares sit at plus and minus 0.36 on both axes and are 0.62 wide, which
 * leaves a gap of 0.1. In the alternating pogo the second pose is spelled out with stand, because
 * onOneLeg can only plant leg 0. Poses drawn on one leg throughout carry side 'right', matching
 * that planted leg.
 */
export const hopMoves: Record<string, Move> = {
  'pogo-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [
      stand({ legs: feetApart(0.08, { heel: 22 }), sink: 0.012, arms: bentArms }),
      jumpingPose(stretchedPose({ arms: bentArms }), 0.2),
    ],
  },
  'ssc-ankle-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [stand({ arms: handsOnHips }), jumpingPose(stretchedPose({ arms: handsOnHips }), 0.07)],
  },
  'ssc-pogo-jumps': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [
      stand({ legs: feetApart(0.08, { heel: 22 }), sink: 0.012, arms: bentArms }),
      jumpingPose(stretchedPose({ arms: sameOnBothSides({ swing: 62, elbow: 80 }) }), 0.34),
    ],
  },
  'ssc-quick-bounce': {
    camera: DIAGONAL_VIEW,
    works: ['calves'],
    frames: [0, 1].map((other) => {
      // Doesn't depend on which leg is down, so both frames hold the arms alike and the bounce
      // reads from the legs alone.
      const guard = mirroredHands([0.24, 0.02, 0.12], { onChest: true, elbow: [0, -1, 0.3] })
      // The lifted leg is given by joint angles rather than by a position on the floor, so the
      // same object fits either side: entry 1 in the first frame, entry 0 in the second.
      const low: Leg = { hip: 26, knee: 52, point: 18 }
      // The flag is 0 or 1 and is tested for truth, so the first frame plants leg 0 at x -0.06, z
      // 0.1 and the second plants leg 1 at x 0.06, z -0.1. The x sign changes along with the side,
      // so the supporting foot also shifts forward and back between frames. Sink and lean stay
      // equal, which keeps the body level.
      return stand({
        legs: other ? [low, { foot: [0.06, 0, -0.1], heel: 24 }] : [{ foot: [-0.06, 0, 0.1], heel: 24 }, low],
        sink: 0.05,
        lean: 10,
        arms: guard,
      })
    }),
  },
  'ssc-jump-rope-double-leg': {
    camera: DIAGONAL_VIEW,
    works: ['calves'],
    things: [rope([2.05, 0.05])],
    frames: [
      stand({ legs: feetApart(0.07, { heel: 20 }), arms: ropeArms }),
      jumpingPose(stretchedPose({ arms: ropeArms }), 0.16),
    ],
  },
  'ssc-jump-rope-single-leg': {
    camera: DIAGONAL_VIEW,
    works: ['calves'],
    side: 'right',
    things: [rope([2.05, 0.05])],
    frames: [
      onOneLeg(kneeUp, { arms: ropeArms }, 20),
      jumpingPose(onOneLeg(kneeUp, { arms: ropeArms }, 62), 0.16),
    ],
  },
  'ssc-single-leg-ankle-hops': {
    camera: DIAGONAL_VIEW,
    works: ['calves'],
    side: 'right',
    frames: [
      onOneLeg(footBack, { arms: handsOnHips }),
      jumpingPose(onOneLeg(footBack, { arms: handsOnHips }, 62), 0.07),
    ],
  },
  'ssc-single-leg-pogo-jumps': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    side: 'right',
    frames: [
      onOneLeg(kneeUp, { arms: bentArms }, 20),
      jumpingPose(onOneLeg(kneeUp, { arms: sameOnBothSides({ swing: 62, elbow: 80 }) }, 62), 0.3),
    ],
  },
  'ssc-forward-pogo-jumps': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    things: [arrow(...leapsPath(0.15, 0.4, 0.14, 2))],
    frames: [
      stand({ legs: feetApart(0.08, { heel: 22 }), arms: bentArms }),
      jumpingPose(stretchedPose({ arms: bentArms }), 0.2, 0.5),
    ],
  },
  'ssc-alternating-pogo-jumps': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [
      jumpingPose(onOneLeg({ hip: 24, knee: 26 }, { arms: bentArms }, 62), 0.16),
      jumpingPose(
        stand({
          legs: [
            { hip: 24, knee: 26 },
            { foot: [0, 0, -0.02], heel: 62 },
          ],
          arms: bentArms,
        }),
        0.16,
      ),
    ],
  },
  'ssc-mini-hurdle-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves', 'quads'],
    things: [0.35, 0.85, 1.35].map((x) => hurdle(x, 0.16)),
    frames: [
      stand({ legs: feetApart(0.08, { heel: 20 }), sink: 0.03, arms: bentArms }),
      jumpingPose(tuckedPose(bentArms, 42, 62), 0.56, 0.38),
    ],
  },
  'ssc-four-square-hops': {
    camera: { turn: 74, above: 24 },
    works: ['quads'],
    things: [
      ...[-1, 1].flatMap((x) => [-1, 1].map((z) => mat([0.36 * x, 0, 0.36 * z], 0.62, 0.62))),
      arrow(...leapPath([0.36, 0.03, 0.34], [0.36, 0.03, -0.34], 0.16)),
    ],
    frames: [
      movedPose(stand({ legs: feetApart(0.08, { heel: 20 }), sink: 0.04, arms: bentArms }), [0.32, 0, 0.34]),
      jumpingPose(stretchedPose({ arms: bentArms }), 0.1, 0.32, -0.34),
    ],
  },
  'ssc-lateral-hurdle-hops': {
    camera: NEAR_FRONT_VIEW,
    works: ['calves', 'quads'],
    things: [hurdle(0, 0.26, 0.6, 'x')],
    frames: [
      movedPose(crouchedPose({ sink: 0.12, lean: 22, arms: bentArms }), [0, 0, 0.42]),
      jumpingPose(tuckedPose(bentArms, 62, 88), 0.58, 0, 0),
    ],
  },
  'ssc-single-leg-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves', 'quads'],
    side: 'right',
    things: [arrow(...leapsPath(0.1, 0.5, 0.16, 2))],
    frames: [
      onOneLeg(footBack, { sink: 0.09, lean: 16, arms: backSwing }),
      jumpingPose(onOneLeg({ hip: 30, knee: 70 }, { arms: forwardSwing, lean: 6 }, 55), 0.2, 0.5),
    ],
  },
  'ssc-single-leg-hurdle-hops': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves', 'quads'],
    side: 'right',
    things: [0.4, 1, 1.6].map((x) => hurdle(x, 0.16)),
    frames: [
      onOneLeg(footBack, { sink: 0.08, lean: 14, arms: backSwing }),
      jumpingPose(
        {
          ...tuckedPose(forwardSwing),
          legs: [
            { hip: 60, knee: 80 },
            { hip: 10, knee: 95, point: 20 },
          ],
        },
        0.6,
        0.42,
      ),
    ],
  },
  'ssc-fast-feet': {
    camera: NEAR_FRONT_VIEW,
    works: ['calves', 'quads'],
    frames: [0, 1].map((other) => {
      // Leg 0 stands at z 0.15 with the heel slightly raised, while leg 1 is held by its ankle,
      // 0.24 above the floor at z -0.16. Both are given as positions, not angles, so they are tied
      // to their side of the body.
      const legs: Pair<Leg> = [
        { foot: [0, 0, 0.15], heel: 16 },
        { ankle: [0.05, 0.24, -0.16], toes: [1, -0.4, 0] },
      ]
      // Exchanging the two entries isn't enough: the z signs have to flip as well, or each leg
      // would reach across to the other side. The heel, ankle height and toe direction must stay
      // equal to those in the first pair, otherwise one step looks different from the other.
      const mirrored: Pair<Leg> = [
        { ankle: [0.05, 0.24, 0.16], toes: [1, -0.4, 0] },
        { foot: [0, 0, -0.15], heel: 16 },
      ]
      // Legs, sideways shift and arms all hang on the same flag and must change together. In the
      // first frame the planted foot is at z 0.15, the shift is -0.1 and the running arms are
      // unswapped; in the second these become -0.15, 0.1 and swapped. Sink and lean are shared, so
      // the crouch holds while the feet alternate.
      return stand({
        legs: other ? mirrored : legs,
        sink: 0.13,
        lean: 22,
        shift: [0, 0, other ? 0.1 : -0.1],
        arms: other ? swapSides(runningArms(0.6)) : runningArms(0.6),
      })
    }),
  },
  'ssc-a-skip': {
    camera: NEAR_SIDE_VIEW,
    works: ['quads', 'calves'],
    frames: [
      jumpingPose(
        stand({
          legs: [
            { foot: [0, 0, 0.03], heel: 46 },
            { hip: 92, knee: 92, point: -12 },
          ],
          arms: runningArms(),
        }),
        0.06,
      ),
      jumpingPose(
        stand({
          legs: [
            { hip: 92, knee: 92, point: -12 },
            { foot: [0.3, 0, -0.03], heel: 46 },
          ],
          arms: swapSides(runningArms()),
        }),
        0.06,
      ),
    ],
  },
  'ssc-fast-skipping': {
    camera: NEAR_SIDE_VIEW,
    works: ['calves'],
    frames: [
      jumpingPose(
        stand({
          legs: [
            { foot: [0, 0, 0.03], heel: 40 },
            { hip: 48, knee: 74 },
          ],
          lean: 6,
          arms: runningArms(0.6),
        }),
        0.04,
      ),
      jumpingPose(
        stand({
          legs: [
            { hip: 48, knee: 74 },
            { foot: [0.1, 0, -0.03], heel: 40 },
          ],
          lean: 6,
          arms: swapSides(runningArms(0.6)),
        }),
        0.04,
      ),
    ],
  },
  'ssc-power-skips': {
    camera: NEAR_SIDE_VIEW,
    works: ['glutes', 'calves'],
    frames: [
      stand({
        legs: [{ foot: [0, 0, 0.03] }, { hip: 2, knee: 55, point: 20 }],
        sink: 0.05,
        lean: 8,
        arms: runningArms(0.8),
      }),
      jumpingPose(
        onOneLeg(
          { hip: 98, knee: 100 },
          {
            arms: [
              { swing: 160, elbow: 20 },
              { swing: -35, elbow: 40 },
            ],
          },
          62,
        ),
        0.34,
        0.2,
      ),
    ],
  },
  'ssc-bounding': {
    camera: NEAR_SIDE_VIEW,
    works: ['glutes', 'calves'],
    frames: [
      stand({
        legs: [{ foot: [-0.3, 0, 0.03], heel: 52 }, kneeUp],
        lean: 12,
        shift: [0.24, 0, 0],
        sink: 0.01,
        arms: runningArms(),
      }),
      stride({
        hips: [0.6, 1.12, 0],
        arms: runningArms(1.1),
        legs: [
          { hip: -34, knee: 22, point: 45 },
          { hip: 74, knee: 66 },
        ],
      }),
    ],
  },
  'ssc-straight-leg-bounds': {
    camera: NEAR_SIDE_VIEW,
    works: ['hamstrings', 'glutes'],
    frames: [
      stride({
        hips: [0, 1, 0],
        lean: -4,
        legs: [
          { hip: 50, knee: 4, point: -14 },
          { hip: -22, knee: 4, point: 30 },
        ],
        arms: swapSides(runningArms(0.9)),
      }),
      stride({
        hips: [0.5, 1, 0],
        lean: -4,
        legs: [
          { hip: -22, knee: 4, point: 30 },
          { hip: 50, knee: 4, point: -14 },
        ],
        arms: runningArms(0.9),
      }),
    ],
  },
  'ssc-single-leg-bounding': {
    camera: NEAR_SIDE_VIEW,
    works: ['glutes', 'calves'],
    side: 'right',
    things: [arrow(...leapsPath(-0.2, 0.8, 0.2, 2))],
    frames: [
      stand({
        legs: [
          { foot: [-0.3, 0, 0.03], heel: 52 },
          { hip: 50, knee: 90 },
        ],
        lean: 12,
        shift: [0.24, 0, 0],
        sink: 0.01,
        arms: runningArms(),
      }),
      stride({
        hips: [0.7, 1.14, 0],
        legs: [
          { hip: 80, knee: 70 },
          { hip: -14, knee: 80, point: 30 },
        ],
      }),
    ],
  },
  'ssc-lateral-bounds': {
    camera: NEAR_FRONT_VIEW,
    works: ['glutes', 'hips'],
    frames: [
      stand({
        legs: [{ foot: [0, 0, 0.5] }, { ankle: [-0.2, 0.22, 0.82], toes: [0.4, -0.6, 0.6] }],
        sink: 0.2,
        lean: 30,
        tilt: 8,
        arms: runningArms(),
      }),
      stand({
        legs: [{ ankle: [-0.2, 0.22, -0.82], toes: [0.4, -0.6, -0.6] }, { foot: [0, 0, -0.5] }],
        sink: 0.2,
        lean: 30,
        tilt: -8,
        arms: swapSides(runningArms()),
      }),
    ],
  },
}
