/** From where a move is seen. The figure looks to the right, or towards us. */
export const aside = { turn: 25, above: 8 }
export const slanted = { turn: 45, above: 8 }
export const ahead = { turn: 76, above: 8 }
export const lying = { turn: 18, above: 10 }
export const sideways = { turn: 0, above: 10 }
