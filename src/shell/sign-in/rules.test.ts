/*
 * Tests `findMistake` on a form that is complete for all modes, changing at most one field per
 * case, so that a reported mistake can be traced to that field.
 */
import { expect, test } from 'vitest'
import { findMistake, type SignInForm } from './rules'
import type { SignInMode } from './useSignIn'

const filled: SignInForm = {
  name: 'linyue',
  password: 'a-long-secret',
  nickname: '林越',
  email: 'linyue@example.com',
  gender: 'FEMALE',
  verificationCode: '407112',
  newPassword: 'another-secret',
}

// The name's limit of 128 applies to registering, not to signing in, hence the two cases with 129.
// An empty email is `badEmail` when resetting a password, because that branch looks just for the
// @.
test.each<[SignInMode, Partial<SignInForm>, string | null]>([
  ['login', {}, null],
  ['login', { password: '   ' }, 'needAccountAndPassword'],
  ['login', { name: 'x'.repeat(129) }, null],
  ['register', {}, null],
  ['register', { name: ' ' }, 'needNameAndPassword'],
  ['register', { password: 'short' }, 'passwordLength'],
  ['register', { name: 'x'.repeat(129) }, 'nameLength'],
  ['register', { nickname: ' ' }, 'needNickname'],
  ['register', { email: ' ' }, 'needEmail'],
  ['register', { email: 'linyue.run' }, 'badEmail'],
  ['register', { gender: '' }, 'needGender'],
  ['forgot', { email: '' }, 'badEmail'],
  ['forgot', { verificationCode: '40711' }, 'needCode'],
  ['forgot', { newPassword: 'x'.repeat(129) }, 'passwordLength'],
  ['forgot', {}, null],
])(
  'in the mode %s, the first mistake of a complete form with the changes %o is %s',
  (mode, changes, mistake) => {
    // Agreement is given here, so `needAgreement` can't appear where null is expected.
    expect(findMistake(mode, { ...filled, ...changes }, true)).toBe(mistake)
  },
)

test('signing in requires the agreement, resetting a password doesn’t', () => {
  expect(findMistake('login', filled, false)).toBe('needAgreement')
  expect(findMistake('forgot', filled, false)).toBeNull()
})
