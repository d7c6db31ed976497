import { onScopeDispose, ref } from 'vue'
import type { ProgressOptions } from './page'

/** Runs one long export at a time, with its progress. It stops on request, and when its view closes. */
export function useExport() {
  const isRunning = ref(false)
  /** 0 to 1 */
  const progress = ref(0)
  let stopping: AbortController | null = null

  /** Null if it was stopped, or if another one is running */
  async function run<T>(work: (asked: Required<ProgressOptions>) => Promise<T>): Promise<T | null> {
    if (isRunning.value) return null
    const { signal } = (stopping = new AbortController())
    isRunning.value = true
    progress.value = 0
    try {
      const result = await work({
        signal,
        onProgress: (done, total) => (progress.value = total ? done / total : 0),
      })
      return signal.aborted ? null : result
    } catch (failure) {
      if (signal.aborted) return null
      throw failure
    } finally {
      isRunning.value = false
    }
  }
  const stop = () => stopping?.abort()
  onScopeDispose(stop)
  return { isRunning, progress, run, stop }
}
