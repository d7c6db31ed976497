import { shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'

/** A new object each time */
export const systemUpdatesRequest = shallowRef<object | null>(null)
onAccountChange(() => {
  systemUpdatesRequest.value = null
})

export const openSystemUpdates = () => {
  systemUpdatesRequest.value = {}
}
