import { computed, ref, shallowRef, watch } from 'vue'
import type { ScheduleData } from '@/lib/api/records'
import { reuseIfSame } from '@/lib/checks'
import { innerPages } from '@/lib/navigation'
import { runnerId } from '@/lib/session'
import { useRequestSpans } from '@/lib/telemetry/request-spans'
import { daysBetween, shiftDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'
import { unknownDay, withoutSettled } from '@/training/days/runner-calendar'
import { useOwnDays } from '@/training/days/own-days'
import { buildTrainingEntries, reuseUnchanged, type TrainingEntry } from '@/training/entries/entries'
import { trainingBlockAt, trainingBlocksIn, trainingWithin, useTrainingBlocks } from '@/training/reading'

const WEEKS_AHEAD = 8

export interface WeekBlock extends WeekRange {
  isLoaded: boolean
  error: unknown
}

/**
 * The runner's training in blocks of weeks, newest first. The weeks ahead and the latest ones are read at once, older
 * ones when they come near the screen, so that ten years cost no more than ten days.
 */
export function useTrainingWeeks() {
  const { today, thisMonday, calendarOf } = useOwnDays()
  const lastDay = computed(() => shiftDateKey(thisMonday.value, (WEEKS_AHEAD + 1) * WEEK_LENGTH - 1))
  /** The list never becomes shorter. */
  const oldestDay = ref(shiftDateKey(thisMonday.value, -4 * WEEK_LENGTH))
  const ranges = computed(() =>
    trainingBlocksIn({ dateFrom: oldestDay.value, dateTo: lastDay.value }).reverse(),
  )

  // ---- Reading ----

  const wanted = shallowRef<ReadonlySet<DateKey>>(new Set())
  /** Reads the block that begins on this day. */
  function want(firstDay: DateKey) {
    if (!wanted.value.has(firstDay)) wanted.value = new Set(wanted.value).add(firstDay)
  }
  /** If a link opens another tab of the page, the list isn't read until the runner looks at it. */
  const isOpened = ref(!innerPages.training)
  watch(
    () => innerPages.training,
    (page) => {
      isOpened.value ||= !page
    },
  )
  const parts = computed(() => {
    if (!isOpened.value) return []
    const latest = shiftDateKey(trainingBlockAt(thisMonday.value).dateFrom, -1)
    return ranges.value.filter(({ dateFrom, dateTo }) => dateTo >= latest || wanted.value.has(dateFrom))
  })
  const reads = useTrainingBlocks(parts)
  const readOf = computed(
    () => new Map(parts.value.map(({ dateFrom }, index) => [dateFrom, reads.value[index]])),
  )

  const blocks = computed<WeekBlock[]>(() =>
    ranges.value.map((range) => {
      const read = readOf.value.get(range.dateFrom)
      return { ...range, isLoaded: read?.data !== undefined, error: read?.error ?? null }
    }),
  )

  /** The same array until an answer changes, so that the list isn't built again when the runner returns to it */
  const answers = computed<readonly ScheduleData[]>((before) =>
    reuseIfSame(
      before,
      reads.value.flatMap(({ data }) => data ?? []),
    ),
  )
  const training = computed(() =>
    trainingWithin({ dateFrom: ranges.value.at(-1)!.dateFrom, dateTo: lastDay.value }, answers.value),
  )
  const entries = computed<TrainingEntry[]>((before = []) =>
    reuseUnchanged(
      before,
      buildTrainingEntries(
        training.value.trainResults,
        training.value.soloTrainSets,
        today.value,
        training.value.teamTrainSets,
        runnerId.value,
      ),
    ),
  )

  const calendars = computed(() => answers.value.map(calendarOf))

  const isLoading = computed(() => reads.value.some(({ isFetching }) => isFetching))
  const startSpan = useRequestSpans()
  let span: ReturnType<typeof startSpan> | undefined
  watch(
    isLoading,
    (loads) => {
      if (loads) span = startSpan('records', { rangeDays: parts.value.length * 4 * WEEK_LENGTH })
      else {
        const counts = { inputCount: entries.value.length, outputCount: training.value.soloTrainSets.length }
        span?.end(reads.value.some(({ error }) => error) ? 'error' : 'ready', counts)
      }
    },
    { immediate: true },
  )

  return {
    today,
    thisMonday,
    /** No plans are read beyond this day. */
    lastDay,
    /** How many weeks the list goes back, the current one included */
    weeksBack: computed(() => daysBetween(ranges.value.at(-1)!.dateFrom, thisMonday.value) / WEEK_LENGTH + 1),
    blocks,
    todaysDay: computed(() => {
      const answer = readOf.value.get(trainingBlockAt(today.value).dateFrom)?.data
      return answer ? calendarOf(answer).day(today.value) : unknownDay(today.value, today.value)
    }),
    entries,
    listed: computed(() => withoutSettled(entries.value, calendars.value)),
    /** All loaded plans, even those that have no entry because they were done */
    plans: computed(() => [...training.value.soloTrainSets, ...training.value.teamTrainSets]),
    want,
    /** Extends the list back to this day, and reads the block that contains it. */
    reach(day: DateKey) {
      if (day < oldestDay.value) oldestDay.value = day
      want(trainingBlockAt(day).dateFrom)
    },
    loadEarlier() {
      oldestDay.value = shiftDateKey(ranges.value.at(-1)!.dateFrom, -1)
    },
    /** Reads again what failed. */
    retry() {
      for (const { error, refetch } of reads.value) if (error) void refetch()
    },
  }
}
