import { isRun, joinedPieces, type Activity } from '../runs/activity.ts'
import { FASTEST_RUN, type Piece } from '../runs/outing.ts'

/** The part of a recording that was run on foot, because some runners only stop their watch after the drive home */

const MIN_DRIVEN_SECONDS = 60
/** This share of the time without movement counts as driving, because cars stop at traffic lights. */
const STANDING = 0.1

const isTooFast = ({ metres, seconds }: Piece) => metres > seconds * FASTEST_RUN

/** The index of the first piece of the drive at the end; the number of pieces if there was no drive */
function driveStart(pieces: readonly Piece[]): number {
  let [lead, most, end] = [0, MIN_DRIVEN_SECONDS, pieces.length]
  for (let index = pieces.length - 1; index >= 0; index--) {
    const { metres, seconds } = pieces[index]!
    lead += isTooFast(pieces[index]!) ? seconds : metres ? -seconds : STANDING * seconds
    if (lead > most) [most, end] = [lead, index]
  }
  return end
}

/** Leaves out the drive after a run, and pieces without movement. */
export function piecesOnFoot(activity: Activity): Piece[] {
  const pieces = joinedPieces(activity.outings)
  return (isRun(activity) ? pieces.slice(0, driveStart(pieces)) : pieces).filter(
    ({ metres, seconds }) => metres && seconds,
  )
}
