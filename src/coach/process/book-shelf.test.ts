/*
 * Checks how titles are shortened for the spines, and which spines fit around the open book.
 */
import { expect, test } from 'vitest'
import { shortBookLabel, visibleSpines, type Spine } from './book-shelf'

test.each([
  ['《马拉松三十周：从零到完赛》', '马拉松三十周'],
  ['（增订）', '（增订）'],
  ['《》', '一本书'],
])('the spine of the book %s says %s', (title, label) => {
  expect(shortBookLabel(title)).toBe(label)
})

test('the shelf shows the books that fit around the open one', () => {
  const spines = (count: number) => Array.from({ length: count }, (): Spine => ({ label: '书', columns: 1 }))
  // A narrow spine takes 32 + 4 pixels, the pile 28 if books are left out: three of three need
  // 108, two of four 100, three of four 136.
  const room = 112
  expect(visibleSpines(spines(3), 0, room)).toEqual({ from: 0, to: 3 })
  expect(visibleSpines(spines(4), 3, room)).toEqual({ from: 2, to: 4 })
  expect(visibleSpines(spines(4), 1, room)).toEqual({ from: 0, to: 2 })
  expect(visibleSpines(spines(4), 1, 40)).toEqual({ from: 0, to: 0 })
})
