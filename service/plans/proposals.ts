import type { PlanProposal } from '../../src/lib/api/generated-plans.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'
import { weekOf } from './calendar.ts'
import { dayIn, rewrite } from './changes.ts'
import { daysOf, type KeptPlan } from './library.ts'
import type { PlanSession } from '../maker/records.ts'
import { detailsOf, plannedAs, writtenAs } from '../runs/plan-sessions.ts'

/** Sessions of a plan that wait in the calendar for the runner's yes */

export interface Proposal extends PlanProposal {
  userId: number
  generatedPlanId: number
  /** Its place among the day's sessions */
  ordinal: number
  details: TrainSetDetails
  planSession: PlanSession | null
}

const waiting = worldPart('plan-proposals', () => ({ all: [] as Proposal[], nextId: 1 }))

export const proposalsOf = (world: World, userId: number): Proposal[] =>
  waiting(world).all.filter((proposal) => proposal.userId === userId)

const ofPlan = (world: World, { id }: KeptPlan) =>
  waiting(world).all.filter(({ generatedPlanId }) => generatedPlanId === id)

const daysIn = (proposals: readonly Proposal[]) => new Set(proposals.map(({ date }) => date)).size

export function takeBack(world: World, proposals: readonly Proposal[]): number {
  const book = waiting(world)
  book.all = book.all.filter((proposal) => !proposals.includes(proposal))
  return daysIn(proposals)
}

export const takeBackPlan = (world: World, kept: KeptPlan) => takeBack(world, ofPlan(world, kept))

/** Every day to come that isn't in the calendar yet; answers how many */
export function propose(world: World, kept: KeptPlan): number {
  takeBackPlan(world, kept)
  const book = waiting(world)
  const { userId, id: generatedPlanId } = kept
  const today = todayOf(world, userId)
  const written = diaryOf(world, userId).trainSets.filter(({ id }) => kept.trainSetIds.has(id))
  const isOpen = (day: DateKey) => day >= today && !written.some(({ date }) => date === day)
  for (const { date, sessions } of daysOf(kept).filter((day) => isOpen(day.date)))
    for (const [ordinal, session] of sessions.entries())
      book.all.push({
        id: book.nextId++,
        userId,
        generatedPlanId,
        date,
        ordinal,
        details: writtenAs(session) ?? detailsOf(kept, weekOf(kept, date), session),
        planSession: session,
      })
  return daysIn(ofPlan(world, kept))
}

export function confirm(world: World, kept: KeptPlan, proposals: readonly Proposal[]): number {
  const diary = diaryOf(world, kept.userId)
  const written = proposals.map(({ date, details }) => planSession(diary, { date, details })!)
  for (const { id, date } of written) kept.trainSetIds.set(id, date)
  takeBack(world, proposals)
  if (proposals.length && !ofPlan(world, kept).length) {
    kept.status = 'APPLIED'
    kept.confirmedLast = written.map(({ id }) => id)
  }
  return proposals.length
}

export function confirmDays(world: World, kept: KeptPlan, from = '', to = '9999-12-31'): number {
  const today = todayOf(world, kept.userId)
  const meant = ofPlan(world, kept).filter(({ date }) => date >= today && date >= from && date <= to)
  return confirm(world, kept, meant)
}

/** As the runner wrote it anew; the plan follows. */
export function changeProposal(
  world: World,
  kept: KeptPlan,
  proposal: Proposal,
  details: TrainSetDetails,
): Proposal {
  const { date, ordinal } = proposal
  const planSession = plannedAs(details)
  const sessions = dayIn(kept.plan, date)!.sessions.map((one, at) => (at === ordinal ? planSession : one))
  rewrite(kept, new Map([[date, sessions]]), { source: 'CALENDAR', at: world.now().toISOString() })
  return Object.assign(proposal, { details, planSession })
}

/** After an edit of the plan's session */
export function refreshProposal(
  world: World,
  kept: KeptPlan,
  date: DateKey,
  place: number,
  session: PlanSession,
): number {
  const own = ofPlan(world, kept).find((one) => one.date === date && one.ordinal === place)
  if (own) Object.assign(own, { details: detailsOf(kept, weekOf(kept, date), session), planSession: session })
  return own ? 1 : 0
}
