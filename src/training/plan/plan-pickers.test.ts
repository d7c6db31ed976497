/*
 * Checks the calendar, time and dial helpers of the plan's pickers, and the order and notes of the
 * segments offered for a run. The cases are pure calls with fixed input, so no clock, page or
 * service is involved.
 */
import { expect, test } from 'vitest'
import {
  dateChipLabel,
  dialPosition,
  monthGrid,
  monthTitle,
  shiftMonth,
  slotTimeLabel,
  twelveHourLabel,
} from './plan-pickers'
import { segmentNote, segmentsToRun } from '@/editing/fields/segments'

test('the month picker shows every week, from Monday on, that has a day of the month', () => {
  // Gives the number of weeks, the number of cells outside the month and the first date. March
  // 2026 starts on a Sunday, so it needs six weeks: 42 cells less 31 days leaves 11 outside.
  const shape = (month: string) => {
    const weeks = monthGrid(month)
    return [weeks.length, weeks.flat().filter(({ outside }) => outside).length, weeks[0]![0]!.date]
  }
  expect(shape('2027-02')).toEqual([4, 0, '2027-02-01'])
  expect(shape('2026-03')).toEqual([6, 11, '2026-02-23'])
  expect(shape('2026-12')).toEqual([5, 4, '2026-11-30'])
  expect([shiftMonth('2025-01', -1), shiftMonth('2025-01', 12), monthTitle('2025-03')]).toEqual([
    '2024-12',
    '2026-01',
    '2025 年 3 月',
  ])
})

// Unpadded input such as 2025-3-2 or 7:15 falls back to a general label. Three of twelve is a
// quarter turn: left 50 + 40, top 50, once rounding drops the cosine's tiny remainder.
test.each([
  ['a date', dateChipLabel('2025-03-02'), '3/2 周日'],
  ['an invalid date', dateChipLabel('2025-3-2'), '选日期'],
  ['a time', slotTimeLabel('TIME', '07:15'), '07:15'],
  ['an invalid time', slotTimeLabel('TIME', '7:15'), '不定时间'],
  ['the afternoon', slotTimeLabel('PM', '07:15'), '下午'],
  ['the hours of the dial', [0, 12, 13].map(twelveHourLabel).join(), '12,12,1'],
  ['three o’clock on the dial', Object.values(dialPosition(3, 12)).map(Math.round).join(), '90,50'],
])('the plan’s pickers show %s as $2', (_, text, wanted) => {
  expect(text).toBe(wanted)
})

test("a team's own segments come first, then the others by how many people have run them", () => {
  const segment = (
    name: string,
    participantCount: number,
    sourceTeamId: number | null,
    activityType = 'RUN',
  ) => ({
    id: participantCount,
    name,
    activityType,
    distanceMeters: participantCount * 10.04,
    participantCount,
    sourceTeamId,
  })
  // The ride belongs to team 3 and has the most people, yet it must be missing from the result. 山
  // comes before 湖 despite fewer people, because it is the team's own.
  const segments = [
    segment('桥', 85, 4),
    segment('湖', 200, null),
    segment('山', 125, 3),
    segment('环线', 300, 3, 'RIDE'),
  ]
  expect(segmentsToRun(segments, 3).map((one) => one.name + segmentNote(one, 3))).toEqual([
    '山1.3 公里 · 125 人跑过 · 本队',
    '湖2 公里 · 200 人跑过',
    '桥853 米 · 85 人跑过',
  ])
})
