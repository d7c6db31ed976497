/*
 * Holds the week a runner has chosen and its training, shared by every caller, and answers
 * requests for one week, several weeks or a span of days. These reads go through `query`, which
 * turns a failure into a result with a text, so callers check `success` instead of catching. Only
 * the chosen week is held here, and a change of account resets it.
 */
import { createGlobalState } from '@vueuse/core'
import { reactive, ref, shallowRef } from 'vue'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import type { ScheduleData } from '@/lib/api/records'
import { onAccountChange } from '@/lib/session'
import { weekRangeAt, type DateKey, type WeekRange } from '@/lib/time'
import { invalidateTraining } from './changes'
import { readTraining, trainingWithin } from './weeks'

type ScheduleResult = { success: true; data: ScheduleData } | { success: false; error: string }

const LOAD_FAILED = '训练和计划没加载出来'
const LOAD_TEXTS: ErrorTexts = {
  'range-invalid': '查询日期范围不正确（结束日期不能早于起始日期）',
  400: '请求参数错误',
  404: '未找到相关数据',
  500: LOAD_FAILED,
}

/** Reads the training of given weeks or days on request; views should use `useTraining`. */
export const useScheduleStore = createGlobalState(() => {
  /** 0 is this week, 1 the previous one, -1 the next */
  const currentWeekOffset = ref(0)
  const currentSchedule = shallowRef<ScheduleData | null>(null)
  onAccountChange(() => {
    currentWeekOffset.value = 0
    currentSchedule.value = null
  })

  async function query(range: WeekRange): Promise<ScheduleResult> {
    try {
      return { success: true, data: await readTraining(range) }
    } catch (failure) {
      return { success: false, error: resolveErrorText(failure, LOAD_FAILED, LOAD_TEXTS) }
    }
  }

  async function goToWeek(weekOffset: number): Promise<ScheduleResult> {
    currentWeekOffset.value = weekOffset
    const result = await query(weekRangeAt(weekOffset))
    // Compared again after the wait: if week 1 is requested and then week 0, a late answer for
    // week 1 goes to its caller but doesn't replace week 0.
    if (result.success && weekOffset === currentWeekOffset.value) currentSchedule.value = result.data
    return result
  }

  async function queryWeeksRange(weekOffsets: readonly number[]) {
    const weeks = weekOffsets.map((offset) => [offset, weekRangeAt(offset)] as const)
    // Date keys sort as text in order of time, so the ends bound the span whatever the order of
    // offsets: [0, 2] reads from the first day of week 2 to the last of week 0.
    const days = weeks.flatMap(([, { dateFrom, dateTo }]) => [dateFrom, dateTo]).sort()
    const result = await query({ dateFrom: days[0]!, dateTo: days.at(-1)! })
    if (!result.success) return result
    const weeklyData = Object.fromEntries(
      weeks.map(([offset, range]) => [offset, trainingWithin(range, [result.data])]),
    )
    return { ...result, weeklyData }
  }

  return reactive({
    currentWeekOffset,
    currentSchedule,
    goToWeek,
    queryWeeksRange,
    queryDateRange: (dateFrom: DateKey, dateTo: DateKey) => query({ dateFrom, dateTo }),
    clearCache: () => invalidateTraining(),
    /** A team's plan doesn't change the runner's own sessions. */
    async clearAfterGeneratedPlanApply(scopeType: string | null | undefined) {
      if (scopeType !== 'TEAM') await invalidateTraining()
    },
  })
})
