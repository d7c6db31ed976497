/** What the views cost in a real browser: script, beside JSON.parse of the answers that they show. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { preview } from 'vite'
import { findChromium, root } from './run.js'

/**
 * Holds for opening home and for each step in the records; the chart has limits of its own.
 */
const MOST_SCRIPT_MS = 100
/** Of the 180 that a screen shows in three seconds */
const FEWEST_FRAMES = 176

/** With an activity of ten hours */
export async function measureViews(longRun) {
  // Serves the finished build, which must therefore exist. With port 0 the system picks a free
  // port, so the address is read back afterwards.
  const server = await preview({ root, logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
  const { port } = server.httpServer.address()
  const base = `http://127.0.0.1:${port}`
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    // One after the other, so that the measurements don't compete for the processor. The result is
    // a flat list with one boolean for each limit, true where it is kept.
    return [
      await measureHome(browser, base),
      ...(await measureRecords(browser, base)),
      ...(await measureChart(browser, base, longRun)),
    ]
  } finally {
    await browser.close()
    await new Promise((resolve) => server.httpServer.close(resolve))
  }
}

/** As a browser's own tools add it up: tasks of script without the layout and painting that they set off. */
const SCRIPT =
  /^(v8|V8)\.|^(RunMicrotasks|FunctionCall|EvaluateScript|EventDispatch|TimerFire|FireAnimationFrame|XHR\w+|M\w+GC)$/

/**
 * Only complete events (`X`) carry a duration. They are grouped by process and thread, because
 * nesting has a meaning only within one thread. The busiest thread counts, converted from
 * microseconds to milliseconds.
 */
function scriptMs(trace) {
  const threads = new Map()
  for (const event of JSON.parse(trace.toString()).traceEvents) {
    if (event.ph !== 'X') continue
    const thread = `${event.pid} ${event.tid}`
    if (!threads.has(thread)) threads.set(thread, [])
    threads.get(thread).push(event)
  }
  return Math.max(...[...threads.values()].map(scriptOf)) / 1000
}

/** The time of a thread's script, in microseconds */
function scriptOf(events) {
  // Each script event adds its duration, and whatever lies directly inside one is taken off again,
  // so nested script counts once. For example, a FunctionCall of 100 that contains a Layout of 30,
  // which itself contains a FunctionCall of 10, gives 100 - 30 + 10 = 80.
  let sum = 0
  const around = []
  // Of two events with the same start, the longer one comes first, because it encloses the other.
  for (const event of events.sort((a, b) => a.ts - b.ts || b.dur - a.dur)) {
    // Drops the events that have ended, so that the last one left is the direct parent.
    while (around.length && around.at(-1).ts + around.at(-1).dur <= event.ts) around.pop()
    if (around.length && SCRIPT.test(around.at(-1).name)) sum -= event.dur
    if (SCRIPT.test(event.name)) sum += event.dur
    around.push(event)
  }
  return sum
}

async function openAsVeteran(browser, address) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  // The context's requests share cookies with its pages, so the page opened next is signed in. A
  // new context for each round also starts with an empty cache.
  await context.request.post(new URL('/api/sample/sign-in', address).href, { data: { person: 'veteran' } })
  return context.newPage()
}
const settle = (page) => page.waitForTimeout(1500)

/**
 * The wait is part of the trace, so work that the action sets off later counts too. A browser
 * records one trace at a time, so calls must not overlap.
 */
async function scriptWhile(browser, page, act) {
  await browser.startTracing(page, { categories: ['devtools.timeline', 'v8.execute'] })
  await act()
  await settle(page)
  return scriptMs(await browser.stopTracing())
}

/** What is measured is the page; its program is fetched before. */
async function fetchView(page, view) {
  // The manifest leads from a source path to the built file with its hashed name. Importing that
  // file here keeps its loading and first evaluation out of the next trace.
  const manifest = JSON.parse(readFileSync(join(root, 'dist/.vite/manifest.json'), 'utf8'))
  await page.evaluate((file) => import(file), `/${manifest[view].file}`)
}

async function measureHome(browser, base) {
  const times = []
  for (let round = 0; round < 3; round += 1) {
    const page = await openAsVeteran(browser, base)
    await page.goto(`${base}/#/records`)
    await settle(page)
    await fetchView(page, 'src/home/HomeView.vue')
    // Found before the trace starts, so that only the bare click is recorded.
    const tab = await page.getByRole('button', { name: '主页' }).boundingBox()
    times.push(await scriptWhile(browser, page, () => page.mouse.click(tab.x + 20, tab.y + 20)))
    await page.context().close()
  }
  const script = Math.min(...times)
  console.log(`Opening home: ${script.toFixed(0)} ms of script`)
  return script <= MOST_SCRIPT_MS
}

/** Steps through ten years of records, with the script that each took and the answers it asked for. */
async function walkRecords(browser, base) {
  const page = await openAsVeteran(browser, base)
  const answers = []
  page.on('response', async (response) => {
    if (response.url().includes('/schedule/query')) answers.push(await response.text())
  })

  /** Parsing is the part that nobody can save. */
  async function parseMs() {
    // Takes the answers out of the list, so that each step is charged only with its own.
    const texts = answers.splice(0)
    return page.evaluate((all) => {
      const times = Array.from({ length: 15 }, () => {
        const start = performance.now()
        for (const text of all) JSON.parse(text)
        return performance.now() - start
      })
      // The middle one of 15 sorted times, which single outliers don't move.
      return times.sort((a, b) => a - b)[7]
    }, texts)
  }
  const steps = []
  async function measure(name, act) {
    // The order matters: the trace has ended, and its wait has let the answers arrive, before they
    // are parsed.
    steps.push({ name, script: await scriptWhile(browser, page, act), parse: await parseMs() })
  }
  const choose = async (label) => {
    // The header steps aside while the page scrolls down.
    await page.evaluate(() => scrollBy(0, -40))
    await page.getByRole('button', { name: '筛选' }).click()
    await page.getByRole('menuitemcheckbox', { name: label, exact: true }).click()
  }

  await page.goto(`${base}/#/home`)
  await settle(page)
  // Forgets any answers that came while home was open.
  answers.splice(0)
  await fetchView(page, 'src/records/RecordsView.vue')
  // Looking for the button would cost script of its own.
  const tab = await page.getByRole('button', { name: '训练', exact: true }).boundingBox()
  await measure('Opening ten years of records', () => page.mouse.click(tab.x + 20, tab.y + 20))
  await measure('Keeping the hard sessions', () => choose('强度课'))
  await measure('Showing all again', () => choose('全部'))
  const dateJump = await page.getByLabel('跳到某一天').elementHandle()
  await measure('Jumping five years back', () =>
    dateJump.evaluate((input) => {
      // Setting `value` from script fires no event, so the change is announced by hand. The field
      // takes a date such as 2020-01-31, the first ten characters of the ISO form.
      input.value = new Date(Date.now() - 5 * 365 * 86_400_000).toISOString().slice(0, 10)
      input.dispatchEvent(new Event('change', { bubbles: true }))
    }),
  )
  await measure('From the timeline to the list', () => choose('列表'))
  await measure('From the list to the shelves', () => choose('卡片'))
  // Back to the timeline and its top, unmeasured, as the starting point for scrolling.
  await choose('时间线')
  await page.evaluate(() => scrollTo(0, 0))
  await settle(page)

  // Scrolls 60 pixels per frame, so a full 180 frames cover 10,800 pixels. A frame that comes late
  // lowers the count.
  const frames = await page.evaluate(async () => {
    const start = performance.now()
    let count = 0
    for (; performance.now() - start < 3000; count += 1) {
      scrollBy(0, 60)
      await new Promise(requestAnimationFrame)
    }
    return count
  })
  await page.context().close()
  return { steps, frames }
}

async function measureRecords(browser, base) {
  const rounds = []
  for (let round = 0; round < 3; round += 1) rounds.push(await walkRecords(browser, base))
  // Whatever else the machine does only adds to a time.
  const results = rounds[0].steps.map(({ name, parse }, place) => {
    // Rounds are matched by position, which works because each one goes through the same steps in
    // the same order. The parsing time comes from the first round and is only printed.
    const script = Math.min(...rounds.map(({ steps }) => steps[place].script))
    console.log(`${name}: ${script.toFixed(0)} ms of script, ${parse.toFixed(1)} ms JSON.parse`)
    return script <= MOST_SCRIPT_MS
  })
  // Disturbance can only cost frames, so here the highest count is the fairest.
  const frames = Math.max(...rounds.map((round) => round.frames))
  console.log(`Scrolling through months: ${frames} frames in 3 s`)
  return [...results, frames >= FEWEST_FRAMES]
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
  // The names in `CHART_LIMITS` must match those that the page returns: a missing time compares as
  // false and counts as a limit exceeded.
  return Object.entries(CHART_LIMITS).map(([step, limit]) => times[step] <= limit)
}
