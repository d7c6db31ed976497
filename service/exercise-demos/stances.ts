import {
  anklePlace,
  bodyOf,
  centreOfMass,
  measures,
  type Arm,
  type FreeArm,
  type Leg,
  type Pair,
  type PlacedArm,
  type PlacedLeg,
  type Pose,
  type StandingLeg,
} from './body.ts'
import {
  add,
  cosOfDegrees,
  pointBetween,
  rotatedFrame,
  scale,
  sinOfDegrees,
  subtract,
  type Rotation,
  type Vec,
} from './space.ts'

export const sameOnBothSides = <T>(one: T): Pair<T> => [one, one]

const mirror = ([x, y, z]: Vec): Vec => [x, y, -z]

/** Both hands at mirrored points; `place` is that of the right hand. */
export const mirroredHands = (place: Vec, rest: Partial<PlacedArm> = {}): Pair<PlacedArm> => [
  { ...rest, hand: place },
  { ...rest, hand: mirror(place) },
]

export const feetApart = (apart = 0.1, rest: Partial<StandingLeg> = {}): Pair<StandingLeg> => [
  { out: 6, ...rest, foot: [0, 0, apart] },
  { out: 6, ...rest, foot: [0, 0, -apart] },
]

export const wideStance = feetApart(0.13, { out: 16 })

export const hangingArm: FreeArm = { swing: 4, elbow: 14, aside: 9 }
const onHips: PlacedArm = { hand: [0.07, -0.42, 0.155], onChest: true, elbow: [-0.5, 0, 1] }
export const handsOnHips = mirroredHands(onHips.hand, onHips)
/** The right arm in front and the left one behind, as in running */
export const runningArms = (much = 1): Pair<FreeArm> => [
  { swing: 42 * much, elbow: 95, inward: 15 },
  { swing: -48 * much, elbow: 85, aside: 8 },
]
export const swapSides = <T>([right, left]: Pair<T>): Pair<T> => [left, right]

export interface Standing extends Rotation {
  legs?: Pair<Leg>
  arms?: Pair<Arm>
  spine?: Rotation
  head?: Rotation
  /** By how much the hips are lower than on straight legs */
  sink?: number
  /** Moves the hips away from where the weight is balanced */
  shift?: Vec
}

const stands = (leg: Leg): leg is StandingLeg => 'foot' in leg

/** Standing on one or both feet, balanced unless `shift` is given */
export function stand(how: Standing = {}): Pose {
  const {
    legs = feetApart(),
    arms = sameOnBothSides(hangingArm),
    sink = 0.004,
    shift = [0, 0, 0],
    spine,
    head,
    ...bearing
  } = how
  const pelvis = rotatedFrame(bearing)
  const lean = (bearing.lean ?? 0) + (spine?.lean ?? 0)
  const standing = legs.flatMap((leg, index) => {
    if (!stands(leg)) return []
    const side = index ? -1 : 1
    const fromHips = scale(pelvis.right, measures.hipsHalf * side)
    return [{ foot: leg.foot, ankle: anklePlace(leg, side).ankle, fromHips, heel: leg.heel ?? 0 }]
  })
  const support = scale(
    add(...standing.map(({ foot, heel }) => add(foot, [heel > 15 ? measures.ball : 0.05, 0, 0]))),
    1 / standing.length,
  )
  const height = ([x, , z]: Vec) =>
    Math.min(
      ...standing.map(({ ankle, fromHips }) => {
        const aside = Math.hypot(x + fromHips[0] - ankle[0], z + fromHips[2] - ankle[2])
        const reach = measures.thigh + measures.shank
        return ankle[1] - fromHips[1] + Math.sqrt(Math.max(reach ** 2 - aside ** 2, 0))
      }),
    ) - sink
  let hips = support
  const pose = (at: Vec): Pose => ({
    ...bearing,
    hips: [at[0], height(at), at[2]],
    spine,
    head: head ?? { lean: -lean * 0.5 },
    arms,
    legs,
  })
  for (let round = 0; round < 12; round += 1) {
    const [x, , z] = subtract(support, centreOfMass(bodyOf(pose(hips))))
    hips = add(hips, [x * 0.8, 0, z * 0.8])
  }
  return pose(add(hips, shift))
}

/** The same pose elsewhere, such as in the air or on a box. Hands at a fixed point stay there. */
export function movedPose(pose: Pose, by: Vec): Pose {
  const carry = (leg: Leg): Leg => {
    if (stands(leg)) return { ...leg, foot: add(leg.foot, by) }
    return 'ankle' in leg ? { ...leg, ankle: add(leg.ankle, by) } : leg
  }
  return { ...pose, hips: add(pose.hips, by), legs: [carry(pose.legs[0]), carry(pose.legs[1])] }
}

/** The same pose in the air, with flying hair */
export function jumpingPose(pose: Pose, height: number, ahead = 0, aside = 0): Pose {
  const { legs, ...rest } = movedPose(pose, [ahead, height, aside])
  const free = (leg: Leg): Leg => (stands(leg) ? { ...leg, inAir: true } : leg)
  return { ...rest, legs: [free(legs[0]), free(legs[1])], hair: [-0.4 * Math.sign(ahead), 0.8, 0] }
}

interface Lying extends Rotation {
  spine?: Rotation
  head?: Rotation
  arms: Pair<Arm>
}

const toShoulders = 0.455

/** A straight body from the toes to the shoulders, face down; `shoulders` is their height. */
export function plank({ shoulders, legs, ...rest }: { shoulders: number; legs?: Pair<Leg> } & Lying): Pose {
  const toes = feetApart(0.07, { heel: 78, out: 0 })
  const { ankle } = anklePlace(toes[0], 1)
  const leg = measures.thigh + measures.shank - 0.003
  const rise = (Math.asin((shoulders - ankle[1]) / (leg + toShoulders)) * 180) / Math.PI
  const hips = add(ankle, [leg * cosOfDegrees(rise), leg * sinOfDegrees(rise), -ankle[2]])
  const lean = 90 - rise
  return { hips, lean, legs: legs ?? toes, head: { lean: -12 }, ...rest }
}

/** On the back, head to the left, the shoulders above the origin; `height` is that of the hips. */
export function supine({
  height = 0.115,
  shoulders = 0.11,
  legs,
  ...rest
}: { height?: number; shoulders?: number; legs: Pair<Leg> } & Lying): Pose {
  const rise = (Math.asin((height - shoulders) / toShoulders) * 180) / Math.PI
  return {
    hips: [toShoulders * cosOfDegrees(rise), height, 0],
    lean: -90 - rise,
    head: { lean: rise },
    legs,
    ...rest,
  }
}

/** Knees on the ground, at the origin. */
export const kneeling = (apart = 0.09, tucked = false): Pair<PlacedLeg> => {
  const shin = (side: number): PlacedLeg => ({
    ankle: [-0.415, tucked ? 0.16 : 0.06, apart * side],
    toes: tucked ? [0.2, -1, 0] : [-1, -0.12, 0],
    knee: [1, -0.6, 0],
  })
  return [shin(1), shin(-1)]
}

/** Where a pose has its hands, so that another pose can keep them there */
export const handsOf = (pose: Pose): Pair<PlacedArm> => {
  const [right, left] = bodyOf(pose).arms.map(({ wrist, fingers }) => ({ hand: wrist, flat: fingers }))
  return [right!, left!]
}

/** Propped on the left arm, chest towards us, head to the right */
export function sidePlank({
  arm = 'elbow',
  top = onHips,
  lower = 0,
  ...rest
}: {
  arm?: 'elbow' | 'hand'
  top?: Arm
  /** How much lower the shoulders are because the chest is turned */
  lower?: number
  legs?: Pair<Leg>
  spine?: Rotation
  head?: Rotation
  roll?: number
} = {}): Pose {
  const shoulders = (arm === 'elbow' ? 0.317 : 0.56) + measures.shouldersHalf * 0.95 - lower
  const ankles = 0.125
  const leg = measures.thigh + measures.shank
  const rise = (Math.asin((shoulders - ankles) / (leg + toShoulders)) * 180) / Math.PI
  return {
    hips: [leg * cosOfDegrees(rise), ankles + leg * sinOfDegrees(rise), 0],
    lean: 90 - rise,
    roll: 90,
    legs: sameOnBothSides({ hip: 0, aside: -4 }),
    arms: [top, { prop: arm, flat: [0.5, 0, 1] }],
    ...rest,
  }
}

/** Lying on the left side, chest towards us, head to the right */
export const sideLying = (rest: Omit<Pose, 'hips'>): Pose => ({
  hips: [0, 0.165, 0],
  lean: 87,
  roll: 90,
  ...rest,
})

/** Four frames: at the start, halfway, at the goal, and on the way back */
export const framesOfMove = (at: (share: number) => Pose): Pose[] => [0, 0.5, 1, 0.45].map(at)
export const interpolate = (from: number, to: number, share: number) => from + (to - from) * share
/** Both hands on their way between two points, measured from the middle of the shoulders */
export const handsBetween = (from: Vec, to: Vec, share: number, elbow?: Vec) =>
  mirroredHands(pointBetween(from, to, share), { onChest: true, elbow })
