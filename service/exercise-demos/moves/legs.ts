import type { Pair, Leg } from '../body.ts'
import type { Move } from '../frame.ts'
import { between } from '../space.ts'
import {
  both,
  feet,
  hands,
  handsOnHips,
  hanging,
  mix,
  phases,
  running,
  stand,
  swap,
  wide,
} from '../stances.ts'
import { box, loop, wall } from '../things.ts'
import { barbell, barOnBack, dumbbellIn, dumbbells, kettlebell, kettlebells } from '../weights.ts'
import { ahead, aside, slanted } from './views.ts'

const reach = both({ swing: 126, elbow: 8 })
const squat = (more = {}) => stand({ legs: wide, sink: 0.46, lean: 40, arms: reach, ...more })

/** One foot in front, the other on its toes behind. */
const split = (front: number, back: number, heel = 52): Pair<Leg> => [
  { foot: [front, 0, 0.09], out: 2 },
  { foot: [back, 0, -0.09], heel, out: 0 },
]

const onBar = hands([-0.06, 0, 0.3], { onChest: true, elbow: [-0.8, -1, 0.1] })
const atChest = hands([0.2, -0.1, 0.05], { onChest: true, elbow: [0, -1, 0.35] })

/** Arms hanging straight down from a trunk that leans. */
const hang = (lean: number, more = 0) => both({ swing: lean + more, elbow: 4, aside: 4 })
const lunge = (front: number, back: number, more = {}) =>
  stand({ legs: split(front, back), sink: 0.3, ...more })
export const legs: Record<string, Move> = {
  'calf-raise': {
    camera: aside,
    works: ['calves'],
    frames: [0, 48].map((heel) => stand({ arms: handsOnHips, legs: feet(0.1, { heel }) })),
  },
  'bodyweight-squat': { camera: aside, works: ['quads', 'glutes'], frames: [stand({ legs: wide }), squat()] },
  'split-squat': {
    camera: aside,
    works: ['quads', 'glutes'],
    frames: [
      stand({ legs: split(0.36, -0.4, 35), arms: handsOnHips }),
      stand({ legs: split(0.36, -0.4), sink: 0.32, arms: handsOnHips }),
    ],
  },
  rdl: {
    camera: aside,
    works: ['hamstrings', 'glutes'],
    things: [barbell],
    frames: [
      stand({ arms: hang(0, 14) }),
      stand({ lean: 78, sink: 0.05, arms: hang(78, -3), head: { lean: -14 } }),
    ],
  },
  'goblet-squat': {
    camera: aside,
    works: ['quads', 'glutes'],
    things: [kettlebell([0, -1, 0])],
    frames: [stand({ legs: wide, arms: atChest }), squat({ arms: atChest, lean: 28 })],
  },
  'single-leg-calf-raise': {
    camera: aside,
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
    camera: aside,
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
    camera: ahead,
    works: ['hips'],
    things: [loop(0.15)],
    frames: [
      stand({ legs: feet(0.13), sink: 0.14, lean: 20, arms: atChest }),
      stand({ legs: feet(0.3), sink: 0.14, lean: 20, arms: atChest }),
    ],
  },
  'single-leg-rdl': {
    camera: aside,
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
    camera: aside,
    works: ['quads', 'glutes'],
    side: 'right',
    things: [box([0.42, 0, 0], [0.4, 0.36, 0.5])],
    frames: [
      stand({
        legs: [{ foot: [0.36, 0.36, 0.09] }, { foot: [-0.06, 0, -0.09], heel: 10 }],
        shift: [-0.08, 0, 0],
        lean: 14,
        arms: running(0.7),
      }),
      stand({
        legs: [{ foot: [0.36, 0.36, 0.06] }, { hip: 78, knee: 88 }],
        arms: swap(running(0.8)),
      }),
    ],
  },
  'box-squat': {
    camera: aside,
    works: ['quads', 'glutes'],
    things: [box([-0.42, 0, 0], [0.4, 0.4, 0.5])],
    frames: [stand({ legs: wide }), squat({ sink: 0.37, lean: 32, shift: [-0.1, 0, 0] })],
  },
  'back-squat': {
    camera: { turn: 38, above: 8 },
    works: ['quads', 'glutes'],
    things: [barOnBack],
    frames: [stand({ legs: wide, lean: 4, arms: onBar }), squat({ arms: onBar, lean: 38 })],
  },
  'forward-lunge': {
    camera: aside,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: [stand({ arms: handsOnHips }), lunge(0.78, 0, { arms: handsOnHips })],
  },
  deadlift: {
    camera: aside,
    works: ['hamstrings', 'glutes', 'back'],
    things: [barbell],
    frames: [
      stand({ legs: feet(0.11), lean: 64, sink: 0.36, arms: hands([0.16, 0.2, 0.2]), head: { lean: -24 } }),
      stand({ legs: feet(0.11), arms: hang(0, 14) }),
    ],
  },
  'lateral-lunge': {
    camera: ahead,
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
    camera: aside,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: [stand(), lunge(0, -0.78)],
  },
  'walking-lunge': {
    camera: aside,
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
    camera: aside,
    works: ['quads'],
    things: [wall(-0.13)],
    frames: [0.8, 0.5].map((height) => ({
      hips: [0, height, 0],
      legs: [{ foot: [0.42, 0, 0.09] }, { foot: [0.42, 0, -0.09] }],
      arms: both(hanging),
    })),
  },
  'step-down': {
    camera: slanted,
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
    camera: aside,
    works: ['glutes', 'hamstrings'],
    things: [kettlebell()],
    frames: [
      stand({ legs: wide, lean: 62, sink: 0.14, arms: both({ swing: 28, aside: -14 }), head: { lean: -20 } }),
      stand({ legs: wide, arms: both({ swing: 88, aside: -16 }) }),
    ],
  },
  'farmers-walk': {
    camera: aside,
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
    camera: aside,
    works: ['calves'],
    side: 'right',
    frames: [
      stand(),
      stand({
        legs: [{ foot: [0, 0, 0.02] }, { hip: 80, knee: 95 }],
        arms: both({ swing: 10, aside: 62 }),
      }),
    ],
  },
  'bent-knee-calf-hold': {
    camera: aside,
    works: ['calves'],
    frames: [
      stand({ arms: handsOnHips }),
      ...[0, 40, 30].map((heel) =>
        stand({ arms: handsOnHips, legs: feet(0.1, { heel }), sink: 0.13, lean: 10 }),
      ),
    ],
  },
  'standing-hip-abduction': {
    camera: ahead,
    works: ['hips'],
    side: 'right',
    frames: phases((out) =>
      stand({
        legs: [{ hip: 0, knee: 2, aside: mix(2, 42, out) }, { foot: [0, 0, -0.03] }],
        tilt: mix(0, -6, out),
        arms: handsOnHips,
      }),
    ),
  },
  'single-leg-squat': {
    camera: aside,
    works: ['quads', 'glutes'],
    side: 'right',
    frames: phases((down) =>
      stand({
        legs: [
          { foot: [0, 0, 0.02] },
          {
            ankle: between([0.16, 0.14, -0.09], [0.5, 0.3, -0.09], down),
            toes: between([1, 0, 0], [0.5, 1, 0], down),
            knee: [1, 1, 0],
          },
        ],
        sink: mix(0, 0.42, down),
        lean: mix(0, 36, down),
        arms: both({ swing: mix(20, 122, down), elbow: 8 }),
      }),
    ),
  },
}
