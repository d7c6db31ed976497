/** Runs once the page has nothing more urgent to do; Safari has no word for that, so there it waits a moment. */
export const whenIdle = (run: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(run, { timeout: 5000 }) : setTimeout(run, 1000)
