/** Everything that must hold, from a machine that has nothing but Node. */
import { createServer } from 'node:net'
import { findChromium, prepare, run, runTool } from './lib/run.js'

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, () => {
      const { port } = server.address()
      server.close(() => resolve(port))
    })
  })

function step(name, action) {
  console.log(`\n— ${name}`)
  action()
}

prepare()
step('Format, lint, types', () => run('node', ['scripts/check.js']))
step('Unit tests', () => runTool('vitest', ['run']))
step('Build and its size', () => run('node', ['scripts/build.js'], { env: { WITH_KIT: '1' } }))
const chromium = findChromium()
const port = String(await freePort())
step('Browser journeys', () =>
  runTool('playwright', ['test'], { env: { CHROMIUM: chromium, JOURNEY_PORT: port } }),
)
console.log('\nEverything holds.')
