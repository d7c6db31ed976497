/**
 * Deriving what a view shows must not take longer than parsing the answer it comes from, and the views must stay quick in
 * a real browser: `npm run bench`.
 */
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { build, runnerImport } from 'vite'
import { measureViews } from './lib/bench-views.js'
import { prepare, root, run } from './lib/run.js'

prepare()
run('node', ['scripts/build.js'], { env: { WITH_KIT: '1' }, quiet: true })

const config = {
  root,
  configFile: false,
  logLevel: 'warn',
  publicDir: false,
  resolve: { alias: { '@': join(root, 'src') } },
}

/** The client's modules as browsers get them: the loader of development makes every call dearer. */
const outDir = join(root, 'node_modules/.cache/bench')
const modules = ['training/entries/entries', 'training/zones/cadence', 'activity/model/useActivityModel']
const input = modules.map((name) => join(root, `src/${name}.ts`))
await build({ ...config, build: { ssr: true, outDir, emptyOutDir: true, rolldownOptions: { input } } })
const { buildTrainingEntries } = await import(join(outDir, 'entries.js'))
const { fillSegmentCadence } = await import(join(outDir, 'cadence.js'))
const { useActivityModel } = await import(join(outDir, 'useActivityModel.js'))

const { module: service } = await runnerImport(join(root, 'service/index.ts'), config)
const api = service.createService({ world: service.createWorld() })

async function call(path, options) {
  const response = await api.request(`/api${path}`, options)
  return (await response.json()).data
}

/** Reads as one of the sample people. */
async function signIn(person) {
  const { token } = await call('/sample/sign-in', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-KLVR-Session-Mode': 'bearer' },
    body: JSON.stringify({ person }),
  })
  return (path) => call(path, { headers: { Authorization: `Bearer ${token}` } })
}

const EVERYTHING = '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01'
const readAsVeteran = await signIn('veteran')
const readAsRunner = await signIn('runner')
const { trainResults } = await readAsVeteran(EVERYTHING)
const { soloTrainSets } = await readAsRunner(EVERYTHING)

/** Ten years of activities, and a thousand planned sessions, of which every other was done. */
function tenYears() {
  const plans = Array.from({ length: 1000 }, (_, index) => {
    const { trainResult } = trainResults[index * 3]
    if (index % 2) trainResult.correspondingTrainSetId = index + 1
    const session = soloTrainSets[index % soloTrainSets.length]
    return { ...session, id: index + 1, date: trainResult.date.slice(0, 10) }
  })
  return { trainResults, soloTrainSets: plans }
}

/** Ten hours on a watch that keeps no cadence for its laps: the longest run, over and over. */
async function tenHours() {
  const runs = trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  const longest = runs.reduce((best, run) => (run.summary.distance > best.summary.distance ? run : best))
  const activity = await readAsVeteran(`/statistic/train/${longest.trainResult.id}`)
  const { trainResult } = activity
  const { data, segmentation } = trainResult
  for (const { metrics } of [...segmentation.segments, ...segmentation.nativeLaps]) delete metrics.avgCadence

  const startedAt = Date.parse(data[0].timestamp)
  const samples = Array.from({ length: 36_000 }, (_, second) => ({
    ...data[second % data.length],
    timestamp: new Date(startedAt + second * 1000).toISOString(),
    distance: second * 3,
  }))
  return { ...activity, trainResult: { ...trainResult, data: samples } }
}

setFlagsFromString('--expose-gc')
const collectGarbage = runInNewContext('gc')

/** Each step pays for its own garbage only. */
function time(step) {
  collectGarbage()
  const start = performance.now()
  const result = step()
  return [performance.now() - start, result]
}

const median = (times) => times.sort((a, b) => a - b)[times.length >> 1]

function compare(name, data, derive, limit = 1) {
  const answer = JSON.stringify(data)
  const parseTimes = []
  const deriveTimes = []
  for (let round = 0; round < 41; round += 1) {
    const [parseTime, parsed] = time(() => JSON.parse(answer))
    const [deriveTime] = time(() => derive(parsed))
    parseTimes.push(parseTime)
    deriveTimes.push(deriveTime)
  }
  const ratio = median(deriveTimes) / median(parseTimes)
  console.log(`${name}: ${median(deriveTimes).toFixed(1)} ms, ${ratio.toFixed(2)} × JSON.parse`)
  return ratio <= limit
}

const lastDay = trainResults[trainResults.length - 1].trainResult.date.slice(0, 10)
const longRun = await tenHours()
const results = [
  ...(await measureViews(longRun)),
  compare('Merging ten years', tenYears(), (years) =>
    buildTrainingEntries(years.trainResults, years.soloTrainSets, lastDay),
  ),
  compare('Filling the cadence of ten hours', longRun, ({ trainResult: { segmentation, data } }) =>
    fillSegmentCadence(segmentation, data),
  ),
  compare(
    'Reading ten hours for their page',
    longRun,
    (activity) => Object.values(useActivityModel(activity)).map(({ value }) => value),
    2,
  ),
]
process.exit(results.every(Boolean) ? 0 : 1)
