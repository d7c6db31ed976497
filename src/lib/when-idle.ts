/**
 * Runs once the browser has nothing more urgent to do, or after 5 seconds. Safari can't tell, so there it
 * waits a second.
 */
export const whenIdle = (run: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(run, { timeout: 5000 }) : setTimeout(run, 1000)
