/** The coach's conversation: one of three hundred questions, and an answer that arrives */

const goTo = (page, hash) => page.evaluate((address) => (location.hash = address), hash)
/** Looked up by roles, the whole page would be gone through, which is work too. */
const lastTurn = (page) => page.locator('article').last()
/**
 * Found by its attribute and not by its role, for the same reason as above.
 */
const stop = (page) => page.locator('[aria-label="停止当前 AI 操作"]')

async function openTalk(page) {
  await goTo(page, '#/ai')
  await lastTurn(page).waitFor()
}

/**
 * Sixty turns of 600 pixels go back up to 36,000 pixels and take at least 2.4 seconds. The pointer
 * moves first, because the wheel scrolls what lies beneath it.
 */
async function readBack(page) {
  await page.mouse.move(200, 400)
  for (let turned = 0; turned < 60; turned += 1) {
    await page.mouse.wheel(0, -600)
    await page.waitForTimeout(40)
  }
}

async function ask(page) {
  const line = page.locator('[data-composer] textarea')
  await line.fill('现在能跑多快')
  await line.press('Enter')
  // The button has to appear before its disappearance means anything: without this line, the next
  // wait could end before the answer has begun.
  await stop(page).waitFor()
  await stop(page).waitFor({ state: 'detached', timeout: 60_000 })
}

const way = { as: 'veteran', from: '#/home' }
export const ways = [
  { ...way, name: 'The coach: opening a long conversation', go: openTalk },
  { ...way, name: 'The coach: reading far back', ready: openTalk, go: readBack },
  {
    ...way,
    name: 'The coach: back to him after reading far back',
    // Leaves the conversation after scrolling, so that `go` opens it a second time.
    async ready(page) {
      await openTalk(page)
      await readBack(page)
      await goTo(page, '#/home')
      await page.waitForTimeout(1000)
    },
    go: openTalk,
  },
  {
    ...way,
    name: 'The coach: an answer arriving',
    as: 'runner',
    // The permission is given before the conversation opens, so the page starts with it.
    async ready(page) {
      await page.request.post('/api/sample/coach', { data: { mayRead: true } })
      await openTalk(page)
      await page.waitForTimeout(1000)
    },
    go: ask,
  },
]
