/** How far a mascot has come: the place of its tier. */
export type Stage = 0 | 1 | 2 | 3 | 4 | 5

/** Feathers on the head */
export const crownAt = (stage: Stage) => [0, 1, 3, 3, 3, 5][stage]!
