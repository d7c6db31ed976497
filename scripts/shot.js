/**
 * Pictures of a view on phone and desktop, in light and dark:
 *   npm run shot -- '#/home'            signed in as runner
 *   npm run shot -- '#/home' --as veteran --whole
 *   npm run shot -- /kit --as nobody
 */

import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { findChromium, prepare, root } from './lib/run.js'

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    as: { type: 'string', default: 'runner' },
    /** The whole page instead of one screen */
    whole: { type: 'boolean', default: false },
    /** Text of something to press first; may be given several times */
    press: { type: 'string', multiple: true, default: [] },
    /** The address of a server that is already running */
    at: { type: 'string' },
    name: { type: 'string' },
  },
})
const view = positionals[0] ?? '#/home'

prepare()
const folder = join(root, '.shots')
mkdirSync(folder, { recursive: true })

let server
if (!values.at) {
  const { createServer } = await import('vite')
  server = await createServer({ root, logLevel: 'error', server: { port: 0, hmr: false } })
  await server.listen()
}
const base = values.at ?? server.resolvedUrls.local[0]
const { chromium } = await import('@playwright/test')
const browser = await chromium.launch({ executablePath: findChromium() })
const screens = {
  phone: { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true },
  desktop: { viewport: { width: 1280, height: 800 } },
}
const name = values.name ?? (view.replaceAll(/\W+/g, '-').replaceAll(/^-|-$/g, '') || 'page')

for (const [screen, device] of Object.entries(screens)) {
  for (const colorScheme of ['light', 'dark']) {
    const context = await browser.newContext({
      ...device,
      colorScheme,
      // Elements that fade in while scrolling would otherwise be missing further down.
      reducedMotion: 'reduce',
      locale: 'zh-CN',
      timezoneId: 'Asia/Shanghai',
    })
    if (values.as !== 'nobody') await signIn(context)
    const page = await context.newPage()
    page.on('pageerror', (error) => console.error(`${screen} ${colorScheme}: ${error.message}`))
    await page.goto(new URL(view, base).href)
    await page.waitForLoadState('networkidle').catch(() => {})
    for (const text of values.press) {
      await page
        .getByText(text, { exact: true })
        .or(page.getByLabel(text, { exact: true }))
        .last()
        .click({ timeout: 5000 })
      await page.waitForTimeout(300)
    }
    if (values.whole) await showWhole(page, device.viewport.width)
    await page.waitForTimeout(400)
    const path = join(folder, `${name}-${screen}${colorScheme === 'dark' ? '-dark' : ''}.png`)
    await page.screenshot({ path })
    console.log(path)
    await context.close()
  }
}
await browser.close()
await server?.close()
process.exit(0)

/** Makes the window as high as the page, so that what is further down is loaded, too. */
async function showWhole(page, width) {
  const height = await page.evaluate(() =>
    Math.max(
      ...[document.documentElement, ...document.querySelectorAll('#app > *')].map(
        (part) => part.scrollHeight,
      ),
    ),
  )
  await page.setViewportSize({ width, height })
  await page.waitForLoadState('networkidle').catch(() => {})
}

async function signIn(context) {
  const answer = await context.request.post(new URL('/api/sample/sign-in', base).href, {
    data: { person: values.as },
  })
  if (!answer.ok()) throw new Error(`Could not sign in as ${values.as}`)
}
