import { computed, ref } from 'vue'
import { RefusedError } from '../requests/envelope'
import { getSessionEpoch } from '../session'

/** How a store's action ended; `error` is a text for the runner. */
export interface StoreResult<T = unknown> {
  success: boolean
  error: string | null
  data?: T
}

/** Turns the failure of a store's action into an exception, so that `useWrite` notices it. */
export function throwIfFailed({ success, error }: StoreResult, failed: string) {
  if (!success) throw new RefusedError(error || failed)
}

export const SESSION_CHANGED = '登录状态已变化'

/** Runs a store's actions, and holds the text of their last failure. */
export function useAttempts() {
  const error = ref<string | null>(null)
  const running = ref(0)

  /** Never throws: a failure is returned as a text. */
  async function attempt<T>(
    action: () => Promise<T>,
    textOf: (failure: unknown) => string,
  ): Promise<StoreResult<T>> {
    const epoch = getSessionEpoch()
    error.value = null
    try {
      return { success: true, error: null, data: await action() }
    } catch (failure) {
      if (getSessionEpoch() !== epoch) return { success: false, error: SESSION_CHANGED }
      error.value = textOf(failure)
      return { success: false, error: error.value }
    }
  }

  /** The same, with `isBusy` set meanwhile, so that forms can be disabled */
  const attemptBusily: typeof attempt = async (action, textOf) => {
    running.value += 1
    const result = await attempt(action, textOf)
    running.value -= 1
    return result
  }

  return { error, isBusy: computed(() => running.value > 0), attempt, attemptBusily }
}
export type Attempts = ReturnType<typeof useAttempts>
