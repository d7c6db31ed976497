import { ref, shallowRef } from 'vue'
import type { DeviceSyncResult } from '@/lib/api/devices'
import { businessCodeOf, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { useWrite } from '@/lib/requests/write'
import { invalidateBinding, type BoundService } from '../binding-reads'
import { countNewRunsDuring } from './arrivals'

/** A sync that the runner waits for, with the number of activities that have arrived */
export function useCountedSync({
  service,
  send,
  texts,
  stateCodes,
}: {
  service: BoundService
  send: () => Promise<ApiEnvelope<DeviceSyncResult>>
  texts: ErrorTexts
  /** Error codes which show that the binding's state has changed */
  stateCodes: readonly string[]
}) {
  const arrived = ref(0)
  /** Not stored, so it is lost when the page is reloaded */
  const lastSync = shallowRef<DeviceSyncResult | null>(null)
  const { write, isSending: isSyncing } = useWrite(
    () => countNewRunsDuring(send, (runs) => (arrived.value = runs)),
    {
      failed: '同步失败，请稍后重试',
      texts,
      needsRecord: true,
      onFailed: (failure) => stateCodes.includes(businessCodeOf(failure)) && invalidateBinding(service),
    },
  )
  async function sync(): Promise<DeviceSyncResult | undefined> {
    const answer = await write()
    if (answer) lastSync.value = answer.data
    return answer?.data
  }
  return { sync, isSyncing, arrived, lastSync }
}
