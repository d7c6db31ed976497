import type { Pair, Leg, Arm, Pose } from '../body.ts'
import { both, feet, stand, type Standing } from '../stances.ts'

export const backSwing: Pair<Arm> = both({ swing: -48, elbow: 8, aside: 6 })
const upSwing: Pair<Arm> = both({ swing: 158, elbow: 14 })
export const forwardSwing: Pair<Arm> = both({ swing: 100, elbow: 20 })
export const bentArms: Pair<Arm> = both({ swing: 12, elbow: 88, aside: 8 })
export const crouch = (how: Standing = {}) =>
  stand({ legs: feet(0.11), sink: 0.24, lean: 38, arms: backSwing, ...how })

/** Stretched from the toes to the head, as when leaving the ground */
export const stretched = (how: Standing = {}) =>
  stand({ legs: feet(0.09, { heel: 62 }), arms: upSwing, ...how })
export const tucked = (arms: Pair<Arm> = forwardSwing, hip = 92, knee = 105): Pose => ({
  ...stand({ lean: 14 }),
  hips: [0, 0.5, 0],
  arms,
  legs: both({ hip, knee, point: 10 }),
})

/** Standing on the right leg, the other lifted. */
export const onOne = (lifted: Leg, how: Standing = {}, heel = 0) =>
  stand({ legs: [{ foot: [0, 0, 0.02], heel }, lifted], ...how })
export const kneeUp: Leg = { hip: 72, knee: 90, point: -5 }
export const footBack: Leg = { hip: 8, knee: 62, point: 20 }
