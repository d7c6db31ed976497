/**
 * What a runner's ways cost: how long he waits, all work of the page's main thread, and what comes over the network.
 * The fixed piece of work grows as the machine is busy: figures beside a larger one are too large as well.
 *   npm run bench
 *   npm run bench -- run calendar                     the ways whose name has one of these words
 *   npm run bench -- --rounds 5                       the medians of more rounds than three
 *   npm run bench -- --at http://localhost:4173       what is being served there
 * Another way is an entry in a file of `ways/`: where it begins, what the runner does, and how much it may cost.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from '@playwright/test'
import { build, preview } from 'vite'
import { fixedWorkTime, workDuring } from './lib/main-thread.js'
import { noteChanges, waitSince } from './lib/on-the-clock.js'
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

/** What comes over the network from now on, and when */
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

/** Once, by somebody who has just opened the app */
async function walk({ name, as: person, from, viewport = PHONE, slowed = 1, begin, ready, go }) {
  const context = await browser.newContext({
    baseURL: base,
    viewport,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    // It fetches the whole program in the background.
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
  // What leads there and isn't asked about, such as an open menu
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
  const wait = await waitSince(page, startedAt, arrivals.spans)
  const figures = { wait, ...work, ...(await arrivals.stop()), fixed }
  await context.close()
  return figures
}

const median = (numbers) => numbers.sort((one, other) => one - other)[numbers.length >> 1]
/** How each figure is called, and what it counts */
const FIGURES = {
  wait: ['waits', 'ms'],
  total: ['main thread', 'ms'],
  longest: ['longest task', 'ms'],
  requests: ['requests', ''],
  scripts: ['scripts', 'KiB'],
  answers: ['answers', 'KiB'],
  fixed: ['fixed work', 'ms'],
}
function tell(figures, goal = {}) {
  const cells = Object.entries(FIGURES).map(([figure, [name, unit]]) => {
    const isOver = figures[figure] > goal[figure]
    const most = figure in goal ? (isOver ? `, not ${goal[figure]}` : ` of ${goal[figure]}`) : ''
    return [name, `${figures[figure].toFixed(0)}${most} ${unit}`.trim()]
  })
  return Object.fromEntries(cells)
}

const files = readdirSync(join(root, 'scripts/ways'))
const ways = (await Promise.all(files.map((file) => import(`./ways/${file}`)))).flatMap((room) => room.ways)
const isWanted = ({ name }) => !positionals.length || positionals.some((word) => name.includes(word))
const table = {}
for (const way of ways.filter(isWanted)) {
  const rounds = []
  while (rounds.length < Number(values.rounds)) rounds.push(await walk(way))
  const of = (figure) => median(rounds.map((figures) => figures[figure]))
  table[way.name] = tell(
    Object.fromEntries(Object.keys(FIGURES).map((figure) => [figure, of(figure)])),
    way.goal,
  )
  console.log(way.name, table[way.name])
}
console.table(table)
await browser.close()
await server?.close()
process.exit(0)
