import type { ReadingMark } from '../../src/lib/api/reading.ts'
import { worldPart, type World } from '../world.ts'

/** What each runner marked, in which text */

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

/** Marking the same words in the same way again replaces the mark. */
export function addMark(world: World, userId: number, target: string, mark: ReadingMark) {
  textsMarkedBy(world, userId).set(target, [...without(marksIn(world, userId, target), mark), mark])
  return mark
}

export function removeMark(world: World, userId: number, target: string, mark: ReadingMark) {
  textsMarkedBy(world, userId).set(target, without(marksIn(world, userId, target), mark))
}
