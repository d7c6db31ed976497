import type { PlanWeek } from '@/lib/api/plan-skeleton'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { ScheduleData, TrainSet } from '@/lib/api/records'
import { isDateKey, type DateKey } from '@/lib/time'
import type { PaceBand } from '@/training/inputs/pace-range'
import { planDayKey } from '@/training/plan/weeks'
import { runnerCalendar } from '@/training/days/runner-calendar'
import { plannedSession, wasBegun } from '@/training/days/sessions'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { planSessionFacts } from '@/training/plan/workout'
import { buildSessionDisplay } from '@/training/session/display'
import { amountNotInName } from '@/training/session/facts'
import { sessionRowOf } from '@/training/session/row'
import { formatPaceText } from '@/training/workout/coach-words'
import { SLOT_TEXTS } from '@/training/workout/time-place'

/** A planned session, from the calendar or from a generated plan, with the texts that the app shows for it */
export interface PlannedTraining {
  date: DateKey
  name: string
  /** What the name leaves out, such as 6 × 1000 米 */
  amount: string
  /** `amount` as it is shown beside `pace`: 27 公里，其中 10 公里 for a long run with 10 km at that pace */
  atPace: string
  pace: string
  /** 上午, 下午; empty if only the day is known */
  half: string
  isAfternoon: boolean
  isDone: boolean
  km: number
  color: string
  /** What to do in it, and why */
  session: AiPlanSession
}

/** The runner's own paces, for steps that name only a zone */
type Bands = readonly PaceBand[] | null

/** `part` is what is run at the session's pace; empty if the name has it. */
function amountAtPace(whole: string, part: string): string {
  if (!whole || whole === part) return part
  return part ? `${whole}，其中 ${part}` : `共 ${whole}`
}

function fromCalendar(trainSet: TrainSet, today: DateKey, isDone: boolean, bands: Bands): PlannedTraining {
  const planned = plannedSession(planEntryFromSchedule(trainSet, today, isDone))
  const { name, target, km, color, isAfternoon, half, entry, facts } = planned
  const session = buildSessionDisplay(entry.details, bands)
  const pace = session.pace ?? ''
  return {
    date: trainSet.date.slice(0, 10),
    name,
    amount: target,
    atPace: amountAtPace(target, amountNotInName(name, facts, pace !== '')),
    pace,
    half: (half && SLOT_TEXTS[half]) ?? '',
    isAfternoon,
    isDone,
    km,
    color,
    session,
  }
}

const byDay = (a: PlannedTraining, b: PlannedTraining) =>
  a.date.localeCompare(b.date) || Number(a.isAfternoon) - Number(b.isAfternoon)

/** Earliest first, without skipped sessions */
export const plannedFromCalendar = (
  sessions: readonly { trainSet: TrainSet; isDone: boolean }[],
  today: DateKey,
  bands: Bands = null,
): PlannedTraining[] =>
  sessions
    .filter(({ trainSet }) => !trainSet.details?.planSkipped)
    .sort((a, b) => (a.trainSet.ordinal ?? 0) - (b.trainSet.ordinal ?? 0))
    .map(({ trainSet, isDone }) => fromCalendar(trainSet, today, isDone, bands))
    .sort(byDay)

/** The runner's own sessions, not those of their teams */
export function plannedTraining(
  training: ScheduleData,
  today: DateKey,
  bands: Bands = null,
): PlannedTraining[] {
  const calendar = runnerCalendar(training, today, { id: null, joined: '' })
  const isDone = (trainSet: TrainSet) =>
    calendar.day(trainSet.date.slice(0, 10)).plans.some((plan) => plan.plan === trainSet && wasBegun(plan))
  return plannedFromCalendar(
    training.soloTrainSets.map((trainSet) => ({ trainSet, isDone: isDone(trainSet) })),
    today,
    bands,
  )
}

export const plannedInPlan = (weeks: readonly PlanWeek[]): PlannedTraining[] =>
  weeks
    .flatMap(({ days }) => days)
    .flatMap((day) => {
      const date = planDayKey(day)
      if (!isDateKey(date) || day.isRestDay) return []
      return (day.sessions ?? []).map((session): PlannedTraining => {
        const { name, amount, km, zone } = sessionRowOf(session)
        const pace = formatPaceText(session.pace)
        return {
          date,
          name,
          amount,
          atPace: amountAtPace(amount, amountNotInName(name, planSessionFacts(session), pace !== '')),
          pace,
          half: (session.slot && SLOT_TEXTS[session.slot]) ?? '',
          isAfternoon: session.slot === 'PM',
          isDone: false,
          km,
          color: zone['--zone']!,
          session,
        }
      })
    })
    .sort(byDay)
