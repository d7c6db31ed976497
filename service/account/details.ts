import { isAcceptablePassword } from '../../src/lib/account/password.ts'
import { isEmail, type Person } from '../people.ts'

/** Checks what people enter about themselves. */

const isText = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.trim().length > 0 && value.length <= longest

function isTimeZone(value: unknown): boolean {
  try {
    return typeof value === 'string' && Boolean(new Intl.DateTimeFormat('en', { timeZone: value }))
  } catch {
    return false
  }
}

/** The fields that `parseDetailChanges` accepts, with the error code for an invalid value */
const changeable: Partial<Record<keyof Person, [isValid: (value: unknown) => boolean, refusal: string]>> = {
  nickname: [(value) => isText(value, 64), 'invalid-request'],
  gender: [(value) => ['MALE', 'FEMALE', ''].includes(value as string), 'invalid-gender'],
  timezone: [isTimeZone, 'invalid-timezone'],
  coachTone: [(value) => value === '' || isText(value, 64), 'invalid-request'],
}

/** The changes in a request, or an error code if one of them is invalid */
export function parseDetailChanges(body: Record<string, unknown>): Partial<Person> | string {
  const changes: Partial<Person> = {}
  for (const [field, [isValid, refusal]] of Object.entries(changeable)) {
    const value = body[field]
    if (value === undefined) continue
    if (!isValid(value)) return refusal
    Object.assign(changes, { [field]: (value as string).trim() })
  }
  return changes
}

export function registrationFault({
  name,
  nickname,
  password,
  email,
  gender,
}: Record<string, unknown>): string | null {
  if (!isText(name, 128) || !isText(nickname, 64)) return 'invalid-request'
  if (!isAcceptablePassword(password)) return 'invalid-password'
  if (!isEmail(email)) return 'invalid-email'
  return gender === 'MALE' || gender === 'FEMALE' ? null : 'invalid-gender'
}
