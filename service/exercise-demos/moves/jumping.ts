/*
 * Supplies the arm swings, lifted legs and whole-body poses that the hop and jump demos combine.
 * Builders spread the caller's settings last, so any default can be replaced.
 */
import type { Pair, Leg, Arm, Pose } from '../body.ts'
import { feetApart, sameOnBothSides, stand, type Standing } from '../stances.ts'

export const backSwing: Pair<Arm> = sameOnBothSides({ swing: -48, elbow: 8, aside: 6 })
const upSwing: Pair<Arm> = sameOnBothSides({ swing: 158, elbow: 14 })
export const forwardSwing: Pair<Arm> = sameOnBothSides({ swing: 100, elbow: 20 })
export const bentArms: Pair<Arm> = sameOnBothSides({ swing: 12, elbow: 88, aside: 8 })
export const crouchedPose = (how: Standing = {}) =>
  stand({ legs: feetApart(0.11), sink: 0.24, lean: 38, arms: backSwing, ...how })

/** Stretched from the toes to the head, as when leaving the ground */
export const stretchedPose = (how: Standing = {}) =>
  stand({ legs: feetApart(0.09, { heel: 62 }), arms: upSwing, ...how })
/**
 * Sets the hips itself and gives the legs as angles, since no foot is planted. Callers pass
 * smaller angles for low hurdles (42 and 62) and larger ones for tuck jumps (122 and 118).
 */
export const tuckedPose = (arms: Pair<Arm> = forwardSwing, hip = 92, knee = 105): Pose => ({
  ...stand({ lean: 14 }),
  hips: [0, 0.5, 0],
  arms,
  legs: sameOnBothSides({ hip, knee, point: 10 }),
})

/** Standing on the right leg, the other lifted. */
export const onOneLeg = (lifted: Leg, how: Standing = {}, heel = 0) =>
  stand({ legs: [{ foot: [0, 0, 0.02], heel }, lifted], ...how })
export const kneeUp: Leg = { hip: 72, knee: 90, point: -5 }
export const footBack: Leg = { hip: 8, knee: 62, point: 20 }
