import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import { sumOf } from '@/lib/checks'
import { plannedKmText } from './day-text'
import type { CalendarDay } from './runner-calendar'
import { isPlanned, isUnfinished, remainingKm, type PlannedSession } from './sessions'

/** A day as it is planned now, and as the coach suggests */
export interface EasedDay {
  /** `km` is empty if the distance stays the same: only the name changes. */
  before: { name: string; km: string }
  after: { name: string; km: string }
}

const KM = /\s*([\d.]+) ?公里/

function changedPlans({ sessions }: CalendarDay) {
  // Sessions that are ruled out count as well: the runner sees what the plan had asked for.
  const unfinished = sessions
    .filter(isPlanned)
    .filter(({ outcome }) => isUnfinished(outcome) || outcome === 'rested')
  const race = unfinished.find(({ isRace }) => isRace)
  // The coach's changes only concern the runner's own sessions, not the team's.
  const plans = unfinished.filter(({ isRace, entry }) => !isRace && entry.source === 'personal')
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
  const kmBefore = km ? plannedKmText(km) : ''
  const text = afterSummary || (restDay ? '休息' : '调整安排')
  const name = text.replace(KM, '')
  // A race has no shorter version, so there is no new distance.
  const kmAfter = race ? '' : (KM.exec(text)?.[1] ?? '')
  return {
    before: {
      name: longest?.name ?? beforeSummary?.replace(KM, '') ?? '',
      km: kmBefore === kmAfter ? '' : kmBefore,
    },
    after: { name: race ? name.replace('比赛', race.name) : name, km: kmAfter },
  }
}
