import type { PlanSession } from './records.ts'
import type { KeySessionKind } from './key-sessions.ts'

/** How the venue of a day changes its session */

interface Place {
  /** Not suitable for long runs */
  isNarrow?: boolean
  /** Sessions that aren't possible there, each with its replacement */
  instead?: Partial<Record<KeySessionKind, KeySessionKind>>
  words: string
}

const PLACES: Record<string, Place | undefined> = {
  track: { isNarrow: true, instead: { hills: 'reps' }, words: '在田径场跑，中途换个方向绕圈' },
  treadmill: { isNarrow: true, instead: { reps: 'vo2' }, words: '跑步机坡度调到 1%，和路跑一样费力' },
  // Trails are too uneven for running at a given pace.
  trail: {
    instead: { threshold: 'fartlek', race: 'fartlek', vo2: 'hills', reps: 'hills' },
    words: '越野路上按体感跑，不看配速',
  },
}

type Venue = string | undefined

export const isNarrow = (venue: Venue): boolean => PLACES[venue ?? '']?.isNarrow ?? false

export const kindPossibleAt = (venue: Venue, kind: KeySessionKind): KeySessionKind =>
  PLACES[venue ?? '']?.instead?.[kind] ?? kind

export function adaptToVenue<Session extends PlanSession>(venue: Venue, session: Session): Session {
  const words = PLACES[venue ?? '']?.words
  const { coachIntent, activityType } = session
  return words && coachIntent && activityType === 'RUN'
    ? { ...session, coachIntent: `${coachIntent}；${words}` }
    : session
}
