import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { followJob, jobEnd } from '@/lib/api/follow-jobs'
import { mergeJobEvents } from '@/lib/api/job-events'
import { jobApi, type JobEvent } from '@/lib/api/jobs'
import { useWrite } from '@/lib/requests/write'
import { useShown } from '@/lib/shown'

/** A job of the coach, followed until it has ended */
export function useJob(id: string | null) {
  const events = shallowRef<readonly JobEvent[]>([])
  /** QUEUED, RUNNING …; empty until it is known */
  const status = ref('')
  /** Null while he is at it; `lost` when the service no longer knows it */
  const end = ref<ReturnType<typeof jobEnd> | 'lost'>(null)
  /** Why it ended so */
  const reason = ref('')
  const isShown = useShown()

  let stop: (() => void) | undefined
  function follow() {
    stop?.()
    if (!id || !isShown.value || end.value) return
    // Told again from the first one on
    events.value = []
    stop = followJob(id, {
      onEvents(more) {
        events.value = mergeJobEvents(events.value, more)
      },
      onStatus(now) {
        status.value = now.status ?? ''
      },
      onEnd(last) {
        end.value = last ? jobEnd(last.status) : 'lost'
        reason.value = last?.updatedReason ?? ''
      },
    })
  }
  watch(isShown, follow, { immediate: true })
  onScopeDispose(() => stop?.())

  const stopping = useWrite(jobApi.cancelJob, { failed: '停止任务失败，请重试。' })
  async function cancel() {
    if (id && (await stopping.write(id))) follow()
  }
  return { events, status, end, reason, cancel, isCanceling: stopping.isSending }
}
