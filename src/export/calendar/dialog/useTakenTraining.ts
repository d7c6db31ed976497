/*
 * Builds a calendar from a single training read, which supplies both the finished runs and the
 * planned sessions. Each is computed from that read, and `calendar` joins them with the days, the
 * title and the newest plan's paces. Loading and retrying therefore concern one request, whose
 * `error` and `refetch` are passed on unchanged.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useNewestPlan } from '@/training/plan/shown'
import { useTraining } from '@/training/reading'
import type { TrainingCalendar } from '../content/calendar'
import { doneTraining, type LabelEdits } from '../content/done'
import { plannedTraining } from '../content/planned'
import type { DayRange } from '../content/words'

interface Wanted {
  /** Null while no such days can be taken along */
  days: MaybeRefOrGetter<DayRange | null>
  /** Null until it is known */
  title: MaybeRefOrGetter<string | null>
  withPlans: MaybeRefOrGetter<boolean>
  edits: MaybeRefOrGetter<LabelEdits>
}

/** The training of some days, as every page wants it; it follows whatever changes meanwhile. */
export function useTakenTraining({ days, title, withPlans, edits }: Wanted) {
  const today = useToday()
  const { training, error, refetch } = useTraining(days)
  const { newestPlan } = useNewestPlan()

  // A changed label recomputes this from the runs already read.
  const done = computed(() => training.value && doneTraining(training.value.trainResults, toValue(edits)))
  const planned = computed(() => training.value && plannedTraining(training.value, today.value))
  const calendar = computed<TrainingCalendar | null>(() => {
    const [range, name] = [toValue(days), toValue(title)]
    // Null means not ready, while an empty title or a range without training still gives a
    // calendar.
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
  return { calendar, error, refetch }
}
