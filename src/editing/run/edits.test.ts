/*
 * Checks edits at two levels: segments of the quick editor with their work intervals, and the
 * steps of a stored workout. At both, removing or moving an interval must not leave a recovery in
 * front of the first one. The segment cases mostly compare a short text made by `told`; the cases
 * for stored steps compare nodes, so that a lost field shows up.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import { childrenOf } from '@/training/workout/tree'
import * as nodes from './node-edits'
import { defaultIntervalSegment, worksOf, type QuickRunSegment, type Recovery } from './quick-run'
import * as segments from './segment-edits'
import { distanceTarget, group, step, timeTarget, zoneIntensity } from './task-nodes'

const jog: Recovery = { kind: 'JOG', mode: 'DISTANCE', seconds: 60, meters: 100, pace: null }

/** A segment with work intervals of these distances, and a jog of 100 m before each but the first */
function segmentOf(...metres: number[]): QuickRunSegment {
  // Every interval gets the jog here, even the first; `withWorks` takes it off that one, so 800,
  // 400, 200 is told as '800 jog 400 jog 200'.
  const work = { ...worksOf(defaultIntervalSegment())[0]!, recoveryBefore: jog }
  return segments.withWorks(
    defaultIntervalSegment(),
    metres.map((workDistanceMeters) => ({ ...work, workDistanceMeters })),
  )!
}
/**
 * Writes the distances in order, with 'jog' before an interval that has a recovery of either kind
 * before it. A loop appears as the names of its steps in brackets.
 */
const told = (segment: QuickRunSegment | null) =>
  segment &&
  worksOf(segment)
    .map(({ workDistanceMeters, workTask, recoveryBefore }) => {
      const work = workTask
        ? `(${childrenOf(workTask)
            .map(({ name }) => name)
            .join(' ')})`
        : workDistanceMeters
      return recoveryBefore ? `jog ${work}` : work
    })
    .join(' ')

// Each change starts from '800 jog 400 jog 200'. Recoveries belong to the gaps: when 200 moves to
// the front it loses its jog, and 800, which had none, gets one. With four intervals, `addWork`
// leaves the segment as it is.
test.each([
  [
    'when the first is removed, the second loses the recovery before it',
    (s: QuickRunSegment) => segments.removeWork(s, 0),
    '400 jog 200',
  ],
  [
    'when the last moves to the front, recoveries still separate all of them',
    (s: QuickRunSegment) => segments.moveWork(s, 2, 0),
    '200 jog 800 jog 400',
  ],
  [
    'when the first moves to the end, recoveries still separate all of them',
    (s: QuickRunSegment) => segments.moveWork(s, 0, 2),
    '400 jog 200 jog 800',
  ],
  [
    'a new one is a copy of the first, without a recovery before it',
    (s: QuickRunSegment) => segments.addWork(s),
    '800 jog 400 jog 200 800',
  ],
  [
    'a fifth can’t be added',
    (s: QuickRunSegment) => segments.addWork(segments.addWork(s)),
    '800 jog 400 jog 200 800',
  ],
  [
    'a loop contains the work interval and a recovery',
    (s: QuickRunSegment) => segments.wrapWorkInLoop(s, 1),
    '800 jog (训练 原地恢复) jog 200',
  ],
  [
    'without the loop, the work interval is as before',
    (s: QuickRunSegment) => segments.unwrapWork(segments.wrapWorkInLoop(s, 1), 1),
    '800 jog 400 jog 200',
  ],
])('editing work intervals: %s', (_, change, result) => {
  expect(told(change(segmentOf(800, 400, 200)))).toBe(result)
})

test('a loop is only unwrapped if the segment has room for its steps', () => {
  const loop = group(
    '循环',
    2,
    [400, 300, 200].map((metres) => step('训练', distanceTarget(metres), zoneIntensity('Z5'))),
  )
  const within = (segment: QuickRunSegment) => segments.changeWork(segment, 1, { workTask: loop })
  // One interval beside the loop and three steps from it make four, which fits; with two beside it
  // there would be five, so the result is null. The jog before the loop passes to its first step.
  expect(told(segments.unwrapWork(within(segmentOf(800, 400)), 1))).toBe('800 jog 400 300 200')
  expect(segments.unwrapWork(within(segmentOf(800, 400, 200)), 1)).toBeNull()
})

// ---- Steps of a stored workout ----

const theirs = { source: 'coach' }
/** A step as other clients store it: also with a list of its targets, and with a field unknown to this client */
const work: TrainTaskNode = {
  ...step('山坡', distanceTarget(400), zoneIntensity('Z5')),
  description: '前脚掌',
  targetWeightKg: 10,
  ...theirs,
  trainingTargets: [
    { type: 'DISTANCE', value: 400, unit: 'M', ...theirs },
    { type: 'PACE', intensityValue: zoneIntensity('Z5').intensityValue },
  ],
}

test('a new target or pace also changes the step’s list of targets, and fields unknown to this client stay', () => {
  // 400 m becomes 90 s, 'PT1M30S' in the list. That entry drops its old `value` and `unit` but
  // keeps `source`. The name '山坡' gives way to the one for Z5, since the intensity now holds a
  // pace instead of a zone.
  const paced = nodes.withPace(nodes.withTarget(work, 'TIME', 90), { fast: 230, slow: 240 }, 'Z5')
  const pace = { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from: 230, to: 240 }
  expect(paced).toEqual({
    ...work,
    ...timeTarget(90),
    name: '最大摄氧量强度',
    intensityValue: pace,
    trainingTargets: [
      { type: 'TIME', targetValue: { targetType: 'TIME', duration: 'PT1M30S' }, source: 'coach' },
      { type: 'PACE', intensityValue: pace },
    ],
  })
  // A pace that was set by hand stays when the zone changes.
  expect(nodes.withZone(paced, 'Z6')).toEqual({ ...paced, name: '重复跑' })
})

test('making a recovery longer keeps its other fields', () => {
  const rest = { ...nodes.newRecovery('慢走恢复'), note: '喝水' }
  const recovery = nodes.asRecovery(rest)
  // A recovery that is read and written back unchanged must leave the step alone, including its
  // own name '慢走恢复'. Changing only the seconds replaces just the target.
  expect(nodes.withRecovery(rest, recovery)).toEqual(rest)
  expect(nodes.withRecovery(rest, { ...recovery, seconds: 90 })).toEqual({ ...rest, ...timeTarget(90) })
  expect(nodes.withRecovery(rest, { ...recovery, kind: 'STAND' })).toMatchObject({
    name: '原地恢复',
    note: '喝水',
  })
})

test('a loop’s recoveries still separate its work intervals after one is removed, moved or added', () => {
  const [a, b, rest] = ['A', 'B', '恢复'].map((name) => ({ name })) as [
    TrainTaskNode,
    TrainTaskNode,
    TrainTaskNode,
  ]
  const last = { name: '原地恢复' }
  // Removing A, the first, takes the recovery after it along; removing B takes the one before it.
  // The last recovery stays both times, because it separates the rounds.
  expect(nodes.removeChildWithRecovery([a, rest, b, last], 0)).toEqual([b, last])
  expect(nodes.removeChildWithRecovery([a, rest, b, last], 2)).toEqual([a, last])
  expect(nodes.removeChildWithRecovery([a, rest, b], 0)).toEqual([b])
  expect(nodes.removeChildWithRecovery([a, last], 0)).toEqual([])
  // The indexes count only work intervals: 1 is B, though B is the third child.
  expect(nodes.moveWorkInLoop({ children: [a, rest, b, last] }, 1, 0).children).toEqual([b, rest, a, last])
  expect(nodes.insertBetweenWorkRecovery([a, b], 1).map(({ name }) => name)).toEqual([
    'A',
    '段间原地恢复',
    'B',
  ])
})
