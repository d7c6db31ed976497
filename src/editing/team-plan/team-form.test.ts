import { expect, test } from 'vitest'
import { validGroupName } from './team-form'

test.each([
  ['快组', '快组'],
  [' ab ', 'ab'],
  ['abc', null],
  [' ', null],
  ['A', null],
])('a group may be called %j: %j', (text, name) => {
  expect(validGroupName(text, ['a'])).toBe(name)
})
