import type { ReadingMark } from '../../src/lib/api/reading.ts'
import { worldPart, type World } from '../world.ts'

/** The passages that each runner has marked, by text */

const marks = worldPart('reading-marks', () => new Map<number, Map<string, ReadingMark[]>>())

/** The runner's marks, by text */
export function textsMarkedBy(world: World, userId: number) {
  const all = marks(world)
  if (!all.has(userId)) all.set(userId, new Map())
  return all.get(userId)!
}

export const marksIn = (world: World, userId: number, target: string) =>
  textsMarkedBy(world, userId).get(target) ?? []

const without = (list: readonly ReadingMark[], { kind, quote }: ReadingMark) =>
  list.filter((mark) => mark.kind !== kind || mark.quote !== quote)

/** A new mark replaces one of the same kind on the same words. */
export function addMark(world: World, userId: number, target: string, mark: ReadingMark) {
  textsMarkedBy(world, userId).set(target, [...without(marksIn(world, userId, target), mark), mark])
  return mark
}

export function removeMark(world: World, userId: number, target: string, mark: ReadingMark) {
  textsMarkedBy(world, userId).set(target, without(marksIn(world, userId, target), mark))
}
