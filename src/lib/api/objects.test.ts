/*
 * Checks both forms of a stored file's address: `objectAccessUrl` encodes the parts of the
 * reference, while `fillAvatarUrl` leaves them as they are and changes the record it is given.
 */
import { expect, test } from 'vitest'
import { API_BASE_URL } from '../host/api-base'
import { fillAvatarUrl, objectAccessUrl } from './objects'

/**
 * The slash in the name tells the two forms apart: it becomes `%2F` in one and stays in the other.
 */
const object = { objectName: 'avatar/7', caseName: 'avatar', accessKey: 'k' }

test('a stored file has an address only if its reference is complete', () => {
  expect(objectAccessUrl(object)).toBe(`${API_BASE_URL}/storage/avatar%2F7?case_name=avatar&access_key=k`)
  expect(objectAccessUrl({ ...object, accessKey: '' })).toBe('')
})

const address = `${API_BASE_URL}/storage/avatar/7?case_name=avatar&access_key=k`

// An address of only spaces counts as missing, because it is trimmed before the check.
test.each([
  ['is filled in if it is missing', { avatarObject: object, avatarUrl: ' ' }, address],
  [
    'is kept if there is one',
    { avatarObject: object, avatarUrl: 'https://a.example/b' },
    'https://a.example/b',
  ],
  [
    'is kept if the reference is incomplete',
    { avatarObject: { ...object, caseName: '' }, avatarUrl: 'x' },
    'x',
  ],
  ['is removed if no picture is stored', { avatarUrl: 'https://a.example/old' }, undefined],
])("a picture's address %s", (_, person, expected) => {
  fillAvatarUrl(person)
  expect(person.avatarUrl).toBe(expected)
})
