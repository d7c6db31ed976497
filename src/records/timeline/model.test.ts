/*
 * Checks how training entries are named, classified and ordered for the timeline. The records come
 * from shared builders and pass through `buildTrainingEntries` first, so these tests cover that
 * step as well. Everything is judged against a fixed `today`, Wednesday 2026-03-11, and the Monday
 * of its week, never the real date.
 */
import { expect, test } from 'vitest'
import { buildTrainingEntries, type ActivityEntry } from '@/training/entries/entries'
import { activity, plan, runner, today } from '@/training/test-records'
import { classifyRunIntensityByName, isRaceRun } from '@/training/entries/entry-effort'
import { groupEntriesByWeek } from '@/training/entries/entry-weeks'
import { buildTimelineModel, formatFeedDayLabel, labelFeedRows } from './model'

/**
 * Has to be the Monday of the week that holds `today`; the labels and week groups are reckoned
 * from it.
 */
const monday = '2026-03-09'

// The rows sit on both sides of each limit: 3/22 is the last day of next week and still gets a
// weekday name, 3/23 gets a date. Backwards, names stop at this week's Monday, so the Sunday
// before is 3/8.
test.each([
  ['2026-03-11', true, '今天'],
  ['2026-03-10', true, '昨天'],
  ['2026-03-12', false, '明天'],
  ['2026-03-09', true, '周一'],
  ['2026-03-13', false, '周五'],
  ['2026-03-17', false, '下周二'],
  ['2026-03-22', false, '下周日'],
  ['2026-03-23', false, '3/23'],
  ['2026-03-08', true, '3/8'],
])(
  'on Wednesday, 2026-03-11, the day %s (of an activity: %s) is labelled “%s”',
  (date, isActivity, label) => {
    expect(formatFeedDayLabel(date, today, monday, isActivity)).toBe(label)
  },
)

// Where a name holds hints of two kinds, one has to win: 冲刺 over 节奏跑, and the repeats in 6x1公里
// over 阈值. A name without any hint gives `unknown`.
test.each([
  ['节奏跑 + 冲刺', 'sprint'],
  ['6x1公里 阈值', 'interval'],
  ['400 * 10', 'interval'],
  ['晨间轻松跑', 'aerobic'],
  ['Recovery jog', 'recovery'],
  ['和老李一起', 'unknown'],
])('the intensity of an unclassified run is taken from its name: %s', (name, intensity) => {
  const [entry] = buildTrainingEntries([activity(1, { name })], [], today)
  expect(classifyRunIntensityByName(entry!)).toBe(intensity)
})

// The type `road_race` is enough even with an ordinary name. In the other direction 马拉松 or 赛 alone
// isn't enough, as the pace run and the warm-up show.
test.each([
  ['环湖半程马拉松', '', true],
  ['上海马拉松 2025', '', true],
  ['滨江 10 公里赛', 'track_running', true],
  ['周日晨跑', 'road_race', true],
  ['马拉松配速跑', '', false],
  ['赛前热身', '', false],
])('whether a run with the name “%s” and the type “%s” was a race', (name, activitySubType, isRace) => {
  const [entry] = buildTrainingEntries([activity(1, { name, activitySubType }, { distance: 10 })], [], today)
  expect(isRaceRun(entry as ActivityEntry)).toBe(isRace)
})

// The plans on 3/18 and 3/19 mark the border between `upcoming` and `later`: seven days ahead is
// still upcoming, eight is not.
test('the timeline lists plans from the farthest ahead down to today’s, and below them everything past, newest first', () => {
  // Plan 21 is a team's plan that the runner has declined. Though it is dated today, it is
  // expected among the past rows and not in `todayPlans`.
  const declined = { teamId: 5, engagedUsers: [], declinedUsers: [runner] }
  const entries = buildTrainingEntries(
    [
      activity(1, { date: '2026-03-10T06:00:00+08:00' }),
      activity(2, { date: '2026-03-10T18:00:00+08:00' }),
      activity(3, { date: '2026-03-01T08:00:00+08:00' }),
    ],
    [
      plan(11, { date: '2026-03-11' }),
      plan(12, { date: '2026-03-12' }),
      plan(13, { date: '2026-03-18' }),
      plan(14, { date: '2026-03-19' }),
      plan(15, { date: '2026-03-09' }),
    ],
    today,
    [plan(21, { date: '2026-03-11', ...declined })],
    runner,
  )
  const { upcoming, later, todayPlans, past } = buildTimelineModel(entries, today, monday)
  const rows = (list: typeof upcoming) => list.map(({ item, dateLabel }) => `${item.id} ${dateLabel}`)
  expect(rows(upcoming)).toEqual(['13 下周三', '12 明天'])
  expect(rows(later)).toEqual(['14 下周四'])
  expect(todayPlans.map(({ id }) => id)).toEqual([11])
  // Only the first row of a day carries its label, so activity 1 has an empty one below activity
  // 2, which was later that day. 2026-03-01 is a Sunday and belongs to the week of 2026-02-23.
  expect(
    groupEntriesByWeek(past, monday).map(({ key, items }) => [
      key,
      labelFeedRows(items, today, monday).map(({ item, dateLabel }) => `${item.id} ${dateLabel}`),
    ]),
  ).toEqual([
    [monday, ['21 今天', '2 昨天', '1 ', '15 周一']],
    ['2026-02-23', ['3 3/1']],
  ])
})
