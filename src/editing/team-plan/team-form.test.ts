import { expect, test } from 'vitest'
import type { TrainSet, TrainSetDetails } from '@/lib/api/records'
import { overSession, validGroupName } from './team-form'

const run = (km: number) => ({
  kind: 'SINGLE',
  name: '持续跑',
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value: km, unit: 'KM' },
})
const session = (engagedUsers: number[], details: TrainSetDetails): TrainSet => ({
  id: 1,
  date: '2026-03-07',
  engagedUsers,
  details,
})

test('a correction changes what was corrected: nobody falls off, and nobody who left is brought back', () => {
  const opened = session([1, 2, 3], { location: '南门', name: '慢跑', trainTask: run(8) })
  // Meanwhile 2 declined, 4 joined, and another admin gave it a name.
  const now = session([1, 3, 4], { location: '南门', name: '周六慢跑', trainTask: run(8) })
  const edited = session([1, 2, 5], { location: '东门', name: '慢跑', trainTask: run(8) })
  expect(overSession(edited, opened, now)).toMatchObject({
    engagedUsers: [1, 4, 5],
    details: { location: '东门', name: '周六慢跑' },
  })
})

test('with groups each stays in the one they chose meanwhile', () => {
  const grouped = (assignments: Record<string, string>) => ({
    teamPlanGroups: {
      variants: ['a', 'b'].map((id) => ({ id, name: id, details: { trainTask: run(5) } })),
      assignments,
    },
  })
  const opened = session([1, 2], grouped({ 1: 'a', 2: 'a' }))
  const now = session([1, 2, 3], grouped({ 1: 'b', 2: 'a', 3: 'b' }))
  const edited = session([1, 2], { ...grouped({ 1: 'a', 2: 'b' }), location: '东门' })
  const { details, engagedUsers } = overSession(edited, opened, now)
  expect(details?.teamPlanGroups?.assignments).toEqual({ 1: 'b', 2: 'b', 3: 'b' })
  expect(engagedUsers).toEqual([1, 2, 3])
})

test.each([
  ['快组', '快组'],
  [' ab ', 'ab'],
  ['abc', null],
  [' ', null],
  ['A', null],
])('a group may be called %j: %j', (text, name) => {
  expect(validGroupName(text, ['a'])).toBe(name)
})
