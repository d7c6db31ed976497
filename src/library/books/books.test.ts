/*
 * Pins down the rules for shelving, daily picks and labels with small inputs whose results can be
 * worked out by hand. Four books serve the shelving and picking tests; the label tests are tables
 * of input and expected text. Chance and the date are passed in, so no result depends on when the
 * tests run.
 */
import { expect, test } from 'vitest'
import type { LibraryBookSummary, LibrarySourceType } from '@/lib/api/library'
import { pickDailyBooks, summarizeEventProjects } from './daily-picks'
import {
  bookSpineWidthRem,
  bookTitleOf,
  coverPaletteIndex,
  dailySeed,
  parseCitationByline,
  pickRandomChapter,
  shelvesByEventZone,
  shelvesBySourceType,
  shortenAuthors,
} from './shelves'

const book = (
  title: string,
  sourceType: LibrarySourceType = '书籍',
  rest: Partial<LibraryBookSummary> = {},
): LibraryBookSummary => ({ title, sourceType, ...rest })

/**
 * 甲 serves two race zones, 乙 has an unknown domain before a known one, 丙 has only an unknown one,
 * and 丁 is a paper without a chapter count.
 */
const books = [
  book('甲', '书籍', { events: ['marathon', '5000m'], chapterCount: 4, domains: ['load-and-dose'] }),
  book('乙', '书籍', { domains: ['nowhere', 'injury-and-rehab'], chapterCount: 9, summary: '乙的话' }),
  book('丙', '书籍', { domains: ['nowhere'] }),
  book('丁', '文献', { events: ['marathon'] }),
]

test('books are shelved by the races they serve; those without a race share a general shelf, grouped by domain', () => {
  const titlesOf = (shelves: ReturnType<typeof shelvesBySourceType>) =>
    shelves.map(({ key, groups }) => [
      key,
      groups.map((group) => [group.domain, ...group.books.map(({ title }) => title)]),
    ])
  // 甲 stands on two shelves because its events fall into two zones. The two general groups have
  // one book each, and in such a tie `other` goes last.
  expect(titlesOf(shelvesBySourceType(books, '书籍'))).toEqual([
    ['marathon', [[null, '甲']]],
    ['road', [[null, '甲']]],
    [
      'general',
      [
        ['injury-and-rehab', '乙'],
        ['other', '丙'],
      ],
    ],
  ])
  expect(titlesOf(shelvesByEventZone(books, 'marathon'))).toEqual([
    ['书籍', [[null, '甲']]],
    ['文献', [[null, '丁']]],
  ])
  // The totals add up to more than four books, since 甲 counts in two zones. The domain of 丙 is
  // `other`, which isn't listed.
  expect(summarizeEventProjects(books)).toMatchObject([
    { key: 'marathon', total: 2, parts: '书 1 · 论文 1', domains: [] },
    { key: 'road', total: 1 },
    { key: 'general', total: 2, parts: '书 2', domains: ['伤病与康复'] },
  ])
})

test('today’s picks are the same all day: one book of each kind, if possible one that answers what runners ask', () => {
  // The hour plays no part: the hashed text is 2026-1-5.
  expect(dailySeed(new Date(2026, 0, 5, 23))).toBe(2374391374)
  // 不在 matches no book and is skipped. No article exists either, so two picks come back, not
  // three.
  const asked = { key: 'k', question: '怎么跑？', questionCount: 12, titles: ['乙', '不在', '丁'] }
  expect(pickDailyBooks(books, [asked], 5).map(({ reason }) => reason)).toEqual([
    '跑者问了 12 次「怎么跑？」，这本讲到了',
    '跑者问了 12 次「怎么跑？」，这篇讲到了',
  ])
  // Without topics the seed decides: 4 % 3 = 1 is the second of three books, 乙. 丁 has no summary,
  // so its title is the reason.
  expect(pickDailyBooks(books, [], 4).map((pick) => [pick.book.title, pick.reason])).toEqual([
    ['乙', '乙的话'],
    ['丁', '丁'],
  ])
})

// A last part of two digits is no year and stays with the journal.
test.each([
  ['李川、王佳 等 · 运动科学 · 2021', { authors: '李川、王佳 等', venue: '运动科学', year: '2021' }],
  ['2021', { authors: '', venue: '', year: '2021' }],
  ['李川 · 一期 · 21', { authors: '李川', venue: '一期 · 21', year: '' }],
  [null, { authors: '', venue: '', year: '' }],
])('the byline %j is split into authors, journal and year', (text, parts) =>
  expect(parseCitationByline(text)).toEqual(parts),
)

// The first list has 15 characters, one over the limit; the last has exactly 14 and stays whole.
test.each([
  ['李川、王佳、陈一二三四五六七八', '李川 等'],
  ['Alexandria Montgomery', 'Alexandria Montgomery'],
  ['Alexandria Montgomery 等', 'Alexandria Mon 等'],
  ['一二三四五六七八九十一二三四', '一二三四五六七八九十一二三四'],
])('the authors %s are shown as %s', (text, short) => expect(shortenAuthors(text)).toBe(short))

test.each([
  ['《周期训练》（第二版）', '周期训练'],
  ['速度训练（修订）', '速度训练'],
  ['（）', '（）'],
])('the title %s is shown as %s', (text, title) => expect(bookTitleOf(text)).toBe(title))

test('books with more chapters have wider spines, within limits, and a title always gets the same cover colour', () => {
  // 30 chapters give 1.25 + 30 / 48 = 1.875; 12 and 78 are where the limits take over.
  expect([0, 12, 30, 78, 200].map(bookSpineWidthRem)).toEqual([1.5, 1.5, 1.875, 2.875, 2.875])
  expect(coverPaletteIndex('a')).toBe((97 % 5) + 1)
})

test('the next random chapter isn’t the current one, unless no other chapter has a summary', () => {
  const chapters = [
    { index: 0, summary: '零' },
    { index: 1, summary: '' },
    { index: 2, summary: '二' },
  ]
  expect(pickRandomChapter(chapters, 0, () => 0.9)?.index).toBe(2)
  // Only chapter 0 has a summary here, so it is picked again although it is the current one.
  expect(pickRandomChapter(chapters.slice(0, 2), 0)?.index).toBe(0)
  expect(pickRandomChapter(chapters.slice(1, 2), null)).toBeNull()
})
