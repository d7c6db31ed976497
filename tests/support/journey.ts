import { AxeBuilder } from '@axe-core/playwright'
import { expect, test as base, type Browser, type Page } from '@playwright/test'
import { sampleId, type SampleName } from '../../service/people.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'

/** A journey through a sample world of its own. */
export const test = base.extend({
  context: async ({ context, baseURL }, use, { testId }) => {
    const world = `${testId}-${Date.now()}`
    await context.addCookies([{ name: 'sample-world', value: world, url: baseURL }])
    // Calls without cookies find their world by the header.
    await context.setExtraHTTPHeaders({ 'X-Sample-World': world })
    // A run that waits for its plan is asked about only where a journey is about that.
    await context.addInitScript((ids) => {
      for (const id of ids) localStorage.setItem(`klvr.startup.claim-days.${id}`, '0')
    }, Object.values(sampleId))
    await use(context)
  },
})

/** In the app as one of the sample people. */
export async function arrive(page: Page, person: SampleName, address = '/') {
  await page.request.post('/api/sample/sign-in', { data: { person } })
  await page.goto(address)
}

/** A page in another browser, in which nobody is signed in, looking at the same world. */
export async function pageElsewhere(browser: Browser, page: Page): Promise<Page> {
  const cookies = await page.context().cookies()
  const elsewhere = await browser.newContext()
  await elsewhere.addCookies(cookies.filter(({ name }) => name === 'sample-world'))
  return elsewhere.newPage()
}

export const dayAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10)

/** What the service holds of someone's days between, the earliest first. */
export async function trainingOf(
  page: Page,
  person: SampleName,
  dateFrom: string,
  dateTo: string,
): Promise<ScheduleData> {
  const query = new URLSearchParams({ dateFrom, dateTo, userId: String(sampleId[person]) })
  const answer = await page.request.get(`/api/schedule/query?${query}`)
  return (await answer.json()).data
}

/** What keeps someone from using the page as it stands, each with the first place. */
export async function obstaclesOn(page: Page) {
  const { violations } = await new AxeBuilder({ page }).analyze()
  return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)
}

export { expect }
