import { defineStore } from 'pinia'
import { computed, shallowRef, watch } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import type { QuotedContext } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'

export interface DockRequest extends QuotedContext {
  about: CoachContextRef
  /** What it is called; an activity is known by its own name. */
  label?: string
  /** One of its conversations; else the next question finds its own. */
  chatId?: number
  /** Goes at once */
  question?: string
  /** The panel over the page that shows it */
  beside?: HTMLElement | null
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

/** On a panel over the page he can be asked about what it shows, and stands beside it as long as it is open. */
export function useAskingBeside(isOpen: () => boolean) {
  const dock = useDockStore()
  const isAsking = computed(() => dock.request?.beside != null)
  watch(isOpen, (isStill) => isStill || (isAsking.value && dock.close()))
  function ask({ currentTarget }: Event, wanted: DockRequest) {
    if (isAsking.value) return dock.close()
    const beside = (currentTarget as Element).closest<HTMLElement>('[role="dialog"]')
    dock.open({ ...wanted, beside })
  }
  return { isAsking, ask }
}
