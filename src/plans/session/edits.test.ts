/*
 * Tests the pure functions behind the editor of a run: the steps of its buttons, the distance that
 * follows from the segments, and where an added stretch goes. The samples are shared between
 * tests, which works because the edit functions return new lists and leave the given segments
 * alone.
 */
import { describe, expect, test } from 'vitest'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import {
  addStretch,
  changeSegment,
  editedKm,
  editOf,
  newStretch,
  sessionEditPayload,
  stepDistance,
  stepRepDistance,
  stepRepeats,
  type StepDirection,
} from './edits'

// Each result is the start of the next step. A value between two usual lengths goes to the nearest
// one in that direction, as 1.7 to 1.6, and at a limit it stays. From 3 km downwards the step is a
// half, so 4 goes to 3 and then to 2.5.
test.each<[typeof stepDistance, number, StepDirection, number[]]>([
  [stepRepDistance, 0.2, -1, [0.15, 0.1, 0.1]],
  [stepRepDistance, 1.6, 1, [2, 2.5, 3]],
  [stepRepDistance, 1.7, -1, [1.6, 1.5]],
  [stepDistance, 2.5, 1, [3, 4]],
  [stepDistance, 4, -1, [3, 2.5]],
  [stepDistance, 3.2, 1, [4]],
  [stepDistance, 1.2, 1, [1.5]],
  [stepDistance, 0.5, -1, [0.5]],
  [stepDistance, 59.5, 1, [60, 60]],
  [stepRepeats, 3, -1, [2, 2]],
])('%o, applied repeatedly from %d in the direction %d, gives %j', (step, from, direction, expected) => {
  let value = from
  expect(expected.map(() => (value = step(value, direction)))).toEqual(expected)
})

const jog = { mode: 'jog', distanceKm: 0.4 }
const warmup: PlanSegment = { zone: 'Z2', distanceKm: 2, segmentRole: 'warmup' }
const repeats: PlanSegment = {
  zone: 'Z5',
  distanceKm: 1,
  repeat: 5,
  recovery: jog,
  repPaces: [{ rep: 1, repText: `3'50"` }],
}
const cooldown: PlanSegment = { zone: 'Z1', distanceKm: 2 }
const drill: PlanSegment = { kind: 'technique', name: '高抬腿' }
const intervals: AiPlanSession = { segments: [warmup, repeats, cooldown, drill] }

test('one more repeat adds its distance and recovery, and removes the paces of single repeats', () => {
  const edit = editOf(intervals)
  // Recovery counts only between repeats: 2 + 5 × 1 + 4 × 0.4 + 2 = 10.6. A sixth repeat adds 1 +
  // 0.4.
  expect(editedKm(edit)).toBe(10.6)
  edit.segments = changeSegment(edit.segments, 1, { repeat: 6 })
  expect(editedKm(edit)).toBe(12)
  expect(edit.segments[1]).toEqual({ zone: 'Z5', distanceKm: 1, repeat: 6, recovery: jog })
})

describe('an added stretch', () => {
  const added = (session: AiPlanSession, changes = {}) => {
    const edit = editOf(session)
    return addStretch(edit, session, { ...newStretch(edit, session), ...changes })
  }

  test('is as hard as the main part and comes before the cool-down', () => {
    const segments = added(intervals)
    // This cool-down has no role; it is recognised as the last running segment, easy and after
    // work. The drill behind it is skipped.
    expect(segments.indexOf(cooldown)).toBe(3)
    expect(segments[2]).toEqual({
      zone: 'Z5',
      distanceKm: 0.2,
      repeat: 6,
      recovery: { mode: 'jog', distanceKm: 0.2 },
    })
  })

  test('counts as work if it is fast, even if it isn’t repeated', () => {
    expect(added(intervals, { kind: 'steady', zone: 'Z5' })[2]).toMatchObject({ segmentRole: 'work' })
    expect(added(intervals, { kind: 'steady', zone: 'Z2' })[2]).not.toHaveProperty('segmentRole')
  })

  test('comes last in a run without a main part, and has the chosen pace', () => {
    const steady = { kind: 'steady', pace: { fast: 250, slow: 260 } }
    // Neither segment is work, so the last one isn't taken for a cool-down and the stretch goes
    // behind it. 250 seconds make 4:10.
    expect(added({ segments: [warmup, cooldown] }, steady).at(-1)).toEqual({
      zone: 'Z2',
      distanceKm: 1,
      pace: '4:10-4:20/km',
    })
    const even = { kind: 'steady', pace: { fast: 250, slow: 250 } }
    expect(added({ segments: [warmup, cooldown] }, even).at(-1)!.pace).toBe('4:10/km')
  })

  test('comes after the whole run if the run was planned without segments', () => {
    const plain = { zone: 'Z2', distanceKm: 8, pace: '5:20/km' }
    expect(sessionEditPayload({ ...editOf(plain), distanceKm: 9 })).toEqual({ distanceKm: 9 })
    // The undivided run becomes the first segment, with its zone and pace, so that its distance
    // isn't lost.
    expect(added(plain)[0]).toEqual(plain)
  })
})
