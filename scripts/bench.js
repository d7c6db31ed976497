/**
 * Measures what a runner's actions cost: the waiting time, the work of the page's main thread, and the network traffic.
 * "Fixed work" is always the same work: if it takes longer than usual, the machine is slower, and the other times are
 * too long as well.
 *   npm run bench
 *   npm run bench -- run calendar                     only actions whose name contains one of these words
 *   npm run bench -- --rounds 5                       the median of five rounds instead of three
 *   npm run bench -- --at http://localhost:4173       a server that is already running
 * To add an action, write an entry in a file of `actions/`: where it starts, what the runner does, what it may cost.
 */

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from '@playwright/test'
import { build, preview } from 'vite'
import { fixedWorkTime, workDuring } from './lib/main-thread.js'
import { noteChanges, timeUntilQuiet } from './lib/on-the-clock.js'
import { findChromium, prepare, root } from './lib/run.js'

const PHONE = { width: 390, height: 844 }

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { at: { type: 'string' }, rounds: { type: 'string', default: '3' } },
})
prepare()

let server
if (!values.at) {
  await build({ root, logLevel: 'warn' })
  server = await preview({ root, logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
}
const base = values.at ?? `http://127.0.0.1:${server.httpServer.address().port}`
const browser = await chromium.launch({ executablePath: findChromium() })

/** Counts requests, and the sizes of scripts and API answers, until `stop` is called. */
function listenTo(context) {
  const counts = { requests: 0, scripts: 0, answers: 0 }
  const spans = []
  const pending = []
  async function weigh(request) {
    counts.requests += 1
    const { responseBodySize } = await request.sizes()
    if (request.resourceType() === 'script') counts.scripts += responseBodySize / 1024
    if (request.url().includes('/api/')) counts.answers += responseBodySize / 1024
  }
  function onFinished(request) {
    const { startTime, responseEnd } = request.timing()
    spans.push([startTime, startTime + Math.max(0, responseEnd)])
    pending.push(weigh(request).catch(() => {}))
  }
  context.on('requestfinished', onFinished)
  return {
    spans,
    async stop() {
      context.off('requestfinished', onFinished)
      await Promise.all(pending)
      return counts
    },
  }
}

/** Measures an action once, in a new browser context. */
async function measure({ name, as: person, from, viewport = PHONE, slowed = 1, begin, ready, go }) {
  const context = await browser.newContext({
    baseURL: base,
    viewport,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    // The service worker would download all files for offline use in the background.
    serviceWorkers: 'block',
  })
  await noteChanges(context)
  await context.addCookies([{ name: 'sample-world', value: encodeURIComponent(name), url: base }])
  if (person) await context.request.post('/api/sample/sign-in', { data: { person } })
  const place = await begin?.(context)
  const page = await context.newPage()
  if (from) {
    await page.goto(`/${from}`)
    await page.waitForLoadState('networkidle')
  }
  // Steps that lead to the action but aren't measured, such as opening a menu
  await ready?.(page, place)
  const fixed = await fixedWorkTime(page)
  const tools = await context.newCDPSession(page)
  await tools.send('Emulation.setCPUThrottlingRate', { rate: slowed })

  const arrivals = listenTo(context)
  let startedAt
  const work = await workDuring(page, () => {
    startedAt = Date.now()
    return go(page, place)
  })
  const wait = await timeUntilQuiet(page, startedAt, arrivals.spans)
  const figures = { wait, ...work, ...(await arrivals.stop()), fixed }
  await context.close()
  return figures
}

const median = (numbers) => numbers.sort((one, other) => one - other)[numbers.length >> 1]
/** The heading and unit of each figure */
const FIGURES = {
  wait: ['waits', 'ms'],
  total: ['main thread', 'ms'],
  longest: ['longest task', 'ms'],
  requests: ['requests', ''],
  scripts: ['scripts', 'KiB'],
  answers: ['answers', 'KiB'],
  fixed: ['fixed work', 'ms'],
}
function rowFor(figures, goal = {}) {
  const cells = Object.entries(FIGURES).map(([figure, [name, unit]]) => {
    const isOver = figures[figure] > goal[figure]
    const most = figure in goal ? (isOver ? `, not ${goal[figure]}` : ` of ${goal[figure]}`) : ''
    return [name, `${figures[figure].toFixed(0)}${most} ${unit}`.trim()]
  })
  return Object.fromEntries(cells)
}

const files = readdirSync(join(root, 'scripts/actions'))
const actions = (await Promise.all(files.map((file) => import(`./actions/${file}`)))).flatMap(
  (room) => room.actions,
)
const isWanted = ({ name }) => !positionals.length || positionals.some((word) => name.includes(word))
const table = {}
for (const action of actions.filter(isWanted)) {
  const rounds = []
  while (rounds.length < Number(values.rounds)) rounds.push(await measure(action))
  const of = (figure) => median(rounds.map((figures) => figures[figure]))
  table[action.name] = rowFor(
    Object.fromEntries(Object.keys(FIGURES).map((figure) => [figure, of(figure)])),
    action.goal,
  )
  console.log(action.name, table[action.name])
}
console.table(table)
await browser.close()
await server?.close()
process.exit(0)
