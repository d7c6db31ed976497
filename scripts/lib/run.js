import { spawn, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url))

/** Runs a command in the project. Unless it `mayFail`, a failure ends this process with the same exit code. */
export function run(command, args, { env = {}, quiet = false, mayFail = false } = {}) {
  const { status, stdout, stderr } = spawnSync(command, args, {
    cwd: root,
    env: { ...process.env, ...env },
    stdio: quiet ? 'pipe' : 'inherit',
    encoding: 'utf8',
  })
  if (status !== 0 && !mayFail) {
    if (quiet) console.error(`${stdout ?? ''}${stderr ?? ''}`)
    process.exit(status ?? 1)
  }
}

/** Runs a tool from `node_modules`, such as `vitest` */
export const runTool = (name, args, options) => run(join(root, 'node_modules/.bin', name), args, options)

/** The same in the background; resolves with the exit code, what it printed and how long it took. */
export const runToolQuietly = (name, args, options) =>
  runQuietly(join(root, 'node_modules/.bin', name), args, options)

export const runQuietly = (command, args, { env = {} } = {}) =>
  new Promise((resolve) => {
    const startedAt = performance.now()
    const child = spawn(command, args, { cwd: root, env: { ...process.env, ...env } })
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    child.stderr.on('data', (text) => (output += text))
    child.on('close', (code) => resolve({ code, output, seconds: (performance.now() - startedAt) / 1000 }))
  })

/** Installs packages if they are missing or outdated, and updates the fonts if titles need other characters. */
export function prepare() {
  const installed = join(root, 'node_modules/.package-lock.json')
  const lock = join(root, 'package-lock.json')
  if (!existsSync(installed) || statSync(installed).mtimeMs < statSync(lock).mtimeMs) {
    console.log('Installing packages …')
    run('npm', ['ci', '--no-audit', '--no-fund'], { quiet: true })
  }
  run('node', ['scripts/fonts.js'])
}

const onPath = (name) => spawnSync('which', [name], { encoding: 'utf8' }).stdout?.trim()

const chromiumHere = () =>
  process.env.CHROMIUM || ['chromium', 'chromium-browser', 'google-chrome'].map(onPath).find(Boolean)

const UNASKED = { DEBIAN_FRONTEND: 'noninteractive' }
const install = (packages, options) =>
  run('apt-get', ['install', '-y', '-qq', ...packages], { quiet: true, env: UNASKED, ...options })

/**
 * A Chromium browser: the one in `CHROMIUM`, or one on the path. Installs the browser and a Chinese font if they are
 * missing.
 */
export function findChromium() {
  const found = chromiumHere()
  const hasChineseFont = spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).stdout?.trim()
  if (found && hasChineseFont) return found
  console.log('Installing Chromium and a Chinese font …')
  run('apt-get', ['update', '-qq'], { quiet: true })
  install([...(found ? [] : ['chromium']), 'fonts-noto-cjk', 'fontconfig'])
  return chromiumHere()
}

const SHELL = 'chromium-headless-shell'
/** The headless shell needs half the CPU time for journeys. If it isn't available, the normal browser is used. */
export function findChromiumShell() {
  if (!onPath(SHELL) && onPath('apt-get')) {
    console.log('Installing the browser for journeys …')
    run('apt-get', ['update', '-qq'], { quiet: true, mayFail: true })
    install([SHELL], { mayFail: true })
  }
  return onPath(SHELL) || findChromium()
}

/** Programs with their packages: WebKit, as on iPhones, the virtual screen that it needs, and Firefox */
const OTHERS = { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb', 'firefox-esr': 'firefox-esr' }
/** Installs in the background, if there is `apt-get`. The journey of a browser that is missing is skipped. */
export async function installOtherBrowsers() {
  const missing = Object.entries(OTHERS).filter(([program]) => !onPath(program))
  if (missing.length && onPath('apt-get')) {
    await runQuietly('apt-get', ['update', '-qq'])
    for (const [, name] of missing)
      // oxlint-disable-next-line no-await-in-loop -- one installation locks out the next
      await runQuietly('apt-get', ['install', '-y', '-qq', name], { env: UNASKED })
  }
  for (const [program] of missing)
    if (!onPath(program)) console.log(`${program} can't be had here: its journey is left out.`)
}
