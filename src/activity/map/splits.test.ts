/*
 * Checks how a track is cut into sections by distance, how neighbouring spans are joined, and how
 * slopes and the stretches around them share out the samples. Spans are compared as short texts
 * such as 0–3, in which both ends are sample indices.
 */
import { expect, test } from 'vitest'
import type { SlopeSpan } from '../chart/slopes'
import { fillDistance } from '@/training/track'
import { gradeSections, joinNeighbours, splitByDistance } from './splits'

const write = (spans: readonly { from: number; to: number }[]) => spans.map(({ from, to }) => `${from}–${to}`)

// In the third case the limits are at 30 and 60 m, which samples 3 and 4 reach. In the fourth, the
// step from 1 to 90 m passes both limits at once, so only two of the three parts remain.
test.each([
  ['one part if there are two samples', [0, 3], 120, ['0–1']],
  ['no part if there is one sample', [0], 120, []],
  [
    'parts of equal distance, however many samples each has',
    [0, 10, 20, 30, 60, 90],
    3,
    ['0–3', '3–4', '4–5'],
  ],
  ['fewer parts if two samples are further apart than a part is long', [0, 1, 90, 91], 3, ['0–2', '2–3']],
  ['parts of equal distance, even if some samples have none', [NaN, 0, NaN, 20, 30, 40], 2, ['0–3', '3–5']],
  ['parts of equally many samples if the runner didn’t move', [5, 5, 5, 5, 5], 2, ['0–2', '2–4']],
  [
    'parts of equally many samples if no distance is known',
    [NaN, NaN, NaN, NaN, NaN, NaN, NaN],
    3,
    ['0–2', '2–4', '4–6'],
  ],
])('a track is cut into %s', (_, distance, parts, expected) => {
  const metres = Float64Array.from(distance)
  // Gaps in the distance are filled before the cut, with the index of each sample as its time.
  const filledDistance = fillDistance(
    metres,
    metres.map((_, second) => second),
  )
  expect(write(splitByDistance(filledDistance, parts))).toEqual(expected)
})

test('neighbouring parts share a sample, so that there is no gap between them', () => {
  // The second span starts right after the first, so its start moves back from 5 to 4; likewise
  // the first reaches back to sample 0. Sample 9 belongs to no span, so the third stays as it is.
  const spans = [
    [1, 4],
    [5, 8],
    [10, 12],
  ].map(([from, to]) => ({ span: { from: from!, to: to! } }))
  expect(write(joinNeighbours(spans).map(({ span }) => span))).toEqual(['0–4', '4–8', '10–12'])
})

test('each slope is a section, and so is each stretch before, between and after them', () => {
  const slopes = [
    { from: 10, to: 20, kind: 'climb' },
    { from: 21, to: 30, kind: 'descent' },
    { from: 50, to: 60, kind: 'climb' },
  ] as SlopeSpan[]
  // With 71 samples the last index is 70, where the closing stretch has to end.
  const sections = gradeSections(71, slopes)
  expect(write(sections.map(({ span }) => span))).toEqual([
    '0–10',
    '10–20',
    '20–30',
    '30–50',
    '50–60',
    '60–70',
  ])
  // The slopes are looked up by identity, so each section has to carry the very object that was
  // passed in, and level stretches none.
  expect(sections.map(({ slope }) => slope && slopes.indexOf(slope))).toEqual([
    undefined,
    0,
    1,
    undefined,
    2,
    undefined,
  ])
})
