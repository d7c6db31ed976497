/*
 * Reads how the plan's current block went and, on request, starts a job that drafts the next one.
 * `ask` runs in a fixed order: fresh completion, confirmation if there is something to warn about,
 * then submission. The button's text and busy state are derived from the same read and the shared
 * job.
 */
import { computed } from 'vue'
import { planKeys, planSkeletonApi } from '@/lib/api/generated-plans'
import { useConfirmDialog } from '@/lib/confirm'
import { useRead } from '@/lib/requests/read'
import { responseOf } from '@/lib/requests/request-error'
import { todayKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { usePlanJob } from '../making/plan-job'
import type { PlanOnShow } from '../page/plan-on-show'
import { lastChoices } from '../request/useCriteria'
import { useMovedRace } from '../race/moved-race'
import { usePlanSubmit } from '../request/usePlanSubmit'
import { hasNextBlock, nextBlockRequest, unfinishedText } from './next-block'

/** Lets the coach draft the plan's next weeks. */
export function useNextBlock(plan: () => PlanOnShow) {
  const { data, error, isFetching, refetch } = useRead(
    () => planKeys.completion(plan().id),
    () => planSkeletonApi.blockCompletion(plan().id),
  )
  const block = computed(() => (hasNextBlock(data.value) ? data.value : null))

  const movedRace = useMovedRace(plan)
  const job = usePlanJob()
  const { confirm } = useConfirmDialog()
  // Reads `block` without a check, so it must not run before `ask` has found one.
  const submit = usePlanSubmit(() =>
    nextBlockRequest(plan().skeleton, block.value!, todayKey(), lastChoices()),
  )

  async function ask() {
    // The warning and the request both use `block`, so it is refreshed first; sessions may have
    // been recorded since the last read.
    await refetch()
    if (!block.value) return
    const description = movedRace.text.value + unfinishedText(block.value)
    // With nothing to warn about, the runner isn't asked at all.
    if (description && !(await confirm({ title: '生成下一阶段？', description, confirmText: '继续生成' })))
      return
    if (!(await submit())) toast.info('请先在训练档案补填成绩或阈值配速')
    else if (job.error) toast.error(job.error)
  }

  const isMaking = computed(() => job.isGenerating || job.isStarting)
  return {
    block,
    /** 404 isn't a failure: some plans have no completion. */
    isUnknown: computed(() => error.value !== null && responseOf(error.value).status !== 404),
    isBusy: computed(() => isMaking.value || isFetching.value),
    /** The button's text, which also says what is going on */
    label: computed(() => {
      // Drafting takes precedence over a read that runs at the same time.
      if (isMaking.value) return '正在生成下一阶段…'
      return isFetching.value ? '检查进度…' : '生成下一阶段'
    }),
    ask,
  }
}
