/*
 * Checks the Chinese texts shown in place of a stamina score, or beside a rough one, against a
 * fixed day. Runs are given as numbers of days ago, and the coverage range is passed separately,
 * so a case can have a long history with few recent runs. The table sends each case through facts,
 * state, ready date and copy in turn. The later tests call the date, latest activity and hint
 * functions directly.
 */
import { expect, test } from 'vitest'
import type { ActivityCoverage } from '@/lib/api/schedule'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { activity } from '../test-records'
import { calibrationHint, coverageDateText } from './coverage'
import {
  coverageFacts,
  coverageState,
  latestActivityLine,
  statusFallbackCopy,
  statusReadyDate,
  type StatusOffers,
} from './no-score'

const TODAY = '2026-12-23'
/**
 * Each run has a positive load, so its day counts as a loaded day for the baseline and the ready
 * date.
 */
const runAt = (daysAgo: number) =>
  activity(
    daysAgo + 1,
    { date: `${shiftDateKey(TODAY, -daysAgo)}T07:00` },
    { distance: 4.1, avgTrainLoad: 40 },
  )
const between = (first: number, last: number): ActivityCoverage => ({
  firstActivityDate: shiftDateKey(TODAY, -first),
  lastActivityDate: shiftDateKey(TODAY, -last),
})
/**
 * A known but empty history, which leads to 'empty'; a null coverage means the history isn't known
 * and leads to 'unknown'.
 */
const nothing: ActivityCoverage = { firstActivityDate: null, lastActivityDate: null }

function noteFor(runs: number[], coverage: ActivityCoverage | null, offers: Partial<StatusOffers> = {}) {
  const activities = runs.map(runAt)
  const facts = coverageFacts(activities, TODAY)
  const all = { garminBound: false, offerDeviceLink: true, offerImportLink: true, ...offers }
  const state = coverageState(facts, coverage, all.garminBound, TODAY)
  // Without coverage the first date is undefined, and the earliest loaded run takes its place.
  const readyDate = statusReadyDate(activities, coverage?.firstActivityDate, TODAY)
  const copy = statusFallbackCopy(state, { facts, coverage, readyDate, today: TODAY, ...all })
  // Joining the parts drops their links, so only the wording is compared. States without a guide
  // leave `offersGuide` undefined, hence the Boolean.
  return [state, copy.title, copy.detail.map(({ text }) => text).join(''), Boolean(copy.offersGuide)]
}

const garmin = { garminBound: true, offerDeviceLink: false }

// Each row holds the runs, the coverage, the changed offers and the expected state, title, detail
// and guide flag. The four-week window starts on 26 November, so in the row with runs 28 and 27
// days ago only the second counts: 3 runs, 12.3 km. Days 27 and 9 make two baseline days, which
// drops the clause about too few records.
test.each([
  [[], nothing, {}, ['empty', '暂无训练记录', '连上手表，或导入旧记录，即可显示。', false]],
  [[], nothing, garmin, ['empty', '暂无训练记录', '佳明已绑定，新训练会自动同步；旧记录需手动导入。', true]],
  [
    [],
    nothing,
    { offerDeviceLink: false },
    ['empty', '暂无训练记录', '手表已绑定，新训练会自动同步，也可导入旧记录。', false],
  ],
  [
    [],
    null,
    { offerImportLink: false },
    ['unknown', '暂无训练状态', '再练几次或同步设备后，即可显示。', false],
  ],
  [
    [],
    between(300, 40),
    {},
    ['lapsed', '上次训练是 11 月 13 日，已经 40 天没练了', '恢复训练约两周后即可算出状态。', false],
  ],
  [
    [10, 8, 1],
    between(10, 1),
    {},
    [
      'new',
      '12 月 13 日以来练了 3 次，一共 12.3 公里',
      '记录从 12 月 13 日开始，12 月 27 日就能算出训练状态。连上手表后跑完自动同步。',
      false,
    ],
  ],
  [
    [10, 8, 1],
    between(10, 1),
    garmin,
    [
      'history-missing',
      '12 月 13 日以来练了 3 次，一共 12.3 公里',
      '绑定佳明之前的训练这里看不到。照现在的记录，12 月 27 日就能算出训练状态；导入旧记录可按完整数据计算。',
      true,
    ],
  ],
  [
    [2],
    between(200, 2),
    {},
    ['sparse', '近 4 周练了 1 次，一共 4.1 公里', '前三周记录太少，暂无法计算训练状态。', false],
  ],
  [
    [28, 27, 9, 2],
    between(200, 2),
    {},
    ['sparse', '近 4 周练了 3 次，一共 12.3 公里', '暂无法计算训练状态。', false],
  ],
  [
    [2],
    null,
    {},
    ['unknown', '近 4 周有 1 次训练记录，一共 4.1 公里', '连上手表，或导入旧记录，即可算出状态。', false],
  ],
] as const)(
  'a runner whose runs were %j days ago is told why there is no score: $3',
  (runs, coverage, offers, note) => {
    expect(noteFor([...runs], coverage, offers)).toEqual(note)
  },
)

test('the first score is due a fortnight after the first day of training, or a week after the second if that is later', () => {
  const readyAfter = (...daysAgo: number[]) => statusReadyDate(daysAgo.map(runAt), null, TODAY)
  // Runs on 20 and 22 December give 3 January (first + 14) and 29 December (second + 7); the later
  // date wins.
  expect(readyAfter(3, 1)).toBe('2027-01-03')
  expect(readyAfter(12, 1)).toBe('2026-12-29')
  // Both dates, 7 and 10 December, have passed, so nothing is predicted.
  expect(readyAfter(30, 20)).toBeNull()
  expect(readyAfter(3)).toBeNull()
})

test('a date has its year if that isn’t the current one, and the latest activity is described in a sentence', () => {
  // The year depends on the calendar year, not on the distance: these dates are three days apart.
  expect(coverageDateText('2025-12-30', '2026-01-02')).toBe('2025 年 12 月 30 日')
  const named = (daysAgo: number, name: string) => {
    const { trainResult } = runAt(daysAgo)
    return latestActivityLine({ trainResult: { ...trainResult, name } }, TODAY)
  }
  // The blank name is trimmed away, which selects the sentence without a name.
  expect([named(0, '晨跑'), named(1, ' '), named(2, '晨跑')]).toEqual([
    '上次是今天的晨跑',
    '上次训练是昨天',
    '上次是 12 月 21 日的晨跑',
  ])
})

test('a hint says why a score is rough, and offers an import if the records begin less than four weeks ago', () => {
  const hint = (
    first: DateKey | null,
    offersImport: boolean,
    level: string | null,
    isWearableMissing = false,
  ) =>
    calibrationHint(
      { firstActivityDate: first },
      offersImport,
      { confidenceLevel: level, isWearableMissing },
      TODAY,
    )
      ?.map(({ text }) => text)
      .join('')
  // 3 December plus 28 days is 31 December, still ahead, so calibration is the reason given.
  expect(hint('2026-12-03', true, null)).toBe(
    '训练状态还在校准：只看得到 12 月 3 日以来的记录，12 月 31 日满四周以后更准。旧记录可导入进来。',
  )
  // Records from 2020 are long settled, so only the confidence level and the missing watch data
  // decide.
  expect(hint('2020-01-01', true, 'LOW', true)).toBe('近期缺少穿戴或训练记录')
  expect(hint('2020-01-01', true, 'LOW')).toBe('近期有效记录偏少')
  expect(hint('2020-01-01', true, 'HIGH')).toBeUndefined()
})
