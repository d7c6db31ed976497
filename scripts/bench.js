/** Deriving what a view shows must not take longer than parsing the answer it comes from: `npm run bench`. */
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { runnerImport } from 'vite'
import { root } from './lib/run.js'

const load = async (path) => {
  const { module } = await runnerImport(join(root, path), {
    root,
    configFile: false,
    logLevel: 'warn',
    resolve: { alias: { '@': join(root, 'src') } },
  })
  return module
}

const { createService, createWorld } = await load('service/index.ts')
const api = createService({ world: createWorld('bench') })

/** Reads as one of the sample people. */
async function signIn(person) {
  const post = { method: 'POST', headers: { 'Content-Type': 'application/json', 'X-KLVR-Session-Mode': 'bearer' } }
  const answer = await api.request('/api/sample/sign-in', { ...post, body: JSON.stringify({ person }) })
  const { token } = (await answer.json()).data
  return async (path) => {
    const response = await api.request(`/api${path}`, { headers: { Authorization: `Bearer ${token}` } })
    return (await response.json()).data
  }
}

const today = new Date().toISOString().slice(0, 10)
const EVER = `dateFrom=2000-01-01&dateTo=${today}`
const veteran = await signIn('veteran')
const runner = await signIn('runner')

/** Ten years of activities, and a thousand planned sessions, of which every other was done. */
async function tenYears() {
  const { trainResults } = await veteran(`/schedule/query?${EVER}`)
  const { soloTrainSets } = await runner(`/schedule/query?${EVER}`)
  const plans = Array.from({ length: 1000 }, (_, index) => {
    const { trainResult } = trainResults[index * 3]
    if (index % 2) trainResult.correspondingTrainSetId = index + 1
    return { ...soloTrainSets[index % soloTrainSets.length], id: index + 1, date: trainResult.date.slice(0, 10) }
  })
  return { trainResults, soloTrainSets: plans, teamTrainSets: [] }
}

const SAMPLES = 36_000

/** A run of ten hours on a watch that keeps no cadence for its laps: the longest one, over and over. */
async function longRun() {
  const { trainResults } = await veteran(`/schedule/query?${EVER}`)
  const runs = trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  const longest = runs.reduce((best, run) => (run.summary.distance > best.summary.distance ? run : best))
  const { trainResult } = await veteran(`/statistic/train/${longest.trainResult.id}`)
  const { data, segmentation } = trainResult
  const first = data[0]
  const last = data[data.length - 1]
  const lap = Date.parse(last.timestamp) - Date.parse(first.timestamp) + 1000
  const samples = Array.from({ length: SAMPLES }, (_, index) => {
    const sample = data[index % data.length]
    const round = Math.floor(index / data.length)
    const timestamp = new Date(Date.parse(sample.timestamp) + round * lap).toISOString()
    return { ...sample, timestamp, distance: sample.distance + round * last.distance }
  })
  for (const { metrics } of [...segmentation.segments, ...segmentation.nativeLaps]) delete metrics.avgCadence
  return { samples, segmentation }
}

const { buildTrainingEntries } = await load('src/training/entries.ts')
const { fillSegmentCadence } = await load('src/training/cadence.ts')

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

function compare(name, data, derive) {
  const answer = JSON.stringify(data)
  const parsing = []
  const deriving = []
  for (let round = 0; round < 41; round += 1) {
    const [parseTime, parsed] = time(() => JSON.parse(answer))
    const [deriveTime] = time(() => derive(parsed))
    parsing.push(parseTime)
    deriving.push(deriveTime)
  }
  const ratio = median(deriving) / median(parsing)
  console.log(`${name}: ${median(deriving).toFixed(1)} ms, ${ratio.toFixed(2)} × JSON.parse`)
  return ratio <= 1
}

const results = [
  compare('Merging ten years', await tenYears(), ({ trainResults, soloTrainSets }) =>
    buildTrainingEntries(trainResults, soloTrainSets, today),
  ),
  compare('Filling cadence', await longRun(), ({ segmentation, samples }) => fillSegmentCadence(segmentation, samples)),
]
process.exit(results.every(Boolean) ? 0 : 1)
