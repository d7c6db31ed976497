/**
 * Runs everything that must pass, and installs missing packages and browsers. Most steps run in parallel; they report
 * in order.
 */

import { createServer } from 'node:net'
import {
  findChromium,
  findChromiumShell,
  installOtherBrowsers,
  prepare,
  runQuietly,
  runToolQuietly,
} from './lib/run.js'

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, () => {
      const { port } = server.address()
      server.close(() => resolve(port))
    })
  })

prepare()
const CHROMIUM = findChromium()
const CHROMIUM_SHELL = findChromiumShell()
const otherBrowsers = installOtherBrowsers()

const build = runQuietly('node', ['scripts/build.js'], { env: { WITH_KIT: '1' } })
const checks = runQuietly('node', ['scripts/check.js'])
const units = runToolQuietly('vitest', ['run', '--reporter=dot'])
/** Journeys need the build, and also most of the machine, so they wait for the unit tests, too. */
const journeys = Promise.all([build, units, otherBrowsers]).then(async ([{ code }]) => {
  if (code !== 0) return { code: 1, output: 'There is no page to try.', seconds: 0 }
  const env = { CHROMIUM, CHROMIUM_SHELL, JOURNEY_PORT: await freePort(), IS_BUILT: '1', FORCE_COLOR: '0' }
  return runToolQuietly('playwright', ['test', '--reporter=dot'], { env })
})

const steps = {
  Build: build,
  'Format, lint, types': checks,
  'Unit tests': units,
  'Browser journeys': journeys,
}
/** Output before the first failure doesn't help to fix it. */
const FIRST_FAILURE = /^.*(Failed (Tests|Suites)|Unhandled Errors|^ {2}1\) ).*$/m
const fromFirstFailure = (output) => output.slice(Math.max(0, output.search(FIRST_FAILURE)))

for (const [name, step] of Object.entries(steps)) {
  const { code, output, seconds } = await step
  console.log(`${code === 0 ? '✓' : '✗'} ${name}, ${seconds.toFixed()} s`)
  if (code === 0) continue
  console.log(`\n${fromFirstFailure(output)}`)
  process.exitCode = 1
}
const [, secondTries] = (await journeys).output.match(/^ {2}\d+ flaky\n((?: {4}.+\n)+)/m) ?? []
if (secondTries) {
  console.log('\nThese journeys needed a second try. Traces of the first one are in test-results:')
  console.log(secondTries.replaceAll('─', '').trimEnd())
}
const leftOut = await otherBrowsers
if (leftOut.length)
  console.log(`\nLeft out, because they aren't installed: the journeys in ${leftOut.join(' and ')}`)
if (!process.exitCode) console.log(`\nEverything ${leftOut.length ? 'else ' : ''}holds.`)
