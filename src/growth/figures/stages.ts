/** The index of a mascot's tier */
export type Stage = 0 | 1 | 2 | 3 | 4 | 5

/** The number of feathers on the head */
export const featherCountAt = (stage: Stage) => [0, 1, 3, 3, 3, 5][stage]!
