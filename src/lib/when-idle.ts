/**
 * Runs once the browser has nothing more urgent to do, or after 5 seconds. If the browser can't tell, like Safari, it
 * waits a second.
 */
export const whenIdle = (run: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(run, { timeout: 5000 }) : setTimeout(run, 1000)
