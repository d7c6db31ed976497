/*
 * Works out from two reads how recently the runner trained, and derives the greeting and the
 * suggested tasks from that single state. The second read, for older records, starts only once the
 * first has found no training. Both results are computed, so they follow the reads and the date.
 */
import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { isDateKey, mondayOf, shiftDateKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { useMayRun } from '@/training/body/status'
import { comebackSentence } from '@/training/stamina/no-score'
import { customActivityName } from '../process/read-activity'
import { NEWCOMER_TASKS, starterPicker, tasksFor, type StarterTask } from './starter-tasks'

/** An introduction and suggested questions, depending on when the runner last trained */
export function useStarters() {
  const today = useToday()
  const week = computed(() => {
    const dateFrom = mondayOf(today.value)
    return { dateFrom, dateTo: shiftDateKey(dateFrom, 6) }
  })
  const { training, error } = useTraining(() => ({
    dateFrom: shiftDateKey(week.value.dateFrom, -7),
    dateTo: week.value.dateTo,
  }))
  // Undefined means not loaded yet, which is different from zero.
  const count = computed(() => training.value?.trainResults.length)
  const latest = computed(() => {
    const results = (training.value?.trainResults ?? []).map(({ trainResult }) => trainResult)
    // `map` has made a new array, so sorting in place leaves the loaded training untouched.
    const [last] = results.sort((one, other) => other.date.localeCompare(one.date))
    return last ? { date: last.date.slice(0, 10), name: customActivityName(last.name) } : null
  })

  /** Runners who haven't trained in these two weeks may have older records. */
  const coverage = useRead(trainingKeys.coverage, scheduleApi.getActivityCoverage, {
    when: () => count.value === 0,
  })
  const lastDate = computed(() => {
    const date = coverage.data.value?.lastActivityDate?.slice(0, 10)
    return isDateKey(date) ? date : null
  })

  const standing = computed(() => {
    // The order matters: known training outweighs an error, and errors come before the loading
    // check, because a failed first read leaves the count undefined and would otherwise look like
    // loading.
    if (count.value) return 'running'
    if (error.value || coverage.error.value) return 'unread'
    if (count.value === undefined || !coverage.isFetched.value) return 'loading'
    return lastDate.value ? 'away' : 'new'
  })
  // These are functions so that the values for one state are read only in that state; `lastDate`
  // is certain to be set only for `away`.
  const WORDS = {
    loading: () => ['想从哪儿聊起？', '基于实际记录分析建议。'],
    unread: () => ['想从哪儿聊起？', '基于实际记录分析建议。'],
    running: () => [`这两周记录了 ${count.value} 次训练`, '可从近期训练或本周负荷开始。'],
    away: () => [comebackSentence(lastDate.value!, today.value), '说说现在身体状态，照停练前记录帮你恢复。'],
    new: () => ['还没有训练记录', '绑定手表或导入记录后可做数据分析，也可直接提问。'],
  }

  // Created once, outside the computed values, so that the ranks outlast every recomputation.
  const pick = starterPicker()
  const mayRun = useMayRun()
  // Filtering precedes picking, so unsuitable tasks take no place. Only an explicit false filters;
  // a newcomer who may not run is left with the race task alone.
  const fitting = (tasks: readonly StarterTask[]) =>
    pick(tasks.filter(({ plansRun }) => !(plansRun && mayRun.value === false)))
  return {
    /** Title and introduction */
    words: computed(() => WORDS[standing.value]()),
    /** None while the training is loading */
    tasks: computed(() => {
      if (standing.value === 'loading') return []
      if (standing.value === 'new') return fitting(NEWCOMER_TASKS)
      return fitting(tasksFor({ today: today.value, week: week.value, latest: latest.value }))
    }),
  }
}
