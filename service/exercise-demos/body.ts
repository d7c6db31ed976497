import {
  add,
  cosOfDegrees,
  cross,
  distance,
  dot,
  inFrame,
  pointBetween,
  rotate,
  rotatedFrame,
  scale,
  subtract,
  unitVector,
  upright,
  type Frame,
  type Rotation,
  type Vec,
} from './space.ts'

export const measures = {
  thigh: 0.42,
  shank: 0.42,
  /** From the sole to the ankle */
  ankle: 0.08,
  /** From below the ankle to the ball of the foot, on which the foot turns when the heel is lifted */
  ball: 0.13,
  upperArm: 0.28,
  forearm: 0.25,
  /** From the wrist to what the hand holds */
  grip: 0.07,
  hipsHalf: 0.085,
  shouldersHalf: 0.165,
}

/** Right, then left. */
export type Pair<T> = readonly [T, T]

/** A leg given by the position of its foot. `foot` is the point below the ankle when the foot is flat. */
export interface StandingLeg {
  foot: Vec
  /** Degrees by which the heel is lifted, on the ball of the foot; below zero the toes are lifted */
  heel?: number
  /** Degrees by which the toes point outward */
  out?: number
  /** The direction of the knee; by default between those of the toes and the pelvis */
  knee?: Vec
  /** Off the ground, so that nothing bends the toes */
  inAir?: boolean
}
/** A leg given by its angles, in degrees. With all of them 0 it is straight, in line with the trunk. */
interface FreeLeg {
  hip: number
  knee?: number
  aside?: number
  /** How far the toes are pointed; below zero they are pulled up */
  point?: number
  /** How far knee and toes turn outward */
  open?: number
}
/** A leg whose ankle is at a given point, such as a kneeling one. */
export interface PlacedLeg {
  ankle: Vec
  toes: Vec
  /** The direction of the knee; by default that of the pelvis */
  knee?: Vec
}
export type Leg = StandingLeg | FreeLeg | PlacedLeg

/** An arm whose hand is at a given point. */
export interface PlacedArm {
  hand: Vec
  /** `hand` is measured from the middle of the shoulders, in the chest's own directions */
  onChest?: boolean
  /** The direction of the elbow, relative to the chest: forward, up and outward */
  elbow?: Vec
  /** Where the fingers point, if the palm lies flat */
  flat?: Vec
}
/** An arm given by its angles, in degrees. With all of them 0 it is straight, along the trunk. */
export interface FreeArm {
  swing: number
  aside?: number
  elbow?: number
  /** How far the forearm turns inward around the upper arm */
  inward?: number
}
/** An arm that props the body up, with its hand or elbow straight below the shoulder */
interface ProppedArm {
  prop: 'hand' | 'elbow'
  /** Where the fingers point */
  flat?: Vec
}
export type Arm = PlacedArm | FreeArm | ProppedArm

export interface Pose extends Rotation {
  hips: Vec
  /** The chest relative to the pelvis */
  spine?: Rotation
  /** The head relative to the chest */
  head?: Rotation
  arms: Pair<Arm>
  legs: Pair<Leg>
  /** Where the ponytail points; by default down */
  hair?: Vec
}

export interface LegJoints {
  hip: Vec
  knee: Vec
  ankle: Vec
  /** Two directions: towards the toes, and away from the sole */
  toes: Vec
  instep: Vec
  /** The ball of the foot, and the direction of the toes beyond it */
  ball: Vec
  tips: Vec
}
type BentLeg = Omit<LegJoints, 'ball' | 'tips'>

export interface ArmJoints {
  shoulder: Vec
  elbow: Vec
  wrist: Vec
  /** The direction in which they point */
  fingers: Vec
  grip: Vec
}
export interface Body {
  hips: Vec
  waist: Vec
  neck: Vec
  pelvis: Frame
  middle: Frame
  chest: Frame
  head: Frame
  legs: Pair<LegJoints>
  arms: Pair<ArmJoints>
  hair: Vec
}

const sides = [1, -1] as const
const bothSides = <T>(make: (side: 1 | -1, index: 0 | 1) => T): Pair<T> => [
  make(sides[0], 0),
  make(sides[1], 1),
]

/** The knee or elbow of a limb between two points. If these are too far apart, the limb is straight. */
function joint(from: Vec, to: Vec, upper: number, lower: number, towards: Vec): Vec {
  const reach = Math.min(distance(from, to), (upper + lower) * 0.9995)
  const along = unitVector(subtract(to, from))
  const aside = unitVector(subtract(towards, scale(along, dot(towards, along))))
  const share = (upper ** 2 - lower ** 2 + reach ** 2) / (2 * reach)
  return add(from, scale(along, share), scale(aside, Math.sqrt(Math.max(upper ** 2 - share ** 2, 0))))
}

export function anklePlace({ foot, heel = 0, out = 0 }: StandingLeg, side: 1 | -1) {
  const ahead = rotate(upright.forward, upright.up, -out * side)
  const across = rotate(upright.right, upright.up, -out * side)
  const toes = rotate(ahead, across, -heel)
  const instep = rotate(upright.up, across, -heel)
  const pivot = heel > 0 ? measures.ball : -0.04
  const sole = add(foot, scale(ahead, pivot), scale(toes, -pivot))
  return { ankle: add(sole, scale(instep, measures.ankle)), toes, instep, ahead }
}

function standingLeg(leg: StandingLeg, hip: Vec, pelvis: Frame, side: 1 | -1): BentLeg {
  const { ankle, toes, instep, ahead } = anklePlace(leg, side)
  const towards = leg.knee ?? add(ahead, scale(pelvis.forward, 0.6))
  const knee = joint(hip, ankle, measures.thigh, measures.shank, towards)
  return { hip, knee, ankle, toes, instep }
}

function placedLeg({ ankle, toes, knee: towards }: PlacedLeg, hip: Vec, pelvis: Frame): BentLeg {
  const bend = towards ?? pelvis.forward
  const knee = joint(hip, ankle, measures.thigh, measures.shank, bend)
  const hinge = cross(subtract(ankle, hip), bend)
  return { hip, knee, ankle, toes: unitVector(toes), instep: unitVector(cross(hinge, toes)) }
}

function freeLeg(leg: FreeLeg, hip: Vec, pelvis: Frame, side: 1 | -1): BentLeg {
  const { hip: lift, knee: bend = 0, aside = 0, point = 0, open = 0 } = leg
  const place = (v: Vec) => {
    const opened = rotate(v, upright.up, -open * side)
    const lifted = rotate(opened, upright.right, lift)
    return inFrame(pelvis, rotate(lifted, upright.forward, -aside * side))
  }
  const thigh = place([0, -1, 0])
  const hinge = place([0, 0, 1])
  const shank = rotate(thigh, hinge, -bend)
  const knee = add(hip, scale(thigh, measures.thigh))
  const toes = rotate(rotate(shank, hinge, 90), hinge, -point)
  const instep = rotate(scale(shank, -1), hinge, -point)
  return { hip, knee, ankle: add(knee, scale(shank, measures.shank)), toes, instep }
}

function placedArm(arm: PlacedArm, shoulder: Vec, middle: Vec, chest: Frame, side: 1 | -1): ArmJoints {
  const target = arm.onChest ? add(middle, inFrame(chest, arm.hand)) : arm.hand
  const [front, up, out] = arm.elbow ?? [-0.5, -0.6, 0.5]
  const towards = inFrame(chest, [front, up, out * side])
  if (arm.flat) {
    const fingers = unitVector(arm.flat)
    const elbow = joint(shoulder, target, measures.upperArm, measures.forearm, towards)
    return { shoulder, elbow, wrist: target, fingers, grip: target }
  }
  const { upperArm, forearm, grip } = measures
  const elbow = joint(shoulder, target, upperArm, forearm + grip, towards)
  const fingers = unitVector(subtract(target, elbow))
  return { shoulder, elbow, wrist: add(elbow, scale(fingers, forearm)), fingers, grip: target }
}

function freeArm(arm: FreeArm, shoulder: Vec, chest: Frame, side: 1 | -1): ArmJoints {
  const { swing, aside = 0, elbow: bend = 0, inward = 0 } = arm
  const place = (v: Vec) => {
    const turned = rotate(v, upright.up, inward * side)
    const raised = rotate(turned, upright.forward, -aside * side)
    return inFrame(chest, rotate(raised, upright.right, swing))
  }
  const upper = place([0, -1, 0])
  const fingers = rotate(upper, place([0, 0, 1]), bend)
  const elbow = add(shoulder, scale(upper, measures.upperArm))
  const wrist = add(elbow, scale(fingers, measures.forearm))
  return { shoulder, elbow, wrist, fingers, grip: add(wrist, scale(fingers, measures.grip)) }
}

const bendsToes = (leg: Leg) => 'foot' in leg && (leg.heel ?? 0) > 0 && !leg.inAir

function bentLeg(leg: Leg, hip: Vec, pelvis: Frame, side: 1 | -1): BentLeg {
  if ('foot' in leg) return standingLeg(leg, hip, pelvis, side)
  return 'ankle' in leg ? placedLeg(leg, hip, pelvis) : freeLeg(leg, hip, pelvis, side)
}

function proppedArm({ prop, flat = [1, 0, 0] }: ProppedArm, shoulder: Vec): ArmJoints {
  const [x, , z] = shoulder
  const fingers = unitVector(flat)
  const wrist =
    prop === 'hand' ? ([x, 0.045, z] as const) : add([x, 0.035, z], scale(fingers, measures.forearm))
  const elbow = joint(shoulder, wrist, measures.upperArm, measures.forearm, [-0.3, -1, 0])
  return { shoulder, elbow, wrist, fingers, grip: wrist }
}

/** How far a shoulder rises with its arm */
function shrug(arm: Arm, neck: Vec, chest: Frame) {
  if ('prop' in arm) return 0
  if (!('hand' in arm)) return Math.max(0, -cosOfDegrees(arm.swing) * cosOfDegrees(arm.aside ?? 0)) * 0.05
  const way = arm.onChest ? arm.hand[1] : dot(subtract(arm.hand, neck), chest.up)
  return Math.min(Math.max(way / 0.55, 0), 1) * 0.05
}

export function bodyOf(pose: Pose): Body {
  const pelvis = rotatedFrame(pose)
  const { roll = 0, lean = 0, tilt = 0, turn = 0 } = pose.spine ?? {}
  const middle = rotatedFrame({ roll: roll / 2, lean: lean / 2, tilt: tilt / 2, turn: turn / 2 }, pelvis)
  const chest = rotatedFrame(pose.spine ?? {}, pelvis)
  const head = rotatedFrame(pose.head ?? {}, chest)

  const waist = add(pose.hips, scale(pelvis.up, 0.13))
  const ribs = add(waist, scale(middle.up, 0.12))
  const neck = add(ribs, scale(chest.up, 0.25))
  const middleOfShoulders = add(neck, scale(chest.up, -0.045))

  return {
    hips: pose.hips,
    waist,
    neck,
    pelvis,
    middle,
    chest,
    head,
    hair: pose.hair ?? [0, -1, 0],
    legs: bothSides((side, index) => {
      const leg = pose.legs[index]
      const hip = add(pose.hips, scale(pelvis.right, measures.hipsHalf * side))
      const joints = bentLeg(leg, hip, pelvis, side)
      const { ankle, toes, instep } = joints
      const ball = add(ankle, scale(toes, measures.ball), scale(instep, -measures.ankle))
      return { ...joints, ball, tips: bendsToes(leg) ? unitVector([toes[0], 0, toes[2]]) : toes }
    }),
    arms: bothSides((side, index) => {
      const arm = pose.arms[index]
      const shoulder = add(
        middleOfShoulders,
        scale(chest.right, measures.shouldersHalf * side),
        scale(chest.up, shrug(arm, neck, chest)),
      )
      if ('prop' in arm) return proppedArm(arm, shoulder)
      return 'hand' in arm
        ? placedArm(arm, shoulder, middleOfShoulders, chest, side)
        : freeArm(arm, shoulder, chest, side)
    }),
  }
}

/** Where the body's weight acts. */
export function centreOfMass(body: Body): Vec {
  const parts: [share: number, place: Vec][] = [
    [0.5, pointBetween(body.hips, body.neck)],
    [0.08, add(body.neck, scale(body.head.up, 0.15))],
    ...body.legs.flatMap(({ hip, knee, ankle }): [number, Vec][] => [
      [0.1, pointBetween(hip, knee, 0.43)],
      [0.06, pointBetween(knee, ankle, 0.55)],
    ]),
    ...body.arms.flatMap(({ shoulder, elbow, wrist }): [number, Vec][] => [
      [0.027, pointBetween(shoulder, elbow)],
      [0.023, pointBetween(elbow, wrist, 0.6)],
    ]),
  ]
  return add(...parts.map(([share, place]) => scale(place, share)))
}
