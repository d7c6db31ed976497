/*
 * Checks the goals, tags, advice and warnings that `capabilityDecision` derives from a race, a
 * runner and a profile. The races and the runner are shared constants, and the cases vary mainly
 * the days to the race, the sprint times and the training. Exact texts are compared, so a change
 * of wording in the tiers, the verdicts or the injury mode fails here too.
 */
import { describe, expect, test } from 'vitest'
import { capabilityDecision } from './goal-tiers'
import type { CapabilityProfileContext } from './profile-context'
import type { CapabilityRace } from './race'

const tenKm: CapabilityRace = { label: '10公里', meters: 10_000 }
/**
 * The curve isn't used for this race: its own 58.3 s is the prediction, because the model is
 * `speed_reserve`.
 */
const lap: CapabilityRace = { label: '400米', meters: 400, model: 'speed_reserve', seconds: 58.3 }
const marathon: CapabilityRace = { label: '全马', meters: 42_195 }
/**
 * Over 10 km this gives (10,000 - 200) / 4 = 2450 s, which is under an hour and so isn't slowed
 * further.
 */
const runner = { cs: 4, dPrime: 200 }
/**
 * 28 days is the last value that counts as near; 0 counts as far, so it gives the same goals as an
 * empty context.
 */
const near = (daysToRace: number) => ({ goalRace: { daysToRace } })

describe('goals are round times close to the predicted one', () => {
  test.each<[CapabilityRace, CapabilityProfileContext, targets: number[], tones: string]>([
    [tenKm, {}, [2520, 2340, 2280], 'good bad bad'],
    [tenKm, near(28), [2520, 2460, 2340], 'good good warn'],
    [tenKm, near(0), [2520, 2340, 2280], 'good bad bad'],
    [lap, {}, [58.5, 56.5, 55], 'good warn bad'],
  ])(
    'for the race %o and the context %o, the three goals are %j seconds',
    (race, context, targets, tones) => {
      const { options } = capabilityDecision(race, runner, context)
      expect(options.map(({ targetSeconds }) => targetSeconds)).toEqual(targets)
      expect(options.map(({ tone }) => tone).join(' ')).toBe(tones)
    },
  )

  test('a marathon that takes more than three hours is predicted at less than the critical speed', () => {
    // The curve gives (42,195 - 250) / 3.6 = 11,651 s. That is beyond three hours, so the full
    // factor of 1.06 applies.
    const { predictedSeconds, options } = capabilityDecision(marathon, { cs: 3.6, dPrime: 250 }, {})
    expect(predictedSeconds).toBeCloseTo(12_350.5, 0)
    expect(options.map(({ targetSeconds }) => targetSeconds)).toEqual([12_600, 12_000, 11_700])
  })

  test('a race that is shorter than dPrime still has goals', () => {
    // The predicted time is negative here, (100 - 200) / 4 = -25 s, so each goal is held at one
    // rounding step, 0.5 s.
    const { options } = capabilityDecision({ label: '100米', meters: 100 }, runner, {})
    expect(options.map(({ targetSeconds }) => targetSeconds)).toEqual([0.5, 0.5, 0.5])
  })
})

test('a goal that takes more than one season isn’t called within reach', () => {
  const tagsOf = (race: CapabilityRace) => capabilityDecision(race, runner, {}).options.map(({ tag }) => tag)
  // The second 10 km goal has the tone `bad`, which replaces its usual tag; the second 400 m goal
  // is only `warn` and keeps it.
  expect(tagsOf(tenKm)).toEqual(['现状已覆盖', '建议分两步', '建议分两步'])
  expect(tagsOf(lap)).toEqual(['现状已覆盖', '单周期够得着', '建议分两步'])
})

test('the advice for a 400 m goal depends on the best 200 m', () => {
  const tiers = (speedReserve: CapabilityProfileContext['speedReserve']) =>
    capabilityDecision(lap, runner, { speedReserve }).options.map(({ thresholdHint }) => thresholdHint)
  // The first goal is within reach, whatever the best 200 m is.
  expect(tiers({ pb200Sec: 28 })).toEqual([
    '前 200m 放松加速，后直道稳住步幅',
    '先将 200m 提至 26.7s 内，单靠耐酸难达此档',
    '先将 200m 提至 25.9s 内，单靠耐酸难达此档',
  ])
  expect(tiers({ pb200Sec: 25, fade400Sec: 6 })[1]).toBe(
    '200m 25.0s 底子够，400m 衰减 +6.0s 偏大，用 300m 耐受拉平',
  )
})

test('with too little training for a marathon, its safest goal is recommended; with an injury, the coach can be asked how to return to running instead', () => {
  // The weekly 52 km is enough for a marathon, but the longest run is under 28 km, and one
  // shortfall is sufficient for the warning.
  const enduranceBase = { weeklyAvgKm: 52, longestKm: 22 }
  const thin = capabilityDecision(marathon, runner, { enduranceBase, vdot: 52 })
  expect(thin.recommendedKey).toBe('steady')
  expect(thin.baseWarning).toBe(
    '近 8 周周均 52 公里、最长单次 22 公里，全马底座偏薄；短距跑力（VDOT 52）难顶全马后半程，建议先按稳妥档补长距离。',
  )
  // The space after the site is deliberate input: it has to be trimmed before the prompt is put
  // together.
  const hurt = capabilityDecision(marathon, runner, {
    enduranceBase,
    injury: { active: true, site: '右膝 ' },
  })
  expect(hurt.baseWarning).toBeNull()
  expect(hurt.injuryMode?.coachPrompt).toBe(
    '右膝仍在恢复期（以无痛轻松体感为准），请按恢复上限排本周试跑节奏、跑走比与停跑线。',
  )
})
