import { computed, reactive, ref } from 'vue'
import { COROS_IMPORT_ERROR_TEXTS, corosSendResultText } from '@/devices/coros/coros-import'
import { corosApi } from '@/lib/api/coros'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import type { Workout } from './workouts'

export type SendingState = 'idle' | 'sending' | 'sent' | 'failed'

const markOf = ({ token }: Workout) => `coros-workout-sent:${token.slice(-32)}` as const

/** Sends workouts one after the other. The service doesn't send again what is in the COROS calendar already. */
export function useWorkoutSending(items: readonly Workout[]) {
  const states = reactive(
    new Map<string, SendingState>(
      items.map((item) => [item.token, readStored(markOf(item)) === null ? 'idle' : 'sent']),
    ),
  )
  const stateOf = ({ token }: Workout) => states.get(token)!
  const pending = computed(() => items.filter((item) => stateOf(item) !== 'sent'))
  const isBusy = ref(false)

  const common = { failed: '发送失败，请重试', texts: COROS_IMPORT_ERROR_TEXTS, needsRecord: true as const }
  const alone = useWrite(corosApi.sendScheduledWorkout, common)
  /** Quiet, because a single toast reports on all workouts */
  const inTurn = useWrite(corosApi.sendScheduledWorkout, { ...common, quiet: true })

  /** Undefined if the request failed */
  async function sendOne(item: Workout, { write }: typeof alone) {
    states.set(item.token, 'sending')
    const answer = await write(item.token)
    const result = answer?.data && corosSendResultText(answer.data)
    states.set(item.token, result?.landed ? 'sent' : 'failed')
    if (result?.landed) writeStored(markOf(item), '1')
    return result
  }

  async function sendAll(wanted: readonly Workout[]) {
    let failed = 0
    for (const item of wanted) if (!(await sendOne(item, inTurn))?.landed) failed++
    if (failed) toast.error(`${failed} 节发送失败，可单独重试`)
    else toast.success('已全部发到高驰日历')
  }

  async function send(wanted: readonly Workout[]) {
    const [first, another] = wanted
    if (isBusy.value || !first) return
    isBusy.value = true
    if (another) await sendAll(wanted)
    else {
      const result = await sendOne(first, alone)
      if (result) toast[result.landed ? 'success' : 'warning'](result.text)
    }
    isBusy.value = false
    void invalidate('coros')
  }

  return { stateOf, pending, isBusy, send }
}
