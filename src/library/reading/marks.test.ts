/*
 * Checks how marks and readers' thoughts are placed on one small text, once as whole rendered runs
 * and once through the lookups that start from a quote. The cases share the two paragraphs below,
 * and `drawn` turns the runs into bracketed strings so that an expectation reads like the text
 * itself.
 */
import { expect, test } from 'vitest'
import type { MarkKind, ReadingMark } from '@/lib/api/reading'
import { buildMarkedRuns, marksOverlappingQuote, normalizeQuote, sharedQuoteAt } from './marks'

const mark = (kind: MarkKind, quote: string): ReadingMark => ({ kind, quote })
const paragraphs = ['慢到能 整句说话。', '跑完不累，第二天还能接着跑。能接着跑。']

/** Runs with marks are in brackets: [H:慢到能 ][HE2:整句]说话 */
const drawn = (marks: ReadingMark[], shared: string[] = []) =>
  buildMarkedRuns(paragraphs, marks, shared).map((runs) =>
    runs
      .map(({ text, highlight, bold, explain, shared }) => {
        // An explanation is shown with its index among all marks, so 0 is valid and only a
        // negative number means none. `shared` is a string, and an empty one adds nothing.
        const signs = `${highlight ? 'H' : ''}${bold ? 'B' : ''}${explain < 0 ? '' : `E${explain}`}${shared && 'S'}`
        return signs ? `[${signs}:${text}]` : text
      })
      .join(''),
  )

test.each<[string, ReadingMark[], string[], string[]]>([
  ['nothing marked', [], [], ['慢到能 整句说话。', '跑完不累，第二天还能接着跑。能接着跑。']],
  [
    'two overlapping highlights with an explained word in the second',
    [mark('HIGHLIGHT', '慢到能'), mark('HIGHLIGHT', '能　整句说话'), mark('EXPLAIN', '整句')],
    [],
    ['[H:慢到能 ][HE2:整句][H:说话]。', '跑完不累，第二天还能接着跑。能接着跑。'],
  ],
  [
    'a mark over two paragraphs, one on words that occur twice, one on words that are gone',
    [mark('BOLD', '说话。\n\n 跑完'), mark('HIGHLIGHT', '能接着跑'), mark('BOLD', '没有的话')],
    [],
    ['慢到能 整句[B:说话。]', '[B:跑完]不累，第二天还[H:能接着跑]。能接着跑。'],
  ],
  [
    'thoughts of two readers, one on words that are explained, too',
    [mark('EXPLAIN', '不累，第二天')],
    ['跑完不累', '不累，第二天'],
    ['慢到能 整句说话。', '[S:跑完][E0S:不累][E0S:，第二天]还能接着跑。能接着跑。'],
  ],
])('marks are rendered where their words are: %s', (_, marks, shared, expected) =>
  expect(drawn(marks, shared)).toEqual(expected),
)

test('two quotes are equal even if they differ in the kind and number of spaces and line breaks', () => {
  expect(normalizeQuote(' 慢到能 　 整句\r\n \n 说话 ')).toBe('慢到能 整句\n说话')
  expect(normalizeQuote(null)).toBe('')
})

test('marks and readers’ thoughts that overlap a quote are found; explanations don’t count as marks', () => {
  const marks = [mark('HIGHLIGHT', '慢到能'), mark('BOLD', '说话'), mark('EXPLAIN', '整句')]
  // The quote covers offsets 2 to 6. 说话 begins at 6, and ends are exclusive, so it only touches
  // the quote.
  expect(marksOverlappingQuote(paragraphs, marks, '能 整句')).toEqual([marks[0]])
  expect(marksOverlappingQuote(paragraphs, marks, '别处')).toEqual([])
  // 整句 covers 4 to 6 and 句说 5 to 7, so they overlap in 句.
  expect(sharedQuoteAt(paragraphs, ['跑完', '句说'], '整句')).toBe('句说')
})
