/*
 * Checks how a pace is placed among three bands, in words and on the drawn ruler, and how the
 * first pace of several segments is found. Paces are seconds per kilometre, so the smaller number
 * is the faster one, and the bands leave gaps between them in which a pace can lie.
 */
import { describe, expect, test } from 'vitest'
import type { PaceBandRow } from '@/lib/api/plan-skeleton'
import { describePacePosition, firstPaceRange, layoutPaceRuler } from './pace-ruler'

/**
 * The slow end comes first here, in the order in which the ruler is drawn.
 */
const band = (name: string, slow: number | null, fast: number | null): PaceBandRow => ({
  key: name,
  zone: name,
  name,
  fast,
  slow,
  text: '',
})
const bands = [band('A', 400, 360), band('B', 320, 300), band('C', 275, 260)]

test.each([
  [305, 315, 'inside', '落在你的「B」区间'],
  [290, 310, 'straddle', '一部分落在你的「B」区间，其余在区间之外'],
  [270, 310, 'straddle', '横跨你的「B」与「C」'],
  [270, 380, 'straddle', '横跨你的「A」到「C」'],
  [280, 290, 'between', '介于你的「B」与「C」之间，不属于其中任何一档'],
  [230, 240, 'faster', '快于你的「C」'],
  [420, 430, 'slower', '慢于你的「A」'],
] as const)('a pace of %i to %i seconds is “%s”: %s', (fast, slow, kind, sentence) => {
  expect(describePacePosition({ fast, slow }, bands)).toMatchObject({ kind, sentence })
})

test('a band without a fast end contains every pace that is faster than its slow end', () => {
  expect(describePacePosition({ fast: 150, slow: 160 }, [band('冲刺', 198, null)])?.kind).toBe('inside')
  // A band without either end can't be placed; as no other is left, there is no position.
  expect(describePacePosition({ fast: 150, slow: 160 }, [band('无', null, null)])).toBeNull()
})

test('of several segments, the first pace counts, whether it is given as numbers or as text', () => {
  // The numbers win over the text 5:00 of the same segment, and a single known end serves as both.
  expect(firstPaceRange([{}, { workPaceRange: { slow: 250 }, pace: '5:00' }])).toEqual({
    fast: 250,
    slow: 250,
  })
  // 0:00 is no pace, so the next segment counts: 4:08 is 248 seconds, 4:14 is 254.
  expect(firstPaceRange([{ pace: '慢于 0:00' }, { pace: '4:14–4:08/公里' }])).toEqual({
    fast: 248,
    slow: 254,
  })
})

describe('the ruler', () => {
  const ruler = (fast: number, slow: number, table = bands) =>
    layoutPaceRuler(describePacePosition({ fast, slow }, table)!, table)

  test('has a gap between two bands, and the marker in it if the pace lies there', () => {
    const { parts, marker } = ruler(280, 290)
    expect(parts.map(({ kind, isRelated }) => (isRelated ? `${kind}!` : kind))).toEqual([
      'band',
      'gap',
      'band!',
      'gap',
      'band!',
    ])
    const widths = parts.map(({ width }) => width)
    expect(widths.reduce((sum, width) => sum + width)).toBeCloseTo(100)
    // The edges of the second gap, between B and C: what lies before it, and 100 less the last
    // band.
    const [start, end] = [widths[0]! + widths[1]! + widths[2]!, 100 - widths[4]!]
    expect(marker.left).toBeGreaterThan(start)
    expect(marker.left + marker.width).toBeLessThan(end)
  })

  test('shows a gap of one second only if the pace lies in it', () => {
    const close = [band('A', 320, 300), band('B', 299, 280)]
    expect(ruler(299.3, 299.6, close).parts).toHaveLength(3)
    expect(ruler(290, 295, close).parts).toHaveLength(2)
  })

  test('gets room beyond its last band if the pace is faster', () => {
    const { parts, marker } = ruler(230, 240)
    const last = parts.at(-1)!
    // The margin adds 8 seconds to the fast end of C: 260 - 8 = 252.
    expect([last.kind, last.slow, last.fast]).toEqual(['margin', 260, 252])
    expect(marker.width).toBeCloseTo(last.width)
    expect(marker.left + marker.width).toBeCloseTo(100)
  })

  test('contains the whole marker of a single pace at its fast end', () => {
    const { marker } = ruler(260, 260)
    // The pace lies at 100, so the marker with its least width of 3 is moved back to 97.
    expect([marker.left, marker.width]).toEqual([97, 3])
  })
})
