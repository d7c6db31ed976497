import { expect, test } from 'vitest'
import { grow, inReach, inSight } from './near-columns'

test('what is seen is there at once, its surroundings come a few at a time, and what is far goes', () => {
  const sight = inSight(70, 7, 147)
  const reach = inReach(70, 7, 147)
  let columns = grow({ first: 10, last: 30 }, sight, reach)
  expect(columns).toEqual({ first: 70, last: 79 })
  for (let frame = 0; frame < 30; frame += 1) columns = grow(columns, sight, reach)
  expect(columns).toEqual({ first: 63, last: 83 })
  expect(grow(columns, inSight(77, 7, 147), inReach(77, 7, 147))).toEqual({ first: 70, last: 86 })
})
