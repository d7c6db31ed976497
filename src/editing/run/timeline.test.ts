/*
 * Checks how a workout becomes the coloured blocks of the timeline: how long each step takes, and
 * how many blocks there may be. `session` builds a warm-up, a number of rounds and a cool-down, so
 * the expected sums can be worked out by hand. The steps in it have zones but no exact pace.
 */
import { expect, test } from 'vitest'
import { sumOf } from '@/lib/checks'
import { absolutePaceIntensity, distanceTarget, group, step, timeTarget, zoneIntensity } from './task-nodes'
import { timelineBlocks } from './timeline'

const fast = step('训练', distanceTarget(400), zoneIntensity('Z5'))
const jog = step('恢复', distanceTarget(200), zoneIntensity('Z1'))
const session = (rounds: number) =>
  group('间歇训练', 1, [
    step('热身', timeTarget(600), zoneIntensity('Z2')),
    group('主训练', rounds, [fast, jog]),
    step('放松', timeTarget(600), zoneIntensity('Z2')),
  ])

test('each block of the timeline is as long as its step takes', () => {
  const { blocks, totalSeconds } = timelineBlocks(session(6))
  // 400 m at the usual 300 s/km take 120 s and 200 m at 360 s/km take 72 s: 2 × 600 + 6 × 192 =
  // 2352.
  expect(totalSeconds).toBe(2352)
  expect(blocks).toHaveLength(14)
  expect(blocks.slice(0, 3).map(({ seconds }) => seconds)).toEqual([600, 120, 72])
  expect(blocks[1]!.color).toBe('var(--intensity-interval)')
  const paced = step('训练', distanceTarget(400), absolutePaceIntensity({ fast: 240, slow: 260 }))
  // The middle of 240 and 260 is 250 s/km, and 0.4 km of that take 100 s.
  expect(timelineBlocks(paced).totalSeconds).toBe(100)
  expect(timelineBlocks(group('x', 2, [paced])).totalSeconds).toBe(200)
  expect(timelineBlocks(step('训练', {}, {}))).toEqual({ blocks: [], totalSeconds: 0 })
})

test('however many steps a workout has, its timeline has at most 160 blocks', () => {
  const endless = group('', 99, [group('', 99, [session(99)])])
  for (const task of [session(99), endless]) {
    const { blocks, totalSeconds } = timelineBlocks(task)
    expect(blocks.length).toBeLessThanOrEqual(160)
    expect(sumOf(blocks.map(({ seconds }) => seconds))).toBeCloseTo(totalSeconds, 3)
    expect(blocks[0]!.color).not.toBe(blocks[1]!.color)
  }
  // Work intervals still fill most of the time between warm-up and cool-down.
  const { blocks } = timelineBlocks(session(99))
  const work = blocks.filter(({ color }) => color === 'var(--intensity-interval)')
  // Really 120 of 192 seconds are work, 62.5 %. Slices of one colour blur this a little, so the
  // bound is lower.
  expect(sumOf(work.map(({ seconds }) => seconds)) / (99 * 192)).toBeGreaterThan(0.55)
})
