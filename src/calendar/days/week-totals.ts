/*
 * Adds up the activities of a period and sets them against its planned days. Plans are first
 * indexed by kind and id; one pass over the activities then fills the sets of completed sessions
 * and trained days, whose sizes become the counts, while distance and load are summed separately.
 */
import type { ScheduleData } from '@/lib/api/records'
import { finiteNumberOrNull, sumKnown, sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '@/training/entries/plan-match'
import { mixedSportsNote } from '@/training/zones/intensity-distribution'

/** What some days add up to. */
export interface PeriodTotals {
  km: number
  /** Null if it isn't known */
  load: number | null
  /** Why the load is only a rough sum, if its parts were calculated differently; otherwise empty */
  loadNotice: string
  /** Several activities for one session count once. */
  completed: number
  plannedDays: number
  plannedDaysTrained: number
}

export function summarizePeriod({ soloTrainSets, teamTrainSets, trainResults }: ScheduleData): PeriodTotals {
  // An own and a team session can have the same id, so the prefix keeps their keys apart.
  const dayOfPlan = new Map<string, DateKey>([
    ...soloTrainSets.map(({ id, date }) => [`own ${id}`, date] as const),
    ...teamTrainSets.map(({ id, date }) => [`team ${id}`, date] as const),
  ])
  const plannedDays = new Set(dayOfPlan.values())
  const completed = new Set<string>()
  const trained = new Set<string>()
  const methods: (string | null | undefined)[] = []
  for (const { trainResult, summary } of trainResults) {
    const teamId = teamTrainSetIdOf(trainResult)
    const ownId = personalTrainSetIdOf(trainResult)
    const plan = teamId ? `team ${teamId}` : ownId ? `own ${ownId}` : ''
    completed.add(plan || `activity ${trainResult.id}`)
    // Both the actual and the planned day can count: a session planned for Tuesday but run on
    // Wednesday marks Tuesday, and Wednesday too if something is planned then.
    for (const day of [trainResult.date.slice(0, 10), dayOfPlan.get(plan)]) {
      if (day && plannedDays.has(day)) trained.add(day)
    }
    // Only methods behind a positive load can give rise to the notice.
    if ((finiteNumberOrNull(summary?.avgTrainLoad) ?? 0) > 0) methods.push(summary?.trainLoadMethod)
  }
  // Without activities the load is known to be 0, not null.
  const load = trainResults.length ? sumKnown(trainResults.map(({ summary }) => summary?.avgTrainLoad)) : 0
  return {
    km: sumOf(trainResults.map(({ summary }) => finiteNumberOrNull(summary?.distance) ?? 0)),
    load: load && Math.round(load),
    loadNotice: mixedSportsNote(methods) ?? '',
    completed: completed.size,
    plannedDays: plannedDays.size,
    plannedDaysTrained: trained.size,
  }
}
