/*
 * Checks that a typed group name is trimmed, and refused if blank, overlong or taken in either
 * case.
 */
import { expect, test } from 'vitest'
import { validGroupName } from './team-form'

test.each([
  ['快组', '快组'],
  [' ab ', 'ab'],
  ['abc', null],
  [' ', null],
  ['A', null],
])('beside a group called “a”, the typed name %j is accepted as %j (null: refused)', (text, name) => {
  expect(validGroupName(text, ['a'])).toBe(name)
})
