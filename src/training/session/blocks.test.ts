/*
 * Feeds small session literals to the functions that build a session's side blocks, reasons and
 * profile bars, and compares the plain data that comes back. The first suite moves from the choice
 * and order of blocks to the contents of a circuit, then to the merging of warm-up drills with
 * technique items. The tests share no state that changes, so they can run in any order.
 */
import { describe, expect, it } from 'vitest'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import { sessionProfileBarData } from './bars'
import { sessionAuxBlocks, sessionWhySections } from './blocks'

const headings = (session: AiPlanSession) =>
  sessionAuxBlocks(session).map(({ kind, title }) => `${kind} ${title}`)

describe('the blocks beside the run of a session', () => {
  // Two rows return nothing, for different reasons. Stretching with a purpose alone counts as
  // auxiliary, but mainBlock finds no exercises, notes, lines or rounds and returns null. The
  // technique lesson stops earlier, since technique is also the category for words that aren't
  // recognised.
  it.each<[string, AiPlanSession, string[]]>([
    [
      'core exercises',
      { activityType: 'OTHER', auxType: 'core', exercises: [{ name: '卷腹' }] },
      ['core 核心'],
    ],
    [
      'conditioning whose kind only the purpose names',
      { activityType: 'OTHER', purpose: '灵活性拉伸', intent: '放松' },
      ['mobility 灵活性'],
    ],
    ['the same conditioning with nothing else to show', { activityType: 'OTHER', purpose: '灵活性拉伸' }, []],
    ['a technique lesson without exercises', { activityType: 'OTHER', purpose: '技术课' }, []],
    ['a tabata', { activityType: 'OTHER', format: 'Tabata', rounds: 8 }, ['metcon Tabata · 代谢循环']],
    ['conditioning of an unknown kind', { activityType: 'OTHER', rounds: 3 }, ['strength 辅助训练']],
    [
      'strength training with lines of free text',
      { activityType: 'STRENGTH', blocks: ['热身'] },
      ['strength 力量', 'cross 交叉训练'],
    ],
    ['a ride with a reason', { activityType: 'RIDE', why: '替代慢跑' }, ['cross 交叉训练']],
    ['a plain run', { activityType: 'RUN', why: '有氧', intensityNote: '轻松' }, []],
  ])('for %s are $2', (_, session, expected) => {
    expect(headings(session)).toEqual(expected)
  })

  it('contain the doses, rests and coach’s notes of a circuit', () => {
    const [block] = sessionAuxBlocks({
      activityType: 'STRENGTH',
      format: 'circuit',
      rounds: 3,
      roundRestS: 90,
      intent: '稳定',
      why: '护膝',
      exercises: [
        { name: ' 深蹲 ', reps: '8-10', load: 20, restS: 60 },
        { name: '平板支撑', sets: 20, workS: 45 },
      ],
    })
    // The squat has no sets of its own and takes the 3 rounds of the circuit. The plank's 20 sets
    // stay in its dose, but sets and repsLabel are missing because 20 is above 12.
    expect(block).toEqual({
      kind: 'strength',
      title: '力量',
      format: 'circuit',
      rounds: 3,
      roundRestS: 90,
      meta: '循环 3 轮 · 轮间休息 1 分 30 秒',
      note: '目的：稳定\n理由：护膝',
      exercises: [
        { name: '深蹲', dose: '3 组 × 8-10 次', load: '20', rest: '1 分钟', sets: 3, repsLabel: '8-10' },
        { name: '平板支撑', dose: '20 组 × 45 秒' },
      ],
    })
  })

  describe('warm-up drills', () => {
    const session = (sets: number): AiPlanSession => ({
      activityType: 'RUN',
      segments: [
        { segmentRole: 'warmup', drills: ['高抬腿 ×2', '后踢腿'] },
        { kind: 'technique', name: '高抬腿', sets, cue: '膝盖向前' },
        { kind: 'technique', name: '跳箱', auxType: 'SSC' },
      ],
    })
    const items = (sets: number, warmupInline: boolean) =>
      sessionAuxBlocks(session(sets), { warmupInline }).map((block) =>
        block.items?.map(({ name, dose, cue }) => [name, dose, cue].filter(Boolean).join(' ')),
      )

    it('take over the details of a technique item with the same name and number of sets', () => {
      // With 2 sets the item agrees with “×2”, so its cue moves to the drill. With 3 they differ,
      // and both are listed. 跳箱 isn't compared at all, as SSC puts it in the plyometric block.
      expect(items(2, false)).toEqual([['跳箱'], ['高抬腿 ×2 膝盖向前', '后踢腿']])
      expect(items(3, false)).toEqual([['跳箱'], ['高抬腿 ×2', '后踢腿', '高抬腿 3 组 膝盖向前']])
    })

    it('are left out, with the technique items that match them, if the warm-up shows them itself', () => {
      expect(items(2, true)).toEqual([['跳箱']])
      expect(items(3, true)).toEqual([['跳箱'], ['高抬腿 3 组 膝盖向前']])
    })
  })
})

it('a reason that a session gives twice is shown once, under its first label', () => {
  const session = {
    task: { focus: '最后 5 公里', raceSegment: 's3' },
    detail: { why: '把阈值 提上去', invalidation: '腿疼', evidence: ' ' },
  }
  const race = { segments: [{ id: 's3', label: '终点前' }] }
  // detail.why differs from the design note just by a space and a full stop, which the comparison
  // ignores; the blank evidence is dropped as well.
  expect(sessionWhySections(session, { note: '把阈值提上去。' }, race)).toEqual([
    { label: '这节课是', text: '把阈值提上去。' },
    { label: '练比赛的「终点前」', text: '最后 5 公里' },
    { label: '出现这些就要改', text: '腿疼', tone: 'stop' },
  ])
  expect(sessionWhySections(null)).toEqual([])
})

describe('the bars of a session', () => {
  const shape = (segments: PlanSegment[]) =>
    sessionProfileBarData(segments).map(({ grow, height, rest }) => [grow, height, rest])

  it('alternate work and recovery', () => {
    const segments = [
      { kind: 'technique', name: '高抬腿' },
      { zone: 'Z5', distanceKm: 0.4, repeat: 3, recovery: { distanceKm: 0.2 } },
    ]
    // Three rounds have two recoveries between them. The recovery names no zone and so gets the
    // height of Z1, 22.
    expect(shape(segments)).toEqual([
      [0.4, 74, false],
      [0.2, 22, true],
      [0.4, 74, false],
      [0.2, 22, true],
      [0.4, 74, false],
    ])
    expect(sessionProfileBarData(segments)[1]).toMatchObject({
      key: '0-0-r',
      color: 'var(--intensity-recovery)',
    })
  })

  it('show at most 20 repeats, are equally wide if a segment is planned by time, and are left out without any amount', () => {
    expect(shape([{ zone: 'Z6', distanceKm: 0.1, repeat: 30 }])).toHaveLength(20)
    // The 600 seconds have no distance, so every bar gets width 1, even that of the 5 km.
    expect(shape([{ durationS: 600 }, { zone: 'Z2', distanceKm: 5 }])).toEqual([
      [1, 30, false],
      [1, 35, false],
    ])
    expect(shape([{ zone: 'Z2' }])).toEqual([])
  })
})
