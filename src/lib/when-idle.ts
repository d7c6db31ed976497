/**
 * Calls `run` once the browser has nothing more urgent to do, or after 5 seconds. If the browser can't tell, like
 * Safari, after one second.
 */
export const whenIdle = (run: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(run, { timeout: 5000 }) : setTimeout(run, 1000)
