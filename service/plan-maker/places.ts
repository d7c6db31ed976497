import type { PlanSession } from './records.ts'
import type { QualityKind } from './words.ts'

/** What the place allows where a day is trained */

interface Place {
  /** Nobody runs far there. */
  isNarrow?: boolean
  /** What it has no room for, and what is trained there for it */
  instead?: Partial<Record<QualityKind, QualityKind>>
  words: string
}

const PLACES: Record<string, Place | undefined> = {
  track: { isNarrow: true, instead: { hills: 'reps' }, words: '在田径场跑，中途换个方向绕圈' },
  treadmill: { isNarrow: true, instead: { reps: 'vo2' }, words: '跑步机坡度调到 1%，和路跑一样费力' },
  // No path is even enough for a pace.
  trail: {
    instead: { threshold: 'fartlek', race: 'fartlek', vo2: 'hills', reps: 'hills' },
    words: '越野路上按体感跑，不看配速',
  },
}

type Venue = string | undefined

export const isNarrow = (venue: Venue): boolean => PLACES[venue ?? '']?.isNarrow ?? false

export const kindAt = (venue: Venue, kind: QualityKind): QualityKind =>
  PLACES[venue ?? '']?.instead?.[kind] ?? kind

export function runAt<Session extends PlanSession>(venue: Venue, session: Session): Session {
  const words = PLACES[venue ?? '']?.words
  const { coachIntent, activityType } = session
  return words && coachIntent && activityType === 'RUN'
    ? { ...session, coachIntent: `${coachIntent}；${words}` }
    : session
}
