import type { DateKey } from '../../src/lib/time.ts'
import { isWorse, lastCheckin, type Left } from '../../src/training/body/injury.ts'
import { askOf, racesOf, type Ask } from '../../src/training/days/ask.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import type { Injury } from '../body/injuries.ts'
import { worldPart } from '../world.ts'
import { leave } from './body.ts'
import { dayBook } from './day-book.ts'
import { once, type Glance } from './glance.ts'

/** In which form the days still ask for what is planned, by the body, by a race, and by what the runner said to both */

// ---- What was offered, and answered ----

/** A reason to do less, which rests for a while once the runner has answered */
export const aboutInjury = ({ id, status, events }: Injury) =>
  `injury ${id} ${status} ${isWorse({ status, events }) ? lastCheckin(events)!.id : ''}`
export const aboutRace = ({ plan: { id, date } }: PlannedSession) => `race ${id} ${date}`

/** Until when each reason rests */
export const answers = worldPart('plan-answers', () => new Map<number, ReadonlyMap<string, DateKey>>())
export const isAnswered = ({ world, userId, today }: Glance, about: string): boolean =>
  (answers(world).get(userId)?.get(about) ?? '') > today

// ---- Asked ----

export const races = once((glance) =>
  racesOf(dayBook(glance)).filter((race) => !isAnswered(glance, aboutRace(race))),
)

/** Whoever keeps to the plan is asked for it, as far as the body allows. */
function leftOn(glance: Glance, date: DateKey): Left {
  const { left, injury } = leave(glance)
  const isKept = injury && isAnswered(glance, aboutInjury(injury))
  const isForced = left === 'nothing' || (left === 'no-run' && date === glance.today)
  return isKept && !isForced ? 'all' : left
}

export const asked = (glance: Glance, session: PlannedSession): Ask =>
  askOf(session, {
    today: glance.today,
    left: leftOn(glance, session.plan.date),
    races: races(glance),
  })
