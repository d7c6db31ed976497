/*
 * Gathers everything a calendar export shows into one value that recomputes when its sources
 * change. The plans come from `useTraining`, the runs from a separate read made for exports, and
 * the paces from the newest plan. `calendar` stays null until the days, the title and both
 * readings are there, and `calendarForOthers` derives a second version from the same state, so it
 * may only be called once `calendar` is set. A caller that needs current privacy settings awaits
 * `readRunsAgain` before it asks for that version.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { useToday } from '@/lib/account/clock'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { usePaceBandTable } from '@/training/plan/pace-bands'
import { useNewestPlan } from '@/training/plan/shown'
import { useTraining } from '@/training/reading'
import type { TrainingCalendar } from '../content/calendar'
import { doneTraining, type LabelEdits } from '../content/done'
import { plannedTraining } from '../content/planned'
import { isPrivate, withoutRuns } from '../content/private-runs'
import type { DayRange } from '../content/words'

interface Wanted {
  /** Null if the chosen days can't be exported */
  days: MaybeRefOrGetter<DayRange | null>
  /** Null until it is known */
  title: MaybeRefOrGetter<string | null>
  withPlans: MaybeRefOrGetter<boolean>
  edits: MaybeRefOrGetter<LabelEdits>
}

/**
 * Only fills the key while no days are chosen. The request itself relies on `when`, since it
 * asserts that there are days.
 */
const NO_DAYS: DayRange = { dateFrom: '', dateTo: '' }

/** Reads the training of some days for the export, and follows its changes. */
export function useExportedTraining({ days, title, withPlans, edits }: Wanted) {
  const today = useToday()
  // The rest keeps `error` and `refetch` together, so that `plans` can be handled like `runs`
  // below.
  const { training, ...plans } = useTraining(days)
  const runs = useRead(
    () => trainingKeys.exported(toValue(days) ?? NO_DAYS),
    () => scheduleApi.exportTrainData({ ...toValue(days)!, userId: runnerId.value! }),
    { when: () => toValue(days) !== null },
  )
  const { newestPlan } = useNewestPlan()
  const bands = usePaceBandTable()

  // Undefined until the runs are read, while a range without runs gives an empty list and counts
  // as read. The edits are read in here too, so a changed label shows without a new request.
  const done = computed(() => runs.data.value && doneTraining(runs.data.value, toValue(edits)))
  const planned = computed(() => training.value && plannedTraining(training.value, today.value, bands.value))
  // Also empty before the runs are read, so emptiness says nothing about privacy until `calendar`
  // is set.
  const privateRuns = computed(() => runs.data.value?.filter(isPrivate) ?? [])
  const calendar = computed<TrainingCalendar | null>(() => {
    const [range, name] = [toValue(days), toValue(title)]
    // An empty title passes, as only null means unknown. `planned` is awaited even if the plans
    // are left out, because `calendarForOthers` relies on a set calendar to guarantee both
    // `training` and `runs`.
    if (!range || name === null || !done.value || !planned.value) return null
    return {
      ...range,
      title: name,
      today: today.value,
      done: done.value,
      planned: toValue(withPlans) ? planned.value : [],
      paces: newestPlan.value?.paceBandTable ?? [],
    }
  })
  /** The calendar without private runs */
  function calendarForOthers(): TrainingCalendar {
    const own = calendar.value!
    if (!privateRuns.value.length) return own
    const visible = runs.data.value!.filter((run) => !isPrivate(run))
    // `own.planned` was worked out from the training before the private runs were taken out, so
    // dropping those runs from `done` alone isn't enough.
    const rest = withoutRuns(training.value!, privateRuns.value)
    // Days, title and paces carry over. An empty `planned` stays empty, or plans that were
    // switched off would come back here.
    return {
      ...own,
      done: doneTraining(visible, toValue(edits)),
      planned: own.planned.length ? plannedTraining(rest, today.value, bands.value) : [],
    }
  }
  return {
    calendar,
    calendarForOthers,
    privateRuns,
    /** Another device may have hidden a run since they were read. */
    readRunsAgain: () => runs.refetch({ throwOnError: true }),
    error: computed(() => runs.error.value ?? plans.error.value),
    // Repeats only the reads that failed, and resolves at once if none did. The newest plan and
    // the pace bands count in neither `error` nor here.
    refetch: () =>
      Promise.all([runs, plans].filter(({ error }) => error.value).map(({ refetch }) => refetch())),
  }
}
