/*
 * Checks how `splitGuideSummary` cuts a guide into paragraph and list blocks, and what it drops.
 */
import { expect, test } from 'vitest'
import { splitGuideSummary } from './guide'

test('a guide is shown as a few plain paragraphs and lists, without its one-sentence summary', () => {
  const guide =
    '一句话：先慢后快。\r\n## 讲什么\n**先慢**，再快。\n\n- 一周加一成\n* **停**一周\n\n- 有一条\n不是条目'
  // The last chunk mixes an item with plain text, so it stays a paragraph and keeps its dash.
  expect(splitGuideSummary(guide)).toEqual([
    { kind: 'p', text: '讲什么 先慢，再快。' },
    { kind: 'list', items: ['一周加一成', '停一周'] },
    { kind: 'p', text: '- 有一条 不是条目' },
  ])
  expect(splitGuideSummary('一\n\n二\n\n\n三', 2)).toHaveLength(2)
  expect(splitGuideSummary(null)).toEqual([])
})
