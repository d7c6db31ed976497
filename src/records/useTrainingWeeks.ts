import { computed, ref, shallowRef, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { DateKey } from '@/lib/time'
import { scheduleApi } from '@/lib/api/schedule'
import { useReads } from '@/lib/api/read'
import { weeksKey } from '@/training/schedule'
import { runnerId } from '@/lib/session'
import { useRequestSpans } from '@/lib/telemetry/request-spans'
import { daysBetween, mondayOf, shiftDateKey, WEEK_LENGTH, type WeekRange } from '@/lib/time'
import { buildTrainingEntries, keepUnchanged, type TrainingEntry } from '@/training/entries/entries'

/** How many weeks are read at once, and how many "further back" adds. */
export const WEEKS_A_STEP = 4
const WEEKS_AHEAD = 8

export interface WeekBlock extends WeekRange {
  /** Where it begins; a block keeps its place in the list by it. */
  key: DateKey
  isLoaded: boolean
  error: unknown
}

/**
 * The runner's training in blocks of weeks, newest first. The first holds the weeks ahead and the latest ones; each
 * further one is read when somebody comes near it, so that ten years cost no more than ten days.
 */
export function useTrainingWeeks() {
  const today = useToday()
  const thisMonday = computed(() => mondayOf(today.value))
  /** The current one included; nothing makes it smaller. */
  const weeksBack = ref(WEEKS_A_STEP)

  const ranges = computed<WeekRange[]>(() =>
    Array.from({ length: Math.ceil(weeksBack.value / WEEKS_A_STEP) }, (_, step) => {
      const nextMonday = shiftDateKey(thisMonday.value, (1 - step * WEEKS_A_STEP) * WEEK_LENGTH)
      return {
        dateFrom: shiftDateKey(nextMonday, -WEEKS_A_STEP * WEEK_LENGTH),
        dateTo: shiftDateKey(nextMonday, (step ? 0 : WEEKS_AHEAD * WEEK_LENGTH) - 1),
      }
    }),
  )

  // ---- Reading ----

  const wanted = shallowRef<ReadonlySet<DateKey>>(new Set())
  function want(key: DateKey) {
    if (!wanted.value.has(key)) wanted.value = new Set(wanted.value).add(key)
  }
  const isWanted = ({ dateFrom }: WeekRange, step: number) => step === 0 || wanted.value.has(dateFrom)

  const startSpan = useRequestSpans()
  async function load(range: WeekRange) {
    const span = startSpan('records', { rangeDays: daysBetween(range.dateFrom, range.dateTo) + 1 })
    try {
      const answer = await scheduleApi.querySchedule({ ...range, userId: runnerId.value! })
      const { trainResults, soloTrainSets } = answer.data ?? {}
      span.end(answer.code === 200 ? 'ready' : 'error', {
        inputCount: trainResults?.length ?? 0,
        outputCount: soloTrainSets?.length ?? 0,
      })
      return answer
    } catch (failure) {
      span.end('error')
      throw failure
    }
  }
  const wantedRanges = computed(() => ranges.value.filter(isWanted))
  const reads = useReads(() =>
    wantedRanges.value.map((range) => ({ key: weeksKey(range), load: () => load(range) })),
  )
  const readOf = computed(
    () => new Map(wantedRanges.value.map(({ dateFrom }, place) => [dateFrom, reads.value[place]])),
  )

  const blocks = computed<WeekBlock[]>(() =>
    ranges.value.map((range) => {
      const read = readOf.value.get(range.dateFrom)
      return {
        ...range,
        key: range.dateFrom,
        isLoaded: read?.data !== undefined,
        error: read?.error ?? null,
      }
    }),
  )

  const loaded = computed(() => reads.value.flatMap(({ data }) => data ?? []))
  const personalPlans = computed(() => loaded.value.flatMap(({ soloTrainSets }) => soloTrainSets))
  const teamPlans = computed(() => loaded.value.flatMap(({ teamTrainSets }) => teamTrainSets))
  const entries = computed<TrainingEntry[]>((before = []) =>
    keepUnchanged(
      before,
      buildTrainingEntries(
        loaded.value.flatMap(({ trainResults }) => trainResults),
        personalPlans.value,
        today.value,
        teamPlans.value,
        runnerId.value,
      ),
    ),
  )

  // ---- Going back in time ----

  const blockWith = (date: DateKey) =>
    blocks.value.find(({ dateFrom, dateTo }) => date >= dateFrom && date <= dateTo)

  /** Opens the list as far back as the day, and answers when its weeks are there or could not be read. */
  async function reach(date: DateKey) {
    const weeks = daysBetween(mondayOf(date), thisMonday.value) / WEEK_LENGTH + 1
    weeksBack.value = Math.max(weeksBack.value, weeks)
    const key = blockWith(date)?.key
    if (!key) return
    want(key)
    const isSettled = () => {
      const block = blocks.value.find((candidate) => candidate.key === key)
      return !block || block.isLoaded || block.error !== null
    }
    if (isSettled()) return
    await new Promise<void>((resolve) => {
      const stop = watch(isSettled, (settled) => {
        if (!settled) return
        stop()
        resolve()
      })
    })
  }

  const refetch = () => Promise.all(reads.value.map((read) => read.refetch()))

  return {
    today,
    thisMonday,
    weeksBack,
    blocks,
    entries,
    /** Also those that were carried out and have no entry any more */
    plans: computed(() => [...personalPlans.value, ...teamPlans.value]),
    want,
    reach,
    refetch,
    isLoading: computed(() => reads.value.some(({ isFetching }) => isFetching)),
  }
}

export type TrainingWeeks = ReturnType<typeof useTrainingWeeks>
