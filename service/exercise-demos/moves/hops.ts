import type { Pair, Leg, Pose } from '../body.ts'
import type { Move } from '../frame.ts'
import { both, feet, hands, handsOnHips, jump, move, running, stand, swap } from '../stances.ts'
import { arrow, leap, leaps } from '../marks.ts'
import { hurdle, mat, rope } from '../things.ts'
import {
  backSwing,
  bentArms,
  crouch,
  footBack,
  forwardSwing,
  kneeUp,
  onOne,
  stretched,
  tucked,
} from './jumping.ts'
import { ahead, aside, slanted } from './views.ts'

/** A stride through the air. */
const stride = (how: Partial<Pose> = {}): Pose => ({
  ...stand({ lean: 8 }),
  hips: [0, 1.06, 0],
  arms: swap(running(1.1)),
  legs: [
    { hip: 76, knee: 78, point: 5 },
    { hip: -32, knee: 14, point: 45 },
  ],
  ...how,
})

const ropeArms = hands([0.14, -0.4, 0.34], { onChest: true, elbow: [-1, -0.4, 0.2] })
export const hops: Record<string, Move> = {
  'pogo-hops': {
    camera: aside,
    works: ['calves'],
    frames: [
      stand({ legs: feet(0.08, { heel: 22 }), sink: 0.012, arms: bentArms }),
      jump(stretched({ arms: bentArms }), 0.2),
    ],
  },
  'ssc-ankle-hops': {
    camera: aside,
    works: ['calves'],
    frames: [stand({ arms: handsOnHips }), jump(stretched({ arms: handsOnHips }), 0.07)],
  },
  'ssc-pogo-jumps': {
    camera: aside,
    works: ['calves'],
    frames: [
      stand({ legs: feet(0.08, { heel: 22 }), sink: 0.012, arms: bentArms }),
      jump(stretched({ arms: both({ swing: 62, elbow: 80 }) }), 0.34),
    ],
  },
  'ssc-quick-bounce': {
    camera: slanted,
    works: ['calves'],
    frames: [0, 1].map((other) => {
      const guard = hands([0.24, 0.02, 0.12], { onChest: true, elbow: [0, -1, 0.3] })
      const low: Leg = { hip: 26, knee: 52, point: 18 }
      return stand({
        legs: other ? [low, { foot: [0.06, 0, -0.1], heel: 24 }] : [{ foot: [-0.06, 0, 0.1], heel: 24 }, low],
        sink: 0.05,
        lean: 10,
        arms: guard,
      })
    }),
  },
  'ssc-jump-rope-double-leg': {
    camera: slanted,
    works: ['calves'],
    things: [rope([2.05, 0.05])],
    frames: [
      stand({ legs: feet(0.07, { heel: 20 }), arms: ropeArms }),
      jump(stretched({ arms: ropeArms }), 0.16),
    ],
  },
  'ssc-jump-rope-single-leg': {
    camera: slanted,
    works: ['calves'],
    side: 'right',
    things: [rope([2.05, 0.05])],
    frames: [onOne(kneeUp, { arms: ropeArms }, 20), jump(onOne(kneeUp, { arms: ropeArms }, 62), 0.16)],
  },
  'ssc-single-leg-ankle-hops': {
    camera: slanted,
    works: ['calves'],
    side: 'right',
    frames: [onOne(footBack, { arms: handsOnHips }), jump(onOne(footBack, { arms: handsOnHips }, 62), 0.07)],
  },
  'ssc-single-leg-pogo-jumps': {
    camera: aside,
    works: ['calves'],
    side: 'right',
    frames: [
      onOne(kneeUp, { arms: bentArms }, 20),
      jump(onOne(kneeUp, { arms: both({ swing: 62, elbow: 80 }) }, 62), 0.3),
    ],
  },
  'ssc-forward-pogo-jumps': {
    camera: aside,
    works: ['calves'],
    things: [arrow(...leaps(0.15, 0.4, 0.14, 2))],
    frames: [
      stand({ legs: feet(0.08, { heel: 22 }), arms: bentArms }),
      jump(stretched({ arms: bentArms }), 0.2, 0.5),
    ],
  },
  'ssc-alternating-pogo-jumps': {
    camera: aside,
    works: ['calves'],
    frames: [
      jump(onOne({ hip: 24, knee: 26 }, { arms: bentArms }, 62), 0.16),
      jump(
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
    camera: aside,
    works: ['calves', 'quads'],
    things: [0.35, 0.85, 1.35].map((x) => hurdle(x, 0.16)),
    frames: [
      stand({ legs: feet(0.08, { heel: 20 }), sink: 0.03, arms: bentArms }),
      jump(tucked(bentArms, 42, 62), 0.56, 0.38),
    ],
  },
  'ssc-four-square-hops': {
    camera: { turn: 74, above: 24 },
    works: ['quads'],
    things: [
      ...[-1, 1].flatMap((x) => [-1, 1].map((z) => mat([0.36 * x, 0, 0.36 * z], 0.62, 0.62))),
      arrow(...leap([0.36, 0.03, 0.34], [0.36, 0.03, -0.34], 0.16)),
    ],
    frames: [
      move(stand({ legs: feet(0.08, { heel: 20 }), sink: 0.04, arms: bentArms }), [0.32, 0, 0.34]),
      jump(stretched({ arms: bentArms }), 0.1, 0.32, -0.34),
    ],
  },
  'ssc-lateral-hurdle-hops': {
    camera: ahead,
    works: ['calves', 'quads'],
    things: [hurdle(0, 0.26, 0.6, 'x')],
    frames: [
      move(crouch({ sink: 0.12, lean: 22, arms: bentArms }), [0, 0, 0.42]),
      jump(tucked(bentArms, 62, 88), 0.58, 0, 0),
    ],
  },
  'ssc-single-leg-hops': {
    camera: aside,
    works: ['calves', 'quads'],
    side: 'right',
    things: [arrow(...leaps(0.1, 0.5, 0.16, 2))],
    frames: [
      onOne(footBack, { sink: 0.09, lean: 16, arms: backSwing }),
      jump(onOne({ hip: 30, knee: 70 }, { arms: forwardSwing, lean: 6 }, 55), 0.2, 0.5),
    ],
  },
  'ssc-single-leg-hurdle-hops': {
    camera: aside,
    works: ['calves', 'quads'],
    side: 'right',
    things: [0.4, 1, 1.6].map((x) => hurdle(x, 0.16)),
    frames: [
      onOne(footBack, { sink: 0.08, lean: 14, arms: backSwing }),
      jump(
        {
          ...tucked(forwardSwing),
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
    camera: ahead,
    works: ['calves', 'quads'],
    frames: [0, 1].map((other) => {
      const legs: Pair<Leg> = [
        { foot: [0, 0, 0.15], heel: 16 },
        { ankle: [0.05, 0.24, -0.16], toes: [1, -0.4, 0] },
      ]
      const mirrored: Pair<Leg> = [
        { ankle: [0.05, 0.24, 0.16], toes: [1, -0.4, 0] },
        { foot: [0, 0, -0.15], heel: 16 },
      ]
      return stand({
        legs: other ? mirrored : legs,
        sink: 0.13,
        lean: 22,
        shift: [0, 0, other ? 0.1 : -0.1],
        arms: other ? swap(running(0.6)) : running(0.6),
      })
    }),
  },
  'ssc-a-skip': {
    camera: aside,
    works: ['quads', 'calves'],
    frames: [
      jump(
        stand({
          legs: [
            { foot: [0, 0, 0.03], heel: 46 },
            { hip: 92, knee: 92, point: -12 },
          ],
          arms: running(),
        }),
        0.06,
      ),
      jump(
        stand({
          legs: [
            { hip: 92, knee: 92, point: -12 },
            { foot: [0.3, 0, -0.03], heel: 46 },
          ],
          arms: swap(running()),
        }),
        0.06,
      ),
    ],
  },
  'ssc-fast-skipping': {
    camera: aside,
    works: ['calves'],
    frames: [
      jump(
        stand({
          legs: [
            { foot: [0, 0, 0.03], heel: 40 },
            { hip: 48, knee: 74 },
          ],
          lean: 6,
          arms: running(0.6),
        }),
        0.04,
      ),
      jump(
        stand({
          legs: [
            { hip: 48, knee: 74 },
            { foot: [0.1, 0, -0.03], heel: 40 },
          ],
          lean: 6,
          arms: swap(running(0.6)),
        }),
        0.04,
      ),
    ],
  },
  'ssc-power-skips': {
    camera: aside,
    works: ['glutes', 'calves'],
    frames: [
      stand({
        legs: [{ foot: [0, 0, 0.03] }, { hip: 2, knee: 55, point: 20 }],
        sink: 0.05,
        lean: 8,
        arms: running(0.8),
      }),
      jump(
        onOne(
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
    camera: aside,
    works: ['glutes', 'calves'],
    frames: [
      stand({
        legs: [{ foot: [-0.3, 0, 0.03], heel: 52 }, kneeUp],
        lean: 12,
        shift: [0.24, 0, 0],
        sink: 0.01,
        arms: running(),
      }),
      stride({
        hips: [0.6, 1.12, 0],
        arms: running(1.1),
        legs: [
          { hip: -34, knee: 22, point: 45 },
          { hip: 74, knee: 66 },
        ],
      }),
    ],
  },
  'ssc-straight-leg-bounds': {
    camera: aside,
    works: ['hamstrings', 'glutes'],
    frames: [
      stride({
        hips: [0, 1, 0],
        lean: -4,
        legs: [
          { hip: 50, knee: 4, point: -14 },
          { hip: -22, knee: 4, point: 30 },
        ],
        arms: swap(running(0.9)),
      }),
      stride({
        hips: [0.5, 1, 0],
        lean: -4,
        legs: [
          { hip: -22, knee: 4, point: 30 },
          { hip: 50, knee: 4, point: -14 },
        ],
        arms: running(0.9),
      }),
    ],
  },
  'ssc-single-leg-bounding': {
    camera: aside,
    works: ['glutes', 'calves'],
    side: 'right',
    things: [arrow(...leaps(-0.2, 0.8, 0.2, 2))],
    frames: [
      stand({
        legs: [
          { foot: [-0.3, 0, 0.03], heel: 52 },
          { hip: 50, knee: 90 },
        ],
        lean: 12,
        shift: [0.24, 0, 0],
        sink: 0.01,
        arms: running(),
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
    camera: ahead,
    works: ['glutes', 'hips'],
    frames: [
      stand({
        legs: [{ foot: [0, 0, 0.5] }, { ankle: [-0.2, 0.22, 0.82], toes: [0.4, -0.6, 0.6] }],
        sink: 0.2,
        lean: 30,
        tilt: 8,
        arms: running(),
      }),
      stand({
        legs: [{ ankle: [-0.2, 0.22, -0.82], toes: [0.4, -0.6, -0.6] }, { foot: [0, 0, -0.5] }],
        sink: 0.2,
        lean: 30,
        tilt: -8,
        arms: swap(running()),
      }),
    ],
  },
}
