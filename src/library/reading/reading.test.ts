/*
 * Covers several separate parts of reading: the key of a book, the stored settings, and the places
 * in a text to which quotes and earlier answers belong. Each test feeds in slightly irregular
 * input and expects one settled form.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { bookKeyOf } from '../book-key'
import { anchorOfQuote } from './book'
import { groupAnswersByParagraph } from './earlier-answers'
import { parseReaderSettings } from './settings'

// Restores the real `crypto` even if a test fails, so the stub can't reach later tests.
afterEach(() => vi.unstubAllGlobals())

test('a book has the same key on plain HTTP, where `crypto.subtle` is missing', async () => {
  // This key must be made before `crypto` is replaced, as it is what the second one is compared
  // with. The titles also differ in the colon and the space after it.
  const key = await bookKeyOf('三十二公里以后: 全程')
  vi.stubGlobal('crypto', {})
  expect(await bookKeyOf('三十二公里以后：全程')).toBe(key)
})

// A step must be an index of the font scales, so 2.5 and 6 fall back to 2, while the string '3' is
// converted. Values equal to the defaults, such as `serif`, are dropped.
test.each([
  [null, { fontStep: 2, theme: 'paper' }],
  [
    { fontStep: '3', theme: 'dark', fontFamily: 'serif', lineHeight: 'normal' },
    { fontStep: 3, theme: 'paper' },
  ],
  [
    { fontStep: 2.5, theme: 'night', fontFamily: 'sans' },
    { fontStep: 2, theme: 'night', fontFamily: 'sans' },
  ],
  [
    { fontStep: 6, theme: 'sepia', lineHeight: 'relaxed' },
    { fontStep: 2, theme: 'sepia', lineHeight: 'relaxed' },
  ],
  [
    { fontStep: 2, theme: 'paper', isGroundChosen: true },
    { fontStep: 2, theme: 'paper', isGroundChosen: true },
  ],
])('the stored settings %o are read as %o', (stored, sound) =>
  expect(parseReaderSettings(stored)).toEqual(sound),
)

test('a quote that covers two paragraphs is found in the first of them', () => {
  const text = '第一段说的是慢。\n\n第二段说的是快。\n\n第三段。'
  expect(anchorOfQuote(text, '说的是快。\n第三段')).toBe('1')
  expect(anchorOfQuote(text, '没有的话')).toBeNull()
  expect(anchorOfQuote(text, ' ')).toBeNull()
})

test('each earlier answer stands once beside the paragraph that it quotes, or else beside the first one; the newest comes first', () => {
  const paragraphs = ['轻松跑的标准是能整句说话。', '组间休息越短，下一组越难守住配速。', '跑完补水。']
  const use = (messageId: string, day: number) => ({
    conversationId: 1,
    messageId,
    answeredAt: `2026-03-0${day}T08:00:00Z`,
  })
  const record = (digest: string, key: string, ...uses: ReturnType<typeof use>[]) => ({
    chapter: 0,
    digest,
    key,
    uses,
  })
  // Records a and b share paragraph 1, where message 1 is listed once though both have it.
  const groups = groupAnswersByParagraph(paragraphs, [
    record('休息短了，下一组就守不住配速', 'a', use('1', 2)),
    record('组间休息越短越难守住配速', 'b', use('1', 2), use('2', 5)),
    record('完全无关的另外一句话', 'c', use('3', 1)),
  ])
  expect(
    groups.map(({ paragraph, keys, uses }) => [paragraph, keys, uses.map((one) => one.messageId)]),
  ).toEqual([
    [0, ['c'], ['3']],
    [1, ['a', 'b'], ['2', '1']],
  ])
})
