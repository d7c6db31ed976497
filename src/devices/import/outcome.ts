import { useThrottleFn } from '@vueuse/core'
import { computed } from 'vue'
import type { ImportResultItem } from '@/lib/api/activity-files'
import { openPage, openView } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { importFileFromJob, returnToList, withResult, type ImportFile } from './import-files'
import type { ImportState } from './import-state'
import { useJobFollowing } from './job-following'
import { latestLandedActivityId, summarizeImportResult } from './result-texts'

const REFRESH_EVERY_MS = 10_000
const NOT_DONE = '这次没处理到，可以再传一次'

/** The results of the files that were sent, and how the runner learns of them */
export function useImportOutcome({
  files,
  waiting,
  ended,
  put,
  change,
  attempt,
  isSending,
  isPanelOpen,
}: ImportState) {
  const { follow, forgetJobs, jobIds, isFollowing, doneInJobs } = useJobFollowing(takeResults)
  onAccountChange(forgetJobs)

  const resultsIn = (list: typeof ended.value) =>
    list.map(({ fileName, result }) => ({ fileName, ...result }))
  const results = computed(() => resultsIn(ended.value))
  /** Files of earlier imports, whose results the runner knows already */
  let reported = new Set<string>()
  function setEarlierAside() {
    if (!isFollowing.value) reported = new Set(ended.value.map(({ id }) => id))
  }

  /** Lets every view show the new runs while other files are still being imported. */
  const refreshViews = useThrottleFn(() => invalidateTraining(), REFRESH_EVERY_MS, true)

  function takeResults(jobId: string, items: ImportResultItem[], reason: string | null) {
    const sent = files.value.filter((file) => file.jobId === jobId && !file.result)
    const foreign: ImportFile[] = []
    const finished: ImportFile[] = []
    for (const item of items) {
      const index = sent.findIndex(({ fileName }) => fileName === item.fileName)
      const [file] = index < 0 ? [] : sent.splice(index, 1)
      if (file) finished.push(withResult(file, item))
      else foreign.push(importFileFromJob(jobId, item))
    }
    // If none of the job's files is on the list, for example after a sign-out, only a toast can report the failure.
    if (reason !== null && !items.length && !sent.length)
      toast.error('导入未完成', { id: 'import-lost', description: reason || NOT_DONE, duration: 10_000 })
    const unread = sent.map((file) => returnToList(file, reason || NOT_DONE))
    put(foreign)
    change([...finished, ...unread])
    if (finished.some(({ result }) => result?.activityId)) void refreshViews()
    if (!isSending.value) settle()
  }

  /** Once no job is running any more, reports the result, unless the open panel shows it. */
  function settle() {
    if (isFollowing.value) return
    const leftOver = waiting.value.find((file) => file.problem)?.problem
    const news = resultsIn(ended.value.filter(({ id }) => !reported.has(id)))
    if (!news.length && !leftOver) return
    const summary = summarizeImportResult(news, leftOver)
    if (news.length) attempt.value?.completed(news)
    attempt.value = null
    if (summary.kind === 'landed') void invalidateTraining()
    if (isPanelOpen.value) return
    const raise = {
      landed: toast.success,
      'nothing-new': toast.message,
      failed: toast.error,
      unknown: toast.error,
    }
    raise[summary.kind](summary.title, {
      description: summary.detail,
      duration: summary.failed || leftOver ? 10_000 : 6000,
      action: summary.kind === 'landed' ? { label: '去看看', onClick: showLatest } : undefined,
    })
  }

  function showLatest() {
    const id = latestLandedActivityId(results.value)
    if (id) openPage('activity', { id })
    else openView('training')
  }

  return { follow, jobIds, isFollowing, doneInJobs, results, setEarlierAside, settle, showLatest }
}
export type ImportOutcomes = ReturnType<typeof useImportOutcome>
