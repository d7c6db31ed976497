/** Format, lint and types: `npm run check` for the whole tree, `npm run check -- src/records` for one room. */

import { createHash } from 'node:crypto'
import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { prepare, root, runToolQuietly } from './lib/run.js'

// The tools below are started from `node_modules/.bin`, so the packages have to be installed
// first.
prepare()
const rooms = process.argv.slice(2)

function typeConfig() {
  if (!rooms.length) return join(root, 'tsconfig.json')
  const folder = join(root, 'node_modules/.cache')
  // The name is a hash of the chosen paths: the same choice reuses its file, and another choice
  // doesn't overwrite it.
  const file = join(folder, `check-${createHash('sha1').update(rooms.join()).digest('hex')}.json`)
  // A folder gets a pattern for everything below it, a file stands for itself, and a path that
  // doesn't exist throws here.
  const include = rooms.map((room) =>
    join(root, room, statSync(join(root, room)).isDirectory() ? '**/*' : ''),
  )
  mkdirSync(folder, { recursive: true })
  // This `include` replaces the inherited one, so `src/env.d.ts` has to be named again.
  writeFileSync(
    file,
    JSON.stringify({
      extends: join(root, 'tsconfig.json'),
      include: [...include, join(root, 'src/env.d.ts')],
    }),
  )
  return file
}

const checks = await Promise.all([
  runToolQuietly('oxfmt', ['--check', ...rooms]),
  runToolQuietly('oxlint', ['-c', 'oxlint.config.js', '--deny-warnings', ...rooms]),
  runToolQuietly('vue-tsc', ['--noEmit', '-p', typeConfig()]),
])
for (const { code, output } of checks) if (code !== 0) console.log(output)
process.exit(checks.some(({ code }) => code !== 0) ? 1 : 0)
