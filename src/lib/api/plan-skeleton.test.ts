/*
 * Checks that `parsePlanSkeleton` gives up only without a list of weeks, and otherwise replaces or
 * drops each bad value by itself.
 */
import { expect, test } from 'vitest'
import { parsePlanSkeleton } from './plan-skeleton'

test('a plan without weeks is refused; other invalid fields are ignored', () => {
  // `weeks` must be an array; a single week as a record isn't wrapped into one.
  expect(parsePlanSkeleton({ weeks: { week: 1 } })).toBeNull()
  expect(parsePlanSkeleton('no plan')).toBeNull()
  const plan = parsePlanSkeleton(
    JSON.stringify({
      plan_skeleton: [{ week: 1, days: [] }],
      goalWeeks: 0,
      targetPaceSecPerKm: 0,
      raceDate: 20260101,
      raceModel: { segments: 'none' },
      paceAnchor: { tier: 'unknown' },
      paceBandTable: [
        { key: 'Z2', name: '有氧', fast: '5:00', slow: 330 },
        { zone: 'Z3', label: '阈值', paceText: '4:10', fast_sec_per_km: 248, slowSecPerKm: 254 },
        { name: '没有键' },
        null,
      ],
      planNotes: [
        { code: ' x ', text: ' y ' },
        { code: 'z', text: '' },
      ],
    }),
  )
  // `raceDate` as a number and a target pace of 0 are left out, not set to null. In the first
  // band, `fast` is null because '5:00' is text, while 330 stays; the second takes its key from
  // `zone`.
  expect(plan).toEqual({
    weeks: [{ week: 1, days: [] }],
    goal: null,
    goalWeeks: null,
    raceModel: null,
    paceAnchor: null,
    paceBandTable: [
      { key: 'Z2', zone: 'Z2', name: '有氧', fast: null, slow: 330, text: '' },
      { key: 'Z3', zone: 'Z3', name: '阈值', fast: 248, slow: 254, text: '4:10' },
    ],
    planNotes: [{ code: 'x', text: 'y', week: null, date: null, editable: false }],
    referencedCases: [],
    adjustments: [],
  })
})
