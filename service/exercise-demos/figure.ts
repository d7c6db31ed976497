/*
 * Gives the body its flesh: from joints and directions it computes balls of various sizes, grouped
 * in rings, for the skin, the shoes, the hair and the muscles. Limbs are built along the line
 * between two joints, while trunk and head are built from offsets in the frames of pelvis, middle,
 * chest and head, so they turn with these. Nothing is projected here; the results are places in
 * space, in metres. The drawing code uses the parts one by one, and the silhouette joins the skins
 * and shoes for fitting the view, hatching the goal and testing.
 */
import type { ArmJoints, Body, LegJoints } from './body.ts'
import { ball, pointBeside, type Ball } from './outline.ts'
import { add, cross, inFrame, scale, subtract, unitVector, type Frame, type Vec } from './space.ts'

export type Rings = Ball[][]

export type Muscle =
  | 'quads'
  | 'hamstrings'
  | 'glutes'
  | 'calves'
  | 'shins'
  | 'hips'
  | 'abs'
  | 'waist'
  | 'back'
  | 'lats'
  | 'chest'
  | 'shoulders'
  | 'arms'
  | 'neck'
  | 'nape'

/** A muscle is hidden if its `facing` points well away from the viewer. */
export type Muscles = Partial<Record<Muscle, { rings: Rings; facing?: Vec }>>

/** The direction in which the front of a thigh or shank faces */
const front = (from: Vec, to: Vec, hinge: Vec): Vec => unitVector(cross(hinge, subtract(to, from)))

/**
 * The leg's sideways axis comes from the foot, not from the bend of the knee, because a straight
 * leg has no bend to measure. With toes [1, 0, 0] and instep [0, 1, 0] it is [0, 0, 1], and a
 * thigh pointing down then gets the front [1, 0, 0]. Toes and instep must not be parallel, nor may
 * the thigh or shank run along that axis, as the cross product would be zero.
 */
export function legShapes({ hip, knee, ankle, toes, instep, tips }: LegJoints) {
  const across = unitVector(cross(toes, instep))
  const thighFront = front(hip, knee, across)
  const shankFront = front(knee, ankle, across)
  // A share of 0 is the hip and 1 the knee; a negative one lies beyond the hip, which the hips and
  // glutes use to reach up into the trunk. A positive last value moves the ball to the front, a
  // negative one to the back.
  const thigh = (share: number, size: number, by = 0) => [
    ball(pointBeside(hip, knee, share, thighFront, by), size),
  ]
  const shank = (share: number, size: number, by = 0) => [
    ball(pointBeside(knee, ankle, share, shankFront, by), size),
  ]
  // Measured from the ankle along the foot's own directions, so the shoe tilts with the foot.
  const shoe = (ahead: number, up: number, size: number) =>
    ball(add(ankle, scale(toes, ahead), scale(instep, up)), size)
  // The order from hip to ankle matters: the drawing code cuts off the first two rings to leave
  // out the top of the thigh. The shank's balls are set back, most of all at 0.3, which forms the
  // calf.
  const skin: Rings = [
    thigh(0, 0.09),
    thigh(0.2, 0.087, 0.004),
    thigh(0.45, 0.078, 0.008),
    thigh(0.75, 0.063, 0.004),
    thigh(1, 0.053),
    shank(0.14, 0.053, -0.006),
    shank(0.3, 0.057, -0.014),
    shank(0.5, 0.049, -0.01),
    shank(0.75, 0.036, -0.002),
    shank(1, 0.033),
  ]
  // The sole is level because offset and radius add up: 0.045 + 0.035, 0.046 + 0.034 and 0.052 +
  // 0.028 all give 0.08 below the ankle. Whoever changes one number must change its partner, or
  // the shoe sinks or floats. The last ball also follows the direction of the tips, so the end of
  // the shoe can bend by itself.
  const shoes: Rings = [
    [shoe(-0.035, -0.045, 0.035), shoe(-0.03, -0.01, 0.038)],
    [shoe(0.05, -0.046, 0.034), shoe(0.03, -0.015, 0.037)],
    [shoe(0.12, -0.052, 0.028)],
    [ball(add(ankle, scale(toes, 0.122), scale(instep, -0.053), scale(tips, 0.044)), 0.025)],
  ]
  // Front and back muscles share the thigh's or shank's front, once as it is and once reversed.
  // The hips have no facing and are therefore drawn from whichever side one looks.
  const muscles: Muscles = {
    quads: {
      rings: [[...thigh(0.32, 0.042, 0.03), ...thigh(0.55, 0.045, 0.022), ...thigh(0.88, 0.03, 0.014)]],
      facing: thighFront,
    },
    hamstrings: {
      rings: [[...thigh(0.3, 0.04, -0.032), ...thigh(0.55, 0.042, -0.022), ...thigh(0.88, 0.026, -0.016)]],
      facing: scale(thighFront, -1),
    },
    hips: { rings: [[...thigh(-0.12, 0.05), ...thigh(0.12, 0.05), ...thigh(0.4, 0.028)]] },
    glutes: {
      rings: [[...thigh(-0.12, 0.046, -0.03), ...thigh(0.04, 0.054, -0.026)]],
      facing: scale(thighFront, -1),
    },
    calves: {
      rings: [[...shank(0.06, 0.022, -0.02), ...shank(0.28, 0.038, -0.024), ...shank(0.62, 0.02, -0.014)]],
      facing: scale(shankFront, -1),
    },
    shins: { rings: [[...shank(0.15, 0.024, 0.018), ...shank(0.8, 0.016, 0.01)]], facing: shankFront },
  }
  return { skin, shoe: shoes, muscles }
}

/**
 * No front is needed, as the balls sit right on the bones. The forearm starts at 0.25 because the
 * upper arm's last ball already covers the elbow, and the hand continues from the wrist along the
 * fingers. The muscles are thinner than the skin around them, so dark edges remain visible.
 */
export function armShapes({ shoulder, elbow, wrist, fingers }: ArmJoints) {
  const upper = (share: number, size: number) => [ball(pointBeside(shoulder, elbow, share), size)]
  const lower = (share: number, size: number) => [ball(pointBeside(elbow, wrist, share), size)]
  const hand = (ahead: number, size: number) => [ball(add(wrist, scale(fingers, ahead)), size)]
  const skin: Rings = [
    upper(0, 0.052),
    upper(0.2, 0.054),
    upper(0.55, 0.045),
    upper(1, 0.037),
    lower(0.25, 0.04),
    lower(0.6, 0.033),
    lower(1, 0.026),
    hand(0.04, 0.033),
    hand(0.085, 0.029),
  ]
  const muscles: Muscles = {
    shoulders: { rings: [[...upper(0, 0.036), ...upper(0.34, 0.028)]] },
    arms: { rings: [[...upper(0.4, 0.03), ...upper(0.85, 0.022)]] },
  }
  return { skin, muscles }
}

export function trunkShapes({ hips, waist, neck, pelvis, middle, chest }: Body) {
  // Two balls, one on either side of the middle, give the trunk its width, which is the half
  // distance plus the radius: 0.168 at the hips, 0.131 at the waist and 0.183 at the chest.
  const ring = (centre: Vec, frame: Frame, ahead: number, half: number, size: number): Ball[] => [
    ball(add(centre, inFrame(frame, [ahead, 0, half])), size),
    ball(add(centre, inFrame(frame, [ahead, 0, -half])), size),
  ]
  const at = (centre: Vec, frame: Frame, offset: Vec) => add(centre, inFrame(frame, offset))
  const ribs = pointBeside(waist, neck, 0.55)
  // From the bottom up, each height uses the frame of its own section, so the trunk can bend or
  // twist between them.
  const skin: Rings = [
    ring(at(hips, pelvis, [0, -0.02, 0]), pelvis, -0.014, 0.072, 0.094),
    ring(hips, pelvis, -0.02, 0.068, 0.1),
    ring(at(hips, pelvis, [0, 0.08, 0]), pelvis, -0.004, 0.055, 0.09),
    ring(waist, middle, 0.002, 0.05, 0.081),
    ring(at(waist, middle, [0, 0.09, 0]), middle, 0.002, 0.06, 0.088),
    ring(ribs, chest, 0.006, 0.075, 0.098),
    ring(at(neck, chest, [0, -0.09, 0]), chest, 0, 0.1, 0.083),
    ring(at(neck, chest, [0, -0.045, 0]), chest, -0.005, 0.12, 0.054),
    ring(neck, chest, -0.01, 0.04, 0.047),
  ]
  // The abs are hidden according to the pelvis, but back, lats and chest according to the chest,
  // so in a twisted pose they can appear and vanish separately.
  const muscles: Muscles = {
    abs: {
      rings: [
        [
          ball(at(hips, pelvis, [0.04, 0.05, 0]), 0.036),
          ball(at(waist, middle, [0.044, 0.02, 0]), 0.036),
          ball(at(waist, middle, [0.05, 0.12, 0]), 0.04),
        ],
      ],
      facing: pelvis.forward,
    },
    waist: {
      rings: [[ball(at(hips, pelvis, [0, 0.07, 0]), 0.045), ball(at(waist, middle, [0, 0.09, 0]), 0.05)]],
    },
    back: {
      rings: [
        [
          ball(at(hips, pelvis, [-0.055, 0.07, 0]), 0.03),
          ball(at(waist, middle, [-0.04, 0.03, 0]), 0.03),
          ball(at(ribs, chest, [-0.05, 0.02, 0]), 0.036),
        ],
      ],
      facing: scale(chest.forward, -1),
    },
    lats: {
      rings: [
        [
          ...ring(at(neck, chest, [0, -0.12, 0]), chest, -0.035, 0.08, 0.045),
          ball(at(waist, middle, [-0.03, 0.05, 0]), 0.035),
        ],
      ],
      facing: scale(chest.forward, -1),
    },
    chest: {
      rings: [ring(at(neck, chest, [0, -0.14, 0]), chest, 0.042, 0.06, 0.048)],
      facing: chest.forward,
    },
  }
  return { skin, muscles }
}

export function headShapes({ neck, chest, head, hair }: Body) {
  const at = (ahead: number, up: number, aside = 0): Vec => add(neck, inFrame(head, [ahead, up, aside]))
  // Shares its origin with the function above but follows the chest. The throat and the neck
  // muscles take points from both, and so they stretch when the head moves against the chest.
  const below = (ahead: number, up: number, aside: number): Vec =>
    add(neck, inFrame(chest, [ahead, up, aside]))
  const tie = at(-0.07, 0.2)
  const tail = (back: number, down: number, size: number): Ball[] => {
    // The hair hangs in its own direction, yet never below the ground: for a ball of radius 0.027
    // whose centre would be at height 0.01, the centre is raised to 0.027.
    const [x, y, z] = add(tie, scale(head.forward, -back), scale(hair, down))
    return [ball([x, Math.max(y, size), z], size)]
  }
  const throat: Rings = [[ball(below(0, -0.03, 0), 0.056)], [ball(at(0.012, 0.08), 0.048)]]
  const skull: Rings = [
    [ball(at(-0.004, 0.17), 0.084), ball(at(0.016, 0.155), 0.08), ball(at(0.045, 0.085), 0.04)],
    [ball(tie, 0.03)],
    tail(0.035, -0.004, 0.027),
    tail(0.066, 0.014, 0.027),
    tail(0.084, 0.046, 0.026),
    tail(0.09, 0.085, 0.02),
    tail(0.088, 0.135, 0.009),
  ]
  const face: Rings = [[ball(at(0.05, 0.155), 0.05), ball(at(0.054, 0.1), 0.033)]]
  // On the left side, which is stretched when the head leans to the right
  const muscles: Muscles = {
    neck: { rings: [[ball(below(0.04, -0.03, -0.02), 0.014), ball(at(0.01, 0.07, -0.036), 0.018)]] },
    nape: {
      rings: [
        [ball(at(0, 0.075, -0.04), 0.016)],
        [ball(below(0, 0, -0.055), 0.022)],
        [ball(below(-0.005, -0.025, -0.14), 0.02)],
      ],
    },
  }
  return { throat, skull, face, muscles }
}

/** Everything that belongs to the body's outline. */
export function silhouette(body: Body): Rings[] {
  // Face and muscles are left out, as they are only painted onto the skin.
  const { throat, skull } = headShapes(body)
  const legs = body.legs.map(legShapes).flatMap(({ skin, shoe }) => [skin, shoe])
  return [...legs, ...body.arms.map((arm) => armShapes(arm).skin), trunkShapes(body).skin, throat, skull]
}
