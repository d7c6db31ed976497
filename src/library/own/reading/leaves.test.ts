/*
 * Tests how chapters are cut into leaves and how quotes and stored anchors lead back to a leaf.
 * The cutting cases compare the joined leaves with the input, so a lost or doubled character
 * fails.
 */
import { expect, test } from 'vitest'
import { cutLeaves, leafCountFor, leafOfQuote, parseAnchor, storedAnchor } from './leaves'

const paragraph = '早上六点，河边只有风。'.repeat(12)

test.each([
  ['paragraphs', Array.from({ length: 4000 }, (_, at) => `${at} ${paragraph}`).join('\n\n')],
  ['a single endless line', '跑'.repeat(300_000)],
  ['emoji that take two UTF-16 units each', '🏃'.repeat(100_000)],
  ['far less text than announced', '只有一句。'],
  ['no text', ''],
])('a chapter is cut into leaves without losing a character: %s', (_, text) => {
  // Announcing at least 90,000 characters gives 5 leaves even for an empty text; the leaves beyond
  // its end are then empty strings.
  const leaves = cutLeaves(text, leafCountFor(Math.max(text.length, 90_000)))
  expect(leaves.join('')).toBe(text)
  // A leaf's share is at most 20,000 characters, and its end may move about 4,000 further.
  expect(Math.max(...leaves.map(({ length }) => length))).toBeLessThan(25_000)
  // `encodeURIComponent` throws if a character was cut in two.
  for (const leaf of leaves) expect(() => encodeURIComponent(leaf)).not.toThrow()
})

test('leaves end at the end of a paragraph, and a quote is found on its leaf', () => {
  const text = Array.from({ length: 1000 }, (_, at) => `第${at}段 ${paragraph}`).join('\n\n')
  const leaves = cutLeaves(text, leafCountFor(text.length))
  // The cut falls after the first newline of a blank line, so the next leaf begins with the
  // second, which `trim` removes.
  for (const leaf of leaves.slice(1)) expect(leaf.trim()).toMatch(/^第\d+段/)
  expect(leaves[leafOfQuote(leaves, '第777段 早上')!]).toContain('第777段')
  expect(leafOfQuote(leaves, '没有的话')).toBeNull()
})

test('a stored anchor is read back as its leaf and its paragraph', () => {
  expect(parseAnchor(storedAnchor(3, '12'))).toEqual({ leaf: 3, anchor: '12' })
  expect(parseAnchor(storedAnchor(0, '12'))).toEqual({ leaf: 0, anchor: '12' })
  expect(parseAnchor(null)).toEqual({ leaf: 0, anchor: null })
})
