/*
 * Checks what becomes of drafted changes when the calendar has changed since, and whether moved
 * sessions keep their plan. Each test creates its own world, plans or finds sessions on coming
 * days, and builds the changes from the details objects that the calendar holds, so that a kept or
 * moved session is the same object before and after. The drafts then go through `applyDraft`,
 * while the tests about plans call `changeDays` directly. Results are mostly read back as names or
 * details of a day's unfinished sessions.
 */
import { expect, test } from 'vitest'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { sampleId, todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { changeSession, planSession } from '../training/sessions.ts'
import { createWorld } from '../world.ts'
import { applyDraft, canUndo, undoDraft } from './applying-drafts.ts'
import { deletePlan } from './applying-plans.ts'
import { changeDays, unfinishedTrainSets } from './calendar-days.ts'
import { draftPlan, planDraftOf, recordOfDraft } from './draft.ts'
import { planOn } from './saved-plans.ts'

/**
 * Has no `activityType`; a case that needs another sport adds it.
 */
const named = (name: string): TrainSetDetails => ({ name })

/** The coach has drafted 短跑 in place of 长跑; 力量 on the same day stays. */
function begin() {
  const world = createWorld()
  const userId = sampleId.newcomer
  const diary = diaryOf(world, userId)
  const date = shiftDateKey(todayOf(world, userId), 3)
  const plan = (name: string, activityType?: string) =>
    planSession(diary, { date, details: { ...named(name), ...(activityType && { activityType }) } })!
  const [run, strength] = [plan('长跑'), plan('力量')]
  // Taken at the time of drafting, so what a case does to the day later isn't in it.
  const before = unfinishedTrainSets(diary, date).map(({ details }) => details!)
  // The second entry is the calendar's own object, so only the first session changes.
  const change = { date, before, after: [named('短跑'), before[1]!] }
  const id = draftPlan(world, {
    userId,
    sessions: [],
    isWritten: false,
    changes: { reason: '', days: [change] },
  })
  const remove = (...sessions: ReturnType<typeof plan>[]) => removeTrainSets(diary, sessions)
  const names = (list: readonly { name?: string | null }[]) => list.map(({ name }) => name)
  // Looked up anew for each use instead of being held from the start.
  const draft = () => planDraftOf(world, userId, id)!
  // The names before and after the change as the draft's record presents them, without applying
  // it.
  const shown = () => {
    const { planResultJson } = recordOfDraft(world, userId, draft())
    const [day] = (planResultJson as { dayChanges: { days: Record<string, never>[] } }).dayChanges.days
    const { before: was, sessions } = day as unknown as {
      before: { sessions: TrainSetDetails[] }
      sessions: TrainSetDetails[]
    }
    return [names(was.sessions), names(sessions)]
  }
  const applied = () => {
    applyDraft(world, draft())
    return names(unfinishedTrainSets(diary, date).map(({ details }) => details!))
  }
  return { plan, run, strength, remove, shown, applied }
}

type Day = ReturnType<typeof begin>
// `before` is the day once the case has happened, and `after` is expected twice: in the draft's
// record and in the calendar. In the last case 短跑 takes the place of the other plan's run, the
// ride stays, and 力量, which was removed, doesn't return.
test.each<[string, (day: Day) => void, before: string[], after: string[]]>([
  ['nothing has changed', () => {}, ['长跑', '力量'], ['短跑', '力量']],
  [
    'another session was added',
    ({ plan }) => plan('游泳'),
    ['长跑', '力量', '游泳'],
    ['短跑', '力量', '游泳'],
  ],
  [
    'the session that the draft keeps was removed',
    ({ remove, strength }) => remove(strength),
    ['长跑'],
    ['短跑'],
  ],
  [
    'the session that the draft replaces was removed',
    ({ remove, run }) => remove(run),
    ['力量'],
    ['短跑', '力量'],
  ],
  [
    'the runner has already replaced the session that the draft would replace',
    ({ remove, run, plan }) => (remove(run), plan('中跑')),
    ['力量', '中跑'],
    ['短跑', '力量'],
  ],
  [
    'another plan has a run and a ride on the day',
    ({ remove, run, strength, plan }) => (remove(run, strength), plan('中跑'), plan('骑行', 'RIDE')),
    ['中跑', '骑行'],
    ['短跑', '骑行'],
  ],
])('if %s, a drafted change is applied to the day as it is now', (_, happen, before, after) => {
  const day = begin()
  happen(day)
  // Must come before `applied`, which changes both the calendar and the draft.
  expect(day.shown()).toEqual([before, after])
  expect(day.applied()).toEqual(after)
})

test('a draft that moves a session doesn’t bring the session back if it was removed since', () => {
  const world = createWorld()
  const userId = sampleId.newcomer
  const diary = diaryOf(world, userId)
  const [date, to] = [3, 4].map((days) => shiftDateKey(todayOf(world, userId), days)) as [string, string]
  const set = planSession(diary, { date, details: named('长跑') })!
  const run = set.details!
  // The same object leaves one day and arrives on the next, which makes this a move.
  const days = [
    { date, before: [run], after: [] },
    { date: to, before: [], after: [run] },
  ]
  const change = { userId, sessions: [], isWritten: false }
  // The second draft has only the first half of the move, so it just removes the run.
  const [moving, removing] = [days, days.slice(0, 1)].map((of) =>
    planDraftOf(world, userId, draftPlan(world, { ...change, changes: { reason: '', days: of } }))!,
  )
  expect(applyDraft(world, removing!)).toMatchObject({ createdTrainSets: [] })
  // The day isn't empty when the move is applied, but its session isn't the one to be moved.
  planSession(diary, { date, details: named('游泳') })
  // With the run gone there is nothing to take from the first day or to add to the second.
  expect(applyDraft(world, moving!)).toBe('plan-day-changes-stale')
  expect(unfinishedTrainSets(diary, date).map(({ details }) => details?.name)).toEqual(['游泳'])
})

/**
 * Both functions return the new sessions of Wednesday first, then those of Saturday.
 */
const swapped = (intervals: TrainSetDetails, long: TrainSetDetails) => [[long], [intervals]]
/**
 * Ignores the sessions it is given: both days get new ones.
 */
const eased = () => [[named('慢跑')], [named('中长跑')]]
// In the first row 中长跑 replaces Saturday's 长跑, the intervals moved there stay, and Wednesday
// remains empty instead of getting 慢跑. In the second the intervals are already where the draft
// wants them, so only 长跑 moves. In the third 短间歇 is no longer the drafted session, so neither day
// changes.
test.each<[string, typeof swapped, changed: 'day' | 'details', wednesday: string[], saturday: string[]]>([
  ['stay on Saturday if they were moved there, though it eases both', eased, 'day', [], ['中长跑', '间歇']],
  ['aren’t doubled if they were moved there, though it swaps both', swapped, 'day', ['长跑'], ['间歇']],
  ['stay on their day if they were changed, though it swaps both', swapped, 'details', ['短间歇'], ['长跑']],
])(
  'after a draft for Wednesday and Saturday is applied, Wednesday’s intervals %s',
  (_, drafted, changed, ...expected) => {
    const world = createWorld()
    const userId = sampleId.newcomer
    const diary = diaryOf(world, userId)
    const today = todayOf(world, userId)
    // Three and six days ahead stand for Wednesday and Saturday, whatever day it is today.
    const [intervals, long] = [
      planSession(diary, { date: shiftDateKey(today, 3), details: named('间歇') })!,
      planSession(diary, { date: shiftDateKey(today, 6), details: named('长跑') })!,
    ]
    const after = drafted(intervals.details!, long.details!)
    const days = [intervals, long].map(({ date, details }, at) => ({
      date,
      before: [details!],
      after: after[at]!,
    }))
    const id = draftPlan(world, { userId, sessions: [], isWritten: false, changes: { reason: '', days } })

    const change = changed === 'day' ? { date: long.date } : { details: named('短间歇') }
    // Happens after drafting, so the draft still has 间歇 on the first day.
    changeSession(diary, intervals.id, { ...intervals, ...change }, today)
    applyDraft(world, planDraftOf(world, userId, id)!)
    const namesOn = (date: string) => unfinishedTrainSets(diary, date).map(({ details }) => details?.name)
    // The dates come from the records as first planned, so the intervals' entry still means
    // Wednesday after their move.
    expect([intervals, long].map(({ date }) => namesOn(date))).toEqual(expected)
  },
)

test('a session that the coach moves stays in its plan, or in none if the runner added it', () => {
  const world = createWorld()
  const userId = sampleId.runner
  const diary = diaryOf(world, userId)
  const today = todayOf(world, userId)
  const key = diary.trainSets.find(({ date, details }) => date > today && details?.planKeySession)!
  const own = planSession(diary, { date: key.date, details: named('陪朋友跑') })!
  // Found before the move, while the key session is still on this day.
  const plan = planOn(world, userId, key.date)!
  const to = shiftDateKey(key.date, 1)
  const both = [key.details!, own.details!]
  const on = (date: string) => unfinishedTrainSets(diary, date).flatMap(({ details }) => details ?? [])
  // Takes both sessions off their day and adds them to the next, leaving the other sessions of
  // both days as they are.
  const days = [
    { date: key.date, after: on(key.date).filter((details) => !both.includes(details)) },
    { date: to, after: [...on(to), ...both] },
  ]
  changeDays(world, userId, days, { source: 'CHAT' })
  expect(on(to)).toEqual(expect.arrayContaining(both))
  // Deleting the plan shows to whom the moved sessions belong: `deletePlan` removes the plan's
  // unfinished sessions, so the key session must go and the runner's own must stay.
  deletePlan(world, plan)
  expect(on(to)).toEqual([own.details])
})

test('the removal of one of a day’s two sessions can be undone until another is added to the day', () => {
  const world = createWorld()
  const userId = sampleId.newcomer
  const diary = diaryOf(world, userId)
  const date = shiftDateKey(todayOf(world, userId), 3)
  const plan = (name: string) => planSession(diary, { date, details: named(name) })!.details!
  const before = [plan('长跑'), plan('力量')]
  // Leaves 力量 as the same object and drops only 长跑.
  const changes = { reason: '', days: [{ date, before, after: before.slice(1) }] }
  const id = draftPlan(world, { userId, sessions: [], isWritten: false, changes })
  const draft = () => planDraftOf(world, userId, id)!
  const names = () => unfinishedTrainSets(diary, date).map(({ details }) => details?.name)
  applyDraft(world, draft())
  expect([canUndo(world, draft()), names()]).toEqual([true, ['力量']])
  undoDraft(world, draft())
  expect(names()).toEqual(['长跑', '力量'])
  // Possible a second time because undoing has made it a draft again.
  applyDraft(world, draft())
  // Undoing would now meet a day that differs from the one the draft left behind.
  plan('游泳')
  expect(canUndo(world, planDraftOf(world, userId, id)!)).toBe(false)
})

test.each([0, 8])(
  'on day %d, a change to a plan that nobody has opened yet is recorded with both days that it affects',
  (days) => {
    const world = createWorld()
    const userId = sampleId.runner
    const diary = diaryOf(world, userId)
    // The offset is in milliseconds and must be set before `todayOf` is asked. Eight days move
    // today past the end of the week in which the world begins.
    world.clockOffset += days * 24 * 3600 * 1000
    const today = todayOf(world, userId)
    const { date, details } = diary.trainSets.find((one) => one.date > today && one.details?.planKeySession)!
    const to = shiftDateKey(date, 1)
    const on = (day: string) => unfinishedTrainSets(diary, day).flatMap((one) => one.details ?? [])
    // The key session is left out by identity, so another session with equal details would stay.
    const moved = [
      { date, after: on(date).filter((one) => one !== details) },
      { date: to, after: [...on(to), details!] },
    ]
    changeDays(world, userId, moved, { source: 'CHAT' })
    // The plan is looked up only after the change, since the test is about one that wasn't opened
    // before.
    const { adjustments } = planOn(world, userId, date)!.plan
    // `toMatchObject` also compares the length of arrays, so a third day or a missing one would
    // fail.
    expect(adjustments.at(-1)).toMatchObject({ source: 'CHAT', days: [{ date }, { date: to }] })
  },
)
