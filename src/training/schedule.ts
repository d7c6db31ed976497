/*
 * Loads a runner's training and holds the week on show, together with the error and the number of
 * running loads. `goToWeek`, `queryWeeksRange` and `queryDateRange` first settle in
 * `ensureCacheContext` whose data is held, then go through `load`, which reuses a kept answer
 * where allowed or asks the service. `clearCache` raises a generation that is part of each key, so
 * earlier answers are no longer found. The first two compare it again after waiting, before they
 * show anything. Blocks of weeks under `weeksKey` are invalidated separately, by the days that
 * changed.
 */
import { isAxiosError } from 'axios'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { ScheduleData, TrainSet } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { scheduleApi, type ScheduleRange } from '@/lib/api/schedule'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { resolveErrorText } from '@/lib/api/errors'
import { changed, queryClient } from '@/lib/api/read'
import { broadcastScheduleInvalidation } from './schedule-tabs'
import { onAccountChange, runnerId } from '@/lib/session'
import { emitSampledTelemetry } from '@/lib/telemetry'
import { daysBetween, todayKey, weekRangeAt, type WeekRange } from '@/lib/time'
import { currentViewLoad, nowMs } from '@/lib/telemetry/view-load'

type ScheduleResult = { success: true; data: ScheduleData } | { success: false; error: string | null }

type WeeksResult =
  | { success: true; data: ScheduleData; weeklyData: Record<number, ScheduleData> }
  | { success: false; error: string | null }

/**
 * 'cache' is a kept answer, 'inflight' a load that was already running and was joined, 'network' a
 * load started by this call.
 */
type CacheStatus = 'cache' | 'inflight' | 'network'

const LOAD_FAILED = '训练和计划没加载出来'

/**
 * The runner's planned and finished training. Loads go through the query client, which joins identical ones and keeps
 * their answers; views hold what they show. After any change of training call `clearCache`.
 */
export const useScheduleStore = defineStore('schedule', () => {
  /** The week on show; replaced as a whole, never changed inside. */
  const currentSchedule = shallowRef<ScheduleData | null>(null)
  /** 0 is this week, 1 the last, -1 the next. */
  const currentWeekOffset = ref(0)
  const error = ref<string | null>(null)
  // A count, because loads overlap: when the first of two ends it drops to 1 and `loading` stays
  // true.
  const loadsRunning = ref(0)
  /**
   * Grows whenever training may have changed; views watch it to load again. As a part of every key it also keeps
   * answers that come from before a change out of sight.
   */
  const cacheGeneration = ref(0)
  // Null until the first load and after a change of account. `keyOf` takes the runner from here,
  // so `ensureCacheContext` must run before a key is built.
  let owner: { userId: number; day: DateKey } | null = null

  /** What was loaded belongs to one runner and one day of theirs. */
  function ensureCacheContext(userId: number) {
    // Offsets count from today, so on another day the same offset may mean another week.
    const day = todayKey()
    if (owner?.userId === userId && owner.day === day) return
    // Training itself hasn't changed here, just the runner or the day, so other tabs aren't told.
    if (owner) clearCache(false)
    currentSchedule.value = null
    owner = { userId, day }
  }

  /** With the days that changed, of the blocks of weeks only those that hold them are read again. */
  function clearCache(tellOtherTabs = true, changedDays?: readonly DateKey[]) {
    cacheGeneration.value += 1
    void changed('schedule')
    void changedWeeks(changedDays)
    if (tellOtherTabs) broadcastScheduleInvalidation(runnerId.value)
  }

  onAccountChange(() => {
    clearCache(false)
    owner = null
    currentSchedule.value = null
    currentWeekOffset.value = 0
    error.value = null
  })

  // Doesn't reject when `read` fails: the failure becomes a result with a text. The shared `error`
  // is emptied at the start and the count goes down again in either case.
  async function attempt(read: () => Promise<ScheduleData>): Promise<ScheduleResult> {
    const generation = cacheGeneration.value
    loadsRunning.value += 1
    error.value = null
    try {
      return { success: true, data: await read() }
    } catch (failure) {
      const text = loadErrorText(failure)
      // A failure from before a change still reaches its caller, but doesn't appear as the store's
      // error.
      if (generation === cacheGeneration.value) error.value = text
      return { success: false, error: text }
    } finally {
      loadsRunning.value -= 1
    }
  }

  const ask = async (range: ScheduleRange) => unwrapEnvelope(await scheduleApi.querySchedule(range)).data

  // A week loaded by `goToWeek` and one cut out by `queryWeeksRange` get the same key, so either
  // can serve the other.
  const keyOf = ({ dateFrom, dateTo }: WeekRange) => [
    owner?.userId,
    'schedule',
    cacheGeneration.value,
    dateFrom,
    dateTo,
  ]

  /** Joins an identical load; with `reuse` an earlier answer will do. */
  async function load(
    range: ScheduleRange,
    { reuse = false, block }: { reuse?: boolean; block?: string },
  ): Promise<ScheduleResult> {
    const queryKey = keyOf(range)
    // Read before fetching, since afterwards the state would say 'fetching' for this very load and
    // 'inflight' couldn't be told from 'network'.
    const held = queryClient.getQueryState<ScheduleData>(queryKey)
    const report = block && trackScheduleBlockLoad(block, range)
    if (reuse && held?.data && !held.isInvalidated) {
      const result = { success: true, data: held.data } as const
      if (report) report('cache', result)
      return result
    }
    // Fetching under a key that is already loading joins that load. With the network mode 'always'
    // the client doesn't pause while offline, so the caller gets a failure instead of waiting for
    // a connection.
    const result = await attempt(() =>
      queryClient.fetchQuery({
        queryKey,
        queryFn: () => ask(range),
        networkMode: 'always',
        structuralSharing: false,
      }),
    )
    if (report) report(held?.fetchStatus === 'fetching' ? 'inflight' : 'network', result)
    return result
  }

  // Goes past the query client: identical calls aren't joined and the answer isn't kept. With
  // `show` false, the week on show stays as it is.
  async function querySchedule(range: ScheduleRange, show = true): Promise<ScheduleResult> {
    const result = await attempt(() => ask(range))
    if (result.success && show) currentSchedule.value = result.data
    return result
  }

  async function goToWeek(weekOffset: number, userId: number): Promise<ScheduleResult> {
    ensureCacheContext(userId)
    // Taken after `ensureCacheContext`, which may raise the number itself; taken earlier, the
    // first load of a new day would count as outdated.
    const generation = cacheGeneration.value
    currentWeekOffset.value = weekOffset
    const result = await load({ ...weekRangeAt(weekOffset), userId }, { reuse: true })
    const isWanted = generation === cacheGeneration.value && weekOffset === currentWeekOffset.value
    if (result.success && isWanted) currentSchedule.value = result.data
    return result
  }

  /** Always asks the service, once for the whole span, and keeps the weeks that were asked for. */
  async function queryWeeksRange(weekOffsets: readonly number[], userId: number): Promise<WeeksResult> {
    ensureCacheContext(userId)
    const generation = cacheGeneration.value
    // Greater offsets are earlier weeks, so descending order runs from oldest to newest: [0, 0, 2]
    // becomes [2, 0], and the span goes from the start of week 2 to the end of week 0.
    const earliestFirst = [...new Set(weekOffsets)].sort((a, b) => b - a)
    const weeks = earliestFirst.map((offset) => ({ offset, range: weekRangeAt(offset) }))
    const [first, last] = [weeks[0], weeks.at(-1)]
    // Without offsets there is no span to request, so the result is empty but successful.
    if (!first || !last) {
      return {
        success: true,
        data: { soloTrainSets: [], teamTrainSets: [], trainResults: [] },
        weeklyData: {},
      }
    }

    const span = { dateFrom: first.range.dateFrom, dateTo: last.range.dateTo, userId }
    const result = await load(span, { block: 'schedule_weeks_range' })
    if (!result.success) return result
    const weeklyData: Record<number, ScheduleData> = {}
    for (const { offset, range } of weeks) weeklyData[offset] = scheduleWithin(range, result.data)
    // `keyOf` uses the current generation, so without this check an answer from before a change
    // would be stored as if it came after it. The caller gets its weeks in any case.
    if (generation === cacheGeneration.value) {
      for (const { offset, range } of weeks) queryClient.setQueryData(keyOf(range), weeklyData[offset])
      // If the week on show wasn't among those requested, it stays.
      currentSchedule.value = weeklyData[currentWeekOffset.value] ?? currentSchedule.value
    }
    return { ...result, weeklyData }
  }

  async function queryDateRange(dateFrom: DateKey, dateTo: DateKey, userId: number): Promise<ScheduleResult> {
    ensureCacheContext(userId)
    return load({ dateFrom, dateTo, userId }, { reuse: true, block: 'schedule_date_range' })
  }

  /** Shows an edited session at once, without loading its week again. */
  function upsertSoloTrainSet(weekOffset: number, trainSet: TrainSet | null | undefined) {
    if (!trainSet) return
    const shown = currentSchedule.value && withSoloTrainSet(currentSchedule.value, trainSet)
    currentSchedule.value = shown
    // A kept week is updated under its key. If none is kept, the week on show is stored in its
    // place, provided it has this offset; otherwise undefined leaves the cache untouched and the
    // next `goToWeek` loads the week.
    queryClient.setQueryData<ScheduleData>(keyOf(weekRangeAt(weekOffset)), (week) => {
      if (week) return withSoloTrainSet(week, trainSet)
      return weekOffset === currentWeekOffset.value && shown ? shown : undefined
    })
  }

  return {
    currentSchedule,
    currentWeekOffset,
    cacheGeneration,
    error,
    loading: computed(() => loadsRunning.value > 0),
    soloTrainSets: computed(() => currentSchedule.value?.soloTrainSets ?? []),
    trainResults: computed(() => currentSchedule.value?.trainResults ?? []),
    querySchedule,
    goToWeek,
    initializeCurrentWeek: (userId: number) => goToWeek(0, userId),
    getWeekDateRange: (weekOffset: number) => weekRangeAt(weekOffset),
    queryWeeksRange,
    queryDateRange,
    upsertSoloTrainSet,
    ensureCacheContext,
    clearCache,
    /** The next `goToWeek` asks the service again. */
    forgetWeek: (weekOffset: number) =>
      queryClient.removeQueries({ queryKey: keyOf(weekRangeAt(weekOffset)), fetchStatus: 'idle' }),
    /** A team's plan changes nothing in the runner's own schedule. */
    clearAfterGeneratedPlanApply(scopeType: string | null | undefined) {
      if (scopeType !== 'TEAM') clearCache()
    },
    clearError() {
      error.value = null
    },
  }
})

/** The key under which views read training a block of weeks at a time */
export const weeksKey = ({ dateFrom, dateTo }: WeekRange) => ['training-weeks', dateFrom, dateTo] as const

/**
 * Without `days`, all the runner's blocks are invalidated; with an empty list, none. Both ends
 * count: the block from 1970-01-05 to 1970-02-01 is hit by a change on 1970-02-01, but not by one
 * on 1970-02-02.
 */
const changedWeeks = (days?: readonly DateKey[]) =>
  queryClient.invalidateQueries({
    queryKey: [runnerId.value, 'training-weeks'],
    predicate: ({ queryKey: [, , from, to] }) =>
      !days || days.some((day) => day >= (from as DateKey) && day <= (to as DateKey)),
  })

function loadErrorText(failure: unknown): string {
  if (!isAxiosError(failure)) return resolveErrorText(failure, LOAD_FAILED)
  // When no response came, status and data are both undefined and the general text at the end
  // applies.
  const { status, data } = failure.response ?? {}
  if (status === 400) {
    return resolveErrorText(failure, '请求参数错误', {
      'range-invalid': '查询日期范围不正确（结束日期不能早于起始日期）',
    })
  }
  if (status === 404) return data?.msg === 'user-not-found' ? '用户不存在' : '未找到相关数据'
  return status !== 500 && data?.msg ? resolveErrorText(failure, LOAD_FAILED) : LOAD_FAILED
}

function scheduleWithin({ dateFrom, dateTo }: WeekRange, schedule: ScheduleData): ScheduleData {
  // Keys compare as text, both ends included. Results carry a time, which is cut off first:
  // '2026-01-11T23:30:00' sorts after '2026-01-11' and would otherwise drop out of a week ending
  // that day.
  const isWithin = (date: string) => date >= dateFrom && date <= dateTo
  return {
    soloTrainSets: schedule.soloTrainSets.filter(({ date }) => isWithin(date)),
    teamTrainSets: schedule.teamTrainSets.filter(({ date }) => isWithin(date)),
    trainResults: schedule.trainResults.filter(({ trainResult }) => isWithin(trainResult.date.slice(0, 10))),
  }
}

function withSoloTrainSet(schedule: ScheduleData, trainSet: TrainSet): ScheduleData {
  // A session with a known id is replaced where it stands; a new one goes to the end, whatever its
  // date. The schedule is copied rather than changed, because the shallow ref reacts only to a new
  // object.
  const isHeld = schedule.soloTrainSets.some(({ id }) => id === trainSet.id)
  const soloTrainSets = isHeld
    ? schedule.soloTrainSets.map((held) => (held.id === trainSet.id ? trainSet : held))
    : [...schedule.soloTrainSets, trainSet]
  return { ...schedule, soloTrainSets }
}

/**
 * Call it before the load and the returned function after it: view and start time are noted now,
 * so the report names the view that began the load. A span from Monday to Sunday counts 6 + 1 = 7
 * days, and a reversed one is held at 0.
 */
function trackScheduleBlockLoad(block: string, { dateFrom, dateTo }: WeekRange) {
  const { view, viewLoadId, entryKind } = currentViewLoad()
  const startedAt = nowMs()
  return (cacheStatus: CacheStatus, result: ScheduleResult) =>
    emitSampledTelemetry('view_block_finished', {
      view,
      viewLoadId,
      entryKind,
      block,
      cacheStatus,
      rangeDays: Math.max(0, daysBetween(dateFrom, dateTo) + 1),
      outcome: result.success ? 'ready' : 'error',
      durationMs: Math.round(nowMs() - startedAt),
      inputCount: result.success ? result.data.trainResults.length : 0,
      outputCount: result.success ? result.data.soloTrainSets.length : 0,
    })
}
