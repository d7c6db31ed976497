import { expect, test as base } from '@playwright/test'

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

export { expect }
