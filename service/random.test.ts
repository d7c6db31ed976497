/*
 * Checks that five draws from 1 to 100 repeat for seed 7 and differ from those for seed 8.
 */
import { expect, test } from 'vitest'
import { seededRandom } from './random.ts'

test('the same seed gives the same random numbers, and another seed gives others', () => {
  const story = (seed: number) => {
    const random = seededRandom(seed)
    return Array.from({ length: 5 }, () => random.whole(1, 100))
  }
  expect(story(7)).toEqual(story(7))
  expect(story(7)).not.toEqual(story(8))
})
