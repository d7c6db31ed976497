import { computed, onScopeDispose, shallowRef } from 'vue'
import type { ImportResultItem } from '@/lib/api/activity-files'
import { followJob, jobEnd } from '@/lib/api/follow-jobs'
import type { JobEvent } from '@/lib/api/jobs'
import { isRecord } from '@/lib/checks'
import { jobFailureReasonText } from './result-texts'

interface ImportJob {
  id: string
  /** Files through so far */
  done: number
  items: ImportResultItem[]
}

/** Of thousands only the first are asked for: they are done in order. */
const ASKED_AT_ONCE = 8

function readEvent(job: ImportJob, { eventType, payloadJson, payload }: JobEvent): ImportJob {
  const told: unknown = typeof payloadJson === 'string' ? JSON.parse(payloadJson) : (payloadJson ?? payload)
  if (!isRecord(told)) return job
  const next = { ...job }
  if (typeof told.doneCount === 'number') next.done = told.doneCount
  const result = eventType === 'import_summary' ? told.result : null
  if (isRecord(result) && Array.isArray(result.items)) next.items = result.items
  return next
}

/**
 * Follows the jobs of an import until each has ended, and hands on what came of it. Why one failed may be empty; it is
 * null where none did, as far as the service still knows.
 */
export function useJobFollowing(
  onEnd: (jobId: string, items: ImportResultItem[], reason: string | null) => void,
) {
  const jobs = shallowRef<readonly ImportJob[]>([])
  const stops = new Map<string, () => void>()

  function follow(...ids: string[]) {
    const added = ids.filter((id) => !jobs.value.some((job) => job.id === id))
    jobs.value = [...jobs.value, ...added.map((id) => ({ id, done: 0, items: [] }))]
    askForFirst()
  }

  function askForFirst() {
    for (const { id } of jobs.value.slice(0, ASKED_AT_ONCE)) {
      if (stops.has(id)) continue
      const stop = followJob(id, {
        onEvents(events) {
          jobs.value = jobs.value.map((job) => (job.id === id ? events.reduce(readEvent, job) : job))
        },
        onEnd: (last) =>
          end(
            id,
            last && jobEnd(last.status) !== 'finished' ? jobFailureReasonText(last.updatedReason) : null,
          ),
      })
      stops.set(id, stop)
    }
  }

  function end(id: string, reason: string | null) {
    const { items } = jobs.value.find((job) => job.id === id)!
    stops.delete(id)
    jobs.value = jobs.value.filter((job) => job.id !== id)
    askForFirst()
    onEnd(id, items, reason)
  }

  function forgetJobs() {
    for (const stop of stops.values()) stop()
    stops.clear()
    jobs.value = []
  }
  onScopeDispose(forgetJobs)

  return {
    follow,
    forgetJobs,
    jobIds: computed(() => jobs.value.map(({ id }) => id)),
    isFollowing: computed(() => jobs.value.length > 0),
    doneInJobs: computed(() => jobs.value.reduce((sum, { done }) => sum + done, 0)),
  }
}
