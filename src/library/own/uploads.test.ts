import { expect, test } from 'vitest'
import { mergeTeams } from './uploads'

test.each([
  ['taken back elsewhere, another team ticked here', [1], [1, 2], [], [2]],
  ['given elsewhere, one taken back here', [1], [], [1, 3], [3]],
  ['the same on both', [1], [1, 2], [1, 2], [1, 2]],
])('who reads a book is changed only where a tick was changed: %s', (_, before, typed, now, merged) =>
  expect(mergeTeams({ teamIds: typed }, { teamIds: before }, { teamIds: now })).toEqual({ teamIds: merged }),
)
