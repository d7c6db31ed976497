import { setImmediate as othersTurn, setTimeout as later } from 'node:timers/promises'
import { kept, type Kept } from './kept.ts'

/** Something to learn, step by step. Between two of these steps others may have their turn. */
export interface Task<T> {
  steps: Generator<void, T, void>
  /** All that it comes from, where there is so much to learn that it is to be kept */
  basis?: string
}

export interface Lesson<T> {
  /** Learns the rest at once where nobody has let it prepare. */
  learned: () => T
  /** Learns step by step, so that the first who asks needn't wait for it */
  prepare: () => Promise<void>
}

const WAIT_MS = 100

export function lesson<T>(begin: () => Task<T>): Lesson<T> {
  let task: Task<T> | null = null
  let before: Kept<T> | null = null
  let known: T | null = null

  function open() {
    if (task) return
    task = begin()
    if (task.basis === undefined) return
    before = kept(task.basis)
    known = before.read()
  }
  function step() {
    const { done, value } = task!.steps.next()
    if (!done) return
    known = value
    before?.write(value)
  }
  return {
    learned() {
      open()
      while (!known) step()
      return known
    },
    async prepare() {
      open()
      while (!known && before?.isUnderWay()) {
        await later(WAIT_MS)
        known = before.read()
      }
      while (!known) {
        before?.sayUnderWay()
        step()
        await othersTurn()
      }
    },
  }
}
