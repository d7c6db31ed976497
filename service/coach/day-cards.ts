import { shiftDateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { draftPlan } from '../plans/draft.ts'
import { adjustableOf, singleSession } from '../plans/single.ts'
import { situations } from './figures.ts'
import { otherSport, planChanges, thresholdOf } from './plan-changes.ts'
import { freeDayOf, sessionsMeant } from './which-session.ts'
import type { Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'

/** What the coach hands over about single days: sessions that change, one more, some that go */

export const canChangePlan = (glance: Glance) => planChanges(glance) !== null

export function changePlan(glance: Glance) {
  const { world, userId } = glance
  const changes = planChanges(glance)!
  const generatedPlanId = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  return { status: 'draft', generatedPlanId, dayCount: changes.days.length }
}

export function draftSingle(glance: Glance) {
  const { world, userId, question, today } = glance
  const isTooMuch = situations.injured!(glance) && !situations.asksGentle!(glance)
  const date = periodsIn(question, today, 'future').find(({ to }) => to >= today)?.from ?? freeDayOf(glance)
  const details = otherSport(glance)
  const session = details
    ? { date: date ?? shiftDateKey(today, 1), details }
    : singleSession({
        question: isTooMuch ? '慢跑' : question,
        today,
        date,
        km: isTooMuch
          ? undefined
          : Number.parseFloat(/[\d.]+(?=\s*(公里|km))/i.exec(question)?.[0] ?? '') || undefined,
        weekKm: 60,
        threshold: thresholdOf(glance),
      })
  const adjustable = adjustableOf(session)
  const generatedPlanId = draftPlan(world, { userId, sessions: [session], isWritten: false, adjustable })
  return { status: 'draft', generatedPlanId }
}

// ---- Sessions that may go ----

export const hasUnwanted = (glance: Glance) => sessionsMeant(glance).length > 0

export const proposeRemoval = (glance: Glance) => ({
  status: 'draft',
  items: sessionsMeant(glance).map(({ day, session }) => ({
    trainSetId: session.plan.id,
    date: day,
    weekday: weekdayName(day),
    name: session.name,
    amount: session.target,
  })),
})
