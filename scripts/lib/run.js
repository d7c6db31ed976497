import { spawn, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url))

/** Runs a command in the project. Unless it `mayFail`, a failure ends this process with the same exit code. */
export function run(command, args, { env = {}, quiet = false, mayFail = false } = {}) {
  const { status, stdout, stderr, error } = spawnSync(command, args, {
    cwd: root,
    env: { ...process.env, ...env },
    stdio: quiet ? 'pipe' : 'inherit',
    encoding: 'utf8',
  })
  if (status !== 0 && !mayFail) {
    // Without output, the command itself is missing.
    if (quiet) console.error(`${stdout ?? error}${stderr ?? ''}`)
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

/** A browser whose installation was interrupted is on the path, but doesn't start. */
const browserOnPath = (name) => {
  const path = onPath(name)
  return path && spawnSync(path, ['--version']).status === 0 ? path : undefined
}

const chromiumHere = () =>
  process.env.CHROMIUM || ['chromium', 'chromium-browser', 'google-chrome'].map(browserOnPath).find(Boolean)

/** Without root, `apt-get` could install nothing. */
const canInstall = () => process.getuid?.() === 0 && onPath('apt-get')
const UNASKED = { DEBIAN_FRONTEND: 'noninteractive' }
const install = (packages, options) =>
  run('apt-get', ['install', '-y', '-qq', ...packages], { quiet: true, env: UNASKED, ...options })

/**
 * A Chromium browser: the one in `CHROMIUM`, or one on the path. If it or a Chinese font is missing, installs
 * them as root on Debian, or else says so.
 */
export function findChromium() {
  const found = chromiumHere()
  const hasChineseFont = spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).stdout?.trim()
  if (canInstall() && !(found && hasChineseFont)) {
    console.log('Installing Chromium and a Chinese font …')
    run('apt-get', ['update', '-qq'], { quiet: true })
    install([...(found ? [] : ['chromium']), 'fonts-noto-cjk', 'fontconfig'])
  } else if (!hasChineseFont && process.platform === 'linux') {
    console.error('Chinese text will appear as boxes: install a Chinese font, such as fonts-noto-cjk.')
  }
  const chromium = found || chromiumHere()
  if (chromium) return chromium
  console.error('Chromium is missing: install it, or put the path of a Chromium or Chrome into CHROMIUM.')
  process.exit(1)
}

const SHELL = 'chromium-headless-shell'
/** The headless shell needs half the CPU time for journeys. If it isn't available, the normal browser is used. */
export function findChromiumShell() {
  if (!browserOnPath(SHELL) && canInstall()) {
    console.log('Installing the browser for journeys …')
    run('apt-get', ['update', '-qq'], { quiet: true, mayFail: true })
    install([SHELL], { mayFail: true })
  }
  return browserOnPath(SHELL) || chromiumHere()
}

/** Each with its programs and their packages. WebKit, the engine of iPhones, needs a virtual screen. */
const OTHER_BROWSERS = {
  WebKit: { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb' },
  Firefox: { 'firefox-esr': 'firefox-esr' },
}
const isMissing = ([program]) => !onPath(program)
/** Installs them in the background, if it can. Resolves with those that are still missing. */
export async function installOtherBrowsers() {
  const missing = Object.values(OTHER_BROWSERS).flatMap(Object.entries).filter(isMissing)
  if (missing.length && canInstall()) {
    await runQuietly('apt-get', ['update', '-qq'])
    for (const [, name] of missing)
      // oxlint-disable-next-line no-await-in-loop -- one installation locks out the next
      await runQuietly('apt-get', ['install', '-y', '-qq', name], { env: UNASKED })
  }
  return Object.keys(OTHER_BROWSERS).filter((name) => Object.entries(OTHER_BROWSERS[name]).some(isMissing))
}
