/*
 * Reads the training from the start of the last given week to `until` and works out what is still
 * planned from today on. The training read becomes a day-by-day calendar, its sessions are
 * narrowed to the done and the unfinished ones, and their entries go to `plannedRemainder`. Until
 * the read has data the list of sessions is empty, so the sum runs over nothing.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { runnerId } from '@/lib/session'
import { daysBetween, type DateKey } from '@/lib/time'
import { runnerCalendar } from '@/training/days/runner-calendar'
import { unlinkedPairs } from '@/training/days/unlinked'
import { isDone, isUnfinished } from '@/training/days/sessions'
import { datesFrom, type WeekBucket } from '@/training/load/training-weeks'
import { useTraining } from '@/training/reading'
import { plannedRemainder } from './planned-week'

/** What is still planned up to `until`, by default the end of the last of `weeks`; all zeros while it loads */
export function usePlannedRemainder(
  today: MaybeRefOrGetter<DateKey>,
  weeks: MaybeRefOrGetter<readonly WeekBucket[]>,
  until: () => DateKey = () => toValue(weeks).at(-1)!.end,
) {
  const { training } = useTraining(() => ({ dateFrom: toValue(weeks).at(-1)!.start, dateTo: until() }))
  return computed(() => {
    const day = toValue(today)
    const runner = { id: runnerId.value, joined: '', unlinked: unlinkedPairs.value }
    const calendar = training.value && runnerCalendar(training.value, day, runner)
    // Both ends count, hence the + 1: an `until` two days after today gives three dates. An
    // `until` before today would give a negative length, which is cut to 0.
    const dates = datesFrom(day, Math.max(0, daysBetween(day, until()) + 1))
    const sessions = calendar ? dates.flatMap((date) => calendar.day(date).sessions) : []
    const entries = sessions
      .filter((session) => isDone(session) || isUnfinished(session.outcome))
      .map(({ entry }) => entry)
    return plannedRemainder(entries, day, toValue(weeks), until())
  })
}
