import { coachMoveById, type CoachMove } from './coach-moves'
import { matchCoachMove } from './match-move'

/** The move that shows an exercise, found by its name or else by its id in the library */
export const coachMoveOf = (name: string, libraryId?: unknown): CoachMove | null =>
  matchCoachMove(name) ?? coachMoveById(typeof libraryId === 'string' ? libraryId : null)
