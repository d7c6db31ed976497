// A standing figure faces the right edge of the picture at `turn` 0, and the viewer at 90.
export const NEAR_SIDE_VIEW = { turn: 25, above: 8 }
export const DIAGONAL_VIEW = { turn: 45, above: 8 }
export const NEAR_FRONT_VIEW = { turn: 76, above: 8 }
export const LYING_VIEW = { turn: 18, above: 10 }
export const SIDE_VIEW = { turn: 0, above: 10 }
