import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import { sumOf } from '@/lib/checks'
import type { CalendarDay } from '@/training/days/runner-calendar'
import { plannedKmText } from '@/training/days/day-text'
import { isPlanned, isUnfinished, remainingKm, type PlannedSession } from '@/training/days/sessions'

/** A day as the coach would change it, beside what stands there now */
export interface EasedDay {
  before: { name: string; km: string }
  after: { name: string; km: string }
}

const KM = /\s*([\d.]+) ?公里/

function changedPlans({ sessions }: CalendarDay) {
  // Who must rest reads what the plan still asks for.
  const open = sessions
    .filter(isPlanned)
    .filter(({ outcome }) => isUnfinished(outcome) || outcome === 'rested')
  const race = open.find(({ isRace }) => isRace)
  // The team's stand beside it, whatever becomes of the runner's own.
  const plans = open.filter(({ isRace, entry }) => !isRace && entry.source === 'personal')
  const [longest] = [...plans].sort((one, other) => other.km - one.km)
  return { race, plans, longest }
}

/** The session below which the coach's change is shown */
export function replacedSession(day: CalendarDay): PlannedSession | undefined {
  const { race, longest } = changedPlans(day)
  return longest ?? race
}

export function easedDay(
  day: CalendarDay,
  { afterSummary, beforeSummary, restDay }: AdaptivePreviewDay,
): EasedDay {
  const { race, plans, longest } = changedPlans(day)
  const km = sumOf(plans.map(remainingKm))
  const text = afterSummary || (restDay ? '休息' : '调整安排')
  const name = text.replace(KM, '')
  return {
    before: {
      name: longest?.name ?? beforeSummary?.replace(KM, '') ?? '',
      km: km ? plannedKmText(km) : '',
    },
    // A race is no other length of what was planned.
    after: race ? { name: name.replace('比赛', race.name), km: '' } : { name, km: KM.exec(text)?.[1] ?? '' },
  }
}

/** 9.9→7 */
export const kmChange = ({ before, after }: EasedDay): string =>
  [before.km, after.km || after.name].filter(Boolean).join('→')
