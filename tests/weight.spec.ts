import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { expect, openAppAs, test } from './support/journey.ts'

/** The scripts that a visit loads, including those that are loaded once the page is idle; the largest first */
async function scriptsOf(page: Page) {
  const arriving: Promise<{ name: string; kib: number }>[] = []
  page.on('response', (response) => {
    const name = new URL(response.url()).pathname.split('/').at(-1)!
    if (name.endsWith('.js'))
      arriving.push(response.body().then((body) => ({ name, kib: gzipSync(body).length / 1024 })))
  })
  await page.goto('/')
  const isBuilt = (await page.locator('script[src="/@vite/client"]').count()) === 0
  test.skip(!isBuilt, 'The dev server’s scripts aren’t compressed.')
  await page.waitForLoadState('networkidle')
  return (await Promise.all(arriving)).sort((one, other) => other.kib - one.kib)
}

/** The limits leave room for a year of ordinary work. Raising one is a decision, not a repair. */
for (const { visit, person, kib, files } of [
  { visit: 'a first visit', person: null, kib: 170, files: 8 },
  { visit: "a runner's home", person: 'runner', kib: 290, files: 24 },
] as const) {
  test(`${visit} loads few and small scripts`, async ({ page, context }) => {
    // From now on the device knows that a runner opens the app.
    if (person) await openAppAs(page, person)
    const scripts = await scriptsOf(await context.newPage())
    const list = scripts.map((script) => `${script.kib.toFixed(1)} ${script.name}`).join('\n')
    const weight = scripts.reduce((sum, script) => sum + script.kib, 0)
    expect(weight, `KiB of scripts:\n${list}\n`).toBeLessThan(kib)
    expect(scripts.length, `scripts:\n${list}\n`).toBeLessThanOrEqual(files)
  })
}
