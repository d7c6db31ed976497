import { expect, test } from 'vitest'
import { anchorOn, cutLeaves, leafOfQuote, leavesFor, readAnchor } from './leaves'

const paragraph = '早上六点，河边只有风。'.repeat(12)

test.each([
  ['paragraphs', Array.from({ length: 4000 }, (_, at) => `${at} ${paragraph}`).join('\n\n')],
  ['one line without an end', '跑'.repeat(300_000)],
  ['signs of two places each', '🏃'.repeat(100_000)],
  ['much less than was said', '只有一句。'],
  ['nothing', ''],
])('a chapter of any length is cut into leaves, and nothing of it is lost: %s', (_, text) => {
  const leaves = cutLeaves(text, leavesFor(Math.max(text.length, 90_000)))
  expect(leaves.join('')).toBe(text)
  expect(Math.max(...leaves.map(({ length }) => length))).toBeLessThan(25_000)
  // Half a sign couldn't be written.
  for (const leaf of leaves) expect(() => encodeURIComponent(leaf)).not.toThrow()
})

test('a leaf ends with a paragraph, and a quote leads to its own', () => {
  const text = Array.from({ length: 1000 }, (_, at) => `第${at}段 ${paragraph}`).join('\n\n')
  const leaves = cutLeaves(text, leavesFor(text.length))
  for (const leaf of leaves.slice(1)) expect(leaf.trim()).toMatch(/^第\d+段/)
  expect(leaves[leafOfQuote(leaves, '第777段 早上')!]).toContain('第777段')
  expect(leafOfQuote(leaves, '没有的话')).toBeNull()
})

test('a place is found again, with leaves and without', () => {
  expect(readAnchor(anchorOn(3, '12'))).toEqual({ leaf: 3, anchor: '12' })
  expect(readAnchor(anchorOn(0, '12'))).toEqual({ leaf: 0, anchor: '12' })
  expect(readAnchor(null)).toEqual({ leaf: 0, anchor: null })
})
