/** Measures how long a runner waits: from an action until no more data arrives and the page stops changing. */

/** In shorter pauses, the page only waits for the next answer or frame. */
const PAUSE_MS = 400

/** Makes every document of the context record the times at which it changes */
export const noteChanges = (context) =>
  context.addInitScript(() => {
    globalThis.changedAt = []
    const note = () => globalThis.changedAt.push(performance.timeOrigin + performance.now())
    // Attributes aren't observed, because animations change them all the time.
    new MutationObserver(note).observe(document, { childList: true, characterData: true, subtree: true })
  })

/** `arrivals`: the start and end of each request */
export async function timeUntilQuiet(page, startedAt, arrivals) {
  const changes = await page.evaluate(() => globalThis.changedAt)
  const spans = [...arrivals, ...changes.map((time) => [time, time])]
  let endedAt = startedAt
  for (const [from, to] of spans.sort(([one], [other]) => one - other)) {
    if (to < startedAt) continue
    if (from > endedAt + PAUSE_MS) break
    endedAt = Math.max(endedAt, to)
  }
  return endedAt - startedAt
}
