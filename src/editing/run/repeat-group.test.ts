/*
 * Tests the edits behind the three wheels of a simple repeat group: which groups qualify, and that
 * a change to distance, pace or recovery leaves the rest of the group alone. The sample steps
 * carry their targets in a list as well as in their own fields, because the edits read the list
 * and rewrite both.
 */
import { expect, test } from 'vitest'
import type { TrainTaskNode } from '@/lib/api/records'
import * as groups from './repeat-group'
import { distanceTarget, group, step, timeTarget, zoneIntensity, type StepTarget } from './task-nodes'

/** A step as the tree editor keeps it, with every target in its list */
function listed(name: string, target: StepTarget, zone: 'Z1' | 'Z5' | null = null): TrainTaskNode {
  const intensity = zoneIntensity(zone)
  // Without a zone the list holds only the amount, as in a step without a pace.
  const pace = zone ? [{ type: 'PACE', intensityValue: intensity.intensityValue }] : []
  const trainingTargets = [{ type: target.targetType!, targetValue: target.targetValue }, ...pace]
  return { ...step(name, target, intensity), trainingTargets }
}
/**
 * The note is a field that the group edits don't know; it shows whether they carry unknown fields
 * along.
 */
const work = { ...listed('训练', distanceTarget(0.4, 'KM'), 'Z5'), note: '坡' }
const rest = { ...listed('原地恢复', timeTarget(90), 'Z1'), note: '水' }
const repeats = (...children: TrainTaskNode[]) => group('组', 6, children)

// A lone recovery is rejected because the first step is checked as work, and work can't be timed.
test.each([
  ['an empty group', [], true],
  ['a group with one work interval', [work], true],
  ['a group with a work interval and an easy recovery', [work, rest], true],
  ['a group that begins with a recovery', [rest], false],
  ['a group with a timed work interval', [listed('跑', timeTarget(90))], false],
  ['a group with three steps', [work, rest, work], false],
  ['a group with a loop inside', [repeats(work)], false],
])('%s can be edited with three wheels: $2', (_, steps, isPlain) => {
  expect(groups.repeatGroupParts(repeats(...steps)) !== null).toBe(isPlain)
})

test('each wheel changes only its own value in the step', () => {
  const before = repeats(work, rest)
  expect(groups.metersOf(work)).toBe(400)

  const far = groups.setWorkDistance(before, 1000)
  // Compared by identity: the untouched recovery is the same object, not a copy.
  expect(far.children![1]).toBe(rest)
  expect(far.children![0]).toMatchObject({ note: '坡', targetValue: { value: 1000, unit: 'M' } })
  expect(groups.workZoneOf(far.children![0])).toBe('Z5')

  // Builds on `far`, so the new distance has to survive the change of pace.
  const paced = groups.setWorkPace(far, { fast: 270, slow: 280 })
  expect(groups.workPaceRangeOf(paced.children![0])).toEqual({ fast: 270, slow: 280 })
  expect(paced.children![0]).toMatchObject({
    intensityValue: { mode: 'ABSOLUTE' },
    targetValue: { value: 1000 },
  })

  // A longer recovery keeps its name; one that becomes a distance gets another name.
  const longer = groups.setRecovery(before, { mode: 'TIME', seconds: 120 })
  expect(longer.children![1]).toMatchObject({
    name: '原地恢复',
    note: '水',
    targetValue: { duration: 'PT2M' },
  })
  // From 90 seconds to 200 metres the kind of amount changes, so the old name, which says
  // standing, would be wrong.
  const jogged = groups.setRecovery(before, { mode: 'DISTANCE', meters: 200 })
  expect(jogged.children![1]).toMatchObject({ name: '慢跑恢复', note: '水', targetType: 'DISTANCE' })
  expect(groups.removeRecovery(jogged).children).toEqual([work])
})

test('setting the recovery of an empty group also adds a work interval', () => {
  const { children } = groups.setRecovery(repeats(), { mode: 'TIME', seconds: 90 })
  expect(children!.map(({ name }) => name)).toEqual(['训练', '恢复'])
  // Both steps are made in quick succession, possibly within one millisecond, so the time alone
  // wouldn't keep their ids apart.
  expect(new Set(children!.map(({ id }) => id)).size).toBe(2)
})
