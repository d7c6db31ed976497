import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { easierDays } from '../plans/adaptive.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { draftPlan } from '../plans/draft.ts'
import { adjustableOf, singleSession } from '../plans/single.ts'
import { sessionDetails } from '../runs/planned.ts'
import { sessionFor } from '../runs/sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { thresholdToday } from './figures/ability.ts'
import { situations } from './figures/index.ts'
import { ahead, plannedMove } from './figures/plan.ts'
import type { Glance } from './glance.ts'
import { daysNamed } from './question.ts'

/** What the coach hands over about single days: sessions that move, one more, some that go */

const ANY_THRESHOLD = 330
const thresholdOf = (glance: Glance) => thresholdToday(glance) ?? ANY_THRESHOLD

/** Twenty minutes and a little: what an injured leg takes */
const easyRun = (glance: Glance) =>
  sessionDetails(
    sessionFor('recovery', { weekKm: 50, week: 0, threshold: thresholdOf(glance) }),
    thresholdOf(glance),
    0,
  )

const ASKS_FOR_LESS = /跑量降|配速放慢|恢复周/

function changesFor(glance: Glance): { reason: string; days: DayChange[] } | null {
  if (ASKS_FOR_LESS.test(glance.question)) {
    const days = easierDays(glance.world, glance.userId)
    return days.length ? { reason: '这几天收一收。', days } : null
  }
  const move = plannedMove(glance)
  if (!move) return null
  const { world, userId } = glance
  const on = (day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
  const detailsOn = (day: DateKey): TrainSetDetails[] => on(day).flatMap(({ details }) => details ?? [])
  const rest = on(move.day).flatMap(({ id, details }) => (id === move.session.plan.id ? [] : (details ?? [])))
  const before = detailsOn(move.day)
  if (move.isHard && situations.injured!(glance))
    return {
      reason: '伤好以前不上强度。',
      days: [{ date: move.day, before, after: [easyRun(glance), ...rest] }],
    }
  if (!move.to) return null
  const there = detailsOn(move.to)
  const days = [
    { date: move.day, before, after: rest },
    { date: move.to, before: there, after: [move.session.plan.details!, ...there] },
  ]
  return { reason: '', days: days.sort((a, b) => a.date.localeCompare(b.date)) }
}
export const canChangePlan = (glance: Glance) => changesFor(glance) !== null

export function changePlan(glance: Glance) {
  const { world, userId } = glance
  const changes = changesFor(glance)!
  const generatedPlanId = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  return { status: 'draft', generatedPlanId, dayCount: changes.days.length }
}

export function draftSingle(glance: Glance) {
  const { world, userId, question, today } = glance
  const session = singleSession({
    question: situations.injured!(glance) ? '慢跑' : question,
    today,
    date: daysNamed(question, today, 'future').find((day) => day >= today),
    weekKm: 60,
    threshold: thresholdOf(glance),
  })
  const adjustable = adjustableOf(session)
  const generatedPlanId = draftPlan(world, { userId, sessions: [session], isWritten: false, adjustable })
  return { status: 'draft', generatedPlanId }
}

// ---- Sessions that may go ----

const SPANS: [asked: RegExp, days: number][] = [
  [/这两天/, 2],
  [/这几天/, 3],
  [/(这|本)周/, 7],
]

function unwanted(glance: Glance) {
  const { question, today } = glance
  const named = daysNamed(question, today, 'future')
  const span = SPANS.find(([asked]) => asked.test(question))?.[1] ?? 0
  const isMeant = (day: DateKey) => named.includes(day) || day < shiftDateKey(today, span)
  return ahead(glance).filter(({ day }) => isMeant(day))
}
export const hasUnwanted = (glance: Glance) => unwanted(glance).length > 0

export const proposeRemoval = (glance: Glance) => ({
  status: 'draft',
  items: unwanted(glance).map(({ day, session }) => ({
    trainSetId: session.plan.id,
    date: day,
    weekday: weekdayName(day),
    name: session.name,
    amount: session.target,
  })),
})
