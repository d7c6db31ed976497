import { useTimeoutFn } from '@vueuse/core'
import { computed, inject, provide, shallowRef, type InjectionKey, type Ref } from 'vue'
import type { ScheduleData } from '@/lib/api/records'
import {
  clampDateKey,
  daysBetween,
  mondayOf,
  shiftDateKey,
  WEEK_LENGTH,
  type DateKey,
  type WeekRange,
} from '@/lib/time'
import { datesFrom } from '@/training/load/training-weeks'
import { blockAt, blocksIn, trainingWithin, useTrainingBlocks } from '@/training/reading'
import { unknownDay, type RunnerCalendar } from '@/training/days/runner-calendar'
import { useAdjustedDays } from '@/training/days/own-days'
import { agreedRuns, useRunInvites } from '@/training/together/with-friends'
import { useCoachDesk } from './proposals/useCoachDesk'

export const WEEKS_BACK = 12
export const WEEKS_AHEAD = 8
/** So far around the shown week its neighbours are read before anybody asks. */
const WEEKS_AROUND = 6
/** No answer holds the days back for longer. */
const LONGEST_WAIT_MS = 1000

/** The runner's days around today, of which a week is on show. `chosen` is its first day; null stays with today. */
function createCalendar(chosen: Ref<DateKey | null>) {
  const { today, thisMonday, joined, calendarOf, adjusted } = useAdjustedDays()
  const bounds = computed(() => ({
    earliest: shiftDateKey(thisMonday.value, -WEEKS_BACK * WEEK_LENGTH),
    latest: shiftDateKey(thisMonday.value, WEEKS_AHEAD * WEEK_LENGTH),
  }))
  const from = computed(() => clampDateKey(chosen.value ?? thisMonday.value, bounds.value))
  const week = computed<WeekRange>(() => ({
    dateFrom: from.value,
    dateTo: shiftDateKey(from.value, WEEK_LENGTH - 1),
  }))
  const isThisWeek = computed(() => from.value === thisMonday.value)
  /** None of its days has begun. */
  const isAhead = computed(() => from.value > today.value)

  function goTo(day: DateKey) {
    const first = clampDateKey(day, bounds.value)
    chosen.value = first === thisMonday.value ? null : first
  }

  // ---- What the days hold ----

  /** A new object each time: whoever shows the days brings this one into view. */
  const picked = shallowRef<{ date: DateKey } | null>(null)
  /** Days that somebody looks up without going there */
  const lookedAt = shallowRef<WeekRange | null>(null)
  const blocks = computed<readonly WeekRange[]>((before) => {
    const around = {
      dateFrom: shiftDateKey(from.value, -WEEKS_AROUND * WEEK_LENGTH),
      dateTo: shiftDateKey(from.value, (WEEKS_AROUND + 1) * WEEK_LENGTH - 1),
    }
    const month = { dateFrom: `${today.value.slice(0, 7)}-01`, dateTo: `${today.value.slice(0, 7)}-31` }
    const all = [around, month, lookedAt.value].flatMap((range) => (range ? blocksIn(range) : []))
    const now = [...new Map(all.map((block) => [block.dateFrom, block])).values()]
    const isSame =
      before?.length === now.length && now.every((block, at) => block.dateFrom === before[at]!.dateFrom)
    return isSame ? before : now
  })
  const reads = useTrainingBlocks(blocks)

  /** A book for each answer, by its first day */
  const books = computed<Map<DateKey, RunnerCalendar>>((before) => {
    const opened = new Map<DateKey, RunnerCalendar>()
    for (const [place, { data }] of reads.value.entries()) {
      const first = blocks.value[place]?.dateFrom
      if (data && first) opened.set(first, calendarOf(data))
    }
    const isSame =
      before?.size === opened.size && [...opened].every(([first, book]) => book === before.get(first))
    return isSame ? before : opened
  })
  const coach = useCoachDesk(today, (date, proposals) =>
    adjusted(books.value.get(blockAt(date).dateFrom)?.day(date) ?? unknownDay(date, today.value), proposals),
  )
  const dayAt = coach.dayAt

  const { data: invites, isFetched: hasInvites } = useRunInvites()
  const runs = computed(() => agreedRuns(invites.value ?? []))
  const { isPending: mayWait } = useTimeoutFn(() => {}, LONGEST_WAIT_MS)

  const sources = computed<readonly ScheduleData[]>(() =>
    Array.from(books.value.values(), ({ source }) => source),
  )
  const days = computed(() => datesFrom(from.value).map(dayAt))
  /** A week begins with the account, unless a watch brought runs from before it. */
  const shownDays = computed(() => {
    const isOlder = days.value.some(({ isBeforeAccount, sessions }) => isBeforeAccount && sessions.length)
    const since = days.value.filter(({ isBeforeAccount }) => !isBeforeAccount)
    return isOlder || !since.length ? days.value : since
  })
  /** Nothing was ever run or planned: sums and seasons have nothing to say yet. */
  const isBlank = computed(() => {
    if (!sources.value.length) return Boolean(joined) && joined >= thisMonday.value
    return sources.value.every(
      ({ trainResults, soloTrainSets, teamTrainSets }) =>
        !trainResults.length && !soloTrainSets.length && !teamTrainSets.length,
    )
  })

  return {
    today,
    coach,
    thisMonday,
    bounds,
    week,
    isThisWeek,
    isAhead,
    days,
    shownDays,
    isBlank,
    dayAt,
    daysFrom: (first: DateKey, count?: number) => datesFrom(first, count).map(dayAt),
    /** With whom the runner goes out that day */
    runsOn: (day: DateKey) => runs.value.filter(({ date }) => date === day),
    sources,
    trainingOf: (range: WeekRange) => trainingWithin(range, sources.value),
    isKnown: computed(() => days.value.every((day) => day.isKnown)),
    /** What takes room above the days or between them is here, or was waited for long enough. */
    hasItsRoom: computed(() => !mayWait.value || (coach.waiting.isKnown.value && hasInvites.value)),
    lookAt(range: WeekRange) {
      lookedAt.value = range
    },
    error: computed(() => reads.value.find(({ error }) => error)?.error ?? null),
    retry() {
      for (const { error, refetch } of reads.value) if (error) void refetch()
    },

    goTo,
    goToToday() {
      chosen.value = null
    },
    picked,
    pick(date: DateKey) {
      goTo(mondayOf(date))
      picked.value = { date }
    },
    pageBy: (weeks: number) => goTo(shiftDateKey(from.value, weeks * WEEK_LENGTH)),
    canGoBack: computed(() => from.value > bounds.value.earliest && !(isBlank.value && from.value <= joined)),
    canGoOn: computed(() => from.value < bounds.value.latest),
    /** Places on a strip are counted from the first day that the calendar reaches. */
    placeOf: (day: DateKey) => daysBetween(bounds.value.earliest, day),
    dayOfPlace: (place: number) => shiftDateKey(bounds.value.earliest, place),
  }
}

export type Calendar = ReturnType<typeof createCalendar>
const key: InjectionKey<Calendar> = Symbol('calendar')

export function provideCalendar(chosen: Ref<DateKey | null>): Calendar {
  const calendar = createCalendar(chosen)
  provide(key, calendar)
  return calendar
}

/** For everything within the calendar. */
export const useCalendar = (): Calendar => inject(key)!
