import { personNamed, type Person } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { isPasswordOf } from './passwords.ts'

const WRONG_PASSWORDS = 10
const WRONG_PASSWORDS_WITHIN = 15 * 60_000

/** The times of failed sign-ins, by person */
const failedSignIns = worldPart('failed-sign-ins', () => new Map<number, number[]>())

export const forgetFailedSignIns = (world: World, userId: number) => void failedSignIns(world).delete(userId)

/** The person with this name and password, or why the sign-in is refused */
export async function personSigningIn(
  world: World,
  name: unknown,
  password: unknown,
): Promise<Person | 'user-not-found' | 'authentication-rate-limited' | 'password-incorrect'> {
  const person = personNamed(world, String(name ?? ''))
  if (!person) return 'user-not-found'
  const now = world.now().getTime()
  const failures = (failedSignIns(world).get(person.id) ?? []).filter(
    (at) => at > now - WRONG_PASSWORDS_WITHIN,
  )
  if (failures.length >= WRONG_PASSWORDS) return 'authentication-rate-limited'
  // Counted before the password is checked, or many guesses at once would count as one.
  failedSignIns(world).set(person.id, [...failures, now])
  if (!(await isPasswordOf(world, person.id, password))) return 'password-incorrect'
  forgetFailedSignIns(world, person.id)
  return person
}
