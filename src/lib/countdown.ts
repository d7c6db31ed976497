/*
 * Counts down whole seconds to a stored end time. `start` stores that time under the key, `tick`
 * derives the seconds left from it, and a view that opens later with the same key resumes the
 * count.
 */
import { computed, onScopeDispose, ref } from 'vue'

/** When each countdown ends; module-wide, so that reopening its view doesn't shorten the wait */
const endTimes = new Map<string, number>()

export function useCountdown(key: string, defaultSeconds = 60) {
  const remaining = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  function tick() {
    // Rounded up: with 59,001 ms left it shows 60, and 0 appears only once the time is over.
    remaining.value = Math.max(0, Math.ceil(((endTimes.get(key) ?? 0) - Date.now()) / 1000))
    if (remaining.value > 0) return
    endTimes.delete(key)
    clearInterval(timer)
  }
  function run() {
    clearInterval(timer)
    timer = setInterval(tick, 1000)
    tick()
  }
  function start(seconds = defaultSeconds) {
    endTimes.set(key, Date.now() + seconds * 1000)
    run()
  }
  function stop() {
    endTimes.delete(key)
    tick()
  }

  if ((endTimes.get(key) ?? 0) > Date.now()) run()
  onScopeDispose(() => clearInterval(timer))
  return { remaining, isCounting: computed(() => remaining.value > 0), start, stop }
}
