/*
 * The first group checks the projected daily loads, the second the plans built on them: which set
 * is offered, which plan is recommended and what the texts say. Both start from one request, and
 * each test overrides only the fields it is about.
 */
import { describe, expect, test } from 'vitest'
import { projectTrainingLoad } from './load-projection'
import { freshnessLabel, planTaper, type TaperRequest } from './taper'

/**
 * 1 March 2026 is a Sunday, so the first projected day is a Monday with a load of 60. Today's form
 * is 60 − 75 = −15.
 */
const request: TaperRequest = {
  history: [
    { ctl: 40, atl: 40 },
    { ctl: 60, atl: 75 },
  ],
  weekly: [60, 100, 70, 110, 0, 80, 160],
  todayIso: '2026-03-01',
  horizonDays: 20,
  ctlDays: 42,
  atlDays: 7,
  raceLabel: '比赛日 3月21日',
  hasRaceDate: true,
  injury: null,
  eventSpectrum: null,
}

/** Averaged over a single day, fitness is that day's load. */
const loadsOf = (horizonDays: number, cutPercent: number, startDays: number, window: 'head' | 'tail') =>
  projectTrainingLoad(
    { ...request, weekly: Array(7).fill(100), horizonDays, ctlDays: 0.5, atlDays: 1 },
    { cutPercent, startDays, window },
  ).map(({ ctl }) => Math.round(ctl))

describe('the projected load', () => {
  // In the first case the cut starts with 9 days remaining: (10 − 9) / 5 of 45% is 9%, which
  // leaves 91. It is complete with 5 days remaining, at 55. In the second, a taper longer than the
  // time left has already passed its growing phase on the first day.
  test.each([
    [
      'the cut of a taper grows over the first half of its days',
      12,
      45,
      10,
      'tail',
      [100, 100, 91, 82, 73, 64, ...Array(6).fill(55)],
    ],
    ['with the race in two days, a taper of three days has its full cut at once', 2, 35, 3, 'tail', [65, 65]],
    ['an increase only applies to the first days', 4, -12, 3, 'head', [112, 112, 112, 100]],
    ['a cut on the first days leaves at least a fifth of the load', 2, 95, 1, 'head', [20, 100]],
    ['at least one day is projected', 0, 0, 0, 'tail', [100]],
  ] as const)('%s', (_, horizon, cut, days, window, loads) => {
    expect(loadsOf(horizon, cut, days, window)).toEqual(loads)
  })

  test('each day has the usual load of its weekday, starting from today’s state', () => {
    const [monday, tuesday] = projectTrainingLoad(request)
    // Monday's load of 60 equals today's fitness, which therefore doesn't move.
    expect(monday!.ctl).toBeCloseTo(60)
    expect(monday!.tsb).toBeCloseTo(monday!.ctl - monday!.atl)
    expect(tuesday!.atl).toBeCloseTo(monday!.atl + (100 - monday!.atl) / 7)
  })
})

describe('the three plans', () => {
  // The recommended key comes first, then the plans in the order shown.
  const keysAndTags = (changes: Partial<TaperRequest>) => {
    const { options, recommendedKey } = planTaper({ ...request, ...changes })
    return [recommendedKey, ...options.map(({ name, tag }) => `${name} ${tag}`)]
  }
  const track = { eventSpectrum: 'track_middle', horizonDays: 10 }
  const injury = { active: true }

  // The last plan's name and tag tell the sets apart, because keys such as `aggressive` occur in
  // more than one. An injury rules out the track set even for a track event. The case without a
  // race has an empty week, so fatigue fades, the form ends high and nothing speaks for a recovery
  // week.
  test.each<[string, Partial<TaperRequest>, recommended: string, last: string]>([
    ['before a race', {}, 'standard', '彻底排疲劳 近期腿沉时选'],
    ['before a race on the track', track, 'standard', '保守防拉伤 后群发紧时选'],
    [
      'with an injury before a race on the track',
      { ...track, injury },
      'aggressive',
      '彻底排疲劳 伤病恢复推荐',
    ],
    [
      'without a race',
      { hasRaceDate: false, weekly: [], horizonDays: 21 },
      'maintain',
      '小幅上量推进 余量充足时选',
    ],
    [
      'with an injury and without a race',
      { hasRaceDate: false, injury },
      'recovery',
      '轻量维持观察 恢复期降负荷',
    ],
  ])('include one that is recommended to a runner %s', (_, changes, recommended, last) => {
    const found = keysAndTags(changes)
    expect([found[0], found.at(-1)]).toEqual([recommended, last])
  })

  test('each have a summary with the projected form and fitness', () => {
    const [, standard] = planTaper(request).options
    expect(standard!.summary).toMatch(
      /^赛前最后 14 天负荷降至 55%，比赛日 3月21日状态 \+\d+（体能留存 \d+%），阶梯减量约半，保持轻快感。$/,
    )
    // Today's form is 60 − 20 = +40 and can only fall here, so the summary must not say that it
    // recovers.
    const rested = { ...request, history: [{ ctl: 60, atl: 20 }], hasRaceDate: false, raceLabel: '20 天后' }
    const [recovery, maintain, build] = planTaper(rested).options
    expect(recovery!.summary).toContain('20 天后状态为 ')
    expect(build!.summary).toMatch(/体能(升至 1\d\d|为 \d\d)%/)
    // A cut of 0 multiplies each load by 1 and must give exactly the unchanged projection.
    expect(maintain!.points).toEqual(planTaper(rested).keep)
  })

  // The last two rows differ by one per cent of fitness: 93 is the lowest value that still counts
  // as ready to race fast.
  test.each([
    [-1, 100, '仍带疲劳 · 减量少'],
    [26, 100, '极度轻快 · 防发空'],
    [10, 93, '腿感轻快 · 宜冲成绩'],
    [10, 92, '腿感偏稳 · 底子足'],
  ])('a form of %d with %d per cent of the fitness is described as %s', (tsb, kept, label) => {
    expect(freshnessLabel(tsb, kept).label).toBe(label)
  })
})
