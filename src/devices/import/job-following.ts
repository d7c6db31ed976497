import { isAxiosError, isCancel } from 'axios'
import { computed, onScopeDispose, shallowRef } from 'vue'
import type { ImportResultItem } from '@/lib/api/activity-files'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { jobApi, type JobEvent } from '@/lib/api/jobs'
import { wait } from '@/lib/api/transport'
import { isRecord } from '@/lib/checks'
import { jobFailureReasonText } from './result-texts'

interface FollowedJob {
  id: string
  /** Files through so far */
  done: number
  afterSeq: number
  items: ImportResultItem[]
  /** How often its end could not be read */
  missed: number
}

const PAUSE_MS = 3000
/** Of thousands only the first are asked for: they are done in order. */
const ASKED_AT_ONCE = 8
const MOST_MISSED = 5

const isOver = (status: string | null | undefined) =>
  ['FINISHED', 'FAILED', 'CANCELED'].includes(status?.toUpperCase() ?? '')

function readEvent(job: FollowedJob, { id, eventType, payloadJson, payload }: JobEvent): FollowedJob {
  const told: unknown = typeof payloadJson === 'string' ? JSON.parse(payloadJson) : (payloadJson ?? payload)
  const next = { ...job, afterSeq: Math.max(job.afterSeq, Number(id) || 0) }
  if (!isRecord(told)) return next
  if (typeof told.doneCount === 'number') next.done = told.doneCount
  const result = eventType === 'import_summary' ? told.result : null
  if (isRecord(result) && Array.isArray(result.items)) next.items = result.items
  return next
}

/** Asks for the jobs of an import until each has ended, and hands on what came of it. */
export function useJobFollowing(onEnd: (jobId: string, items: ImportResultItem[], reason: string) => void) {
  const jobs = shallowRef<readonly FollowedJob[]>([])
  let isAsking = false
  onScopeDispose(() => {
    jobs.value = []
  })

  function follow(...ids: string[]) {
    const added = ids.filter((id) => !jobs.value.some((job) => job.id === id))
    jobs.value = [...jobs.value, ...added.map((id) => ({ id, done: 0, afterSeq: 0, items: [], missed: 0 }))]
    void keepAsking()
  }
  async function keepAsking() {
    if (isAsking) return
    isAsking = true
    while (jobs.value.length) {
      if (!document.hidden) await askOnce()
      if (jobs.value.length) await wait(PAUSE_MS)
    }
    isAsking = false
  }

  async function askOnce() {
    let running = 0
    for (const { id } of jobs.value) {
      if (running === ASKED_AT_ONCE) return
      if (!(await ask(id))) running += 1
    }
  }

  const jobWithId = (id: string) => jobs.value.find((job) => job.id === id)
  const change = (changed: FollowedJob) => {
    jobs.value = jobs.value.map((job) => (job.id === changed.id ? changed : job))
  }
  function end(job: FollowedJob, reason = '') {
    jobs.value = jobs.value.filter(({ id }) => id !== job.id)
    onEnd(job.id, job.items, reason)
  }

  /** Answers whether the job has ended. */
  async function ask(id: string): Promise<boolean> {
    try {
      const { data } = unwrapEnvelope(await jobApi.getJobStatus(id))
      const wasRead = await readEvents(id)
      const job = jobWithId(id)
      if (!job) return true
      if (!isOver(data.status)) return false
      if (!wasRead && job.missed < MOST_MISSED) {
        change({ ...job, missed: job.missed + 1 })
        return false
      }
      end(job, jobFailureReasonText(data.updatedReason))
      return true
    } catch (error) {
      const job = jobWithId(id)
      const isGone = isAxiosError(error) && !isCancel(error) && error.response?.status === 404
      if (job && isGone) end(job)
      return isGone
    }
  }

  async function readEvents(id: string): Promise<boolean> {
    const { afterSeq } = jobWithId(id)!
    try {
      const { data } = unwrapEnvelope(await jobApi.listJobEvents(id, afterSeq || undefined))
      const job = jobWithId(id)
      if (job) change((data ?? []).reduce(readEvent, job))
      return true
    } catch {
      return false
    }
  }

  return {
    follow,
    forgetJobs: () => {
      jobs.value = []
    },
    isFollowing: computed(() => jobs.value.length > 0),
    doneInJobs: computed(() => jobs.value.reduce((sum, { done }) => sum + done, 0)),
  }
}
