import { shiftDateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { draftPlan } from '../plans/draft.ts'
import { adjustableOf, singleSession } from '../plans/single.ts'
import { situations } from './figures.ts'
import { otherSport, planChanges, repeatsOf, thresholdOf } from './plan-changes.ts'
import { freeDayOf, sessionsMeant } from './which-session.ts'
import type { Glance } from '../figures/glance.ts'
import { paceNamed } from '../figures/question.ts'
import { periodsIn } from '../figures/periods.ts'

/** What the coach hands over about single days: sessions that change, one more, some that go */

export const canChangePlan = (glance: Glance) => planChanges(glance) !== null

export function changePlan(glance: Glance) {
  const { world, userId } = glance
  const changes = planChanges(glance)!
  const generatedPlanId = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  return { status: 'draft', generatedPlanId, dayCount: changes.days.length }
}

/** 5 分配, 5 分半配速, 配速 5:10 */
const paceWanted = (question: string) => paceNamed(question.replace(/配(?!速)/, '配速'))

const SHORT_METRES = 200
function stridesIn(question: string) {
  const [, times, metres] = /(\d+)\s*(?:组|个|次|[×xX*乘])\s*(\d{2,3})\s*米/.exec(question) ?? []
  return times && Number(metres) <= SHORT_METRES ? { times: Number(times), metres: Number(metres) } : null
}

/** 6 组 800 */
function repeatsWanted(glance: Glance) {
  const [, times, metres] = /(\d+)\s*(?:组|个|[×xX*乘])\s*(\d{3,4})(?!\d|公里)/.exec(glance.question) ?? []
  return times && Number(metres) > SHORT_METRES ? repeatsOf(glance, Number(times), Number(metres)) : null
}

export function draftSingle(glance: Glance) {
  const { world, userId, question, today } = glance
  const isTooMuch = situations.injured!(glance) && !situations.asksGentle!(glance)
  const date = periodsIn(question, today, 'future').find(({ to }) => to >= today)?.from ?? freeDayOf(glance)
  const details = (isTooMuch ? null : repeatsWanted(glance)) ?? otherSport(glance)
  const session = details
    ? { date: date ?? shiftDateKey(today, 1), details }
    : singleSession({
        question: isTooMuch ? '慢跑' : question,
        today,
        date,
        km: isTooMuch
          ? undefined
          : Number.parseFloat(/[\d.]+(?=\s*(公里|km))/i.exec(question)?.[0] ?? '') || undefined,
        pace: isTooMuch ? null : paceWanted(question),
        strides: isTooMuch ? null : stridesIn(question),
        minutes: isTooMuch ? undefined : Number(/(\d+)\s*分钟/.exec(question)?.[1]) || undefined,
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
