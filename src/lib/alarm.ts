/** Calls `ring` once `ms` have passed without `restart` or `stop`. */
export function restartableTimer(ms: number, ring: (ms: number) => void) {
  let timer = setTimeout(ring, ms, ms)
  return {
    restart() {
      clearTimeout(timer)
      timer = setTimeout(ring, ms, ms)
    },
    stop: () => clearTimeout(timer),
  }
}
