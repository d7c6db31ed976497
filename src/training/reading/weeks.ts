import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { readOnce, useReads } from '@/lib/requests/read'
import type { ScheduleData } from '@/lib/api/records'
import { trainingKeys } from '@/lib/api/schedule'
import { reuseIfSame } from '@/lib/checks'
import { startViewBlock } from '@/lib/telemetry'
import { requestsFor } from './requests'
import { keyForSubject, useSubject, type Subject } from './subject'
import { daysBetween, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'

/**
 * Training, planned and done, is read in blocks of four weeks that are the same for every view. So views share what was
 * read, and if the days of a change are known, only the blocks with these days are read again.
 */

const BLOCK_DAYS = 4 * WEEK_LENGTH
const FIRST_MONDAY = '1970-01-05'

export function trainingBlockAt(day: DateKey): WeekRange {
  const blocks = Math.floor(daysBetween(FIRST_MONDAY, mondayOf(day)) / BLOCK_DAYS)
  const dateFrom = shiftDateKey(FIRST_MONDAY, blocks * BLOCK_DAYS)
  return { dateFrom, dateTo: shiftDateKey(dateFrom, BLOCK_DAYS - 1) }
}

/** Oldest first */
export function trainingBlocksIn({ dateFrom, dateTo }: WeekRange): WeekRange[] {
  const first = trainingBlockAt(dateFrom).dateFrom
  const count = Math.floor(daysBetween(first, dateTo) / BLOCK_DAYS) + 1
  return Array.from({ length: count }, (_, index) => trainingBlockAt(shiftDateKey(first, index * BLOCK_DAYS)))
}

async function loadBlock(range: WeekRange, subject: Subject) {
  const span = startViewBlock('schedule_date_range', { cacheStatus: 'network', rangeDays: BLOCK_DAYS })
  try {
    const answer = await requestsFor(subject).weeks(range)
    span.end(answer.code === 200 ? 'ready' : 'error', {
      inputCount: answer.data?.trainResults.length ?? 0,
      outputCount: answer.data?.soloTrainSets.length ?? 0,
    })
    return answer
  } catch (failure) {
    span.end('error')
    throw failure
  }
}

const partOf = (subject: Subject) => (block: WeekRange) => ({
  key: keyForSubject(trainingKeys.weeks(block), subject),
  load: () => loadBlock(block, subject),
})

export function useTrainingBlocks(blocks: MaybeRefOrGetter<readonly WeekRange[]>) {
  const part = partOf(useSubject())
  return useReads(() => toValue(blocks).map(part))
}

export function trainingWithin(
  { dateFrom, dateTo }: WeekRange,
  blocks: readonly ScheduleData[],
): ScheduleData {
  const isWithin = (day: string) => day >= dateFrom && day <= dateTo
  return {
    soloTrainSets: blocks.flatMap((block) => block.soloTrainSets).filter(({ date }) => isWithin(date)),
    teamTrainSets: blocks.flatMap((block) => block.teamTrainSets).filter(({ date }) => isWithin(date)),
    trainResults: blocks
      .flatMap((block) => block.trainResults)
      .filter(({ trainResult }) => isWithin(trainResult.date.slice(0, 10))),
  }
}

/** The training of the runner whom the page is about; nothing is read while `range` is null. */
export function useTraining(range: MaybeRefOrGetter<WeekRange | null>) {
  const blocks = computed(() => {
    const days = toValue(range)
    return days ? trainingBlocksIn(days) : []
  })
  const reads = useTrainingBlocks(blocks)
  /** Stays the same array while only the state of the requests changes */
  const answers = computed<readonly ScheduleData[]>((before) =>
    reuseIfSame(
      before,
      reads.value.flatMap(({ data }) => data ?? []),
    ),
  )
  return {
    /** Undefined without a range, and until all blocks have loaded */
    training: computed(() => {
      const days = toValue(range)
      return days && answers.value.length === blocks.value.length
        ? trainingWithin(days, answers.value)
        : undefined
    }),
    error: computed(() => reads.value.find(({ error }) => error)?.error ?? null),
    isLoading: computed(() => reads.value.some(({ isLoading }) => isLoading)),
    refetch: () => Promise.all(reads.value.map(({ refetch }) => refetch())),
  }
}

/** Like `useTraining`, but reads only once; outside `setup`, always the viewer's own training */
export async function readTraining(range: WeekRange): Promise<ScheduleData> {
  const parts = trainingBlocksIn(range).map(partOf(useSubject()))
  return trainingWithin(range, await Promise.all(parts.map(({ key, load }) => readOnce(key, load))))
}
