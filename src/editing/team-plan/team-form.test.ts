import { expect, test } from 'vitest'
import { validGroupName } from './team-form'

test.each([
  ['快组', '快组'],
  [' ab ', 'ab'],
  ['abc', null],
  [' ', null],
  ['A', null],
])('the typed group name %j is accepted as %j, null if refused', (text, name) => {
  expect(validGroupName(text, ['a'])).toBe(name)
})
