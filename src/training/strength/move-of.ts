import { coachMoveById, type CoachMove } from './coach-moves'
import { matchCoachMove } from './match-move'

/** How an exercise is done: by its name, or else by its number in the library. */
export const moveOf = (name: string, libraryId?: unknown): CoachMove | null =>
  matchCoachMove(name) ?? coachMoveById(typeof libraryId === 'string' ? libraryId : null)
