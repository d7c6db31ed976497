import { isRecord } from '@/lib/checks'
import { holdAnswer, queryClient } from '@/lib/api/read'
import type { TrainResultItem } from '@/lib/api/records'
import { TRAINING, trainingKeys } from '@/lib/api/schedule'
import { runnerId } from '@/lib/session'
import type { DateKey } from '@/lib/time'
import { tellOtherTabs } from './tabs'

export interface TrainingChange {
  /** Whose sessions or activities changed; without them all days may have. */
  days?: readonly DateKey[]
  activityId?: number
  /** The changed activity, where the service answered with it */
  record?: TrainResultItem
}

export const dayOfActivity = ({ trainResult }: TrainResultItem): DateKey => trainResult.date.slice(0, 10)

const isActivity = (answer: unknown): answer is TrainResultItem =>
  isRecord(answer) && isRecord(answer.trainResult)

/** Has everything read again that may show the change: weeks, activities, matches, and what is reckoned from them. */
function readAgain({ days, activityId, record }: TrainingChange) {
  const isAnyDay = !days && activityId === undefined
  return queryClient.invalidateQueries({
    queryKey: [runnerId.value, TRAINING],
    predicate({ queryKey: [, , kind, first, last], state: { data } }) {
      if (kind === 'weeks') return !days || days.some((day) => day >= String(first) && day <= String(last))
      if (kind !== 'activity') return true
      if (first === record?.trainResult.id && last === undefined) return false
      return (
        isAnyDay || first === activityId || (isActivity(data) && Boolean(days?.includes(dayOfActivity(data))))
      )
    },
  })
}

/** Call after any change of the runner's training, here or by the service: every view and every tab follows. */
export async function trainingChanged({ record, ...change }: TrainingChange = {}) {
  tellOtherTabs(runnerId.value)
  if (!record) return readAgain(change)
  const { id } = record.trainResult
  const days = [dayOfActivity(record), ...(change.days ?? [])]
  await holdAnswer(record, ...trainingKeys.activity(id))
  return readAgain({ days, activityId: id, record })
}

/** Another tab said so: nothing is told back. */
export const trainingChangedElsewhere = () => readAgain({})
