/*
 * Builds the earlier conversations of two sample runners with a learner whose methods throw, so
 * the test shows that they are there without it.
 */
import { afterAll, expect, test, vi } from 'vitest'

afterAll(() => {
  vi.doUnmock('./reading/examples.ts')
  vi.resetModules()
})

test('what was talked of earlier stands there before the coach has learned anything', async () => {
  const learn = () => {
    throw new Error('Whoever opens the coach would have to wait until he has learned.')
  }
  // Modules loaded before would keep the real learner; doMock reaches only later imports, hence
  // the dynamic ones below.
  vi.resetModules()
  vi.doMock('./reading/examples.ts', () => ({ learner: () => ({ meaningOf: learn, likeness: learn }) }))
  const { createWorld } = await import('../index.ts')
  const { sampleId } = await import('../people.ts')
  const { earlierConversations } = await import('./earlier.ts')
  const world = createWorld()
  for (const name of ['runner', 'veteran'] as const)
    expect(earlierConversations(world, sampleId[name]).length).toBeGreaterThan(0)
}, 60_000)
