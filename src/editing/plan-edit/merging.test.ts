import { expect, test } from 'vitest'
import type { TrainSet, TrainSetDetails } from '@/lib/api/records'
import { normalizedTask } from '../tree/stored-tree'
import { mergedSession } from './merging'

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
/** By group the kilometres, by person the group */
const grouped = (km: Record<string, number>, assignments: Record<string, string>): TrainSetDetails => ({
  trainTask: null,
  teamPlanGroups: {
    variants: Object.entries(km).map(([id, far]) => ({
      id,
      name: id.toUpperCase(),
      details: { trainTask: run(far) },
    })),
    assignments,
  },
})
const kmIn = ({ details }: TrainSet) =>
  Object.fromEntries(
    details!.teamPlanGroups!.variants!.map(({ id, details: own }) => [id, own.trainTask!.targetValue!.value]),
  )

test('a correction changes what was corrected: nobody falls off, and nobody who left is brought back', () => {
  const opened = session([1, 2, 3], { location: '南门', name: '慢跑', trainTask: run(8) })
  // Meanwhile 2 declined, 4 joined, and another admin gave it a name.
  const now = session([1, 3, 4], { location: '南门', name: '周六慢跑', trainTask: run(8) })
  const edited = session([1, 2, 5], { location: '东门', name: '慢跑', trainTask: run(8) })
  expect(mergedSession(edited, opened, now)).toMatchObject({
    session: { engagedUsers: [1, 4, 5], details: { location: '东门', name: '周六慢跑' } },
    conflicts: [],
  })
})

test('with groups each stays in the one they chose meanwhile', () => {
  const km = { a: 5, b: 5 }
  const opened = session([1, 2], grouped(km, { 1: 'a', 2: 'a' }))
  const now = session([1, 2, 3], grouped(km, { 1: 'b', 2: 'a', 3: 'b' }))
  const edited = session([1, 2], { ...grouped(km, { 1: 'a', 2: 'b' }), location: '东门' })
  const { details, engagedUsers } = mergedSession(edited, opened, now).session
  expect(details?.teamPlanGroups?.assignments).toEqual({ 1: 'b', 2: 'b', 3: 'b' })
  expect(engagedUsers).toEqual([1, 2, 3])
})

test('what nobody changed asks nothing and stays as the other left it, however the form writes it back', () => {
  const stored = { description: '5km 热身', slot: 'AM', scheduledTime: '07:00', trainTask: run(8) }
  const opened = session([1], stored)
  const now = session([1], { ...stored, description: '10km 热身', openToTeamJoin: false, trainTask: run(9) })
  const edited = session([1], {
    ...stored,
    description: '5 公里 热身',
    slot: null,
    openToTeamJoin: true,
    location: '东门',
    trainTask: normalizedTask(run(8)),
  })
  expect(mergedSession(edited, opened, now)).toEqual({
    session: { ...now, details: { ...now.details, location: '东门' } },
    conflicts: [],
    missing: [],
  })
})

test('two who lead a team change its groups one by one', () => {
  const people = { 1: 'a', 2: 'b', 3: 'c' }
  const opened = session([1, 2, 3], grouped({ a: 5, b: 5, c: 5 }, people))
  const now = session([1, 2, 3, 4], grouped({ a: 6, b: 5, c: 5, d: 8 }, { ...people, 4: 'd' }))
  const edited = session([1, 2], grouped({ a: 5, b: 7, e: 9 }, { 1: 'a', 2: 'e' }))
  const { session: merged, conflicts } = mergedSession(edited, opened, now)
  expect([kmIn(merged), conflicts]).toEqual([{ a: 6, b: 7, d: 8, e: 9 }, []])
  expect(merged.details!.teamPlanGroups!.assignments).toEqual({ 1: 'a', 2: 'e', 4: 'd' })
})

const plain = { slot: 'AM', trainTask: run(8) }
const halves = grouped({ a: 5, b: 8 }, { 1: 'a' })

const inHalves = (places: Record<string, string>) =>
  session(Object.keys(places).map(Number), grouped({ a: 5, b: 8 }, places))
const together = (...people: number[]) => session(people, plain)
const withNo = (userId: number, one: TrainSet): TrainSet => ({ ...one, declinedUsers: [userId] })
test.each<[string, Record<'opened' | 'edited' | 'now', TrainSet>, number[], number[]]>([
  [
    'is put into what has groups by now',
    { opened: together(1), edited: together(1, 2), now: inHalves({ 1: 'a' }) },
    [1],
    [2],
  ],
  [
    'was put in while groups were made here',
    { opened: together(1), edited: inHalves({ 1: 'a' }), now: together(1, 2) },
    [1],
    [2],
  ],
  [
    'says no while groups are made here',
    { opened: together(1, 2), edited: inHalves({ 1: 'a', 2: 'b' }), now: withNo(2, together(1)) },
    [1],
    [2],
  ],
  [
    'was only asked, and says no',
    {
      opened: inHalves({ 1: 'a' }),
      edited: inHalves({ 1: 'a', 2: 'b' }),
      now: withNo(2, inHalves({ 1: 'a' })),
    },
    [1],
    [2],
  ],
  [
    'had said no before, and is asked again',
    { opened: withNo(2, together(1)), edited: together(1, 2), now: withNo(2, together(1)) },
    [1, 2],
    [],
  ],
  [
    'is taken out there and gets another group here',
    {
      opened: inHalves({ 1: 'a', 2: 'a' }),
      edited: inHalves({ 1: 'a', 2: 'b' }),
      now: inHalves({ 1: 'a' }),
    },
    [1],
    [2],
  ],
  [
    'lost the group there and has another one here',
    {
      opened: session([1, 2], grouped({ a: 5, b: 8, c: 9 }, { 1: 'a', 2: 'c' })),
      edited: session([1, 2], grouped({ a: 5, b: 8, c: 9 }, { 1: 'a', 2: 'b' })),
      now: inHalves({ 1: 'a' }),
    },
    [1, 2],
    [],
  ],
])(
  'nobody falls out or is brought back without a word: who %s',
  (_, { edited, opened, now }, coming, gone) => {
    const { session: merged, missing } = mergedSession(edited, opened, now)
    expect([merged.engagedUsers, missing]).toEqual([coming, gone])
  },
)

test.each<[string, TrainSetDetails, TrainSetDetails, TrainSetDetails, string[]]>([
  [
    'an hour and a half of the day',
    plain,
    { ...plain, scheduledTime: '19:00' },
    { ...plain, slot: 'PM' },
    ['时间'],
  ],
  ['groups made twice', plain, halves, grouped({ c: 3, d: 4 }, { 2: 'c' }), ['训练内容']],
  ['a workout that was split', plain, { ...plain, trainTask: run(9) }, halves, ['训练内容']],
  ['the same group', halves, grouped({ a: 6, b: 8 }, {}), grouped({ a: 7, b: 8 }, {}), ['A的训练内容']],
  [
    'a group taken out',
    grouped({ a: 5, b: 5, c: 5 }, {}),
    grouped({ a: 5, b: 5 }, {}),
    grouped({ a: 5, b: 5, c: 6 }, {}),
    ['C的训练内容'],
  ],
  [
    'groups of which each took another one out',
    grouped({ a: 5, b: 5, c: 5 }, {}),
    grouped({ a: 5, b: 5 }, {}),
    grouped({ a: 5, c: 5 }, {}),
    ['训练内容'],
  ],
])('what both changed is asked about: %s', (_, opened, mine, theirs, asked) => {
  const [edited, before, now] = [mine, opened, theirs].map((details) => session([1, 2], details))
  const { session: merged, conflicts } = mergedSession(edited!, before!, now!)
  expect(conflicts).toEqual(asked)
  // With a yes it is as it was written here.
  expect(merged.details!.trainTask).toEqual(mine.trainTask)
  expect(merged.details!.teamPlanGroups?.variants).toEqual(mine.teamPlanGroups?.variants)
})
