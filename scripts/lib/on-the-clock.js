/** How long somebody waits: from a press until nothing more arrives, and nothing in the page changes. */

/** Shorter pauses are waits for the next answer or drawing. */
const PAUSE_MS = 400

/** Every document of the context notes when it changes. */
export const noteChanges = (context) =>
  context.addInitScript(() => {
    globalThis.changedAt = []
    const note = () => globalThis.changedAt.push(performance.timeOrigin + performance.now())
    // What only moves is no change: the coach runs his laps for ever.
    new MutationObserver(note).observe(document, { childList: true, characterData: true, subtree: true })
  })

/** `arrivals`: from when to when each answer was on its way */
export async function waitSince(page, startedAt, arrivals) {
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
