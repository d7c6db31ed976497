import { computed, inject, provide, ref, watch, type InjectionKey } from 'vue'
import type { DateKey } from '@/lib/time'
import type { TrainingFocus } from '@/lib/navigation'
import { toast } from '@/lib/toast'
import { addMonths, isDateKey, mondayOf, monthLabel, monthWeekStarts, weekOffsetOf } from '@/lib/time'
import { filterTrainingEntries, type RecordFilterKey } from '@/training/entries/record-filters'
import { isActivityEntry } from '@/training/entries/entries'
import { scrollToWeek } from './scroll-to-week'
import { storedViewMode, storeViewMode } from './list-modes'
import { useTrainingWeeks, WEEKS_A_STEP } from './useTrainingWeeks'

/** Browsers report 0202-03-05 while somebody types a year. */
const isRealDay = (date: string): date is DateKey => isDateKey(date) && date >= '1970-01-01'

/** The list of records: what is loaded, what of it is shown, and how. */
function createTrainingList() {
  const weeks = useTrainingWeeks()
  const { today, thisMonday, weeksBack, blocks, entries, plans } = weeks

  const viewMode = ref(storedViewMode())
  watch(viewMode, storeViewMode)
  const filterKey = ref<RecordFilterKey>('all')
  const selectedMonth = ref(today.value.slice(0, 7))
  /** One month, or all loaded weeks in a row */
  const isByMonth = ref(true)
  const showsMonth = computed(() => isByMonth.value && viewMode.value !== 'timeline')

  const inRange = computed(() =>
    showsMonth.value
      ? entries.value.filter(({ date }) => date.startsWith(`${selectedMonth.value}-`))
      : entries.value,
  )
  const shown = computed(() => filterTrainingEntries(inRange.value, filterKey.value))
  const shownBlocks = computed(() => {
    if (!showsMonth.value) return blocks.value
    const mondays = monthWeekStarts(selectedMonth.value)
    return blocks.value.filter(({ dateFrom, dateTo }) =>
      mondays.some((monday) => monday >= dateFrom && monday <= dateTo),
    )
  })
  const races = computed(() => {
    const raceIds = new Set(
      plans.value.filter(({ details, teamId }) => details?.raceGoalId && !teamId).map(({ id }) => id),
    )
    return new Set(
      entries.value
        .filter(isActivityEntry)
        .filter(({ plan }) => plan?.source === 'personal' && raceIds.has(plan.id))
        .map(({ id }) => id),
    )
  })
  const emptyText = computed(() => {
    if (filterKey.value !== 'all') return '暂无符合条件的记录'
    return showsMonth.value ? `${monthLabel(selectedMonth.value)}暂无记录或计划` : '该范围暂无记录或计划'
  })

  const blockKeyOf = (date: DateKey) =>
    blocks.value.find(({ dateFrom, dateTo }) => date >= dateFrom && date <= dateTo)?.key

  async function goToMonth(month: string) {
    if (!isRealDay(`${month}-01`)) return
    selectedMonth.value = month
    isByMonth.value = true
    const past = monthWeekStarts(month).filter((monday) => monday <= thisMonday.value)
    await Promise.all(past.map(weeks.reach))
  }

  let latestJump = ''
  async function jumpToDate(date: string) {
    if (!isRealDay(date)) return
    if (weekOffsetOf(date) < 0) {
      toast.info('未来日期暂无记录')
      return
    }
    latestJump = date
    await weeks.reach(date)
    if (date !== latestJump) return
    if (viewMode.value === 'shelf') viewMode.value = 'list'
    if (viewMode.value !== 'timeline') void goToMonth(date.slice(0, 7))
    await scrollToWeek(mondayOf(date), blockKeyOf(date), weeks.isLoading)
  }

  async function expandWeek(monday: DateKey) {
    viewMode.value = 'list'
    await scrollToWeek(monday, blockKeyOf(monday), weeks.isLoading)
  }

  function focusOn(focus: TrainingFocus) {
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
    races,
    emptyText,
    goToMonth,
    shiftMonth: (months: number) => goToMonth(addMonths(selectedMonth.value, months)),
    jumpToDate,
    expandWeek,
    focusOn,
    loadEarlier() {
      weeksBack.value += WEEKS_A_STEP
    },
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
