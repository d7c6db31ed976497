/** The first visit, opening home, and pages that nobody touches */

async function open(page) {
  await page.goto('/')
  await page.waitForLoadState('networkidle')
}

const WIDE = { width: 1280, height: 800 }

/** Until the landing page's birds and other opening animations have ended */
const comeToRest = (page) => page.waitForTimeout(12_000)
/** Ten seconds together with the three that are always measured after an action */
const watch = (page) => page.waitForTimeout(7000)
const stillFor10Seconds = (mostEachSecond) => ({
  ready: comeToRest,
  go: watch,
  goal: { total: 10 * mostEachSecond },
})

export const actions = [
  { name: 'First visit', go: open, goal: { scripts: 158 } },
  { name: 'Home', as: 'veteran', go: open, goal: { scripts: 262, requests: 60 } },
  { name: 'At rest: landing page', from: '#/', ...stillFor10Seconds(30) },
  { name: 'At rest: landing page, wide', from: '#/', viewport: WIDE, ...stillFor10Seconds(30) },
  { name: 'At rest: home', as: 'runner', from: '#/home', ...stillFor10Seconds(3) },
  { name: 'At rest: the coach', as: 'runner', from: '#/ai', ...stillFor10Seconds(3) },
]
