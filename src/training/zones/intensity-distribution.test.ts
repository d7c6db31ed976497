/*
 * Pins down how the sessions of a training plan become display data: shares of distance by
 * intensity, zones and strength categories, pace bands, and notes on training load. Many cases
 * give a session several conflicting fields, so that the expected value settles which one wins.
 */
import { describe, expect, it } from 'vitest'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import {
  dominantSessionZone,
  loadStatusNote,
  mixedSportsNote,
  paceBandRows,
  parsePaceRange,
  planIntensityDistribution,
  planStrengthCategoryCounts,
  strengthSessionCategories,
  strengthSessionCategory,
  zoneFromText,
} from './intensity-distribution'

const day = (date: string, ...sessions: AiPlanSession[]) => ({ date, sessions })

describe('the intensity of a plan', () => {
  const race = day('2026-04-05T00:00:00', { zone: 'Z6', distanceKm: 85 })
  // The second session counts by its segments, not by its own 99 km in Z1, and the 7 km without a
  // zone are left out: 10 + 1.1 + 2 × 1.1 + 1.7 = 15 km.
  const training = day(
    '2026-03-10',
    { zone: 'Z2', distanceKm: 10 },
    {
      zone: 'Z1',
      distanceKm: 99,
      segments: [
        { zone: 'Z3', distanceKm: 1.1 },
        { zone: 'Z4', distanceKm: 1.1, repeat: 2 },
        { zone: 'Z5', distanceKm: 1.7 },
      ],
    },
    { distanceKm: 7 },
  )

  it('is given in whole per cent that add up to 100, without the race', () => {
    const shares = (raceDate?: string) =>
      planIntensityDistribution([{ days: [training] }, { days: [race] }], raceDate).map(({ label, pct }) => [
        label,
        pct,
      ])
    // Of the 15 km, Z2 has 10 (66.7%), Z3 and Z4 together 3.3 (22%) and Z5 1.7 (11.3%). The race
    // is recognised although its date carries a time of day.
    expect(shares('2026-04-05')).toEqual([
      ['有氧', 67],
      ['阈值', 22],
      ['最大摄氧量', 11],
    ])
    // With no race date given, the 85 km of the race count as well and bring the total to 100 km.
    expect(shares()).toEqual([
      ['有氧', 10],
      ['阈值', 3],
      ['最大摄氧量', 2],
      ['高强度', 85],
    ])
    expect(planIntensityDistribution([{ days: [day('2026-03-10', {})] }])).toEqual([])
  })

  // A sprint outranks the tempo run named in the same text, and `vo2` alone gives no zone.
  it.each([
    ['节奏跑加冲刺', 'Z7'],
    ['短间歇', 'Z6'],
    ['vo2 间歇', 'Z5'],
    ['vo2', null],
    ['轻松跑', 'Z2'],
    ['热身', 'Z1'],
    [null, null],
  ])('can be read from a session’s text: %j gives %s', (text, zone) => {
    expect(zoneFromText(text)).toBe(zone)
  })

  it('depends on each session’s own zone, else on its hardest part, else on its text', () => {
    // Zones are accepted in lower case and returned in upper case; `rest` isn't a zone and must
    // not affect the hardest part.
    const segments = [{ zone: 'z2' }, { zone: 'Z5' }, { zone: 'rest' }]
    expect(dominantSessionZone({ zone: 'z3', segments })).toBe('Z3')
    expect(dominantSessionZone({ segments, purpose: '冲刺' })).toBe('Z5')
    expect(dominantSessionZone({ purpose: '冲刺' })).toBe('Z7')
  })
})

describe('strength and conditioning', () => {
  // The conflicting fields fix the precedence: a technique role beats the strength activity type,
  // that type beats `auxType`, `auxType` beats the purpose, and a Tabata format beats
  // `conditioningKind`.
  it.each<[AiPlanSession, string | null]>([
    [{ sessionRole: 'TECHNIQUE', activityType: 'STRENGTH' }, '技术'],
    [{ activityType: 'STRENGTH', sessionRole: 'SUPPORT', auxType: 'core' }, '力量'],
    [{ auxType: 'Core', purpose: '灵活性' }, '核心'],
    [{ conditioningKind: 'core', format: 'Tabata' }, '代谢循环'],
    [{ purpose: 'Plyo 跳箱' }, '增强式'],
    [{ purpose: '长距离' }, null],
  ])('in the session %j has the category %s', (session, category) => {
    expect(strengthSessionCategory(session)).toBe(category)
  })

  it('is counted by category and week', () => {
    // The last segment has a category but isn't of the kind `technique`, so it adds nothing.
    const drills: AiPlanSession = {
      segments: [
        { kind: 'technique', auxType: 'SSC' },
        { kind: 'technique', category: '核心稳定' },
        { kind: 'technique', category: '跑姿' },
        { zone: 'Z2', category: '柔韧' },
      ],
    }
    expect(strengthSessionCategories(drills)).toEqual(['增强式', '核心', '技术'])
    const core: AiPlanSession = { auxType: 'core' }
    const weeks = [
      { week: 2, days: [day('2026-03-10', core, drills)] },
      { week: 1, days: [day('2026-03-03', core)] },
    ]
    // Core work counts three times: the plain session in each week and one drill segment in week
    // 2. Week 2 is still listed once, and week numbers ascend although the input starts with week
    // 2.
    expect(planStrengthCategoryCounts(weeks)).toEqual([
      { kind: '核心', count: 3, weekNumbers: [1, 2] },
      { kind: '增强式', count: 1, weekNumbers: [2] },
      { kind: '技术', count: 1, weekNumbers: [2] },
    ])
  })
})

it('the pace bands of a plan are listed from slow to fast', () => {
  // Values are in seconds, so `fast` is the smaller number. "Faster than 4:30" sets just the slow
  // limit, 270, and a range written slow to fast is put in order.
  expect([parsePaceRange('快于 4:30'), parsePaceRange('慢于 6:00'), parsePaceRange('4:50–4:30')]).toEqual([
    { fast: null, slow: 270 },
    { fast: 360, slow: null },
    { fast: 270, slow: 290 },
  ])
  // The band with an unreadable range is dropped. With `hasRange` false the text is blanked, but
  // the limits are still parsed and used for sorting.
  const bands = [
    { label: '间歇', paceRange: '4:00-4:10', hasRange: true, color: 'red' },
    { label: '休息', paceRange: '随意' },
    { paceRange: '5:40-6:00', hasRange: false, color: 'green' },
  ]
  expect(paceBandRows(bands)).toEqual([
    { label: '未命名档位', seconds: 360, range: '', color: 'green', fast: 340, slow: 360 },
    { label: '间歇', seconds: 250, range: '4:00-4:10', color: 'red', fast: 240, slow: 250 },
  ])
})

it('a note explains loads that are entered by hand, pending, estimated, or added up across sports', () => {
  const byPace = { trainLoadMethod: 'external-pace-load-v1.6.0' }
  // The first and third entries match two notes each: manual entry wins over pending, and a
  // missing threshold over missing laps. The heart rate method gets no note for its missing
  // threshold.
  const notes = [
    { trainLoadMethod: 'manual', trainLoadStatus: 'pending' },
    { ...byPace, trainLoadStatus: 'pending' },
    {
      ...byPace,
      trainLoadThresholdSource: 'missing_short_only',
      trainLoadSegmentationSource: 'session_fallback',
    },
    { ...byPace, trainLoadSegmentationSource: 'session_fallback' },
    { trainLoadMethod: 'hr-trimp-v1', trainLoadThresholdSource: 'missing' },
  ].map(loadStatusNote)
  expect(notes).toEqual([
    '手填记录值；日负荷和体能趋势仍按原始数据计算',
    '负荷待重新计算',
    '未填阈值配速，负荷为粗略估算',
    '本次无分圈数据，按整次活动计算负荷',
    null,
  ])
  // An unknown method is ignored, so two manual loads aren't a mixture.
  expect(mixedSportsNote(['manual', null, 'manual'])).toBeNull()
  expect(mixedSportsNote(['manual', 'hr-trimp-v1'])).toBe('含非跑步项目，口径不同，仅供参考')
})
