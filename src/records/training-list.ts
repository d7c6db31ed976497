import { computed, inject, provide, ref, shallowRef, watch, type InjectionKey } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { useRead } from '@/lib/requests/read'
import type { ViewRequests } from '@/lib/navigation'
import { toast } from '@/lib/toast'
import {
  addMonths,
  isDateKey,
  mondayOf,
  monthDayInSentence,
  monthLabel,
  monthWeekStarts,
  shiftDateKey,
  toDateKey,
  weekOffsetOf,
  type DateKey,
} from '@/lib/time'
import { filterTrainingEntries, type RecordFilterKey } from '@/training/entries/record-filters'
import type { ActivityEntry } from '@/training/entries/entries'
import { storedViewMode, storeViewMode, type ViewMode } from './list-modes'
import { isRaceRun } from '@/training/entries/entry-effort'
import { isPlannedRace } from '@/training/entries/plan-entries'
import { useTrainingWeeks } from './useTrainingWeeks'

/** Browsers report 0202-03-05 while somebody types a year. */
const isRealDay = (date: string): date is DateKey => isDateKey(date) && date >= '1970-01-01'

/** The list of records: what is loaded, what of it is shown, and how. */
function createTrainingList() {
  const weeks = useTrainingWeeks()
  const { today, blocks, entries, listed, plans } = weeks

  const viewMode = ref(storedViewMode())
  watch(viewMode, storeViewMode)
  const filterKey = ref<RecordFilterKey>('all')
  const selectedMonth = ref(today.value.slice(0, 7))
  /** Whether one month is shown instead of all loaded weeks. The timeline always shows them all. */
  const isByMonth = ref(true)
  const showsMonth = computed(() => isByMonth.value && viewMode.value !== 'timeline')

  const inRange = computed(() =>
    showsMonth.value
      ? listed.value.filter(({ date }) => date.startsWith(`${selectedMonth.value}-`))
      : listed.value,
  )
  // ---- Where the list ends ----

  const { data: coverage } = useRead(trainingKeys.coverage, scheduleApi.getActivityCoverage)
  const joined = toDateKey(useUserStore().userInfo?.createdAt ?? '')
  /** The day at which the list ends. Empty while it isn't known: then the list has no end. */
  const firstDay = computed(() => {
    if (!coverage.value) return ''
    const first = coverage.value.firstActivityDate ?? joined
    const oldest = entries.value.at(-1)?.date
    return oldest && oldest < first ? oldest : first
  })
  const isWhole = computed(() => Boolean(firstDay.value) && blocks.value.at(-1)!.dateFrom <= firstDay.value)
  /** With fewer than two entries, filters, dates and views would help nobody. */
  const hasLittle = computed(
    () =>
      isWhole.value &&
      entries.value.length < 2 &&
      blocks.value.every(({ isLoaded, dateTo }) => isLoaded || dateTo < firstDay.value),
  )

  const shown = computed(() => filterTrainingEntries(inRange.value, filterKey.value))
  const shownBlocks = computed(() => {
    if (!showsMonth.value) return blocks.value.filter(({ dateTo }) => dateTo >= firstDay.value)
    const mondays = monthWeekStarts(selectedMonth.value)
    return blocks.value.filter(({ dateFrom, dateTo }) =>
      mondays.some((monday) => monday >= dateFrom && monday <= dateTo),
    )
  })
  const raceIds = computed(
    () => new Set(plans.value.filter((plan) => !plan.teamId && isPlannedRace(plan)).map(({ id }) => id)),
  )
  /** A race by its name or type, or because the runner's own plan lists the linked session as one */
  const isRace = (run: ActivityEntry) =>
    isRaceRun(run) || (run.plan?.source === 'personal' && raceIds.value.has(run.plan.id))
  const emptyText = computed(() => {
    const monthEnd = shiftDateKey(`${addMonths(selectedMonth.value, 1)}-01`, -1)
    if (showsMonth.value && monthEnd > weeks.lastDay.value)
      return `这里只列到 ${monthDayInSentence(weeks.lastDay.value)}，更远的课在课表日历里`
    if (filterKey.value !== 'all') return '暂无符合条件的记录'
    return showsMonth.value ? `${monthLabel(selectedMonth.value)}暂无记录或计划` : '该范围暂无记录或计划'
  })

  // ---- Where in time the runner looks ----

  /**
   * The Monday of the week to which the page scrolls; null for today or the current week. The object is a new one each
   * time, so that the same week can be requested again.
   */
  const goal = shallowRef<{ monday: DateKey | null }>({ monday: null })
  function goTo(monday: DateKey | null) {
    goal.value = { monday }
  }
  /** The Monday of the older week that the runner looks at; null for this week and later ones */
  const weekInSight = ref<DateKey | null>(null)
  /** On a new day the list shows it, unless the runner is looking at an older week or another month. */
  watch(today, (now, before) => {
    if (weekInSight.value) return
    if (selectedMonth.value === before.slice(0, 7)) selectedMonth.value = now.slice(0, 7)
    goTo(null)
  })
  watch(filterKey, () => goTo(weekInSight.value))

  function goToMonth(month: string) {
    if (!isRealDay(`${month}-01`)) return
    selectedMonth.value = month
    isByMonth.value = true
    weeks.reach(monthWeekStarts(month)[0]!)
  }

  const requestedDay = ref('')
  /** The day to which the runner jumped, while its week is in sight; empty if that is this week */
  const foundDay = computed(() =>
    requestedDay.value && mondayOf(requestedDay.value) === weekInSight.value ? requestedDay.value : '',
  )
  function jumpToDate(wanted: string) {
    if (!isRealDay(wanted)) return
    if (weekOffsetOf(wanted) < 0) {
      toast.info('未来日期暂无记录')
      return
    }
    // Before the first record there is nothing to see.
    const date = wanted < firstDay.value ? firstDay.value : wanted
    weeks.reach(date)
    requestedDay.value = date
    selectedMonth.value = date.slice(0, 7)
    isByMonth.value = true
    if (viewMode.value === 'shelf') viewMode.value = 'list'
    goTo(mondayOf(date))
  }

  function goToToday() {
    selectedMonth.value = today.value.slice(0, 7)
    goTo(null)
  }

  /** Changes the view, and stays at the same week. */
  function showAs(mode: ViewMode) {
    const monday = weekInSight.value
    if (monday && viewMode.value === 'timeline' && isByMonth.value) {
      goToMonth(shiftDateKey(monday, 3).slice(0, 7))
    }
    viewMode.value = mode
    goTo(monday)
  }

  function expandWeek(monday: DateKey) {
    viewMode.value = 'list'
    goTo(monday)
  }

  function focusOn(focus: Extract<ViewRequests['training'], { focus: string }>['focus']) {
    if (focus === 'today') goToToday()
    if (focus !== 'quality' && focus !== 'upcoming') return
    filterKey.value = focus === 'quality' ? 'quality' : 'all'
    isByMonth.value = false
    if (focus === 'quality' && viewMode.value === 'shelf') viewMode.value = 'list'
  }

  return {
    ...weeks,
    viewMode,
    filterKey,
    selectedMonth,
    isByMonth,
    showsMonth,
    shown,
    shownBlocks,
    firstDay,
    isWhole,
    hasLittle,
    isRace,
    emptyText,
    goal,
    goTo,
    weekInSight,
    goToMonth,
    shiftMonth: (months: number) => goToMonth(addMonths(selectedMonth.value, months)),
    jumpToDate,
    foundDay,
    showAs,
    expandWeek,
    focusOn,
  }
}

type TrainingList = ReturnType<typeof createTrainingList>
const key: InjectionKey<TrainingList> = Symbol('training-list')

export function provideTrainingList(): TrainingList {
  const list = createTrainingList()
  provide(key, list)
  return list
}

/** For everything within the training page. */
export const useTrainingList = (): TrainingList => inject(key)!
