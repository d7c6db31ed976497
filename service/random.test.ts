import { expect, test } from 'vitest'
import { startService } from '../tests/support/service.ts'
import { seededRandom } from './random.ts'

test('the same seed tells the same story', () => {
  const story = (seed: number) => {
    const random = seededRandom(seed)
    return Array.from({ length: 5 }, () => random.whole(1, 100))
  }
  expect(story(7)).toEqual(story(7))
  expect(story(7)).not.toEqual(story(8))
})

test('an unknown address is refused as an envelope', async () => {
  await startService()
  const answer = await fetch('/api/nowhere')
  expect(answer.status).toBe(404)
  expect(await answer.json()).toMatchObject({ code: 404, msg: 'not-found' })
})
