/*
 * Checks which days of a neighbouring week are offered for reuse, and which sessions pass the
 * filter and in what order.
 */
import { expect, test } from 'vitest'
import { reusableDays, reusableSessions } from './reusable'

// For Wednesday 4 March, the window opens 31 days earlier, on 1 February, so the week from 26
// January to 1 February keeps only its Sunday.
test.each([
  ['2026-03-04', 0, { dateFrom: '2026-03-02', dateTo: '2026-03-08' }],
  ['2026-03-04', -5, { dateFrom: '2026-02-01', dateTo: '2026-02-01' }],
  ['2026-03-04', -6, null],
  ['2026-03-04', 5, null],
  ['2026-03-08', 5, { dateFrom: '2026-04-06', dateTo: '2026-04-08' }],
])(
  'on %s, with an offset of %i weeks, the sessions of these days can be reused: %j (null: none)',
  (today, offset, days) => {
    expect(reusableDays(today, offset)).toEqual(days)
  },
)

test('the edited session isn’t offered for reuse, but a team’s session with the same id is', () => {
  const details = { trainTask: { kind: 'SINGLE' } }
  const training = {
    soloTrainSets: [
      { id: 42, date: '2026-03-05', details },
      { id: 7, date: '2026-03-04', details },
      { id: 8, date: '2026-03-04', details: { name: '休息' } },
    ],
    teamTrainSets: [{ id: 42, teamId: 1, date: '2026-03-03', details }],
    trainResults: [],
  }
  // The team's session comes first because 3 March sorts before 4 March; session 8 drops out
  // because its details have no `trainTask`.
  expect(reusableSessions(training, 1, 42).map(({ key }) => key)).toEqual(['team-42', 'personal-7'])
})
