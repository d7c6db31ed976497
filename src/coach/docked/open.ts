import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import type { CoachContextRef } from '@/lib/api/chat'
import type { AskedWith } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'

export interface DockRequest extends AskedWith {
  about: CoachContextRef
  /** What it is called; an activity is known by its own name. */
  label?: string
  /** One of its conversations; else the next question finds its own. */
  chatId?: number
  /** Goes at once */
  question?: string
}

/** What the coach speaks of beside the page; null while he isn't there */
export const useDockStore = defineStore('coachDock', () => {
  const request = shallowRef<DockRequest | null>(null)
  function open(wanted: DockRequest) {
    request.value = wanted
  }
  function close() {
    request.value = null
  }
  onAccountChange(close)
  return { request, open, close }
})
