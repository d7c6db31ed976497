/** What a first visit loads, and what the signed-in home view loads, each stay under the budget. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { root } from './lib/run.js'

/**
 * 250 KiB are 256,000 bytes, compared with the sum of the gzipped sizes.
 */
const budget = 250 * 1024
/** Each kind of visit with the modules that it loads on demand at once. */
const visits = {
  'first visit': ['index.html', 'src/shell/landing/LandingPage.vue'],
  'signed-in home': ['index.html', 'src/shell/SignedIn.vue', 'src/home/HomeView.vue'],
}

const dist = join(root, 'dist')
const manifest = JSON.parse(readFileSync(join(dist, '.vite/manifest.json'), 'utf8'))

/**
 * Follows static imports only. What a visit loads dynamically has to be named in `visits`, or it
 * isn't counted.
 */
function scriptsOf(entries) {
  const files = new Map()
  const follow = (key) => {
    const piece = manifest[key]
    // Files already counted end the walk here, so shared pieces count once and circular imports
    // terminate. Unknown keys are passed over, and reported as missing further down.
    if (!piece || files.has(piece.file)) return
    files.set(piece.file, gzipSync(readFileSync(join(dist, piece.file))).length)
    piece.imports?.forEach(follow)
  }
  entries.forEach(follow)
  // Largest first, because the list of the ten largest pieces takes the front of this array.
  return [...files].filter(([file]) => file.endsWith('.js')).sort(([, a], [, b]) => b - a)
}

const kib = (bytes) => `${(bytes / 1024).toFixed(1)} KiB`
for (const [visit, entries] of Object.entries(visits)) {
  const missing = entries.filter((entry) => !manifest[entry])
  const scripts = scriptsOf(entries)
  const total = scripts.reduce((sum, [, size]) => sum + size, 0)
  console.log(`${visit}: ${kib(total)} of ${kib(budget)} gzipped script`)
  if (missing.length) {
    console.error(`  not among the built pieces: ${missing.join(', ')}`)
    // Setting the exit code instead of exiting lets the remaining visit be reported, too.
    process.exitCode = 1
  }
  if (total <= budget) continue
  console.error('  too much; the largest pieces:')
  for (const [file, size] of scripts.slice(0, 10)) console.error(`  ${kib(size).padStart(10)}  ${file}`)
  process.exitCode = 1
}
