import { people } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** QQ numbers by the person they are bound to */
const qqNumbers = worldPart('qq-numbers', () => new Map<number, string>())

export const qqBindingOf = (world: World, userId: number) => ({
  qqNumber: qqNumbers(world).get(userId) ?? '',
  verified: qqNumbers(world).has(userId),
})

/** Why the number can't be bound to this person; null if it can */
export function qqNumberFault(world: World, userId: number, qqNumber: string): string | null {
  if (!/^[1-9]\d{4,11}$/.test(qqNumber)) return 'invalid-qq-number'
  const everyone = people(world)
  const owner = [...qqNumbers(world)].find(([id, number]) => number === qqNumber && everyone.has(id))
  if (!owner) return null
  return owner[0] === userId ? 'qq-number-unchanged' : 'qq-number-occupied'
}

export const bindQq = (world: World, userId: number, qqNumber: string) =>
  void qqNumbers(world).set(userId, qqNumber)

export const unbindQq = (world: World, userId: number) => void qqNumbers(world).delete(userId)
