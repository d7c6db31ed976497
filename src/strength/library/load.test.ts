// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * The type-only import is erased, so it doesn't load the module before `beforeEach` does.
 */
let library: typeof import('./load')
beforeEach(async () => {
  // The module keeps its loading promise in a variable. Without a reset, the second test would get
  // the library that the first one loaded, and its broken `fetch` would never be called.
  vi.resetModules()
  library = await import('./load')
})

test('the library is joined from its four files', async () => {
  const { exercises, count } = await library.loadExerciseLibrary()
  expect(exercises).toHaveLength(1367)
  expect(count).toBe(1367)
  // Added exercises are put behind the library's own, so they are the last 43, from ssc-01 to
  // ssc-43.
  expect(exercises.slice(-43).map(({ id }) => id)).toEqual(
    Array.from({ length: 43 }, (_, index) => `ssc-${String(index + 1).padStart(2, '0')}`),
  )
  expect(exercises.filter(({ traits }) => traits)).toHaveLength(122)
  expect(exercises.filter(({ name_zh }) => !name_zh)).toEqual([])
  // The preferred name counts, although the names file has another one.
  expect(await library.findLibraryExercise('0043')).toMatchObject({ name_zh: '杠铃深蹲' })
  expect(await library.findLibraryExercise('ssc-01')).toMatchObject({ name: 'ankle hops' })
  expect(await library.findLibraryExercise('9999')).toBeNull()
})

test('if the library didn’t load, the next call loads it again', async () => {
  const fetchFile = globalThis.fetch
  const isDown = { current: true }
  vi.stubGlobal('fetch', (address: string, options: RequestInit) =>
    isDown.current && address.includes('traits')
      ? Promise.resolve(new Response('', { status: 503 }))
      : fetchFile(address, options),
  )
  // Both calls start before the failure, so they wait for the same promise and are rejected
  // together, although only the traits file fails.
  const waiting = [library.loadExerciseLibrary(), library.findLibraryExercise('0043')]
  const answers = await Promise.allSettled(waiting)
  expect(answers.map(({ status }) => status)).toEqual(['rejected', 'rejected'])

  isDown.current = false
  expect((await library.loadExerciseLibrary()).count).toBe(1367)
})
