import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import { jobEnd } from '@/lib/api/follow-jobs'
import { jobApi } from '@/lib/api/jobs'
import { outbox } from '@/lib/outbox'
import { onAccountChange, runnerId } from '@/lib/session'
import { activityImports } from '../open'
import { startImportAttempt } from './import-events'
import { useImportState } from './import-state'
import { useOutcome } from './outcome'
import { usePicking } from './picking'
import { useSending } from './sending'
import { markUnfinished, unfinishedJobs } from './unfinished'
import { clearOldArchives } from './unpack'

/**
 * The runner's import, whether its panel is open or not: what was picked, what is under way and what came of it. Every
 * picked file stays on the list until it is through or taken off.
 */
export const useImportStore = defineStore('activity-import', () => {
  const state = useImportState()
  const { files, waiting, underWay, ended, change, drop, restore } = state
  const { attempt, problem, isSending, isPanelOpen } = state
  const picking = usePicking(state)
  const outcome = useOutcome(state)
  const { follow, jobIds, isFollowing, doneInJobs, results, showLatest } = outcome
  const { healthLines, isQueueFull, send, deliver } = useSending(state, picking, outcome, upToDate)

  // ---- Another page ----

  /** What the next one has to take up */
  const left = computed(() => {
    const isLeft = isFollowing.value || files.value.some(({ result, isWanted }) => !result && isWanted)
    return isLeft ? JSON.stringify(jobIds.value) : null
  })
  const mark = () => runnerId.value !== null && markUnfinished(runnerId.value, left.value)
  // At once: whoever leaves the account takes his list along before anything else happens.
  watch(left, mark, { flush: 'sync' })

  /** What an earlier page, or another device, left under way is followed. */
  async function takeUp(runner: number) {
    void clearOldArchives()
    const unfinished = new Set(unfinishedJobs(runner))
    await restore(runner)
    if (runnerId.value !== runner) return
    for (const { jobId } of underWay.value) unfinished.add(jobId!)
    const recent = await jobApi.listRecentJobs('train_import').catch(() => null)
    if (runnerId.value !== runner) return
    for (const { jobId, status } of recent?.data ?? []) {
      if (!jobEnd(status)) unfinished.add(String(jobId))
    }
    follow(...unfinished)
    mark()
  }
  let takingUp: Promise<void> | null = null
  onAccountChange(() => {
    takingUp = null
  })

  async function upToDate(runner: number) {
    await (takingUp ??= takeUp(runner))
    // Another page may have picked them, and closed since.
    await restore(runner)
  }

  async function resume() {
    if (runnerId.value === null || takingUp) return
    await (takingUp = takeUp(runnerId.value))
    // The session ended while they were leaving.
    if (waiting.value.some(({ isWanted, file }) => isWanted && file)) void send()
  }

  // Another tab has sent them: its jobs are followed here too.
  watch(outbox.waiting(activityImports), async ({ length }) => {
    if (length || isSending.value || runnerId.value === null || !waiting.value.length) return
    await restore(runnerId.value)
    follow(...new Set(underWay.value.map(({ jobId }) => jobId!)))
  })

  /** The runner has read them. As long as an archive is to be picked again, they tell what of it is through. */
  function dismissResults() {
    if (waiting.value.some(({ file }) => !file)) return
    drop(ended.value)
    healthLines.value = []
    if (!waiting.value.length) picking.choice.value = null
  }

  return {
    ...picking,
    files,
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
  }
})
