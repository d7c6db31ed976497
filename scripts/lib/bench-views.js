/** What the views cost in a real browser: script, beside JSON.parse of the answers that they show. */
import { chromium } from '@playwright/test'
import { preview } from 'vite'
import { findChromium, root } from './run.js'

const MOST_SCRIPT_MS = 100
const LONGEST_FRAME_MS = 34

/** With an activity of ten hours */
export async function measureViews(longRun) {
  const server = await preview({ root, logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
  const { port } = server.httpServer.address()
  const base = `http://127.0.0.1:${port}`
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    return [...(await measureRecords(browser, base)), ...(await measureChart(browser, base, longRun))]
  } finally {
    await browser.close()
    await new Promise((resolve) => server.httpServer.close(resolve))
  }
}

async function measureRecords(browser, base) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  await context.request.post(`${base}/api/sample/sign-in`, { data: { person: 'veteran' } })
  const page = await context.newPage()
  const answers = []
  page.on('response', async (response) => {
    if (response.url().includes('/schedule/query')) answers.push(await response.text())
  })
  const devTools = await context.newCDPSession(page)
  await devTools.send('Performance.enable')
  async function scriptMs() {
    const { metrics } = await devTools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ScriptDuration').value * 1000
  }
  const settle = () => page.waitForTimeout(1500)

  /** Parsing is the part that nobody can save. */
  async function parseMs() {
    const texts = answers.splice(0)
    return page.evaluate((all) => {
      const times = Array.from({ length: 15 }, () => {
        const start = performance.now()
        for (const text of all) JSON.parse(text)
        return performance.now() - start
      })
      return times.sort((a, b) => a - b)[7]
    }, texts)
  }
  const results = []
  async function measure(name, act) {
    const before = await scriptMs()
    await act()
    await settle()
    const cost = (await scriptMs()) - before
    console.log(`${name}: ${cost.toFixed(0)} ms of script, ${(await parseMs()).toFixed(1)} ms JSON.parse`)
    results.push(cost <= MOST_SCRIPT_MS)
  }
  const choose = async (label) => {
    // The header steps aside while the page scrolls down.
    await page.evaluate(() => scrollBy(0, -40))
    await page.getByRole('button', { name: '筛选' }).click()
    await page.getByRole('menuitemcheckbox', { name: label, exact: true }).click()
  }

  await page.goto(`${base}/#/home`)
  await settle()
  answers.splice(0)
  await measure('Opening ten years of records', () => page.getByRole('button', { name: '训练' }).click())
  await measure('Keeping the hard sessions', () => choose('强度课'))
  await measure('Showing all again', () => choose('全部'))
  await measure('Jumping five years back', () =>
    page
      .getByLabel('跳到某一天')
      .fill(new Date(Date.now() - 5 * 365 * 86_400_000).toISOString().slice(0, 10)),
  )
  await measure('From the timeline to the list', () => choose('列表'))
  await measure('From the list to the shelves', () => choose('卡片'))
  await choose('时间线')
  await settle()

  const frames = await page.evaluate(async () => {
    const times = []
    const start = performance.now()
    let last = start
    while (performance.now() - start < 3000) {
      scrollBy(0, 60)
      await new Promise(requestAnimationFrame)
      times.push(performance.now() - last)
      last = performance.now()
    }
    return times.sort((a, b) => a - b)
  })
  const slowest = frames[Math.floor(frames.length * 0.99)]
  console.log(
    `Scrolling through years: ${frames.length} frames in 3 s, 99 of 100 within ${slowest.toFixed(0)} ms`,
  )
  results.push(slowest <= LONGEST_FRAME_MS)
  await context.close()
  return results
}

/** Milliseconds that the page may be busy */
const CHART_LIMITS = { firstPicture: 150, open: 150, hover: 16, zoom: 32 }

async function measureChart(browser, base, { trainResult, trainingLoadSegments }) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await page.goto(`${base}/kit.html`)
  const times = await page.evaluate(
    (answer) => globalThis.benchActivityChart(answer),
    JSON.stringify({ trainResult, trainingLoadSegments }),
  )
  const texts = Object.entries(times).map(([step, ms]) => `${step} ${ms.toFixed(0)} ms`)
  console.log(`The chart of ten hours: ${texts.join(', ')}`)
  return Object.entries(CHART_LIMITS).map(([step, limit]) => times[step] <= limit)
}
