/** `npm start` builds and serves the client together with its local service; `--dev` reloads while you edit. */

import { parseArgs } from 'node:util'
import { prepare, root } from './lib/run.js'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4173' },
    host: { type: 'string', default: 'localhost' },
    dev: { type: 'boolean', default: false },
  },
})
const port = Number(values.port)

prepare()
/**
 * Imported only after `prepare()` has returned; a static import would be resolved before any of
 * this code runs.
 */
const vite = await import('vite')
let server
if (values.dev) {
  server = await vite.createServer({ root, server: { port, host: values.host } })
  await server.listen()
} else {
  console.log('Building …')
  await vite.build({ root, logLevel: 'warn' })
  // Serves what the build above has just written, so later edits don't show until the next start.
  server = await vite.preview({ root, preview: { port, host: values.host } })
}
/**
 * The server's own answer comes first, since it may have taken another port than the one asked
 * for.
 */
const address = server.resolvedUrls?.local[0] ?? `http://${values.host}:${port}/`
const [seen] = server.resolvedUrls?.network ?? []
console.log(`
  Strivon is running at ${address}
  Sign in as  runner  with  strivon-sample${values.dev ? `\n  Every control in every state: ${address}kit` : ''}
  Stop with Ctrl+C
`)
if (seen) console.log(`  Your network reaches it at ${seen} and can sign in there as anybody.\n`)
