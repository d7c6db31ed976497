/*
 * Builds small workout trees and checks what becomes of them: the segments, paces, zone, distance
 * and time of a session, and the totals of the tree itself. Trees come from a few helpers, so a
 * test shows little besides the steps that matter to it. Later tests cover the cleaning of stored
 * text and the reading of reference cases. The tree in reps is used by several tests, so the code
 * under test must leave its input unchanged.
 */
import { describe, expect, it } from 'vitest'
import { normalizePlanWeeks, toPlanCasebookSource, toReferencedCases } from '@/lib/api/plan-sessions'
import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { stepsOfRun } from '../plan/steps'
import { trainTaskTotals } from '../workout/walk'
import { buildSessionDisplay, casebookBadge, plainSessionText, sessionPace } from './display'

const metres = (value: number, more: TrainTaskNode = {}): TrainTaskNode => ({
  targetType: 'DISTANCE',
  targetValue: { value, unit: 'M' },
  ...more,
})
const seconds = (value: number, more: TrainTaskNode = {}): TrainTaskNode => ({
  targetType: 'TIME',
  targetValue: { duration: `PT${value}S` },
  ...more,
})
const group = (repeatance: number, children: TrainTaskNode[], more: TrainTaskNode = {}): TrainTaskNode => ({
  repeatance,
  children,
  ...more,
})
/**
 * Puts the given number of groups around one 400 m step, so nested(33) is 33 groups deep before
 * the step.
 */
const nested = (levels: number): TrainTaskNode => (levels ? group(1, [nested(levels - 1)]) : metres(400))

const reps = group(6, [metres(400, { intensityValue: { zone: 'Z5' } }), metres(200, { name: '慢跑恢复' })])

describe('buildSessionDisplay', () => {
  it('reads repeats with their recovery as one segment', () => {
    const session = buildSessionDisplay({
      activityType: 'HIKE',
      slot: 'am',
      paceRange: '4:10-4:00/km',
      purpose: '{"why":"提高最大摄氧量"}',
      trainTask: group(1, [metres(2000, { name: '有氧基础' }), reps, { name: '放松', targetType: 'FREE' }]),
    })
    // The distance is 2 + 6 × (0.4 + 0.2) = 4.4 km, compared loosely because it is a sum of
    // fractions. The free cool-down gives no segment. afterLast is set because the jog belongs to
    // the group and so follows the sixth repeat too.
    expect(session).toEqual({
      slot: 'AM',
      activityType: 'RUN',
      purpose: '提高最大摄氧量',
      zone: 'Z5',
      distanceKm: expect.closeTo(4.4),
      pace: '4:00–4:10/公里',
      segments: [
        { zone: 'Z2', distanceKm: 2, repeat: 1 },
        {
          zone: 'Z5',
          distanceKm: 0.4,
          repeat: 6,
          pace: '4:00–4:10/公里',
          recovery: { zone: 'Z1', distanceKm: 0.2, afterLast: true },
        },
      ],
    })
  })

  it.each([
    ['a plain run', [metres(8000)], [true]],
    [
      'a tempo run',
      [seconds(600, { name: '热身' }), metres(8000), seconds(600, { name: '放松' })],
      [false, true, false],
    ],
    ['repeats after an easy run', [metres(2000), reps], [false, true]],
    ['a run with strides', [metres(8000), group(6, [metres(100)])], [true, false]],
    [
      'an easy run that strides divide into warm-up and cool-down',
      [metres(7000, { name: '热身' }), group(6, [metres(100)]), metres(1000, { name: '放松' })],
      [true, false, true],
    ],
    [
      'strides after a short warm-up',
      [seconds(600, { name: '热身' }), group(6, [metres(100)])],
      [false, true],
    ],
    [
      'repeats within repeats',
      [metres(2000), group(2, [metres(400), seconds(60, { name: '休息' }), metres(200)])],
      [false, true, false, true, true, false, true],
    ],
  ])('gives the pace of the session only to the work in %s', (_, children, isPaced) => {
    const { segments } = buildSessionDisplay({ paceRange: '4:00', trainTask: { children } })
    // One flag for each segment. Repeats inside repeats are written out: the 2 km and then twice
    // 400 m, rest and 200 m make seven, and the rests get no pace.
    expect(segments!.map(({ pace }) => pace === '4:00/公里')).toEqual(isPaced)
  })

  it('takes the pace from the step, else from the session (only for its work), else from the runner’s own paces', () => {
    const pace = { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 270, to: 280 }
    const bands = [
      { key: 'easy', zone: 'Z2', name: '有氧基础', fast: 330, slow: 360 },
      { key: 'fast', zone: 'Z5', name: '最大摄氧量强度', fast: 223, slow: 238 },
    ]
    const session = (paceRange: string | null, work: TrainTaskNode) => ({
      activityType: 'RUN',
      paceRange,
      trainTask: group(1, [metres(2000, { name: '热身', intensityValue: { zone: 'Z2' } }), group(6, [work])]),
    })
    const inZone = metres(400, { intensityValue: { zone: 'Z5' } })
    const examples = [
      session('4:08-4:11', metres(400, { name: '最大摄氧量强度', intensityValue: pace })),
      session('4:08-4:11', inZone),
      session(null, inZone),
    ]
    // The warm-up has no pace of its own and isn't the work, so it takes the Z2 band, 330 to 360
    // seconds. The work changes its source: 270 to 280 seconds from the step, then the session's
    // range, then the Z5 band of 223 to 238.
    expect(
      examples.map((details) => buildSessionDisplay(details, bands).segments!.map(({ pace }) => pace)),
    ).toEqual([
      ['5:30–6:00/公里', '4:30–4:40/公里'],
      ['5:30–6:00/公里', '4:08–4:11/公里'],
      ['5:30–6:00/公里', '3:43–3:58/公里'],
    ])
    expect(examples.map((details) => sessionPace(details, bands)?.value)).toEqual([
      "4'30–4'40",
      "4'08–4'11",
      "3'43–3'58",
    ])
    expect(sessionPace({ ...examples[2], activityType: 'RIDE' }, bands)).toBeNull()
  })

  it('gives no pace to uphill repeats unless the session names one, but gives one to the rest of the run', () => {
    const bands = [
      { key: 'easy', zone: 'Z2', name: '有氧基础', fast: 330, slow: 360, text: '5:30–6:00/公里' },
      { key: 'fast', zone: 'Z5', name: '最大摄氧量强度', fast: 223, slow: 238, text: '3:43–3:58/公里' },
    ]
    const inZone = (zone: string) => ({ intensityValue: { zone } })
    // Returns a flag for the easy 2 km, one for the repeats and one for the session's own pace.
    const arePaced = (named: TrainSetDetails) => {
      const trainTask = group(1, [metres(2000, inZone('Z2')), group(7, [metres(200, inZone('Z5'))])])
      const details = { trainTask, ...named }
      const steps = stepsOfRun(buildSessionDisplay(details, bands), { table: bands })
      return [...steps.map(({ pace }) => pace !== ''), sessionPace(details, bands) !== null]
    }
    expect(arePaced({ purpose: '上坡跑' })).toEqual([true, false, false])
    expect(arePaced({ name: '上坡 7 × 200 米' })).toEqual([true, false, false])
    expect(arePaced({ name: '上坡跑', paceRange: '4:30' })).toEqual([true, true, true])
    // 新加坡 contains 坡 but names no hill, so the repeats keep their pace.
    expect(arePaced({ name: '新加坡赛前间歇' })).toEqual([true, true, true])
    const hillyRun = { name: '北山爬坡', trainTask: metres(9000, inZone('Z2')) }
    expect(sessionPace(hillyRun, bands)?.value).toBe("5'30–6'00")
  })

  it('writes out repeats inside repeats, step by step', () => {
    const { segments } = buildSessionDisplay({ trainTask: group(2, [reps]) })
    // 2 × 6 rounds of two steps; the jogs are segments of their own instead of a recovery field.
    expect(segments).toHaveLength(24)
    expect(segments!.slice(0, 2)).toEqual([
      { zone: 'Z5', distanceKm: 0.4, repeat: 1, kind: 'ordered-work' },
      { zone: '', distanceKm: 0.2, repeat: 1, kind: 'recovery' },
    ])
  })

  it('stops after 160 segments and says so, but gives the distance of the whole session', () => {
    const steps = (count: number) => ({
      trainTask: group(
        1,
        Array.from({ length: count }, () => metres(100)),
      ),
    })
    expect(buildSessionDisplay(steps(160))).not.toHaveProperty('segmentsTruncated')
    const long = buildSessionDisplay(steps(200))
    // The list is cut at 160, but the distance covers all 200 steps of 100 m, 20 km. Exactly 160
    // steps, above, aren't cut.
    expect(long.segments).toHaveLength(160)
    expect(long).toMatchObject({ segmentsTruncated: true, distanceKm: expect.closeTo(20) })
    expect(long.note).toContain('仅展示前 160 段')
    // A billion repeats of zero-length steps add no distance, yet must be cut as well instead of
    // being written out.
    expect(buildSessionDisplay({ trainTask: group(1e9, [metres(0), metres(0)]) }).segmentsTruncated).toBe(
      true,
    )
  })

  it('lists the exercises of a strength circuit, with its technique items', () => {
    const squat = { name: '深蹲', targetType: 'REPS', targetValue: { value: 12 } }
    const session = buildSessionDisplay({
      activityType: 'STRENGTH',
      name: 'AI Generated Session',
      description: '一段超过二十四个字的说明文字，它不会成为目的，而是留作备注。',
      trainTask: group(3, [squat, seconds(45, { name: '平板支撑' })], { description: '轮间休息 90 秒' }),
      planAuxiliary: [{ name: '高抬腿', sets: 2 }, { cue: '没有名字' }],
      planCoach: { why: '跑姿更稳', blocks: [], rounds: 0 },
    })
    // Three rounds of 45 seconds are 135 seconds, given as 2 minutes; the rests between rounds
    // aren't counted. The coach's 0 rounds don't replace the 3 of the tree, the item without a
    // name is dropped, and the purpose is a general text because neither the name nor the long
    // description serves as one.
    expect(session).toMatchObject({
      purpose: '按计划完成这一节训练',
      durationMin: 2,
      segments: [{ kind: 'technique', name: '高抬腿', sets: 2 }],
      format: 'circuit',
      rounds: 3,
      roundRestS: 90,
      why: '跑姿更稳',
      note: '一段超过二十四个字的说明文字，它不会成为目的，而是留作备注。',
    })
    expect(session.exercises).toHaveLength(2)
    expect(session).not.toHaveProperty('blocks')
  })
})

it('trainTaskTotals adds up a workout, and returns null if it is too deep, too large or contains itself', () => {
  const loop: TrainTaskNode = { children: [] }
  loop.children!.push(loop)
  const shared = metres(500)
  // The same step object twice in one group is allowed and counted twice, 2 × (0.5 + 0.5) km; a
  // loop needs a node inside itself.
  expect(trainTaskTotals(group(2, [shared, shared, seconds(60)]))).toEqual({ km: 2, seconds: 120 })
  expect([nested(33), loop, group(Number.MAX_VALUE, [metres(1e9)])].map(trainTaskTotals)).toEqual([
    null,
    null,
    null,
  ])
  expect(buildSessionDisplay({ trainTask: loop }).segmentsTruncated).toBe(true)
})

it.each([
  [' 5km轻松跑 ', '5 公里轻松跑'],
  ['{"why":" ","role":"恢复日"}', '恢复日'],
  ['{"why":', ''],
  ['["a"]', ''],
  ['[重点] 前慢后快', '[重点] 前慢后快'],
  ['[ ] 带水', '[ ] 带水'],
  [{ description: '跑 30min' }, '跑 30 分钟'],
  [12, ''],
])('the text %j of a session is shown as %j', (value, text) => {
  // Broken JSON and JSON lists give an empty text and not their source, while notes that just
  // begin with a bracket, such as “[重点]”, are kept. A blank why gives way to the role.
  expect(plainSessionText(value)).toBe(text)
})

describe('reference cases', () => {
  it('are read in snake case and in camel case, without invalid weeks', () => {
    const source = toPlanCasebookSource({ case_id: ' c1 ', weeks: [3, 1.7, 3, -2, '4'], display_name: null })
    // 1.7 becomes 1, the second 3 is dropped, as are -2 and the string “4”, and the rest is
    // sorted.
    expect(source).toEqual({ caseId: 'c1', displayName: null, weeks: [1, 3] })
    expect([null, [], 'c1', { caseId: ' ' }].map(toPlanCasebookSource)).toEqual([null, null, null, null])
    const again = { caseId: 'c1', weeks: [2], headline: '另一句' }
    // Entries with the same caseId merge: the weeks are joined, and the later headline isn't taken
    // over.
    expect(toReferencedCases([source, 'x', again])).toEqual([
      { caseId: 'c1', displayName: null, weeks: [1, 2, 3] },
    ])
  })

  it('change nothing in sessions and weeks that have none', () => {
    const weeks = [
      { days: [{ sessions: [{ casebook_source: { case_id: 'c1' } }, { zone: 'Z2' }] }] },
      { days: null },
    ]
    const normalized = normalizePlanWeeks(weeks)
    expect(normalized[0]).toMatchObject({ days: [{ sessions: [{ casebookSource: { caseId: 'c1' } }, {}] }] })
    // toBe compares identity: a session or week without a case must come back as the same object,
    // not as an equal copy.
    expect(normalized[0]!.days![0]!.sessions[1]).toBe(weeks[0]!.days![0]!.sessions[1])
    expect(normalized[1]).toBe(weeks[1])
  })

  it('name the runner only if the case is public', () => {
    const source = { caseId: 'c1', displayName: '小林', visibilityTier: 'named_public' }
    expect(casebookBadge(source)?.compactLabel).toBe('公开案例 · @小林')
    // Without the public tier the label stays general even though the name is known.
    expect(casebookBadge({ ...source, visibilityTier: 'anonymous' })?.compactLabel).toBe('高水平案例')
    expect(casebookBadge({ caseId: 'c1', displayName: ' ' })).toBeNull()
  })
})
