/** The coach: a conversation of three hundred questions, typing, and an answer as it arrives */

const goTo = (page, hash) => page.evaluate((address) => (location.hash = address), hash)
/** By tag name, because a search by roles goes through the whole page and would be measured, too */
const lastTurn = (page) => page.locator('article').last()
const stop = (page) => page.locator('[aria-label="停止当前 AI 操作"]')
const composer = (page) => page.locator('[data-composer] textarea')

/**
 * Ends once the last turn is visible, so both a measured opening and a preparation cover the
 * drawing of the conversation.
 */
async function openTalk(page) {
  await goTo(page, '#/ai')
  await lastTurn(page).waitFor()
}

/**
 * The wheel acts on whatever lies under the mouse, so the mouse is first moved onto the page.
 * Sixty turns of 600 pixels ask for 36,000 pixels in at least 2.4 seconds.
 */
async function readBack(page) {
  await page.mouse.move(200, 400)
  for (let turned = 0; turned < 60; turned += 1) {
    await page.mouse.wheel(0, -600)
    await page.waitForTimeout(40)
  }
}

/**
 * Without `doing`, the conversation is left just as it opened. The last pause lets home settle
 * before the way back is measured.
 */
async function leaveAfter(page, doing) {
  await openTalk(page)
  await doing?.(page)
  // Let pictures in the conversation load and finish their animations first.
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  await goTo(page, '#/home')
  await page.waitForTimeout(1000)
}

async function ask(page) {
  await composer(page).fill('现在能跑多快')
  await composer(page).press('Enter')
  // The button must be seen before its absence means anything: waiting only for it to go would
  // succeed at once, before the answer has begun.
  await stop(page).waitFor()
  await stop(page).waitFor({ state: 'detached', timeout: 60_000 })
}

/**
 * Thirteen letters at 60 ms each take about 780 ms. The goal of 130 ms on the main thread leaves
 * 10 ms for each.
 */
const type = (page) => composer(page).pressSequentially('明天早上要不要慢慢跑十公里', { delay: 60 })

const long = { as: 'veteran', from: '#/home', go: openTalk }
const arriving = {
  as: 'runner',
  from: '#/home',
  // The permission is posted before the coach is opened. `page.request` shares the cookies of the
  // page's context, so it counts for the person who is signed in there.
  async ready(page) {
    await page.request.post('/api/sample/coach', { data: { mayRead: true } })
    await openTalk(page)
    await page.waitForTimeout(1000)
  },
  go: ask,
}
export const actions = [
  { ...long, name: 'The coach: a long conversation', goal: { wait: 300, total: 350, longest: 50 } },
  {
    ...long,
    name: 'The coach: by his address',
    from: null,
    // With `from` set to null no page is loaded beforehand, so this measures the start of the
    // whole app and not just a change of the hash.
    go: (page) => page.goto('/#/ai'),
    goal: { wait: 800, total: 600 },
  },
  { ...long, name: 'The coach: reading far back', ready: openTalk, go: readBack, goal: { longest: 50 } },
  {
    ...long,
    name: 'The coach: back to him after reading far back',
    // Only `ready` changes: `go` is still `openTalk`, so the return to the conversation is what
    // gets measured.
    ready: (page) => leaveAfter(page, readBack),
    goal: { wait: 100, total: 100, longest: 50 },
  },
  {
    ...long,
    name: 'The coach: back to him',
    ready: (page) => leaveAfter(page),
    goal: { wait: 100, total: 100 },
  },
  { ...long, name: 'The coach: a question of 13 letters', ready: openTalk, go: type, goal: { total: 130 } },
  { ...arriving, name: 'The coach: an answer arriving' },
  { ...arriving, name: 'The coach: an answer arriving, four times slower', slowed: 4, goal: { total: 2900 } },
]
