/*
 * Checks how plan versions are grouped into plans and blocks, which block is next for the
 * calendar, how the weeks of blocks are joined, and when a version is over. The tests share one
 * list of versions and look them up by id; dates and the applied state are added where a test
 * needs them.
 */
import { expect, test } from 'vitest'
import type { PlanVersion } from '@/lib/api/generated-plans'
import {
  arcWeeksOf,
  blocksOf,
  isVersionOver,
  joinBlocks,
  nextCalendarBlock,
  versionPerPlan,
  versionsOfBlock,
} from './versions'

const arcKey = 'marathon'
/**
 * One long plan of two blocks, weeks 1–4 and 5–8, each made twice, and two plans without an
 * `arcKey`, which stand alone. The order matters: where no version is marked as latest, the first
 * of its group is taken.
 */
const versions: PlanVersion[] = [
  { id: 6, arcKey, firstWeekNumber: 5, lastWeekNumber: 8, latestInSegment: true },
  { id: 5, arcKey, firstWeekNumber: 5, lastWeekNumber: 8 },
  { id: 4, arcKey, firstWeekNumber: 1, lastWeekNumber: 4, arcWeeks: 12, latestInSegment: true },
  { id: 3, arcKey, firstWeekNumber: 1, lastWeekNumber: 4 },
  { id: 2, weekCount: 6 },
  { id: 1, weekCount: 4 },
]
const byId = (id: number) => versions.find((version) => version.id === id)!
const idsOf = (list: readonly PlanVersion[]) => list.map(({ id }) => id)

test('a plan of several blocks is listed once, and each block has its own versions', () => {
  // The shown version 3 stands for its plan although it is neither the latest nor in the last
  // block. With 2 shown, the long plan falls back to 6, the latest of its last block.
  expect(idsOf(versionPerPlan(versions, 3))).toEqual([3, 2, 1])
  expect(idsOf(versionPerPlan(versions, 2))).toEqual([6, 2, 1])
  expect(idsOf(blocksOf(versions, byId(3)))).toEqual([3, 6])
  expect(idsOf(blocksOf(versions, byId(5)))).toEqual([4, 5])
  expect(idsOf(versionsOfBlock(versions, byId(5)))).toEqual([6, 5])
  // For 3, the largest of the long plan's numbers counts: 12 from `arcWeeks`, against last weeks 4
  // and 8. For 2 it is its own `weekCount`, 6.
  expect([3, 2].map((id) => arcWeeksOf(versions, byId(id)))).toEqual([12, 6])
})

test('the next block for the calendar is the earliest that is neither over nor in the calendar, even if a later one is shown', () => {
  // The first block runs from 4 to 31 January, so 1 February is the first day on which it has
  // ended.
  const dated = versions.map((one) => ({
    ...one,
    startDate: one.id > 4 ? '2027-02-01' : '2027-01-04',
    weekCount: 4,
  }))
  const next = (today: string, ...applied: number[]) => {
    const list = dated.map((one) => ({ ...one, applied: applied.includes(one.id) }))
    return nextCalendarBlock(list, list[0]!, today)?.id
  }
  expect(next('2027-01-05')).toBe(4)
  // Version 3 is in the calendar, which rules out the whole first block, though its latest version
  // 4 isn't applied.
  expect(next('2027-01-05', 3)).toBe(6)
  expect(next('2027-01-05', 4, 6)).toBeUndefined()
  expect(next('2027-02-01')).toBe(6)
})

test('when blocks are joined, a week is left out if an earlier block has any of its days', () => {
  // The dates carry a time, so the days match only if it is cut off.
  const week = (...days: string[]) => ({ week: 1, days: days.map((date) => ({ date: `${date}T00:00:00` })) })
  const joined = joinBlocks([
    { version: byId(4), weeks: [week('2027-01-04', '2027-01-05'), week('2027-01-11')] },
    { version: byId(6), weeks: [week('2027-01-11', '2027-01-12'), week('2027-01-18')] },
  ])
  // 11 January is taken by the first block, so the second block's first week is dropped. Its other
  // week keeps its number: 5 + index 1 = 6.
  expect(joined.map(({ week: number, planId }) => [number, planId])).toEqual([
    [1, 4],
    [2, 4],
    [6, 6],
  ])
})

test.each([
  ['a plan isn’t over on the day of its race', { raceDate: '2027-03-21' }, false],
  ['a plan is over on the day after its race', { raceDate: '2027-03-20' }, true],
  [
    'a plan without a race isn’t over on its last day',
    { goal: 'BASE', startDate: '2027-03-15', weekCount: 1 },
    false,
  ],
  [
    'a plan without a race is over on the day after its last day',
    { goal: 'BASE', startDate: '2027-03-14', weekCount: 1 },
    true,
  ],
  ['a plan without a known end is never over', {}, false],
])('%s', (_, version, over) => {
  expect(isVersionOver({ id: 1, ...version }, '2027-03-21')).toBe(over)
})
