import { isRun, piecesOfAll, type Activity } from '../runs/activity.ts'
import { FASTEST_RUN, type Piece } from '../runs/outing.ts'

/** What of a run was run, for its halves: nobody stopped the watch before the drive home. Its record holds until it is trimmed. */

const LEAST_DRIVEN_SECONDS = 60
/** Standing about before the drive, and at its traffic lights */
const STANDING = 0.1

const isTooFast = ({ metres, seconds }: Piece) => metres > seconds * FASTEST_RUN

/** Where the drive at the end begins; the number of pieces where there is none */
function endOf(pieces: readonly Piece[]): number {
  let [lead, most, end] = [0, LEAST_DRIVEN_SECONDS, pieces.length]
  for (let place = pieces.length - 1; place >= 0; place--) {
    const { metres, seconds } = pieces[place]!
    lead += isTooFast(pieces[place]!) ? seconds : metres ? -seconds : STANDING * seconds
    if (lead > most) [most, end] = [lead, place]
  }
  return end
}

/** Without what was driven, and without what was never moved */
export function piecesOnFoot(activity: Activity): Piece[] {
  const pieces = piecesOfAll(activity.outings)
  return (isRun(activity) ? pieces.slice(0, endOf(pieces)) : pieces).filter(
    ({ metres, seconds }) => metres && seconds,
  )
}
