/*
 * Checks which addresses `readTeamLink` accepts, what it takes from them, and when it returns
 * null.
 */
import { expect, test } from 'vitest'
import { readTeamLink } from './team-link'

// A code loses its hyphens and becomes upper case; '--' leaves nothing, so the team's number
// counts instead. Zero isn't a valid number.
test.each([
  ['/app/join?code=ab-cd2345', { code: 'ABCD2345' }],
  ['/app//join/?code=ABCD2345&teamId=7', { code: 'ABCD2345' }],
  ['/app/join?code=--&teamId=501', { teamId: 501 }],
  ['/app/join?teamId=0', null],
  ['/app/join?teamId=5e1x', null],
  ['/app/joined?code=ABCD2345', null],
  ['/app/t/501/signup/42/?code=ABCD-2345', { teamId: 501, messageId: 42, code: 'ABCD2345' }],
  ['/app/t/501/signup/42', { teamId: 501, messageId: 42 }],
  ['/app/t/501/signup/0', null],
  ['/app/t/501/plan/8?date=2026-12-30', { teamId: 501, planId: 8, date: '2026-12-30', isNew: false }],
  ['/app/t/501/plan/8?date=soon', null],
])('the address %s is read as the team link %o', (address, expected) => {
  // `toEqual` ignores properties that are undefined.
  expect(readTeamLink(new URL(address, 'https://strivon.example'))).toEqual(expected)
})
