/*
 * Classifies a planned session by purpose and picks up to two training spots that suit it.
 * pickPlace does the work and stores the result under the session's id; placeOfSession only reads
 * it and returns no picks before that.
 */
import type { RoutePurpose, SessionPlace } from '../../src/lib/api/routes.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { worldPart, type World } from '../world.ts'
import { analysisOf, type StoredAnalysis } from './analysis.ts'
import { spotsFor, spotsOf } from './spots.ts'

/** The best places for a planned session, among those where the runner trains */

const LONG_KM = 16
const STEADY = /阈值/

/**
 * The order decides: a hill word beats repetitions, and repetitions beat distance. An 18 km
 * session without repetitions is LONG even if its words match STEADY.
 */
function purposeOf({ details }: TrainSet): RoutePurpose {
  const words = [details?.name, details?.purpose, details?.category].join(' ')
  if (/坡/.test(words)) return 'HILL'
  const { reps, km } = sessionFacts(details ?? {})
  if (reps) return 'INTERVAL'
  if (km >= LONG_KM) return 'LONG'
  return STEADY.test(words) ? 'TEMPO' : 'EASY'
}

const MAX = 2

type Reading = NonNullable<SessionPlace['ai']['result']>
const places = worldPart(
  'session-places',
  () => new Map<number, { picks: SessionPlace['picks']; noted: StoredAnalysis<Reading> }>(),
)

export function placeOfSession(world: World, session: TrainSet): SessionPlace {
  const known = places(world).get(session.id)
  return { picks: known?.picks ?? [], ai: analysisOf(known?.noted, 0) }
}

/** False if there are no places to choose from */
export function pickPlace(world: World, userId: number, session: TrainSet): boolean {
  const spots = spotsOf(world, userId)
  if (!spots.length) return false
  const suited = spotsFor(spots, purposeOf(session))
  // If nothing suits the purpose, the first spots in the order of spotsOf are offered, with a
  // reason that says so.
  const picks = (
    suited.length ? suited : spots.map((spot) => ({ spot, why: '没有更合适的，先去你最熟的地方' }))
  ).slice(0, MAX)
  // Stores a copy of the fields shown, so the picks stay the same until the session is picked for
  // again. The reasons go into the note and refer to the spots by id.
  places(world).set(session.id, {
    picks: picks.map(({ spot: { id, name, kind, polyline } }) => ({ id, name, kind, polyline })),
    noted: {
      at: world.now(),
      basis: 0,
      result: { picks: picks.map(({ spot, why }) => ({ id: spot.id, why })), note: null },
    },
  })
  return true
}
