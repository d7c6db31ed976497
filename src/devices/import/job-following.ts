import { computed, onScopeDispose, shallowRef } from 'vue'
import type { ImportResultItem } from '@/lib/api/activity-files'
import { followJob, jobOutcome } from '@/lib/api/follow-jobs'
import type { JobEvent } from '@/lib/api/jobs'
import { isRecord } from '@/lib/checks'
import { jobFailureReasonText } from './result-texts'

interface ImportJob {
  id: string
  /** Finished files so far */
  done: number
  items: ImportResultItem[]
}

/** An import may have thousands of jobs. The service finishes them in order, so only the first ones are followed. */
const FOLLOWED_AT_ONCE = 8

function readEvent(job: ImportJob, { eventType, payloadJson, payload }: JobEvent): ImportJob {
  const content: unknown =
    typeof payloadJson === 'string' ? JSON.parse(payloadJson) : (payloadJson ?? payload)
  if (!isRecord(content)) return job
  const next = { ...job }
  if (typeof content.doneCount === 'number') next.done = content.doneCount
  const result = eventType === 'import_summary' ? content.result : null
  if (isRecord(result) && Array.isArray(result.items)) next.items = result.items
  return next
}

/**
 * Follows the jobs of an import until each has ended, and reports its results. `reason` says why a job failed or was
 * canceled, and may be empty; null if neither happened, or if the service no longer knows the job.
 */
export function useJobFollowing(
  onEnd: (jobId: string, items: ImportResultItem[], reason: string | null) => void,
) {
  const jobs = shallowRef<readonly ImportJob[]>([])
  const stops = new Map<string, () => void>()

  function follow(...ids: string[]) {
    const added = ids.filter((id) => !jobs.value.some((job) => job.id === id))
    jobs.value = [...jobs.value, ...added.map((id) => ({ id, done: 0, items: [] }))]
    followFirst()
  }

  function followFirst() {
    for (const { id } of jobs.value.slice(0, FOLLOWED_AT_ONCE)) {
      if (stops.has(id)) continue
      const stop = followJob(id, {
        onEvents(events) {
          jobs.value = jobs.value.map((job) => (job.id === id ? events.reduce(readEvent, job) : job))
        },
        onEnd: (last) =>
          end(
            id,
            last && jobOutcome(last.status) !== 'finished' ? jobFailureReasonText(last.updatedReason) : null,
          ),
      })
      stops.set(id, stop)
    }
  }

  function end(id: string, reason: string | null) {
    const { items } = jobs.value.find((job) => job.id === id)!
    stops.delete(id)
    jobs.value = jobs.value.filter((job) => job.id !== id)
    followFirst()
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
