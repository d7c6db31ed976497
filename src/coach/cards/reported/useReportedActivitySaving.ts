import { computed, reactive, ref } from 'vue'
import { chatReportedActivityApi } from '@/lib/api/coach-reported'
import { strengthConditioningApi } from '@/lib/api/strength'
import { useUnsavedWork } from '@/lib/form'
import { useWrite } from '@/lib/requests/write'
import { onAccountChange } from '@/lib/session'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import {
  draftedAmounts,
  isStillEstimated,
  parseTypedKm,
  parseTypedSeconds,
  reportFault,
  type ReportedActivities,
  type ReportedItem,
  type TypedAmounts,
} from './reported'
import type { useRecordedReports } from './useRecordedReports'

const TEXTS = { 'chat-activity-invalid': '日期、时长或距离有误' }
const WRITTEN = '已记入'

/** By the id of the draft. The coach's page and a chat can show the same draft, and must store the same values. */
let typedAmounts = reactive<Record<string, TypedAmounts>>({})
onAccountChange(() => {
  typedAmounts = reactive({})
})

/**
 * Stores the reported sessions one after the other. The service recognises each by its draft id, so that a second
 * attempt, tab or device doesn't store it twice.
 */
export function useReportedActivitySaving(
  { items, conversationId, attachmentId }: ReportedActivities,
  { isWritten, lookAgain }: Pick<ReturnType<typeof useRecordedReports>, 'isWritten' | 'lookAgain'>,
  isMine: boolean,
) {
  const drafted = Object.fromEntries(items.map((item) => [item.draftId, draftedAmounts(item)]))
  const typed = isMine ? typedAmounts : reactive<typeof typedAmounts>({})
  for (const item of items) typed[item.draftId] ??= draftedAmounts(item)
  const typedOf = ({ draftId }: ReportedItem) => typed[draftId]!
  const unsaved = useUnsavedWork({
    name: isMine ? `reported:${items.map(({ draftId }) => draftId).join()}` : null,
    read: () => Object.fromEntries(items.map((item) => [item.draftId, typedOf(item)])),
    restore: (saved) => void Object.assign(typed, saved),
    keepsDraft: true,
  })
  unsaved.markStored(drafted)
  /** Each toast about these sessions replaces the previous one. */
  const notice = { id: `reported-${items.map(({ draftId }) => draftId).join('-')}` }
  const excluded = ref<readonly string[]>([])
  const pending = computed(() => items.filter((item) => !isWritten(item)))
  const chosen = computed(() => pending.value.filter(({ draftId }) => !excluded.value.includes(draftId)))

  const common = { quiet: true, needsRecord: true as const }
  const confirming = useWrite(chatReportedActivityApi.confirm, {
    ...common,
    failed: '保存失败，请重试',
    texts: TEXTS,
  })
  const logging = useWrite(strengthConditioningApi.log, { ...common, failed: '保存失败，请核对动作组' })

  function send(item: ReportedItem) {
    const { draftId, date, startTime, activityType, note, strength } = item
    if (strength) return logging.write({ draftId, ...strength })
    const { distance, duration } = typedOf(item)
    return confirming.write({
      draftId,
      date,
      startTime: startTime || null,
      activityType,
      distanceKm: parseTypedKm(distance),
      durationSeconds: parseTypedSeconds(duration),
      distanceEstimated: isStillEstimated(item, typedOf(item)),
      note: note || null,
      conversationId,
      attachmentId,
    })
  }

  /** Returns why the session wasn't stored; empty if it was */
  async function write(item: ReportedItem, showsToast: boolean): Promise<string> {
    const fault = reportFault(item, typedOf(item))
    if (fault) return fault
    const answer = await send(item)
    if (!answer) {
      // Perhaps only the answer was lost.
      await lookAgain()
      if (!isWritten(item)) return (item.strength ? logging : confirming).problem.value
    }
    if (showsToast) toast.success(answer?.data.alreadyThere ? '记录已存在' : WRITTEN, notice)
    return ''
  }

  const isBusy = ref(false)
  async function writeAll() {
    if (isBusy.value) return
    isBusy.value = true
    const wanted = chosen.value
    const isOnly = wanted.length === 1
    const problems: string[] = []
    for (const item of wanted) {
      const problem = await write(item, isOnly)
      if (problem) problems.push(problem)
    }
    await invalidateTraining({ days: wanted.map(({ date }) => date) })
    if (!pending.value.length) unsaved.end()
    isBusy.value = false
    if (problems.length)
      toast.error(isOnly ? problems[0]! : `${problems.length} 条保存失败，请核对后重试`, notice)
    else if (!isOnly) toast.success(WRITTEN, notice)
  }

  return {
    typedOf,
    isChosen: ({ draftId }: ReportedItem) => !excluded.value.includes(draftId),
    choose({ draftId }: ReportedItem, isWanted: boolean) {
      const others = excluded.value.filter((id) => id !== draftId)
      excluded.value = isWanted ? others : [...others, draftId]
    },
    pending,
    chosen,
    isBusy,
    writeAll,
  }
}
