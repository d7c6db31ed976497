/*
 * Checks who `summarizeMemberProgress` counts, which status they get and how the team's mean comes
 * about.
 */
import { expect, test } from 'vitest'
import { summarizeMemberProgress } from './plan-progress'

const members = [1, 2, 3, 4].map((userId) => ({ userId, username: `队员${userId}` }))
const done = (userId: number, completionPercentage: number | null, changed = false) => ({
  userId,
  completionPercentage,
  changedDetails: changed ? {} : null,
})

test('everybody who comes is counted once, and members who declined only if they did the session anyway', () => {
  const { total, completion, groups } = summarizeMemberProgress(
    { engagedUsers: [1, 2, 2, 3], declinedUsers: [3, 4], memberProgress: [done(1, 75), done(4, 75, true)] },
    members,
  )
  // Both did 75 per cent: enough for member 1 (from 70), too little for member 4, who changed the
  // session (from 80). Member 3 declined and did nothing, so is left out.
  expect(groups.map(({ status, members: own }) => [status, own.map(({ userId }) => userId)])).toEqual([
    ['complete', [1]],
    ['incomplete', [4]],
    ['pending', [2]],
  ])
  // Member 2 counts as 0: (75 + 0 + 75) / 3 = 50.
  expect([total, completion]).toEqual([3, 50])
})

// Null differs from 0: somebody has run, but nothing can be rated.
test.each([
  ['nobody has run', [], 0],
  ['only runs that can’t be rated', [done(1, null)], null],
  ['one of two has run, and a third run can’t be rated', [done(1, 100), done(3, null)], 50],
])('the team’s completion is the mean of all who can be rated: %s', (_, memberProgress, completion) => {
  expect(summarizeMemberProgress({ engagedUsers: [1, 2], memberProgress }, members).completion).toBe(
    completion,
  )
})
