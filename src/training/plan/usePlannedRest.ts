import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { buildTrainingEntries } from '@/training/entries/entries'
import { useTraining } from '@/training/reading'
import { plannedRest } from './planned-week'
import type { WeekBucket } from '@/training/load/training-weeks'

/** What is planned for the rest of the last of these weeks, or until a later day; nothing until that is read */
export function usePlannedRest(
  today: MaybeRefOrGetter<DateKey>,
  weeks: MaybeRefOrGetter<readonly WeekBucket[]>,
  until: () => DateKey = () => toValue(weeks).at(-1)!.end,
) {
  const { training } = useTraining(() => ({ dateFrom: toValue(weeks).at(-1)!.start, dateTo: until() }))
  return computed(() => {
    const { trainResults = [], soloTrainSets = [], teamTrainSets } = training.value ?? {}
    const day = toValue(today)
    const entries = buildTrainingEntries(trainResults, soloTrainSets, day, teamTrainSets, runnerId.value)
    return plannedRest(entries, day, toValue(weeks), until())
  })
}
