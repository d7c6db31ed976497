/*
 * Checks the texts, numbers and colours derived from a member's status: readiness, load on the
 * legs, watch metrics, check-ins, run feedback and the reasons for attention. Small builders
 * supply a healthy default, and each case overrides just the fields it is about. Ages are measured
 * from the fixed `NOW`, which is passed in explicitly, while the system clock is set to a
 * different date.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import type { ActivityFeedback } from '@/lib/api/activity-feedback'
import type {
  BodySignal,
  MechanicalEstimate,
  MemberStatus,
  OpenInjury,
  ReadinessEstimate,
  RunFeedback,
  WearableMetric,
} from '@/lib/api/status'
import { attentionReasons, attentionScore, isOnlyStale, visibleAttentionReasons } from './attention'
import { checkinNote, injuryAnswers, isCheckinStale, painColor } from './checkin'
import {
  evidenceText,
  metricValueText,
  scoreWithBandText,
  staminaConfidenceLabel,
  staminaCostText,
  wearableBandGeometry,
} from '@/training/stamina/labels'
import {
  mechanicalLoadBar,
  normalizeMechanicalLoad,
  normalizeReadiness,
  readinessBand,
  readinessLedgerText,
} from '@/training/stamina/readings'
import { feedbackSummaryParts, runFeedbackSummary } from './summaries'
import { describeWearableMetricState, healthSyncAlert } from './wearables'

// Months later than `NOW`, so a function that ignored the time it is given would show up: the
// default activity from 9 March would count as stale. Without fake timers, only the date is
// mocked.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

const NOW = Date.parse('2026-03-10T12:00:00Z')
/**
 * Fractions are allowed: 3.001 days is about 86 seconds more than three days.
 */
const daysAgo = (days: number) => new Date(NOW - days * 86_400_000).toISOString()

/**
 * The defaults give no reason for attention, since there is data from the day before. Changes are
 * spread last and replace whole fields, including arrays.
 */
const status = (changes: Partial<MemberStatus> = {}): MemberStatus => ({
  name: '林越',
  injuries: [],
  recentRuns: [],
  lastActivityAt: daysAgo(1),
  weekRuns: 0,
  weekKm: 0,
  ...changes,
})
/**
 * Neither this status nor the missing trend and pain score is a reason for attention.
 */
const injury = (changes: Partial<OpenInjury> = {}): OpenInjury => ({
  id: 1,
  bodySite: '右膝',
  status: 'NORMAL',
  ...changes,
})
const run = (changes: Partial<RunFeedback> = {}): RunFeedback => ({
  trainResultId: 1,
  date: '2026-03-09T07:00:00+08:00',
  ...changes,
})

describe('readiness', () => {
  // The stamina score is passed on the status, next to the estimate, because it is the fallback.
  const summaryOf = (readiness: ReadinessEstimate, stamina?: number) =>
    normalizeReadiness({ readiness, status: status({ stamina }) })

  it('is taken from the estimate or, without one, from the stamina score; without either it is null', () => {
    // 64.5 is rounded up, a negative half-width is discarded, and the level is trimmed and put in
    // upper case.
    expect(summaryOf({ score: 64.5, bandHalfWidth: -3, confidenceLevel: ' medium ' })).toMatchObject({
      score: 65,
      bandHalfWidth: null,
      confidenceLevel: 'MEDIUM',
    })
    expect(summaryOf({}, 70)).toMatchObject({ score: 70, fromTwoStateEngine: false })
    expect(summaryOf({})).toBeNull()
  })

  // The band is cut off at the end of the scale: 98 + 5 would be 103, so it ends at 100 and is 7
  // wide. A band without any width is still drawn 2 wide. The caption stays between 11 and 89, so
  // that 98 and 1 move inwards while 62 stays put.
  test.each([
    [62, 8, { low: 54, high: 70, width: 16, captionLeft: 62 }],
    [98, 5, { low: 93, high: 100, width: 7, captionLeft: 89 }],
    [1, 0, { low: 1, high: 1, width: 2, captionLeft: 11 }],
  ])('of %i ± %i is drawn within the scale', (score, halfWidth, band) => {
    expect(readinessBand(score, halfWidth)).toMatchObject(band)
  })

  // The leading score and the clause about the missing watch are removed, with either kind of
  // colon and wherever the clause stands, and no stray separator remains. The score in the text
  // needn't match the estimate's: the last row says 64, the estimate 72.
  test.each([
    ['72 ± 8：睡眠偏少，缺穿戴观测（仅扩把握带）', '睡眠偏少'],
    ['缺穿戴观测（仅扩把握带）；昨日间歇 -9', '昨日间歇 -9'],
    ['缺穿戴观测（仅扩把握带）', ''],
    ['64±4:昨日间歇 -9，缺穿戴观测（仅扩把握带），夜间恢复 +6', '昨日间歇 -9，夜间恢复 +6'],
  ])('with the summary “%s” has the reasons “%s”', (ledgerSummary, text) => {
    expect(readinessLedgerText(summaryOf({ score: 72, ledgerSummary, missingWearable: true }))).toBe(text)
  })
})

describe('the load on the legs', () => {
  const loadOf = (mechanical: MechanicalEstimate) => normalizeMechanicalLoad({ mechanical })

  it('can’t be above 95', () => {
    // 95 itself is valid. Values outside the range are rejected, not clamped, so no index is left.
    expect([95, 95.4, -0.1].map((index) => loadOf({ index })?.index)).toEqual([95, undefined, undefined])
    // Percentages are of 95, not 100: 90 / 95 is 94.74%. The band would run from 80 to 100 but
    // ends at 95, so it starts at 84.21% and is 15 / 95 = 15.79% wide.
    expect(mechanicalLoadBar(90, 10)).toEqual({
      fillPct: 94.74,
      bandLeftPct: 84.21,
      bandWidthPct: 15.79,
      low: 80,
      high: 95,
    })
  })

  it('names an injury only to those who may know of it', () => {
    const painLinkage = { siteLabel: ' 右膝 ', summary: '' }
    // Without an explicit grant the whole link to the injury is withheld.
    expect(loadOf({ index: 40, painLinkage })?.painLinkage).toBeNull()
    expect(loadOf({ index: 40, painLinkage, painAccessGranted: true })?.painLinkage?.siteLabel).toBe('右膝')
  })

  it('lists each reason once', () => {
    // Blanks and values that aren't strings are dropped. Trimming comes before the comparison,
    // which makes the last entry a duplicate. A list that isn't an array becomes an empty one.
    const drivers = ['FAST_PACE', ' ', 3, 'SESSION_PEAK', 'FAST_PACE ']
    expect(loadOf({ index: 40, drivers, missingSignals: 'x' })).toMatchObject({
      drivers: ['FAST_PACE', 'SESSION_PEAK'],
      missingSignals: [],
    })
  })
})

describe('a metric from a watch', () => {
  const metric = (changes: Partial<WearableMetric> = {}): WearableMetric => ({
    key: 'hrv',
    label: 'HRV',
    unit: 'ms',
    state: 'IN_RANGE',
    low: 40,
    high: 60,
    latest: 50,
    providers: ['COROS'],
    ...changes,
  })
  // The key matters as well as the label: sleep is compared as less or more, other metrics as low
  // or high.
  const sleep = { key: 'sleep', label: '睡眠', unit: '小时', low: 6.8, high: 7.94 }

  // Rows with missing data show the fallbacks: without limits the brackets disappear, without a
  // count of days left it is 14, and an unknown provider appears under its code. An unknown state
  // has no text at all, so a state added by the service can't produce a wrong one.
  test.each<[Partial<WearableMetric>, string, string | undefined]>([
    [{ state: 'BELOW' }, '你', '比你平时低（平时 40–60 ms）'],
    [{ state: 'ABOVE', ...sleep }, '他', '比他平时多（平时 6.8–7.9 小时）'],
    [{ state: 'ABOVE', low: null, high: null, latest: null }, '他', '比他平时高'],
    [{ state: 'NO_DEVICE' }, '你', '还没连手表，看不到这一项'],
    [{ state: 'NO_DEVICE' }, '他', '他还没连手表，看不到这一项'],
    [{ state: 'NOT_RECORDED', devicesWithout: ['HUAWEI', 'NEW'] }, '你', '你的华为运动健康、NEW设备不记 HRV'],
    [{ state: 'CALIBRATING' }, '你', '还在摸底：再记 14 天就能和你平时比'],
    [{ state: 'STALE', latestDate: '2026-03-07' }, '你', '最近三天没有新数据，最近一次是 3/7'],
    [{ state: 'MISSING_FROM_SOURCE' }, '你', '已连设备在同步其他数据，但一直没有 HRV'],
    [
      { state: 'MISSING_FROM_SOURCE', devicesWithout: ['APPLE_HEALTH', 'GARMIN'], ...sleep },
      '他',
      'Apple 健康里没有睡眠数据，或者没有授权 Strivon 读取；佳明在同步别的数据，但一直没有睡眠',
    ],
    [{ state: 'NEW' }, '你', undefined],
  ])('with %j is described for %s as %s', (changes, subject, text) => {
    expect(describeWearableMetricState(metric(changes), subject)).toBe(text)
  })

  it('is drawn on a scale whose middle third is the usual range', () => {
    // With 40–60 as the middle third the scale runs from 20 to 80, which puts 50 in the centre.
    const usual = wearableBandGeometry(metric())!
    expect([usual.bandLeft, usual.bandWidth, usual.dot].map(Math.round)).toEqual([33, 33, 50])
    // 100 lies beyond the scale's end at 80, so the dot stops at the edge.
    expect(wearableBandGeometry(metric({ latest: 100 }))?.dot).toBe(100)
    // A range of zero width can't be divided by; the dot goes to the middle.
    expect(wearableBandGeometry(metric({ low: 0, high: 0, latest: 0 }))?.dot).toBe(50)
    expect(wearableBandGeometry(metric({ state: 'CALIBRATING' }))).toBeNull()
  })

  it('is shown with its source, date and unit', () => {
    const signal: BodySignal = {
      key: 'a',
      metric: 'hrv',
      text: '',
      provider: 'COROS',
      evidence: [{ date: '2026-03-07', value: 40.6 }],
    }
    // The unit and the rounding come from the metric whose key equals the signal's `metric`.
    // Without that metric the raw value is shown, as the next line expects.
    expect(evidenceText(signal, [metric()])).toBe('高驰 · 3/7 41 ms')
    expect(evidenceText(signal, [])).toBe('高驰 · 3/7 40.6')
    expect(metricValueText(metric(sleep), 7.25)).toBe('7.3 小时')
    // A missing half-width leaves just the score, but a missing score leaves nothing, even with a
    // half-width.
    expect([scoreWithBandText(72.4, 6.5), scoreWithBandText(72.4), scoreWithBandText(null, 3)]).toEqual([
      '72 ± 7',
      '72',
      '',
    ])
    // A cost is shown as a loss, hence the minus sign. Small costs aren't rounded to zero, whole
    // numbers get no decimals, and a negative cost has no text.
    expect([0.04, 3.26, 3, 0, -1].map(staminaCostText)).toEqual(['-<0.1%', '-3.3%', '-3%', '0%', null])
    expect([' medium ', 'NEW', 3].map(staminaConfidenceLabel)).toEqual(['把握适中', '', ''])
  })

  it('needs the runner to renew an expired authorisation, but nothing from them during the first sync', () => {
    // Only `action` is compared, so the wording of the alerts can change freely.
    expect(healthSyncAlert({ provider: 'COROS', state: 'REAUTH_NEEDED' })?.action).toBe(true)
    expect(healthSyncAlert({ provider: 'COROS', state: 'FIRST_SYNC_PENDING' })?.action).toBe(false)
    expect(healthSyncAlert({ provider: 'COROS', state: 'OK' })).toBeNull()
  })
})

describe('a check-in', () => {
  test.each([
    [['肌肉紧绷', '睡眠充足'], ' 昨晚加班 ', '肌肉紧绷、睡眠充足；昨晚加班'],
    [['天气闷热'], ' ', '天气闷热'],
    [[], '', null],
  ])('with %j and "%s" has the note %s', (scenes, words, note) => {
    expect(checkinNote(scenes, words)).toBe(note)
  })

  it('has a note of at most 200 characters', () => {
    // Scene, separator and words come to 4 + 1 + 200 = 205 characters before the cut.
    expect(checkinNote(['双腿轻快'], '字'.repeat(200))).toHaveLength(200)
  })

  it('contains only the injuries with an answer, and a score of 0 is an answer', () => {
    const injuries = [injury({ id: 1 }), injury({ id: 2 }), injury({ id: 3 })]
    // Injury 1 has no entry and injury 2 an entry without answers; both are left out.
    const answers = { 2: { painScore: null, trend: null }, 3: { painScore: 0, trend: null } }
    expect(injuryAnswers(injuries, answers)).toEqual([{ injuryId: 3, painScore: 0, trend: null }])
  })

  it('counts for three days', () => {
    const at = (days: number) => ({ overall: 'OK' as const, at: daysAgo(days) })
    const now = new Date(NOW)
    expect([at(3), at(3.001), null].map((checkin) => isCheckinStale(checkin, now))).toEqual([
      false,
      true,
      true,
    ])
  })

  it('colours pain from green to red, in steps if the browser can’t mix colours', () => {
    // 3 × 20 = 60% ochre, mixed into green.
    expect(painColor(3, true)).toMatch(/warning-foreground\) 60%, var\(--success/)
    expect(painColor(12, true)).toBe(painColor(10, true))
    // The last green score and the first of each following step.
    expect([3, 4, 7].map((score) => painColor(score, false))).toEqual([
      'var(--success-foreground)',
      'var(--warning-foreground)',
      'var(--destructive-foreground)',
    ])
  })
})

// An unanswered question about pain stays silent, whereas "no" is mentioned. An effort of 0 is
// shown, and an empty list of places gets a general wording.
test.each<[Partial<RunFeedback>, string]>([
  [{}, ''],
  [{ painPresent: false }, '不疼'],
  [{ painPresent: true, painLocations: [], painSeverity: 2 }, '有地方疼（2/3）'],
  [
    { completionFeeling: 'HARD', perceivedEffort: 0, painPresent: true, painLocations: ['右膝', '左踝'] },
    '较吃力 · 用力 0/10 · 右膝、左踝疼',
  ],
])('the feedback %j on a run is summed up as "%s"', (answers, text) => {
  expect(runFeedbackSummary(run(answers))).toBe(text)
})

test('the run’s own page shows the feedback in full', () => {
  const feedback: ActivityFeedback = {
    completionFeeling: 'OK',
    perceivedEffort: 6,
    painPresent: true,
    painKind: 'SORE',
    painSeverity: 1,
    painLocations: ['右膝'],
    painImpact: 'NONE',
    illnessPresent: false,
    note: ' ',
  }
  // An impact of `NONE` and a blank note leave no trace, while the answer that there was no
  // illness is stated.
  expect(feedbackSummaryParts(feedback)).toEqual([
    '正常完成',
    '体感 6 吃力',
    '疼：右膝 酸痛 轻微',
    '没有不适',
  ])
})

describe('why a team mate needs attention', () => {
  // The cases sit on the boundaries: pain of 6 against 7, a painful third run that no longer
  // counts, and exactly 14 days of silence, which needs one more moment to be stale.
  test.each<[string, Partial<MemberStatus>, string[], number]>([
    [
      'an injury that stops all training is one reason, even if it also gets worse',
      { injuries: [injury({ status: 'STOPPED', trend: 'WORSE' })] },
      ['停练 · 右膝'],
      100,
    ],
    [
      'a pain score is a reason from 7 on',
      { injuries: [injury({ painScore: 7 }), injury({ painScore: 6 })] },
      ['右膝疼痛 7 分'],
      100,
    ],
    [
      'feedback is a reason only on the last two runs',
      { recentRuns: [run({ illnessPresent: true }), run(), run({ painPresent: true })] },
      ['最近跑完报了不舒服'],
      10,
    ],
    ['there is no reason if nothing was reported', {}, [], 0],
    ['exactly two weeks without data are no reason yet', { lastActivityAt: daysAgo(14) }, [], 0],
    ['no data at all is the least urgent reason', { lastActivityAt: null }, ['两周没有任何数据'], 1],
  ])('%s', (_, changes, reasons, score) => {
    expect(attentionReasons(status(changes), NOW)).toEqual(reasons)
    expect(attentionScore(status(changes), NOW)).toBe(score)
  })

  it('a check-in that reports an injury counts until the next check-in', () => {
    const said = (days: number) => ({ checkin: { overall: 'HURT' as const, at: daysAgo(days) } })
    // A run after the check-in that reports no pain doesn't cancel the reported injury.
    const ranSince = { recentRuns: [run({ date: daysAgo(3) })] }
    const hurt = [said(2), said(20), { ...said(4), ...ranSince }].map(status)
    expect(hurt.map((member) => visibleAttentionReasons(member, NOW))).toEqual(
      hurt.map(() => ['打卡说有伤在身']),
    )
  })

  it('isn’t only missing data if an injury is known', () => {
    const silent = status({ lastActivityAt: null })
    // The check-in is itself over two weeks old, so this member has both reasons, and the stale
    // one is not the only one.
    const hurt = { ...silent, checkin: { overall: 'HURT' as const, at: daysAgo(20) } }
    // The last member has no reason at all, which isn't the same as being only stale.
    expect([silent, hurt, status()].map((member) => isOnlyStale(member, NOW))).toEqual([true, false, false])
  })
})
