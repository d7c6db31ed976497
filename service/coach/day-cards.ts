import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { easierDays } from '../plans/adaptive.ts'
import { openSessionsOn, type DayChange } from '../plans/day-changes.ts'
import { draftPlan } from '../plans/draft.ts'
import { adjustableOf, singleSession } from '../plans/single.ts'
import { sessionDetails } from '../runs/planned.ts'
import { sessionFor } from '../runs/sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { thresholdToday } from '../figures/ability.ts'
import { situations } from './figures.ts'
import { freeDayOf, lessOfIt, plannedMove, sessionsMeant, swappedDays } from './which-session.ts'
import type { Glance } from '../figures/glance.ts'
import { daysNamed } from '../figures/question.ts'
import { scriptFor } from './scripts.ts'

/** What the coach hands over about single days: sessions that move, one more, some that go */

const ANY_THRESHOLD = 330
export const thresholdOf = (glance: Glance) => thresholdToday(glance) ?? ANY_THRESHOLD

/** Twenty minutes and a little: what an injured leg takes */
const easyRun = (glance: Glance) =>
  sessionDetails(
    sessionFor('recovery', { weekKm: 50, week: 0, threshold: thresholdOf(glance) }),
    thresholdOf(glance),
    0,
  )

function changesFor(glance: Glance): { reason: string; days: DayChange[] } | null {
  const { world, userId, question } = glance
  const asked = scriptFor(question).id
  if (asked === 'lighten-week' || asked === 'recovery-week') {
    const days = easierDays(world, userId, asked === 'recovery-week')
    return days.length
      ? { reason: asked === 'recovery-week' ? '下周降一档。' : '这几天收一收。', days }
      : null
  }
  const on = (day: DateKey) => openSessionsOn(diaryOf(world, userId), day)
  const detailsOn = (day: DateKey): TrainSetDetails[] => on(day).flatMap(({ details }) => details ?? [])
  const change = (date: DateKey, after: readonly TrainSetDetails[]): DayChange => ({
    date,
    before: detailsOn(date),
    after,
  })
  const changed = (reason: string, ...days: DayChange[]) => ({
    reason,
    days: days.sort((a, b) => a.date.localeCompare(b.date)),
  })

  const swapped = swappedDays(glance)
  if (swapped) {
    const [one, other] = swapped
    return changed('', change(one, detailsOn(other)), change(other, detailsOn(one)))
  }
  const move = plannedMove(glance)
  if (!move) return null
  const { day, to, session } = move
  const rest = on(day).flatMap(({ id, details }) => (id === session.plan.id ? [] : (details ?? [])))
  if (situations.injured!(glance) && (move.isHard || asked === 'long-run')) {
    const reason = '伤好以前不上强度。'
    // The day that the runner names holds all the same.
    return move.isAsWanted
      ? changed(reason, change(day, rest), change(to!, [easyRun(glance), ...detailsOn(to!)]))
      : changed(reason, change(day, [easyRun(glance), ...rest]))
  }
  const less = lessOfIt(glance)
  if (less) return changed('', change(day, [less, ...rest]))
  return to ? changed('', change(day, rest), change(to, [session.plan.details!, ...detailsOn(to)])) : null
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
  const isTooMuch = situations.injured!(glance) && !situations.asksGentle!(glance)
  const session = singleSession({
    question: isTooMuch ? '慢跑' : question,
    today,
    date: daysNamed(question, today, 'future').find((day) => day >= today) ?? freeDayOf(glance),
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
