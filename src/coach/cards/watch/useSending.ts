import { computed, reactive, ref } from 'vue'
import { COROS_IMPORT_ERROR_TEXTS, corosSendResultText } from '@/devices/coros/coros-import'
import { corosApi } from '@/lib/api/coros'
import { changed } from '@/lib/api/read'
import { useWrite } from '@/lib/api/write'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import type { Workout } from './workouts'

export type Sending = 'idle' | 'sending' | 'sent' | 'failed'

const markOf = ({ token }: Workout) => `coros-workout-sent:${token.slice(-32)}`

/** Each goes by itself. The service knows what it has sent before, and sends nothing twice. */
export function useSending(items: readonly Workout[]) {
  const states = reactive(
    new Map<string, Sending>(
      items.map((item) => [item.token, readStored(markOf(item)) === null ? 'idle' : 'sent']),
    ),
  )
  const stateOf = ({ token }: Workout) => states.get(token)!
  const pending = computed(() => items.filter((item) => stateOf(item) !== 'sent'))
  const isBusy = ref(false)

  const { write, problem } = useWrite(corosApi.sendScheduledWorkout, {
    failed: '发送失败，请重试',
    texts: COROS_IMPORT_ERROR_TEXTS,
    needsRecord: true,
    quiet: true,
  })

  /** What became of it, in words */
  async function sendOne(item: Workout): Promise<{ isThere: boolean; text: string }> {
    states.set(item.token, 'sending')
    const answer = await write(item.token)
    const result = answer?.data
      ? corosSendResultText(answer.data)
      : { landed: false, text: problem.value || '发送失败，请重试' }
    states.set(item.token, result.landed ? 'sent' : 'failed')
    if (result.landed) writeStored(markOf(item), '1')
    return { isThere: result.landed, text: result.text }
  }

  async function send(wanted: readonly Workout[]) {
    if (isBusy.value || !wanted.length) return
    isBusy.value = true
    const results = []
    for (const item of wanted) results.push(await sendOne(item))
    isBusy.value = false
    void changed('coros')
    const [only, another] = results
    const failed = results.filter(({ isThere }) => !isThere).length
    if (!another) toast[only!.isThere ? 'success' : 'error'](only!.text)
    else if (failed) toast.error(`${failed} 节发送失败，可单独重试`)
    else toast.success('已全部发到高驰日历')
  }

  return { stateOf, pending, isBusy, send }
}
