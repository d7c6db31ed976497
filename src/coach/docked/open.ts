import { createGlobalState } from '@vueuse/core'
import { computed, reactive, shallowRef, watch } from 'vue'
import type { CoachContextRef } from '@/lib/api/coach'
import type { QuotedContext } from '@/lib/navigation'
import { onAccountChange } from '@/lib/session'

export interface DockRequest extends QuotedContext {
  about: CoachContextRef
  /** The subject's name. The runner's own activities don't need it. */
  label?: string
  /** The conversation to continue. Without it, the next question finds or begins one. */
  chatId?: number
  /** Sent without another press */
  question?: string
  /** The panel that shows the subject; not set if the page itself shows it */
  beside?: HTMLElement | null
}

/** What the coach beside the page is asked about; null while he is closed */
export const useDockStore = createGlobalState(() => {
  const request = shallowRef<DockRequest | null>(null)
  function open(wanted: DockRequest) {
    request.value = wanted
  }
  function close() {
    request.value = null
  }
  onAccountChange(close)
  return reactive({ request, open, close })
})

/** Lets the runner ask about what a panel shows. When the panel closes, the coach closes, too. */
export function useCoachBesidePanel(isOpen: () => boolean) {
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
