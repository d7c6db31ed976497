/*
 * Checks which zone a pace falls into, when intensities may be coloured, how the band between the
 * thresholds is split, and how the threshold state is put together from two records. Many cases
 * spread one complete profile and change a single field, so that the field explains the result.
 */
import { describe, expect, it } from 'vitest'
import {
  anchorsOrdered,
  intensityColoursUsable,
  normalizeThresholdState,
  paceZoneOf,
  readPaceAnchors,
  splitThresholdBand,
  zoneIntensityClass,
} from './anchors'

/**
 * Fewer seconds are faster. The speed-endurance pace lies between 200 and 260, so it is the limit
 * of Z7, and the confidence is just high enough for colours.
 */
const profile = {
  lt1_pace_sec_per_km: 330,
  lt2_pace_sec_per_km: 300,
  critical_speed_pace_sec_per_km: 280,
  mas_pace_sec_per_km: 260,
  short_speed_pace_sec_per_km: 200,
  speed_endurance_pace_sec_per_km: 230,
  profile_confidence: 0.5,
}

describe('the zone of a pace', () => {
  // A limit belongs to its own zone: 230 is Z7, 231 is Z6. With a threshold of 300, Z2 ends at 300
  // × 1.29 = 387 and Z1 at about 545.5, so 546 has no zone.
  it.each([
    [
      'every anchor',
      profile,
      { 230: 'Z7', 231: 'Z6', 260: 'Z6', 280: 'Z5', 300: 'Z4', 330: 'Z3', 387: 'Z2', 540: 'Z1' },
    ],
    [
      'only the older threshold key',
      { threshold_pace_sec_per_km: 300 },
      { 200: 'Z4', 300.5: 'Z2', 388: 'Z1', 546: null },
    ],
    [
      'two anchors at the same pace, which belongs to the faster zone',
      { ...profile, critical_speed_pace_sec_per_km: 260 },
      { 260: 'Z6', 261: 'Z4' },
    ],
    [
      'a first threshold slower than the easy limit',
      { ...profile, lt1_pace_sec_per_km: 400 },
      { 380: 'Z2', 390: 'Z3', 401: 'Z1' },
    ],
    [
      'a sprint pace slower than the maximal aerobic speed',
      { ...profile, short_speed_pace_sec_per_km: 270 },
      { 100: 'Z6' },
    ],
    ['no usable anchor', { lt2_pace_sec_per_km: '300', mas_pace_sec_per_km: 0 }, { 300: null }],
  ])('for a runner with %s: $2', (_, given, zones) => {
    // Object keys are text and have to become numbers again. Rebuilding the whole object lets one
    // comparison show every wrong pace of a case.
    const paces = Object.keys(zones).map(Number)
    expect(Object.fromEntries(paces.map((pace) => [pace, paceZoneOf(pace, given)]))).toEqual(zones)
  })

  it.each([0, -300, NaN, null])('is unknown if the pace is %s', (pace) => {
    expect(paceZoneOf(pace, profile)).toBeNull()
  })
})

it('activation at sprint pace counts as recovery, and the training class “unknown” as unknown in any zone', () => {
  // The same zone without a training class, to show that it is the class that changes the next
  // result.
  expect(zoneIntensityClass('Z7')).toBe('sprint')
  expect(zoneIntensityClass('Z7', 'activation')).toBe('recovery')
  expect(zoneIntensityClass('Z3', 'unknown')).toBe('unknown')
})

// 330.4 and 300.5 round to 330 and 301, whose middle is 315.5, cut to 315. In the second case 306
// and 301 are 5 seconds apart, one too few. In the third the thresholds are in the wrong order.
it.each([
  [330.4, 300.5, { aerobic: { slow: 330, fast: 316 }, anaerobic: { slow: 315, fast: 301 } }],
  [306, 300.6, null],
  [300, 330, null],
])('splitting the band between thresholds at %s and %s s/km gives %j', (lt1, lt2, bands) => {
  const anchors = readPaceAnchors({ lt1_pace_sec_per_km: lt1, lt2_pace_sec_per_km: lt2 })
  expect(splitThresholdBand(anchors)).toEqual(bands)
})

it('intensities are coloured only if the runner’s anchors are trustworthy and in order', () => {
  // The first threshold, at 290, is now faster than the second, at 300.
  const outOfOrder = { ...profile, lt1_pace_sec_per_km: 290 }
  expect(anchorsOrdered(profile)).toBe(true)
  expect(anchorsOrdered(outOfOrder)).toBe(false)
  expect(intensityColoursUsable(profile)).toBe(true)
  expect(intensityColoursUsable(outOfOrder)).toBe(false)
  // The confidence of the threshold anchor takes precedence over the 0.5 of the profile.
  expect(intensityColoursUsable({ ...profile, threshold_anchor: { confidence: 0.49 } })).toBe(false)
  // Full confidence isn't enough here: a speed-endurance pace alone doesn't count as an anchor.
  expect(intensityColoursUsable({ profile_confidence: 1, speed_endurance_pace_sec_per_km: 200 })).toBe(false)
})

describe('the threshold state', () => {
  it('combines both records that the service sends, and adds labels', () => {
    // The records mix both spellings of keys. The band arrives in reverse and has to be sorted;
    // its ends then give the lower and upper pace, and half of its 20 seconds the uncertainty. For
    // the wording, the mirror wins over the capability record.
    const state = normalizeThresholdState({
      capability_state: {
        lt2_pace_sec_per_km: 310,
        lt2BandSecPerKm: [320, 300],
        uncertainty_status: ' Moderate ',
        evidence_gap_fact: '旧的说法',
      },
      stateMirror: { evidence_gap_fact: ' 近 6 周没有匀速长跑 ', n_eff: 4 },
    })
    expect(state).toMatchObject({
      hasAnchor: true,
      lt2PaceSecPerKm: 310,
      lt2BandSecPerKm: [300, 320],
      lt2LowerSecPerKm: 300,
      lt2UpperSecPerKm: 320,
      uncertaintyHalfWidthSec: 10,
      nEff: 4,
      uncertaintyStatus: 'moderate',
      uncertaintyStatusLabel: '基本有数',
      evidenceGapFact: '近 6 周没有匀速长跑',
    })
  })

  it('has no anchor if the service withdrew it or sent it as text, but keeps the rest', () => {
    // `constructor` is a property that plain objects inherit, so looking the status up in the
    // table of labels without a check would find something.
    const withdrawn = {
      has_anchor: false,
      lt2_pace_sec_per_km: 300,
      n_eff: 2,
      uncertainty_status: 'constructor',
    }
    expect(normalizeThresholdState({ capabilityState: withdrawn })).toMatchObject({
      hasAnchor: false,
      lt2PaceSecPerKm: null,
      nEff: 2,
      uncertaintyStatusLabel: '摸底中',
    })
    // The text in the first record hides the valid number in the second: the search stops at the
    // first value present and doesn't look for a usable one.
    const wrong = {
      capability_state: { lt2_pace_sec_per_km: '300' },
      state_mirror: { lt2_pace_sec_per_km: 300 },
    }
    expect(normalizeThresholdState(wrong)).toMatchObject({ hasAnchor: false, lt2PaceSecPerKm: null })
    expect(normalizeThresholdState({ capability_state: [] })).toBeNull()
  })
})
