/*
 * Checks the choice of birds at both ends of the random range, with a constant in place of the
 * random source.
 */
import { expect, it } from 'vitest'
import { pickFlybyBirds } from './flock'

// The number of birds is 1 + floor(chance × 4): 1 for 0, and 4 for 0.99. With 0.99 the shuffle
// swaps each value with itself, so the order stays, and each delay grows by 0.24 + 0.1188 =
// 0.3588.
it.each([
  [0, [{ accessory: 'whistle', lane: 9, delay: 0.25, wingDuration: 0.54 }]],
  [
    0.99,
    [
      { accessory: 'baton', lane: 3, delay: 0.25, wingDuration: 0.6588 },
      { accessory: 'whistle', lane: 9, delay: 0.6088, wingDuration: 0.6588 },
      { accessory: 'cap', lane: 21, delay: 0.9676, wingDuration: 0.6588 },
      { accessory: 'tasuki', lane: 27, delay: 1.3264, wingDuration: 0.6588 },
    ],
  ],
])(
  'a flock has one to four birds that neither share a lane nor start together (random number %d)',
  (chance, flock) => {
    const birds = pickFlybyBirds(() => chance)
    expect(birds).toHaveLength(flock.length)
    for (const [index, bird] of birds.entries()) {
      const { delay, wingDuration, ...rest } = flock[index]!
      expect(bird).toMatchObject(rest)
      expect(bird.delay).toBeCloseTo(delay)
      expect(bird.wingDuration).toBeCloseTo(wingDuration)
    }
  },
)
