/** Measures a page's main thread in CPU time, so that other processes hardly affect the result. */

const COMES_TO_REST_MS = 3000

/**
 * Returns the time of all tasks together and of the longest one, in milliseconds, from the start of `act` until `rest`
 * milliseconds after its end.
 */
export async function workDuring(page, act, rest = COMES_TO_REST_MS) {
  const browser = page.context().browser()
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await act()
  await page.waitForTimeout(rest)
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString())

  const threads = new Map()
  for (const { name, pid, tid, args } of traceEvents) {
    if (name === 'thread_name' && args.name === 'CrRendererMain') threads.set(`${pid} ${tid}`, [])
  }
  for (const { name, pid, tid, tdur } of traceEvents) {
    if (name === 'RunTask' && tdur) threads.get(`${pid} ${tid}`)?.push(tdur / 1000)
  }
  const works = [...threads.values()].map((tasks) => ({
    total: tasks.reduce((sum, time) => sum + time, 0),
    longest: Math.max(0, ...tasks),
  }))
  // The browser keeps a spare renderer ready; take the busier one.
  return works.reduce((most, work) => (work.total > most.total ? work : most))
}

/** The time for a fixed, mixed piece of work in the page: it shows how fast the machine is at the moment. */
export async function fixedWorkTime(page) {
  const piece = () => {
    const rows = Array.from({ length: 100_000 }, (_, place) => ({ key: (place * 7919) % 100_003, place }))
    rows.sort((one, other) => one.key - other.key)
    rows.map(({ key, place }) => `${key}:${place}`).join()
  }
  return (await workDuring(page, () => page.evaluate(piece), 50)).longest
}
