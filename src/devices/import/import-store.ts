import { createGlobalState } from '@vueuse/core'
import { computed, reactive, watch } from 'vue'
import { jobOutcome } from '@/lib/api/follow-jobs'
import { jobApi } from '@/lib/api/jobs'
import { outbox } from '@/lib/outbox'
import { onAccountChange, runnerId } from '@/lib/session'
import { activityImports } from '../open'
import { startImportAttempt } from './import-events'
import { isWaiting } from './import-files'
import { useImportState } from './import-state'
import { useImportOutcome } from './outcome'
import { useFilePicking } from './picking'
import { useFileSending } from './sending'
import { saveUnfinishedJobs, unfinishedJobs } from './unfinished'
import { clearOldArchives } from './unpack'

/**
 * The runner's import, whether its panel is open or not: picked files, running jobs and results. The path of a file:
 *
 *   picked → `send` → the outbox, which may wait for a network → `deliver` → the service's job → `follow` → its result
 */
export const useImportStore = createGlobalState(() => {
  const state = useImportState()
  const { all, files, waiting, underWay, ended, health, change, drop, dropEnded, restore } = state
  const { attempt, problem, isSending, isPanelOpen } = state
  const picking = useFilePicking(state)
  const outcome = useImportOutcome(state)
  const { follow, jobIds, isFollowing, doneInJobs, results, showLatest } = outcome
  const { healthLines, isQueueFull, send, deliver } = useFileSending(state, picking, outcome, upToDate)

  // ---- Continuing on another page ----

  /** The jobs that the next page has to follow, as JSON; null if no import is unfinished */
  const runningJobs = computed(() => {
    const isRunning = isFollowing.value || all.value.some(({ result, isWanted }) => !result && isWanted)
    return isRunning ? JSON.stringify(jobIds.value) : null
  })
  const mark = () => runnerId.value !== null && saveUnfinishedJobs(runnerId.value, runningJobs.value)
  // Stored at once: after a sign-out `runnerId` is null, and the jobs couldn't be stored any more.
  watch(runningJobs, mark, { flush: 'sync' })

  /** Restores the list, and follows the jobs that an earlier page or another device has left running. */
  async function restoreImport(runner: number) {
    void clearOldArchives()
    const unfinished = new Set(unfinishedJobs(runner))
    await restore(runner)
    if (runnerId.value !== runner) return
    for (const { jobId } of underWay.value) unfinished.add(jobId!)
    const recent = await jobApi.listRecentJobs('train_import').catch(() => null)
    if (runnerId.value !== runner) return
    for (const { jobId, status } of recent?.data ?? []) {
      if (!jobOutcome(status)) unfinished.add(String(jobId))
    }
    follow(...unfinished)
    mark()
  }
  let restoring: Promise<void> | null = null
  onAccountChange(() => {
    restoring = null
  })

  async function upToDate(runner: number) {
    await (restoring ??= restoreImport(runner))
    // The files may have been picked on another page that has been closed since.
    await restore(runner)
  }

  async function resume() {
    if (runnerId.value === null || restoring) return
    await (restoring = restoreImport(runnerId.value))
    // The runner has already pressed upload for these files.
    if (all.value.some((file) => isWaiting(file) && file.isWanted && file.file)) void send()
  }

  // If another tab has sent the files, their jobs are followed here too.
  watch(outbox.waiting(activityImports), async ({ length }) => {
    if (length || isSending.value || runnerId.value === null || !waiting.value.length) return
    await restore(runnerId.value)
    follow(...new Set(underWay.value.map(({ jobId }) => jobId!)))
  })

  /** Removes the results, unless a file has to be picked again: picking its archive then skips files with a result. */
  function dismissResults() {
    if (waiting.value.some(({ file }) => !file)) return
    dropEnded()
    healthLines.value = []
    if (!waiting.value.length) picking.choice.value = null
  }

  return reactive({
    ...picking,
    files,
    health,
    healthLines,
    problem,
    isSending,
    isQueueFull,
    isPanelOpen,
    waiting,
    underWay,
    ended,
    results,
    isFollowing,
    doneInJobs,
    isBusy: computed(() => picking.isReading.value || isSending.value || isFollowing.value),
    begin: () => (attempt.value = startImportAttempt()),
    change,
    drop,
    send,
    deliver,
    resume,
    dismissResults,
    showLatest,
  })
})
