/*
 * Checks the texts about segments, from single times and distances to whole notices. Most cases
 * are rows of one table whose texts are computed while the table is built, so a function that
 * throws there stops the whole file and not just its own case. Notices have a test of their own,
 * because a title and a detail have to be compared together.
 */
import { expect, test } from 'vitest'
import type { SegmentNotice } from '@/lib/api/segments'
import { segmentCardCaption } from '../sending/caption'
import { segmentNameWithUnits } from '@/training/segment-name'
import {
  attemptTrendText,
  distanceFromYouText,
  formatElapsedMillis,
  formatMarginMillis,
  nameHasDistance,
  repsSplitSummary,
  segmentNoticeText,
  segmentResultSummary,
} from './texts'

// Many rows guard a rounding edge: 59,999 ms must become 1:00 and not 0:60, and a margin of 40 ms
// must not shrink to 0. For reps, the middle one of three is left out: 61 against 60 seconds is
// 1.7%, written as 2%. The first column only names the case.
test.each([
  ['an hour', formatElapsedMillis(3_600_000), '1:00:00'],
  ['a time that is rounded up to a minute', formatElapsedMillis(59_999), '1:00'],
  ['an unknown time', formatElapsedMillis(undefined), '—'],
  ['no margin', formatMarginMillis(0), '0 秒'],
  ['a margin below a tenth of a second', formatMarginMillis(40), '0.1 秒'],
  ['a margin of over a second', formatMarginMillis(1499), '1 秒'],
  ['a margin of almost a minute', formatMarginMillis(59_600), '1 分 0 秒'],
  ['a segment a few metres away', distanceFromYouText(0.004), '离你 10 米'],
  ['a segment one kilometre away', distanceFromYouText(1), '离你 1.0 公里'],
  ['an unknown distance to the runner', distanceFromYouText(Infinity), ''],
  ['a name with kilometres', segmentNameWithUnits('环线 2.50km'), '环线 2.5 公里'],
  ['a name with metres', segmentNameWithUnits('400m 跑道'), '400 米 跑道'],
  ['a name whose M isn’t a distance', segmentNameWithUnits('3 M'), '3 M'],
  ['a name without a figure before 公里', nameHasDistance('灯杆公里'), false],
  ['a name with a distance', nameHasDistance('5 KM 环线'), true],
  ['a card without a segment', segmentCardCaption(null), '赛段'],
  [
    'a card whose name has the distance in metres',
    segmentCardCaption({ segmentId: 1, name: '操场 400', distanceMeters: 400 }),
    '赛段',
  ],
  [
    'a card whose name has the distance in kilometres',
    segmentCardCaption({ segmentId: 1, name: '环湖 1.50', distanceMeters: 1500 }),
    '赛段',
  ],
  [
    'a card with the team’s runs',
    segmentCardCaption({
      segmentId: 1,
      name: '灯杆',
      distanceMeters: 400,
      teamRunners: 6,
      teamRecentRuns: 12,
    }),
    '赛段 · 400 米 · 本队 6 人跑过，近 30 天 12 次',
  ],
  ['the team’s first result', segmentResultSummary({ tags: ['RECORD', 'PB', 'FIRST'] }), '本队第一个跑完'],
  [
    'a personal best without an improvement',
    segmentResultSummary({ tags: ['PB'], improvementMillis: 0 }),
    '',
  ],
  [
    'reps that became slower',
    repsSplitSummary([60_000, 62_000, 61_000]),
    '3 趟 · 最快 1:00 · 后 1 趟比前 1 趟慢 2%',
  ],
  ['reps of almost the same pace', repsSplitSummary([80_000, 79_600]), '2 趟 · 最快 1:20 · 后面没掉速'],
  [
    'three times that became faster',
    attemptTrendText([3, 2, 1].map((one) => ({ elapsedMillis: one * 60_000 }))),
    '最近三次越来越快 · 最好 1:00',
  ],
])('in the texts about segments, %s gives $2', (_, text, expected) => expect(text).toBe(expected))

test('each kind of notice has its own title and detail, and an unknown kind has none', () => {
  // Joins both parts so that one string covers them. It relies on a notice being returned, so the
  // unknown kind is checked without it.
  const noticeText = (notice: Partial<SegmentNotice>) => {
    const { title, detail } = segmentNoticeText(notice as SegmentNotice)!
    return `${title}｜${detail}`
  }
  // Shared by the notices that compare two times; each case overrides just what it needs.
  const duel = { otherName: '小林', otherElapsedMillis: 200_000, myElapsedMillis: 205_000 }
  expect(noticeText({ ...duel, kind: 'OVERTAKEN', rank: 3 })).toBe(
    '小林 超过了你｜3:20，比你快 5 秒 · 你现在第 3',
  )
  // The other runner is behind here: 207 - 205 leaves 2 seconds.
  expect(noticeText({ ...duel, kind: 'CLOSE', otherElapsedMillis: 207_000 })).toBe(
    '小林 离你只差 2 秒｜3:27 · 你 3:25',
  )
  // No number of days is given, and the title then says 0.
  expect(noticeText({ kind: 'HOLDING', myElapsedMillis: 98_000 })).toBe('纪录已保持 0 天｜1:38 · 本队第 1')
  // For a personal best, the other time serves as the one that was beaten: 200 - 190 gives 10
  // seconds.
  expect(noticeText({ ...duel, kind: 'PB', myElapsedMillis: 190_000 })).toBe('刷新个人最好｜3:10，快了 10 秒')
  // The cast goes through unknown because this kind isn't in the type; the result must be null and
  // not an empty notice.
  expect(segmentNoticeText({ kind: 'SOMETHING' } as unknown as SegmentNotice)).toBeNull()
})
