// @vitest-environment happy-dom
import { beforeAll, expect, test } from 'vitest'
import type { ExerciseLibrary } from '@/training/strength/library'
import { loadExerciseLibrary } from './load'
import { searchExerciseLibrary, searchTokens, type ExerciseSearchOptions } from './search'

let library: ExerciseLibrary
// The tests only read the library, so one load serves them all, and its index is built once.
beforeAll(async () => {
  library = await loadExerciseLibrary()
})
const search = (options?: ExerciseSearchOptions) => searchExerciseLibrary(library, options)

// Known words come out in the order of the index, not of the query, hence 深蹲 before 哑铃. Text
// without Chinese characters is only split at spaces.
test.each([
  ['哑铃深蹲', ['深蹲', '哑铃']],
  ['自重 小腿拉伸', ['自重', '小腿', '拉伸']],
  ['Single  ＬＥＧ', ['single', 'leg']],
  ['脚踝跳', ['脚踝跳']],
  ['  ', []],
])('the search text “%s” is split into the words %j', (query, tokens) => {
  expect(searchTokens(library, query)).toEqual(tokens)
})

test('exercises with the search word in their name come first, then those that train the muscle of that name', () => {
  const { exercises, total } = search({ query: '小腿', limit: 100 })
  // This is the first exercise without the word in its name. It must not be 0, so some named ones
  // come before it, and from there on no other may follow. If there were none, −1 would fail here
  // too.
  const named = exercises.findIndex(({ name_zh }) => !name_zh.includes('小腿'))
  expect(named).toBeGreaterThan(0)
  expect(exercises.slice(named).some(({ name_zh }) => name_zh.includes('小腿'))).toBe(false)
  expect(exercises[named]).toMatchObject({ target: 'calves' })
  expect(total).toBeGreaterThan(100)
})

test('only exercises that match every search word are found', () => {
  const { exercises } = search({ query: '壶铃 深蹲', limit: 100 })
  // Without this, an empty result would pass the loop unchecked.
  expect(exercises.length).toBeGreaterThan(1)
  for (const { name, equipment } of exercises) {
    expect(name).toContain('squat')
    expect(name + equipment).toContain('kettlebell')
  }
  // Plain objects inherit a property called “constructor”. As a search word it must match nothing,
  // and one word without a match excludes an exercise.
  expect(search({ query: '深蹲 constructor' }).total).toBe(0)
})

test('an exercise is found by its other names, even in capital letters', () => {
  // The query becomes “pogo跳”, an alias that stands for English names, and those are then looked
  // for in the exercises' names.
  expect(search({ query: 'POGO跳' }).exercises.map(({ id }) => id)).toContain('ssc-02')
})

test('without a search text, all exercises are sorted by their English names and returned page by page', () => {
  const first = search()
  expect(first).toMatchObject({ total: 1367, shown: 24, has_more: true })
  const names = first.exercises.map(({ name }) => name)
  expect(names).toEqual([...names].sort(new Intl.Collator('en').compare))
  // 1367 − 1360 leaves 7 exercises for the last page.
  expect(search({ offset: 1360 })).toMatchObject({ shown: 7, has_more: false })
  for (const [given, shown] of [
    [0, 1],
    [500, 100],
    [24.9, 24],
  ]) {
    // The limit is rounded down and kept between 1 and 100, and a negative offset counts as 0, so
    // the first exercise stays the same.
    expect(search({ limit: given, offset: -3 })).toMatchObject({
      shown,
      exercises: { 0: first.exercises[0] },
    })
  }
})

test('a muscle filter covers target and secondary muscles; a Chinese label stands for all muscles that share it', () => {
  // “quads” and “quadriceps” are separate keys with one Chinese label. A key finds only its own
  // exercises, so the label must find more than the larger of the two.
  const byKey = search({ muscle: 'quads' }).total
  const byOtherKey = search({ muscle: 'quadriceps' }).total
  const { total, exercises } = search({ muscle: '股四头肌', limit: 100 })
  expect(byKey).toBeGreaterThan(0)
  expect(byOtherKey).toBeGreaterThan(0)
  expect(total).toBeGreaterThan(Math.max(byKey, byOtherKey))
  expect(exercises.some(({ target }) => target !== 'quads')).toBe(true)
})

test('a filter by traits finds only exercises that are tagged with them', () => {
  const { exercises } = search({ query: '深蹲', mechanism: 'strength', direction: 'vertical' })
  // At least one result is needed, or the loop below would check nothing.
  expect(exercises.length).toBeGreaterThan(0)
  for (const { traits } of exercises) {
    expect(traits).toMatchObject({ mechanism: 'strength', direction: 'vertical' })
  }
})
