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
import { trainingBlockAt, trainingBlocksIn, trainingWithin, useTrainingBlocks } from '@/training/reading'
import { unknownDay, type RunnerCalendar } from '@/training/days/runner-calendar'
import { useAdjustedDays } from '@/training/days/own-days'
import { invitedRuns, useRunInvites } from '@/training/together/with-friends'
import { useCoachProposals } from './proposals/useCoachProposals'

export const WEEKS_BACK = 12
export const WEEKS_AHEAD = 8
/** At least this many weeks before and after the shown one are read in advance. */
const WEEKS_AROUND = 6
/** After this time a phone shows the days, even if something above them hasn't loaded yet. */
const LONGEST_WAIT_MS = 1000

/**
 * The runner's days around today, and which week of them is shown. `chosen` is that week's first day; null always means
 * the current week.
 */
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
  /** None of the shown days has begun. */
  const isAhead = computed(() => from.value > today.value)

  function goTo(day: DateKey) {
    const first = clampDateKey(day, bounds.value)
    chosen.value = first === thisMonday.value ? null : first
  }

  // ---- The days ----

  /** The day to scroll to. It is a new object each time, so that the same day can be picked again. */
  const picked = shallowRef<{ date: DateKey } | null>(null)
  /** The weeks that the week picker last showed; null until it is opened */
  const lookedAt = shallowRef<WeekRange | null>(null)
  const blocks = computed<readonly WeekRange[]>((before) => {
    const around = {
      dateFrom: shiftDateKey(from.value, -WEEKS_AROUND * WEEK_LENGTH),
      dateTo: shiftDateKey(from.value, (WEEKS_AROUND + 1) * WEEK_LENGTH - 1),
    }
    const month = { dateFrom: `${today.value.slice(0, 7)}-01`, dateTo: `${today.value.slice(0, 7)}-31` }
    const all = [around, month, lookedAt.value].flatMap((range) => (range ? trainingBlocksIn(range) : []))
    const now = [...new Map(all.map((block) => [block.dateFrom, block])).values()]
    const isSame =
      before?.length === now.length && now.every((block, at) => block.dateFrom === before[at]!.dateFrom)
    return isSame ? before : now
  })
  const reads = useTrainingBlocks(blocks)

  /** One calendar for each block that was read, by the block's first day */
  const calendars = computed<Map<DateKey, RunnerCalendar>>((before) => {
    const read = new Map<DateKey, RunnerCalendar>()
    for (const [index, { data }] of reads.value.entries()) {
      const first = blocks.value[index]?.dateFrom
      if (data && first) read.set(first, calendarOf(data))
    }
    const isSame =
      before?.size === read.size && [...read].every(([first, calendar]) => calendar === before.get(first))
    return isSame ? before : read
  })
  const coach = useCoachProposals(today, (date, proposals) =>
    adjusted(
      calendars.value.get(trainingBlockAt(date).dateFrom)?.day(date) ?? unknownDay(date, today.value),
      proposals,
    ),
  )
  const dayAt = coach.dayAt

  const { data: invites, isFetched: hasInvites } = useRunInvites()
  const runs = computed(() => invitedRuns(invites.value ?? []))
  const { isPending: mayWait } = useTimeoutFn(() => {}, LONGEST_WAIT_MS)

  const sources = computed<readonly ScheduleData[]>(() =>
    Array.from(calendars.value.values(), ({ source }) => source),
  )
  const days = computed(() => datesFrom(from.value).map(dayAt))
  /** Days before the account was created are left out of its first week, unless one of them has a session. */
  const shownDays = computed(() => {
    const isOlder = days.value.some(({ isBeforeAccount, sessions }) => isBeforeAccount && sessions.length)
    const since = days.value.filter(({ isBeforeAccount }) => !isBeforeAccount)
    return isOlder || !since.length ? days.value : since
  })
  /** No loaded week has activities or plans. Until one has loaded, only accounts created this week count as blank. */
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
    /** Runs with friends on that day, which are agreed on or wait for the runner's answer */
    runsOn: (day: DateKey) => runs.value.filter(({ date }) => date === day),
    sources,
    trainingOf: (range: WeekRange) => trainingWithin(range, sources.value),
    isKnown: computed(() => days.value.every((day) => day.isKnown)),
    /** Proposals and invitations, which take space above and between the days, have loaded or are taking too long. */
    isLayoutReady: computed(() => !mayWait.value || (coach.waiting.isKnown.value && hasInvites.value)),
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
    /** The columns of a strip are counted from the calendar's earliest day. */
    columnOf: (day: DateKey) => daysBetween(bounds.value.earliest, day),
    dayOfColumn: (place: number) => shiftDateKey(bounds.value.earliest, place),
  }
}

export type Calendar = ReturnType<typeof createCalendar>
const key: InjectionKey<Calendar> = Symbol('calendar')

export function provideCalendar(chosen: Ref<DateKey | null>): Calendar {
  const calendar = createCalendar(chosen)
  provide(key, calendar)
  return calendar
}

/** Only for components inside the calendar */
export const useCalendar = (): Calendar => inject(key)!
