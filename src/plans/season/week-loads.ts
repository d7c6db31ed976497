import type { PlanWeek } from '@/lib/api/plan-skeleton'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { sessionTotalKm } from '@/training/session/texts'
import { planIntensityDistribution } from '@/training/zones/intensity-distribution'
import { isPlanRunSession } from '@/training/plan/words'
import { classifyPlanWeekPhase, planDayKey, type PlanPhase } from '@/training/plan/weeks'

/** How the weeks of a plan grow, in kilometres and, where the plan says it of every week, in load. */

export interface WeekLoad {
  week: number
  dates: readonly DateKey[]
  phase: PlanPhase
  km: number
  /** Null in all weeks where one lacks it */
  load: number | null
  /** Of it on the day of the race */
  raceLoad: number
  isRace: boolean
  /** In whole percent against the week before; null where that says nothing */
  kmChange: number | null
  loadChange: number | null
  /** The one with most training, races left out */
  isPeak: boolean
  mix: ReturnType<typeof planIntensityDistribution>
}

export type IntensityMix = WeekLoad['mix']

const loadOf = ({ loadPerception }: PlanWeek): number | null =>
  finiteNumberOrNull(loadPerception?.weekTotalLoad) ?? finiteNumberOrNull(loadPerception?.weekPlannedLoad)

const tenths = (value: number) => Math.round(value * 10) / 10

const kmOf = ({ targetKm, days }: PlanWeek): number =>
  tenths(
    targetKm && targetKm > 0
      ? targetKm
      : sumOf(
          days
            .flatMap(({ sessions }) => sessions ?? [])
            .filter(isPlanRunSession)
            .map((session) => sessionTotalKm(session) ?? 0),
        ),
  )

function changeAt(weeks: readonly PlanWeek[], values: readonly number[], place: number): number | null {
  const before = values[place - 1]
  // A plan that begins on a Thursday has no whole first week.
  const isShort = place > 0 && weeks[place - 1]!.days.length < weeks[place]!.days.length
  return before && before > 0 && !isShort ? Math.round(((values[place]! - before) / before) * 100) : null
}

export function weekLoads(weeks: readonly PlanWeek[], raceDate: string | null | undefined): WeekLoad[] {
  const race = raceDate?.slice(0, 10)
  const loads = weeks.map(loadOf)
  const hasLoads = loads.every((load) => load !== null)
  const phases = weeks.map((week) => classifyPlanWeekPhase(week, race))
  const raceLoads = weeks.map(({ loadPerception }) =>
    hasLoads ? (finiteNumberOrNull(loadPerception?.weekRaceLoad) ?? 0) : 0,
  )
  const areRaces = phases.map((phase, place) => phase === 'race' || raceLoads[place]! > 0)
  const kms = weeks.map(kmOf)
  const training = loads.map((load, place) =>
    hasLoads ? Math.max(0, load! - raceLoads[place]!) : kms[place]!,
  )
  const most = Math.max(0, ...training)
  return weeks.map((week, place) => {
    const isRace = areRaces[place]!
    return {
      week: week.week,
      dates: week.days.map(planDayKey),
      phase: phases[place]!,
      km: kms[place]!,
      load: hasLoads ? Math.round(loads[place]!) : null,
      raceLoad: raceLoads[place]!,
      isRace,
      kmChange: isRace || areRaces[place - 1] ? null : changeAt(weeks, kms, place),
      loadChange: isRace || !hasLoads ? null : changeAt(weeks, training, place),
      isPeak: most > 0 && training[place] === most,
      mix: planIntensityDistribution([week], race),
    }
  })
}

/** +12%, −8%, ±0% */
export function changeText(percent: number | null): string {
  if (percent === null) return ''
  return `${percent > 0 ? '+' : percent < 0 ? '−' : '±'}${Math.abs(percent)}%`
}

/** What the runner is used to, before the plan */
export const usualLoad = (weeks: readonly PlanWeek[]): number | null =>
  weeks
    .map(({ loadPerception }) => finiteNumberOrNull(loadPerception?.baselineLoad) ?? 0)
    .find((load) => load > 0) ?? null
