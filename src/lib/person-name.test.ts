/*
 * Checks that the first name that isn't blank wins, in a fixed order of fields, and that a missing
 * person gives empty text.
 */
import { expect, test } from 'vitest'
import { personName } from './person-name'

test.each([
  [{ remark: '老周', groupNickname: '周队', nickname: '周遥', name: 'captain' }, '老周'],
  [{ remark: ' ', groupNickname: '周队', nickname: '周遥' }, '周队'],
  [{ groupNickname: null, nickname: '周遥', username: 'captain' }, '周遥'],
  [{ nickname: '', name: 'captain' }, 'captain'],
  [null, ''],
])('the person %o is called “%s”', (person, name) => {
  expect(personName(person)).toBe(name)
})
