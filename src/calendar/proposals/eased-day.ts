import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import type { CalendarDay } from '@/training/days/day-book'
import { plannedKmText } from '@/training/days/day-text'
import { openPlans } from '@/training/days/sessions'

/** A day as the coach would change it, beside what stands there now */
export interface EasedDay {
  before: { name: string; km: string }
  after: { name: string; km: string }
}

const KM = /\s*([\d.]+) ?公里/

export function easedDay(
  day: CalendarDay,
  { afterSummary, beforeSummary, restDay }: AdaptivePreviewDay,
): EasedDay {
  const [longest] = openPlans(day.sessions)
    .filter(({ isRace }) => !isRace)
    .sort((one, other) => other.km - one.km)
  const text = afterSummary || (restDay ? '休息' : '调整安排')
  return {
    before: {
      name: longest?.name ?? beforeSummary?.replace(KM, '') ?? '',
      km: day.plannedKm ? plannedKmText(day.plannedKm) : '',
    },
    after: { name: text.replace(KM, ''), km: KM.exec(text)?.[1] ?? '' },
  }
}

/** 9.9→7 */
export const kmChange = ({ before, after }: EasedDay): string =>
  [before.km, after.km || after.name].filter(Boolean).join('→')
