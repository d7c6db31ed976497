/*
 * Runs sample sessions through the functions that put a session into words and compares the
 * results with exact values, so separators, spaces and full-width brackets matter. Two small
 * builders make the runs and their steps, and tables pair each session with its expected result.
 * The zone names and number formats come from the real helper modules, since nothing is mocked;
 * renaming a zone there changes the expectations here.
 */
import { describe, expect, it } from 'vitest'
import type { AiPlanSession, PlanSegment, SegmentRecovery } from '@/lib/api/plan-sessions'
import {
  auxiliarySummaryText,
  paceOutsideBandNote,
  recoveryStepText,
  sessionHeadline,
  sessionMainZone,
  sessionPurposeText,
  sessionSegmentText,
  sessionSetCount,
  sessionStructureText,
  sessionTotalKm,
  sessionTypeLabel,
  sessionVolumeText,
  sessionWhyText,
  warmupDrillsText,
} from './texts'

/**
 * `more` is spread last, so a case can add session fields or replace the defaults.
 */
const run = (segments: PlanSegment[], more: AiPlanSession = {}): AiPlanSession => ({
  activityType: 'RUN',
  segments,
  ...more,
})
/**
 * A `repeat` of 1 doesn't count as repeated, so such a step can't decide the zone as a key repeat.
 */
const step = (zone: string, distanceKm: number, repeat = 1): PlanSegment => ({ zone, distanceKm, repeat })

describe('the main zone and kind of a session', () => {
  // The first two cases enclose `KEY_REP_MIN_KM`: repeats of 1 km reach it and overrule the
  // session's Z2, repeats of 0.2 km don't. The second session has repeats but isn't called an
  // interval session, because Z2 has no interval label.
  it.each<[string, AiPlanSession, string | null, string]>([
    [
      'long repeats decide, even if the session names another zone',
      run([step('Z2', 2), step('Z5', 1, 6), step('Z1', 2)], { zone: 'Z2' }),
      'Z5',
      '最大摄氧量间歇',
    ],
    [
      'short repeats don’t decide if the session names a zone',
      run([step('Z2', 2), step('Z6', 0.2, 6)], { zone: 'Z2' }),
      'Z2',
      '有氧基础',
    ],
    ['the purpose can name the zone', { activityType: 'RUN', purpose: ' 阈值强度 ' }, 'Z3', '阈值强度'],
    [
      'if only the segments have zones, the hardest one decides',
      run([step('Z2', 5), step('Z4', 5)]),
      'Z4',
      '临界配速附近',
    ],
    ['a ride has its own names for the zones', { activityType: 'RIDE', zone: 'Z2' }, 'Z2', '耐力骑'],
    ['a swim without a zone is just a swim', { activityType: 'SWIM' }, null, '游泳'],
    ['a run without a valid zone is just a run', { activityType: 'RUN', zone: 'easy' }, null, '跑'],
    [
      'conditioning is named after its kind',
      { activityType: 'OTHER', auxType: ' SSC ', format: 'circuit' },
      null,
      '爆发力',
    ],
    [
      'a circuit without a kind is called a circuit',
      { activityType: 'OTHER', format: 'circuit' },
      null,
      '循环训练',
    ],
  ])('%s', (_, session, zone, label) => {
    expect([sessionMainZone(session), sessionTypeLabel(session)]).toEqual([zone, label])
  })
})

describe('the volume of a session', () => {
  // Five repeats have four recoveries between them, as `afterLast` isn't set: 5 × 1 + 4 × 0.4 =
  // 6.6 km.
  const kilometres = { zone: 'Z5', distanceKm: 1, repeat: 5, recovery: { distanceKm: 0.4 } }

  it('counts the recoveries between repeats', () => {
    expect(sessionTotalKm(run([kilometres]))).toBe(6.6)
    // A truncated list would give too small a sum, so the session's own distance counts instead.
    expect(sessionTotalKm(run([kilometres], { segmentsTruncated: true, distanceKm: 30 }))).toBe(30)
  })

  const drill = { kind: 'technique', name: '高抬腿', sets: 3, durationS: 20, reps: 10, restS: 30 }
  // Strength shows its time even if it has a distance. Technique items are counted only when the
  // session has no distance to show.
  it.each<[AiPlanSession, string]>([
    [run([kilometres, drill]), '6.6 公里 · 技术'],
    [run([drill, drill, drill]), '3 项技术'],
    [{ activityType: 'RUN', distanceKm: 0.8 }, '800 米'],
    [{ activityType: 'STRENGTH', distanceKm: 3, durationMin: 42.5 }, '42.5 分钟'],
    [{ activityType: 'OTHER' }, ''],
  ])('for %j is written %j', (session, text) => {
    expect(sessionVolumeText(session)).toBe(text)
  })

  it('can leave out technique items, which other texts name with their dose', () => {
    expect(sessionVolumeText(run([kilometres, drill]), { technique: false })).toBe('6.6 公里')
    // The summary joins sets and work with × and /, while the text of a single segment spells out
    // each value per set. An item without name or dose gets the general name and no brackets.
    expect(auxiliarySummaryText(run([drill, { kind: 'technique' }]))).toBe(
      '高抬腿（3 组×20 秒/10 次 · 组间 30 秒）；技术训练',
    )
    expect(sessionSegmentText(drill)).toBe('高抬腿（3 组 · 每组 20 秒 · 每组 10 次 · 组间 30 秒）')
  })
})

describe('the structure in words', () => {
  const work = { zone: 'Z5', distanceKm: 0.4 }
  const jog = { zone: 'Z1', distanceKm: 0.2 }
  // With a distance of 0 the amount is written as time, and two such steps are equal only if their
  // times are.
  const minutes = (count: number) => ({ zone: 'Z4', distanceKm: 0, durationS: count * 60 })

  // In the first case the step in Z2 stays alone, since the pair it would start doesn't recur; the
  // six steps after it form three pairs. A `kind` on the work step prevents folding. In the
  // pyramid, 1 and 2 minutes are followed by 3 and 2, so no pair occurs twice.
  it.each<[string, AiPlanSession, string]>([
    [
      'folds alternating work and recovery',
      run([step('Z2', 2), work, jog, work, jog, work, jog]),
      '有氧基础 2km → 3×最大摄氧量强度 400 米（组间 恢复强度 200 米）',
    ],
    [
      'lists ordered steps one by one',
      run([work, jog, work, jog].map((segment) => ({ ...segment, kind: 'ordered-work' }))),
      '最大摄氧量强度 400 米 → 恢复强度 200 米 → 最大摄氧量强度 400 米 → 恢复强度 200 米',
    ],
    [
      'keeps the steps of a pyramid apart',
      run([minutes(1), minutes(2), minutes(3), minutes(2)]),
      '临界配速附近 1 分钟 → 临界配速附近 2 分钟 → 临界配速附近 3 分钟 → 临界配速附近 2 分钟',
    ],
    [
      'takes none of several equal steps for a recovery',
      run([work, work, work, work]),
      Array(4).fill('最大摄氧量强度 400 米').join(' → '),
    ],
    [
      'puts recovery and pace behind a block',
      run([
        {
          ...work,
          repeat: 6,
          pace: '4:00/公里',
          paceBand: '3:55–4:05',
          recovery: { durationS: 90, distanceKm: 0.2 },
        },
      ]),
      '最大摄氧量强度 400 米×6（4:00/公里 · 区间 3:55–4:05）（组间 90 秒 / 200 米）',
    ],
    [
      'is the zone, amount and pace of a session without segments',
      { activityType: 'RUN', zone: 'Z2', distanceKm: 10, pace: '5:30/公里' },
      '有氧基础 10 公里（5:30/公里）',
    ],
    ['of technique alone is empty', run([{ kind: 'technique', name: '高抬腿' }]), ''],
  ])('%s', (_, session, text) => {
    expect(sessionStructureText(session)).toBe(text)
  })

  it('is reduced to the repeats or the amount in a headline', () => {
    const steady = { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } }
    // A distance and a time can't be added up: the headline shows the 8 km and leaves out the ten
    // minutes.
    const twoSteps = { children: [steady, { targetType: 'TIME', targetValue: { duration: 'PT10M' } }] }
    expect(sessionHeadline({ trainTask: { repeatance: 3, children: [steady] } })).toBe('3 × 8 公里')
    expect(sessionHeadline({ trainTask: twoSteps })).toBe('8 公里')
    expect(sessionHeadline({})).toBeNull()
  })
})

// Without a sport the recovery is worded as for a run. A ride never gets 慢跑, even with the mode
// `jog`, and a zone alone isn't enough for a text. 约 stands before the time only if there is a
// distance too.
it.each<[SegmentRecovery | null, string, sport?: string]>([
  [{ mode: 'walk', distanceKm: 0.2, durationS: 90 }, '组间走 200 米 · 约 1 分 30 秒'],
  [{ mode: 'stand', durationS: 60 }, '组间站立休息 1 分钟'],
  [{ durationS: 45 }, '组间恢复 · 45 秒'],
  [{ distanceKm: 0.3 }, '组间慢跑 300 米'],
  [{ distanceKm: 0.3 }, '组间恢复 300 米', 'RIDE'],
  [{ mode: 'jog', distanceKm: 0.3 }, '组间恢复 300 米', 'RIDE'],
  [{ zone: 'Z1', distanceKm: 0 }, ''],
  [null, ''],
])('the recovery %j between repeats is written %j', (recovery, text, sport) => {
  expect(recoveryStepText(recovery, sport)).toBe(text)
})

// Values outside their range are passed over, not cut to the limit: 15 rounds lead on to the
// exercises, where 20 sets are skipped and 3 + 2 remain. A sum above 24 gives 0.
it.each<[string, AiPlanSession, number]>([
  ['6 sets for 6 repeats', run([step('Z5', 1, 6)]), 6],
  ['nothing for 15 repeats', run([step('Z5', 0.1, 15)]), 0],
  ['4 sets for 4 rounds', { activityType: 'STRENGTH', rounds: 4, exercises: [{ sets: 3 }] }, 4],
  [
    'the sets of the exercises, as far as they are valid, if there are too many rounds',
    { activityType: 'STRENGTH', rounds: 15, exercises: [{ sets: 3 }, { sets: 20 }, { sets: 2 }] },
    5,
  ],
  [
    'nothing for 25 sets',
    { activityType: 'STRENGTH', exercises: [5, 5, 5, 5, 5].map((sets) => ({ sets })) },
    0,
  ],
])('the strip of a session shows %s', (_, session, count) => {
  expect(sessionSetCount(session)).toBe(count)
})

it('a warm-up is described by its drills, and has the cues of technique items with the same names', () => {
  const warmup = { kind: 'warmup', drills: [' 高抬腿 ×2 ', '', '后踢腿'], strides: { reps: 4, m: 80 } }
  const cue = { kind: 'technique', name: '高抬腿', cue: '膝盖向前' }
  // 跨步跳 is in no drill of the warm-up, so its cue must not appear. 高抬腿 matches although the drill
  // has spaces around it and a dose behind the name.
  const session = run([warmup, cue, { ...cue, name: '跨步跳' }])
  expect(warmupDrillsText(session, warmup)).toEqual({
    text: '高抬腿 ×2、后踢腿 · 4×80 米加速',
    cues: [{ name: '高抬腿', cue: '膝盖向前' }],
  })
  expect(warmupDrillsText(session, cue)).toEqual({ text: '', cues: [] })
})

it('the reason and the purpose of a session are left out if they only repeat its other texts', () => {
  expect(sessionWhyText({ detail: { why: ' 恢复 ' }, coachIntent: '今天只是恢复。' })).toBe('')
  expect(sessionWhyText({ detail: { why: ' 恢复 ' } })).toBe('恢复')
  // Z2 is first rewritten as 有氧基础, which is also the type label; the full stop doesn't count as a
  // difference.
  expect(sessionPurposeText({ activityType: 'RUN', zone: 'Z2', purpose: 'Z2。' })).toBe('')
  expect(sessionPurposeText({ activityType: 'RUN', zone: 'Z2', purpose: 'Z2 长距离' })).toBe(
    '有氧基础 长距离',
  )
})

it('a note says by how much the coach’s pace lies outside the zone', () => {
  // A negative gap means fewer seconds per kilometre, so the pace is faster than the zone.
  expect(paceOutsideBandNote({ zone: 'Z3', paceOutsideBand: { gapSecPerKm: -5 } })).toBe(
    '比阈值强度区间快 5 秒，Orv教练给的，没改',
  )
  expect(paceOutsideBandNote({ paceOutsideBand: { gapSecPerKm: 8 } })).toBe(
    '比这一档区间慢 8 秒，Orv教练给的，没改',
  )
  expect(paceOutsideBandNote({ paceOutsideBand: { gapSecPerKm: 0 } })).toBe('')
})
