import type { Move } from '../frame.ts'
import { between, cos, sin } from '../space.ts'
import { both, hands, handsMove, hanging, mix, phases, sideLying, stand } from '../stances.ts'
import { box, mat } from '../things.ts'
import { ahead, aside } from './views.ts'

export const stretches: Record<string, Move> = {
  'scm-stretch': {
    camera: ahead,
    works: ['neck'],
    close: true,
    frames: phases((far) =>
      stand({
        head: { roll: mix(0, 48, far), tilt: mix(0, 24, far), lean: mix(0, -24, far) },
        arms: hands([0.12, -0.06, 0.02], { onChest: true, elbow: [0.3, -1, 1] }),
      }),
    ),
  },
  'upper-trap-stretch': {
    camera: ahead,
    works: ['nape'],
    close: true,
    frames: phases((far) =>
      stand({
        head: { tilt: mix(0, 32, far) },
        arms: [
          { hand: between([0.03, 0.36, -0.05], [0.03, 0.36, 0.1], far), onChest: true, elbow: [0.1, 0.6, 1] },
          { swing: 0, aside: 8 },
        ],
      }),
    ),
  },
  'front-delt-stretch': {
    camera: aside,
    works: ['shoulders', 'chest'],
    close: true,
    frames: phases((far) =>
      stand({
        lean: mix(0, 4, far),
        arms: handsMove([-0.16, -0.5, 0.02], [-0.44, -0.3, 0.02], far, [-0.4, 0, 1]),
      }),
    ),
  },
  'rear-delt-stretch': {
    camera: ahead,
    works: ['shoulders'],
    side: 'right',
    close: true,
    frames: phases((far) =>
      stand({
        arms: [
          { hand: between([0.42, -0.1, 0.1], [0.2, -0.06, -0.36], far), onChest: true, elbow: [1, 0, 0] },
          { hand: between([0.3, -0.3, -0.1], [0.3, -0.04, 0.03], far), onChest: true, elbow: [0.3, -1, 0.5] },
        ],
      }),
    ),
  },
  'chest-stretch': {
    camera: { turn: 62, above: 8 },
    works: ['chest', 'shoulders'],
    side: 'right',
    things: [box([-0.14, 0, 0.52], [0.12, 1.95, 0.14])],
    frames: phases((far) =>
      stand({
        legs: [{ foot: [mix(0, -0.12, far), 0, 0.1] }, { foot: [mix(0, 0.24, far), 0, -0.1] }],
        turn: mix(0, -22, far),
        spine: { roll: mix(0, -16, far) },
        arms: [{ hand: [-0.04, 1.68, 0.5], elbow: [-0.4, -1, 0.6] }, hanging],
      }),
    ),
  },
  'thoracic-open-book': {
    camera: { turn: -90, above: 68 },
    works: ['chest'],
    things: [mat([0.08, 0, 0.1], 1.5, 0.9)],
    frames: phases((open) =>
      sideLying({
        spine: { roll: mix(0, 78, open) },
        head: { tilt: mix(-14, 0, open) },
        legs: both({ hip: 86, knee: 88 }),
        arms: [
          { hand: [0.5, 0.12 + 0.48 * sin(180 * open), 0.54 * cos(180 * open)], elbow: [0.2, 0, 1] },
          { hand: [0.47, 0.05, mix(0.6, 0.74, open)], elbow: [0, 1, 0] },
        ],
      }),
    ),
  },
}
