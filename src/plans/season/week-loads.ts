import type { PlanWeek } from '@/lib/api/plan-skeleton'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { sessionTotalKm } from '@/training/session/texts'
import { planIntensityDistribution } from '@/training/zones/intensity-distribution'
import { isPlanRunSession } from '@/training/plan/words'
import { classifyPlanWeekPhase, planDayKey, type PlanPhase } from '@/training/plan/weeks'

/** The kilometres and the load of a plan's weeks, and how much they change from week to week */

export interface WeekLoad {
  week: number
  dates: readonly DateKey[]
  phase: PlanPhase
  km: number
  /** Null for all weeks if one of them has none */
  load: number | null
  /** The part of the load that the race itself causes */
  raceLoad: number
  isRace: boolean
  /** Change from the week before in whole per cent; null if the two can't be compared */
  kmChange: number | null
  loadChange: number | null
  /** The week with the highest load without the race; if any week has no load, the one with the most kilometres */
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

function changeAt(weeks: readonly PlanWeek[], values: readonly number[], index: number): number | null {
  const before = values[index - 1]
  // If a plan begins on a Thursday, its first week is too short to compare the second with it.
  const isShort = index > 0 && weeks[index - 1]!.days.length < weeks[index]!.days.length
  return before && before > 0 && !isShort ? Math.round(((values[index]! - before) / before) * 100) : null
}

export function weekLoads(weeks: readonly PlanWeek[], raceDate: string | null | undefined): WeekLoad[] {
  const race = raceDate?.slice(0, 10)
  const loads = weeks.map(loadOf)
  const hasLoads = loads.every((load) => load !== null)
  const phases = weeks.map((week) => classifyPlanWeekPhase(week, race))
  const raceLoads = weeks.map(({ loadPerception }) =>
    hasLoads ? (finiteNumberOrNull(loadPerception?.weekRaceLoad) ?? 0) : 0,
  )
  const areRaces = phases.map((phase, index) => phase === 'race' || raceLoads[index]! > 0)
  const kms = weeks.map(kmOf)
  const training = loads.map((load, index) =>
    hasLoads ? Math.max(0, load! - raceLoads[index]!) : kms[index]!,
  )
  const most = Math.max(0, ...training)
  return weeks.map((week, index) => {
    const isRace = areRaces[index]!
    return {
      week: week.week,
      dates: week.days.map(planDayKey),
      phase: phases[index]!,
      km: kms[index]!,
      load: hasLoads ? Math.round(loads[index]!) : null,
      raceLoad: raceLoads[index]!,
      isRace,
      kmChange: isRace || areRaces[index - 1] ? null : changeAt(weeks, kms, index),
      loadChange: isRace || !hasLoads ? null : changeAt(weeks, training, index),
      isPeak: most > 0 && training[index] === most,
      mix: planIntensityDistribution([week], race),
    }
  })
}

/** +12%, −8%, ±0% */
export function changeText(percent: number | null): string {
  if (percent === null) return ''
  return `${percent > 0 ? '+' : percent < 0 ? '−' : '±'}${Math.abs(percent)}%`
}

/** The load of the runner's usual week before the plan; null if not known */
export const usualWeekLoad = (weeks: readonly PlanWeek[]): number | null =>
  weeks
    .map(({ loadPerception }) => finiteNumberOrNull(loadPerception?.baselineLoad) ?? 0)
    .find((load) => load > 0) ?? null
