/*
 * Feeds `mergedSession` three versions of one session: `opened` is what the planner started from,
 * `edited` is what they want to save, and `now` is what somebody else has stored meanwhile. The
 * builders make sessions with one workout or with groups, and the tests differ in which version
 * departs from `opened`. They check the merged session, the labels in `conflicts` that the planner
 * would be asked about, and the user ids in `missing` of people who could not be placed.
 */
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
/** `km` by group, `assignments` by member */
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
/**
 * Gives the distance by group id, so that a test can compare all groups in one look regardless of
 * their order.
 */
const kmIn = ({ details }: TrainSet) =>
  Object.fromEntries(
    details!.teamPlanGroups!.variants!.map(({ id, details: own }) => [id, own.trainTask!.targetValue!.value]),
  )

test('saving applies only the planner’s own edits: members who joined meanwhile stay, those who declined stay out', () => {
  const opened = session([1, 2, 3], { location: '南门', name: '慢跑', trainTask: run(8) })
  // Meanwhile 2 declined, 4 joined, and another manager renamed the session.
  const now = session([1, 3, 4], { location: '南门', name: '周六慢跑', trainTask: run(8) })
  // Compared with `opened`, this removes 3, adds 5 and changes the place. Member 2 is still listed
  // only because the planner started before they declined, which must not count as inviting them
  // again.
  const edited = session([1, 2, 5], { location: '东门', name: '慢跑', trainTask: run(8) })
  expect(mergedSession(edited, opened, now)).toMatchObject({
    session: { engagedUsers: [1, 4, 5], details: { location: '东门', name: '周六慢跑' } },
    conflicts: [],
  })
})

test('saving a session leaves members in the group that they chose meanwhile', () => {
  const km = { a: 5, b: 5 }
  const opened = session([1, 2], grouped(km, { 1: 'a', 2: 'a' }))
  const now = session([1, 2, 3], grouped(km, { 1: 'b', 2: 'a', 3: 'b' }))
  // Only the group of 2 and the place differ from `opened` here. Member 1 still has 'a', but that
  // is the old value, so the 'b' in `now` wins.
  const edited = session([1, 2], { ...grouped(km, { 1: 'a', 2: 'b' }), location: '东门' })
  const { details, engagedUsers } = mergedSession(edited, opened, now).session
  expect(details?.teamPlanGroups?.assignments).toEqual({ 1: 'b', 2: 'b', 3: 'b' })
  expect(engagedUsers).toEqual([1, 2, 3])
})

test('changes that only somebody else made are kept without asking the planner, even if the form writes these fields differently', () => {
  const stored = { description: '5km 热身', slot: 'AM', scheduledTime: '07:00', trainTask: run(8) }
  const opened = session([1], stored)
  const now = session([1], { ...stored, description: '10km 热身', openToTeamJoin: false, trainTask: run(9) })
  // Apart from the place, these fields are only written differently. Both versions are read
  // through the same form functions and `normalizedTask` before they are compared, so they count
  // as unchanged and the values in `now` survive, such as the 9 km.
  const edited = session([1], {
    ...stored,
    description: '5 公里 热身',
    slot: null,
    openToTeamJoin: true,
    location: '东门',
    trainTask: normalizedTask(run(8)),
  })
  // `toEqual` ignores keys that are undefined, and the merge does leave such a `teamPlanGroups` in
  // a session without groups.
  expect(mergedSession(edited, opened, now)).toEqual({
    session: { ...now, details: { ...now.details, location: '东门' } },
    conflicts: [],
    missing: [],
  })
})

test('a session that was shown as skipped counts again once its date is changed', () => {
  const opened = session([], { planSkipped: true, trainTask: run(8) })
  const isSkippedAfter = (date: string) =>
    mergedSession({ ...opened, date }, opened, opened).session.details!.planSkipped
  // With the old date nothing has changed, so the flag is taken over from `now`. A new date sets
  // it to false.
  expect([isSkippedAfter(opened.date), isSkippedAfter('2026-03-09')]).toEqual([true, false])
})

test('two managers can change different groups of a session at the same time', () => {
  const people = { 1: 'a', 2: 'b', 3: 'c' }
  const opened = session([1, 2, 3], grouped({ a: 5, b: 5, c: 5 }, people))
  const now = session([1, 2, 3, 4], grouped({ a: 6, b: 5, c: 5, d: 8 }, { ...people, 4: 'd' }))
  // Changes b to 7 km, deletes c together with member 3, and adds e, to which member 2 moves.
  // Group a still has its old 5 km, which is no edit.
  const edited = session([1, 2], grouped({ a: 5, b: 7, e: 9 }, { 1: 'a', 2: 'e' }))
  const { session: merged, conflicts } = mergedSession(edited, opened, now)
  // Groups changed here come from `edited` and the others from `now`: a is 6 and d is 8 from
  // there, b is 7 and e is 9 from here. Group c counts as changed here but isn't in `edited`, so
  // it drops out.
  expect([kmIn(merged), conflicts]).toEqual([{ a: 6, b: 7, d: 8, e: 9 }, []])
  expect(merged.details!.teamPlanGroups!.assignments).toEqual({ 1: 'a', 2: 'e', 4: 'd' })
})

const plain = { slot: 'AM', trainTask: run(8) }
const halves = grouped({ a: 5, b: 8 }, { 1: 'a' })

/**
 * Takes the participants from the keys of `places`, so that each of them has a group.
 */
const inHalves = (places: Record<string, string>) =>
  session(Object.keys(places).map(Number), grouped({ a: 5, b: 8 }, places))
const together = (...people: number[]) => session(people, plain)
/**
 * Only records the refusal. The user isn't removed from `engagedUsers`, so callers pass a session
 * that is already without them.
 */
const withNo = (userId: number, one: TrainSet): TrainSet => ({ ...one, declinedUsers: [userId] })
// The two numbered lists are the expected participants and the expected `missing`. Somebody
// without a group has an empty text as group id, which is enough in a session without groups but
// matches no group otherwise. In the last two cases member 2 is gone from `now` and got group b
// here. If their old group a still exists there, they were removed on purpose and are missing; if
// their old group c was deleted, they only lost their place and may take the new one.
test.each<[string, Record<'opened' | 'edited' | 'now', TrainSet>, number[], number[]]>([
  [
    'a member added here is reported as missing if the other manager made groups',
    { opened: together(1), edited: together(1, 2), now: inHalves({ 1: 'a' }) },
    [1],
    [2],
  ],
  [
    'a member added by the other manager is reported as missing if groups were made here',
    { opened: together(1), edited: inHalves({ 1: 'a' }), now: together(1, 2) },
    [1],
    [2],
  ],
  [
    'a member who declined is reported as missing if groups were made here',
    { opened: together(1, 2), edited: inHalves({ 1: 'a', 2: 'b' }), now: withNo(2, together(1)) },
    [1],
    [2],
  ],
  [
    'a member invited here is reported as missing if they have declined meanwhile',
    {
      opened: inHalves({ 1: 'a' }),
      edited: inHalves({ 1: 'a', 2: 'b' }),
      now: withNo(2, inHalves({ 1: 'a' })),
    },
    [1],
    [2],
  ],
  [
    'a member who had declined before can be invited again',
    { opened: withNo(2, together(1)), edited: together(1, 2), now: withNo(2, together(1)) },
    [1, 2],
    [],
  ],
  [
    'a member whom the other manager removed is reported as missing if they got another group here',
    {
      opened: inHalves({ 1: 'a', 2: 'a' }),
      edited: inHalves({ 1: 'a', 2: 'b' }),
      now: inHalves({ 1: 'a' }),
    },
    [1],
    [2],
  ],
  [
    'a member whose group the other manager deleted takes part in the group chosen here',
    {
      opened: session([1, 2], grouped({ a: 5, b: 8, c: 9 }, { 1: 'a', 2: 'c' })),
      edited: session([1, 2], grouped({ a: 5, b: 8, c: 9 }, { 1: 'a', 2: 'b' })),
      now: inHalves({ 1: 'a' }),
    },
    [1, 2],
    [],
  ],
])('when two managers change a session at the same time, %s', (_, { edited, opened, now }, coming, gone) => {
  const { session: merged, missing } = mergedSession(edited, opened, now)
  expect([merged.engagedUsers, missing]).toEqual([coming, gone])
})

// The three details are in the order opened, changed here, changed there. Time and half of the day
// conflict because they are merged as one part. Groups are compared one by one only if all three
// versions have them. When one manager deletes c and the other b, only a would be left, so the
// merge starts again with the groups as a whole and reports the general label.
test.each<[string, TrainSetDetails, TrainSetDetails, TrainSetDetails, string[]]>([
  [
    'a time set here and a half of the day set there',
    plain,
    { ...plain, scheduledTime: '19:00' },
    { ...plain, slot: 'PM' },
    ['时间'],
  ],
  ['groups that both have made', plain, halves, grouped({ c: 3, d: 4 }, { 2: 'c' }), ['训练内容']],
  [
    'a workout that was changed here and split into groups there',
    plain,
    { ...plain, trainTask: run(9) },
    halves,
    ['训练内容'],
  ],
  [
    'the workout of a group that both have changed',
    halves,
    grouped({ a: 6, b: 8 }, {}),
    grouped({ a: 7, b: 8 }, {}),
    ['A的训练内容'],
  ],
  [
    'a group that was deleted here and changed there',
    grouped({ a: 5, b: 5, c: 5 }, {}),
    grouped({ a: 5, b: 5 }, {}),
    grouped({ a: 5, b: 5, c: 6 }, {}),
    ['C的训练内容'],
  ],
  [
    'the groups if each manager has deleted a different one',
    grouped({ a: 5, b: 5, c: 5 }, {}),
    grouped({ a: 5, b: 5 }, {}),
    grouped({ a: 5, c: 5 }, {}),
    ['训练内容'],
  ],
])(
  'if another manager has changed the session meanwhile, the planner is asked about %s',
  (_, opened, mine, theirs, asked) => {
    const [edited, before, now] = [mine, opened, theirs].map((details) => session([1, 2], details))
    const { session: merged, conflicts } = mergedSession(edited!, before!, now!)
    expect(conflicts).toEqual(asked)
    // If the planner agrees, the version made here is saved.
    expect(merged.details!.trainTask).toEqual(mine.trainTask)
    // Both sides are undefined if the planner's version has no groups: groups made by the other
    // manager must then disappear too, or they would stay beside a workout they don't belong to.
    expect(merged.details!.teamPlanGroups?.variants).toEqual(mine.teamPlanGroups?.variants)
  },
)
