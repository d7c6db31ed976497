// At `turn` 0 a standing figure looks to the right, at 90 towards us.
export const NEAR_SIDE_VIEW = { turn: 25, above: 8 }
export const DIAGONAL_VIEW = { turn: 45, above: 8 }
export const NEAR_FRONT_VIEW = { turn: 76, above: 8 }
export const LYING_VIEW = { turn: 18, above: 10 }
export const SIDE_VIEW = { turn: 0, above: 10 }
