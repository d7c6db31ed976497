/*
 * Checks the merge of team ids when the stored list changed during editing.
 */
import { expect, test } from 'vitest'
import { mergeTeams } from './uploads'

// In the first row, team 1 stays removed, because only team 2 was ticked here.
test.each([
  ['one team removed elsewhere, another ticked here', [1], [1, 2], [], [2]],
  ['one team added elsewhere, another unticked here', [1], [], [1, 3], [3]],
  ['the same team added in both places', [1], [1, 2], [1, 2], [1, 2]],
])(
  'saving the teams that may read a book changes only those ticked or unticked here: %s',
  (_, before, typed, now, merged) =>
    expect(mergeTeams({ teamIds: typed }, { teamIds: before }, { teamIds: now })).toEqual({
      teamIds: merged,
    }),
)
