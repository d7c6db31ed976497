/*
 * Pins the numbers and labels for reading progress, chiefly at the edges where rounding, clamping
 * or a threshold decides.
 */
import { expect, test } from 'vitest'
import {
  estimateReadingMinutes,
  guessPartLanguage,
  readingPercentAcrossParts,
  readingProgressText,
  shelfItemStatusText,
} from './progress'

// In the first row, 1000 + 0.5 × 3000 of 4000 is 62.5%, rounded to 63. Index 7 is clamped to the
// last part.
test.each([
  [[1000, 3000], 1, 0.5, 63],
  [[0, 0, 0], 1, 0.5, 50],
  [[10, 10], 7, 1, 100],
  [[], 0, 1, 0],
])(
  'in a book with parts of %j characters, reading the part with index %i up to the fraction %f means %i percent',
  (sizes, part, fraction, percent) => expect(readingPercentAcrossParts(sizes, part, fraction)).toBe(percent),
)

test('the remaining minutes depend on the language of the text, and are never fewer than one', () => {
  // 1000 characters remain, at 400 a minute: 2.5, rounded up.
  expect(estimateReadingMinutes(2000, 0.5)).toBe(3)
  expect(estimateReadingMinutes(1200, 0, 'en')).toBe(1)
  expect(estimateReadingMinutes(10, 0)).toBe(1)
  const language = (letters: number, characters: number) =>
    guessPartLanguage('a'.repeat(letters) + '跑'.repeat(characters))
  // 39 letters are one too few for English, and 100 aren't more than twice 50.
  expect([language(39, 0), language(100, 40), language(100, 50)]).toEqual(['zh', 'en', 'zh'])
})

test.each([
  [{ library: 'READY' }, '还没读'],
  [{ library: 'READY', progress: { percent: 0.3 } }, '读到 1%'],
  [{ library: 'READY', progress: { percent: 99 } }, '读完了'],
  [{ library: 'PENDING' }, 'AI 解析还在写'],
  [{}, '还没有 AI 解析'],
  [{ uploadId: 1, library: 'WRITING' }, '正在整理目录'],
  [{ uploadId: 1, library: 'PENDING' }, '这份文件读不了'],
])('on the shelf, a book with %j is labelled %s', (book, text) =>
  expect(shelfItemStatusText(book)).toBe(text),
)

// The threshold of 99 is compared before rounding, so 98.6 isn't finished yet.
test('if the state of a book isn’t given, its progress is shown as for one that is ready', () =>
  expect(readingProgressText(98.6)).toBe('读到 99%'))
