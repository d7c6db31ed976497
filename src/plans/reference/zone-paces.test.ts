/*
 * Checks how week numbers are shortened to ranges and how the sessions of a plan are gathered by
 * zone.
 */
import { expect, test } from 'vitest'
import { formatWeekRanges, zonePacesOf } from './zone-paces'

// The rows cover unsorted and repeated weeks, more than five ranges, and numbers that aren't valid
// weeks.
test.each([
  [[3, 1, 2, 5, 5], '第 1–3、5 周'],
  [[1, 3, 5, 7, 9, 11], '第 1、3、5、7、9 等 6 周'],
  [[0, -1], ''],
])('the text for weeks %j is “%s”', (weeks, text) => expect(formatWeekRanges(weeks)).toBe(text))

test('a session that names a pace twice counts once for it, and the race doesn’t count', () => {
  const paced = { pace: '5:10', paceBand: '5:30-5:00/km' }
  // The segment below writes its zone in lower case, yet must fall into the same zone as the
  // session.
  const run = { activityType: 'RUN', zone: 'Z2', distanceKm: 8, ...paced }
  const days = [
    { date: '2026-03-09', sessions: [{ ...run, segments: [{ zone: 'z2', distanceKm: 8, ...paced }] }] },
    { date: '2026-03-10', sessions: [run] },
  ]
  expect(zonePacesOf([{ week: 1, days }], '2026-03-10')).toEqual([
    expect.objectContaining({ zone: 'Z2', pace: `5'00"–5'30" /公里`, usageLabel: '第 1 周 · 1 节' }),
  ])
})
