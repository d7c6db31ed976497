import { expect, test, vi } from 'vitest'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { earlierConversations } from './earlier.ts'

vi.mock('./reading/examples.ts', () => {
  const learn = () => {
    throw new Error('Whoever opens the coach would have to wait until he has learned.')
  }
  return { learner: () => ({ meaningOf: learn, likeness: learn, prepare: learn }) }
})

test('what was talked of earlier stands there before the coach has learned anything', () => {
  const world = createWorld()
  for (const name of ['runner', 'veteran'] as const)
    expect(earlierConversations(world, sampleId[name]).length).toBeGreaterThan(0)
}, 60_000)
