import { AxeBuilder } from '@axe-core/playwright'
import { expect, test as base, type Page } from '@playwright/test'

/** A journey through a sample world of its own. */
export const test = base.extend({
  context: async ({ context, baseURL }, use, { testId }) => {
    const world = `${testId}-${Date.now()}`
    await context.addCookies([{ name: 'sample-world', value: world, url: baseURL }])
    // Calls without cookies find their world by the header.
    await context.setExtraHTTPHeaders({ 'X-Sample-World': world })
    await use(context)
  },
})

/** What keeps someone from using the page as it stands, each with the first place. */
export async function obstaclesOn(page: Page) {
  const { violations } = await new AxeBuilder({ page }).analyze()
  return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)
}

export { expect }
