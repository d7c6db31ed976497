/*
 * Checks the layout of the body map and how injuries are matched to its places. The layout tests
 * read the press areas and marks of both views; the others pass a spot through `chosenSpotAt` for
 * every target and compare the names that light up.
 */
import { expect, test } from 'vitest'
import { INJURY_SITE_PARTS, type InjuryRegion } from './injury'
import { chosenSpotAt, SPOT_TARGETS, type BodySpot, type SpotTarget } from './spots'

const everywhere = Object.values(SPOT_TARGETS).flat()
/**
 * A place drawn in both views, such as the shoulder, would be named twice.
 */
const markedBy = (spot: BodySpot) =>
  everywhere.filter((target) => chosenSpotAt(target, [spot])).map(({ name }) => name)

test('every spot on the body map is large enough for a thumb, and no two overlap', () => {
  // Touching edges count as apart: the front thigh ends at 262 + 74 = 336, where the knee begins.
  const areApart = ({ press: [x, y, width, height] }: SpotTarget, { press: other }: SpotTarget) =>
    x >= other[0] + other[2] || other[0] >= x + width || y >= other[1] + other[3] || other[1] >= y + height
  for (const targets of Object.values(SPOT_TARGETS)) {
    const wrong = targets.filter((target) => {
      const [, , width, height] = target.press
      return (
        Math.min(width, height) < 40 || targets.some((other) => other !== target && !areApart(target, other))
      )
    })
    expect(wrong.map(({ name }) => name)).toEqual([])
  }
})

test('the left side of the body is on the right in the front view, and on the left in the back view', () => {
  // Mirroring negates the x of a mark's centre, so its sign tells the half of the drawing.
  const sideOf = (targets: readonly SpotTarget[], wanted: string) =>
    Math.sign(targets.find(({ name }) => name === wanted)!.mark[0])
  expect([sideOf(SPOT_TARGETS.front, '左膝'), sideOf(SPOT_TARGETS.back, '左小腿')]).toEqual([1, -1])
})

// A part without its own place, such as 髌腱, falls back to the region's first place. A place in the
// middle of the body ignores the side, and OTHER has no place at all.
test.each<[BodySpot, string[]]>([
  [{ region: 'SHIN', side: 'LEFT' }, ['左小腿']],
  [{ region: 'SHIN', side: 'LEFT', part: '胫骨内侧' }, ['左胫骨']],
  [{ region: 'KNEE', side: null, part: '髌腱' }, ['左膝', '右膝']],
  [{ region: 'BACK', side: 'RIGHT', part: '骶髂' }, ['腰']],
  [{ region: 'OTHER', side: 'LEFT' }, []],
])('the injury %j is marked on the body map at %j', (spot, names) => {
  expect(markedBy(spot)).toEqual(names)
})

test('each part of each region is marked somewhere on the body map', () => {
  const spots = Object.entries(INJURY_SITE_PARTS).flatMap(([region, parts]) =>
    parts.map((part): BodySpot => ({ region: region as InjuryRegion, side: 'LEFT', part })),
  )
  // Because of that fallback, this fails when a region with parts has no place at all.
  expect(spots.filter((spot) => !markedBy(spot).length)).toEqual([])
})
