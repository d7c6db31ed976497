import { coachMoveById, type CoachMove } from '../demos/coach-moves'
import { matchCoachMove } from '../library/match-move'

/** How an exercise is done: by its name, or else by its number in the library. */
export const moveOf = (name: string, libraryId?: unknown): CoachMove | null =>
  matchCoachMove(name) ?? coachMoveById(typeof libraryId === 'string' ? libraryId : null)
