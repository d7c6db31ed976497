import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { followJob, jobOutcome } from '@/lib/api/follow-jobs'
import { mergeJobEvents } from '@/lib/api/job-events'
import { jobApi, type JobEvent } from '@/lib/api/jobs'
import { resolveErrorText } from '@/lib/requests/errors'
import { useWrite } from '@/lib/requests/write'
import { useIsShown } from '@/lib/shown'

export const JOB_LOST = '这项任务已经找不到了，可以再问教练一次。'

/** A job of the coach, followed while the card is shown */
export function useJob(id: string | null) {
  const events = shallowRef<readonly JobEvent[]>([])
  /** QUEUED, RUNNING …; empty until it is known */
  const status = ref('')
  /** Null until the job has ended; `lost` if the service no longer knows it */
  const end = ref<ReturnType<typeof jobOutcome> | 'lost'>(null)
  /** Why the job failed or was cancelled */
  const reason = ref('')
  /** Why the progress isn't known */
  const problem = ref('')
  const isShown = useIsShown()

  let stop: (() => void) | undefined
  function follow() {
    stop?.()
    if (!id || !isShown.value || end.value) return
    problem.value = ''
    // All events are sent again, from the first one on.
    events.value = []
    stop = followJob(id, {
      onEvents(more) {
        events.value = mergeJobEvents(events.value, more)
      },
      onStatus(now) {
        status.value = now.status ?? ''
      },
      onEnd(last) {
        end.value = last ? jobOutcome(last.status) : 'lost'
        reason.value = resolveErrorText(last?.updatedReason ?? '', '')
      },
      onRefused(failure) {
        problem.value = resolveErrorText(failure, '任务状态取不到了')
      },
    })
  }
  watch(isShown, follow, { immediate: true })
  onScopeDispose(() => stop?.())

  const stopping = useWrite(jobApi.cancelJob, { failed: '停止任务失败，请重试。' })
  async function cancel() {
    if (id && (await stopping.write(id))) follow()
  }
  return {
    events,
    status,
    end,
    reason,
    problem,
    lookAgain: follow,
    cancel,
    /** The job may go on for a while after the runner has stopped it. */
    isCanceling: computed(() => stopping.isSending.value || status.value === 'CANCEL_REQUESTED'),
  }
}
