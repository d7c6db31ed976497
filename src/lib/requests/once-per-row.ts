import { reactive } from 'vue'

/**
 * For rows of a list whose answers may be sent at the same time, but each only once: ignores a press while an earlier one
 * for the same row is being sent.
 */
export function useOncePerRow() {
  const sending = reactive(new Set<number>())
  return {
    isSendingFor: (id: number) => sending.has(id),
    /** Null if the press was ignored */
    async once<T>(id: number, send: () => Promise<T>): Promise<T | null> {
      if (sending.has(id)) return null
      sending.add(id)
      return send().finally(() => sending.delete(id))
    },
  }
}
