/**
 * What a runner's ways cost the page: all work of its main thread, beside parsing the same answers and beside a fixed
 * piece of work, which grows as the machine is busy.
 *   npm run bench
 *   npm run bench -- run                              the ways whose name has that word
 *   npm run bench -- --at http://localhost:4173       what is being served there
 * Another way is an entry in a file of `ways/`: where it begins, and what the runner does.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from '@playwright/test'
import { build, preview } from 'vite'
import { fixedWorkTime, parseTime, workDuring } from './lib/main-thread.js'
import { findChromium, prepare, root } from './lib/run.js'

const ROUNDS = 5
const PHONE = { width: 390, height: 844 }

const { values, positionals } = parseArgs({ allowPositionals: true, options: { at: { type: 'string' } } })
prepare()

let server
if (!values.at) {
  await build({ root, logLevel: 'warn' })
  server = await preview({ root, logLevel: 'error', preview: { port: 0, host: '127.0.0.1' } })
}
const base = values.at ?? `http://127.0.0.1:${server.httpServer.address().port}`
const browser = await chromium.launch({ executablePath: findChromium() })

/** Once, by somebody who has just opened the app */
async function walk({ name, as: person, from, viewport = PHONE, begin, ready, go }) {
  const context = await browser.newContext({
    baseURL: base,
    viewport,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    // It fetches the whole program in the background.
    serviceWorkers: 'block',
  })
  await context.addCookies([{ name: 'sample-world', value: encodeURIComponent(name), url: base }])
  await context.request.post('/api/sample/sign-in', { data: { person } })
  const place = await begin?.(context)
  const page = await context.newPage()
  await page.goto(`/${from}`)
  await page.waitForLoadState('networkidle')
  // What leads there and isn't asked about, such as an open menu
  await ready?.(page)

  const reads = []
  const listen = (request) => request.url().includes('/api/') && reads.push(request)
  context.on('request', listen)
  const work = await workDuring(page, () => go(page, place))
  context.off('request', listen)
  // What a browser has held of them is too little for the largest.
  const again = reads
    .filter((request) => request.method() === 'GET')
    .map((request) => context.request.get(request.url()))
  const isData = (answer) => answer.headers()['content-type']?.includes('json')
  const texts = await Promise.all((await Promise.all(again)).filter(isData).map((answer) => answer.text()))
  const times = { ...work, parse: await parseTime(page, texts), fixed: await fixedWorkTime(page) }
  await context.close()
  return times
}

const median = (numbers) => numbers.sort((one, other) => one - other)[numbers.length >> 1]
const ms = (time) => `${time.toFixed(0)} ms`

const files = readdirSync(join(root, 'scripts/ways'))
const ways = (await Promise.all(files.map((file) => import(`./ways/${file}`)))).flatMap((room) => room.ways)
const table = {}
for (const way of ways.filter(({ name }) => name.includes(positionals[0] ?? ''))) {
  const rounds = []
  while (rounds.length < ROUNDS) rounds.push(await walk(way))
  const of = (figure) => median(rounds.map((times) => times[figure]))
  table[way.name] = {
    'main thread': ms(of('total')),
    'longest task': ms(of('longest')),
    'JSON.parse': ms(of('parse')),
    'fixed work': ms(of('fixed')),
    'in fixed works': (of('total') / of('fixed')).toFixed(1),
  }
}
console.table(table)
await browser.close()
await server?.close()
process.exit(0)
