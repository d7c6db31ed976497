/*
 * Checks how team sessions are turned into what the calendar shows: rosters, sentences, reminders,
 * a week's totals and the members who need attention. Small builders make a session, which
 * `planOf` runs through `shownTeamSession` before the summaries read it; sorting and limiting to
 * members work on the bare session. All dates lie around a fixed Friday, so each session is past,
 * today's or ahead regardless of the real clock.
 */
import { expect, test } from 'vitest'
import type { TrainSet } from '@/lib/api/records'
import type { NamedMember } from '@/training/teams/own-teams'
import {
  limitToMembers,
  membersNeedingAttention,
  overdueMembersOf,
  reminderText,
  rosterSentence,
  sessionRosterOf,
  shownTeamSession,
  sortByDayAndTime,
  weekStats,
} from './shown-team-sessions'

const TODAY = '2026-06-05'
const NAMES = ['高明', '何苗', '安然']
/**
 * User ids are 1 to 3 in the order of `NAMES`. The remark adds a private note to the name, which
 * must not show up in a reminder: the expected text further down has the bare name.
 */
const members = NAMES.map(
  (username, index) => ({ userId: index + 1, username, remark: `${username}（老请假）` }) as NamedMember,
)

/**
 * A null percentage means that there is an activity but its share is unknown. That differs from
 * having no entry at all, which means that the member hasn't run.
 */
const done = (userId: number, completionPercentage: number | null, more = {}) => ({
  userId,
  completionPercentage,
  changedDetails: null,
  ...more,
})
/**
 * Ids must differ between sessions, because the sorting test tells them apart by id alone.
 */
let lastId = 0
const session = (date: string, more: Partial<TrainSet> = {}): TrainSet => ({
  id: (lastId += 1),
  teamId: 9,
  date,
  details: { name: '间歇', activityType: 'RUN' },
  engagedUsers: [1, 2, 3],
  ...more,
})
/**
 * The viewer is member 1, which matters for groups and declined sessions.
 */
const planOf = (one: TrainSet) => shownTeamSession(one, members, TODAY, 1)
/** A session for each day from Monday on, with the share that 高明 did of it; nobody else takes part. */
const weekOf = (...shares: (number | null | undefined)[]) =>
  shares.map((share, day) =>
    planOf(
      session(`2026-06-0${day + 1}`, {
        engagedUsers: [1],
        memberProgress: share === undefined ? [] : [done(1, share)],
      }),
    ),
  )

// In the fifth case, the scores 0, 100, 35, 100 and 60 average 59. Three sessions fall short, but
// the reason names the first two and counts the rest. The second and third cases sit on either
// side of the limit: 39 is reported, 40 isn't. A single missed session, as in the first case,
// isn't enough.
test.each<[shares: (number | null | undefined)[], reasons: string[]]>([
  [[undefined], []],
  [[39], ['39 周一 39%']],
  [[40], []],
  [[undefined, 100, undefined], ['33 周一、周三没做']],
  [[undefined, 100, 35, 100, 60], ['59 周一、周三 35% 等 3 次未完成']],
  // An unknown share doesn't count, and today isn't over yet.
  [[undefined, null, 90, 90, undefined], []],
])(
  'if a member did %j per cent of each day’s session from Monday on, the list of members who need attention is %j',
  (shares, reasons) => {
    const found = membersNeedingAttention(weekOf(...shares))
    // `average` can't be null here, since whoever is listed has an issue, and each issue comes
    // with a score.
    expect(found.map(({ average, reason }) => `${Math.floor(average!)} ${reason}`)).toEqual(reasons)
  },
)

test('a week’s completion counts members who missed a past session, but not those who still have time', () => {
  // Member 2 missed it and counts as 0, so the mean of 100 and 0 is 50, with one of two done.
  const past = planOf(session('2026-06-01', { engagedUsers: [1, 2], memberProgress: [done(1, 100)] }))
  const ahead = planOf(session('2026-06-07'))
  expect(weekStats([past, ahead])).toMatchObject({ completion: 50, done: 1, due: 2 })
  expect(weekStats([ahead])).toMatchObject({ completion: null, due: 0, distanceKm: null })
  // An activity that can't be rated is left out of what was due, so the completion is null instead
  // of 0.
  const unknown = planOf(session('2026-06-01', { engagedUsers: [1], memberProgress: [done(1, null)] }))
  expect(weekStats([unknown])).toMatchObject({ completion: null, hasUnknown: true })
  // One of three members has run today, which says nothing about the week yet.
  const now = planOf(session(TODAY, { memberProgress: [done(1, 100)] }))
  expect(weekStats([now, ahead])).toMatchObject({
    done: 1,
    isSettled: false,
    asked: { all: 6, untilToday: 3 },
  })
  // One due session on a past day is enough to settle the week, even with today's still running.
  expect(weekStats([past, now]).isSettled).toBe(true)
})

test('a session is summed up in a sentence, and the reminder names those who haven’t run', () => {
  // One member each who completed it, cut it short and didn't run. The reminder names the last
  // alone, because half a session is a record, too.
  const some = session('2026-06-03', { memberProgress: [done(1, 100), done(2, 50)] })
  const reminderOf = (one: TrainSet) => reminderText(planOf(one), overdueMembersOf(planOf(one)))
  expect(rosterSentence(planOf(some))).toBe('3 人里 1 人没练，1 人没完成')
  expect(reminderOf(some)).toBe('@安然 06/03的「间歇」还没看到你们的记录，练了的记得同步一下～')
  // 90 per cent passes as completed, so the unknown share is all that is left to mention.
  const all = session('2026-06-03', { memberProgress: [done(1, 100), done(2, 90), done(3, null)] })
  expect(rosterSentence(planOf(all))).toBe('3 人都练了，1 人完成度还看不出')
  expect(overdueMembersOf(planOf(all))).toEqual([])
  expect(rosterSentence(planOf(session('2026-06-07')))).toBe('3 人参加，还没到这天')
})

test('a day’s sessions are sorted by their time or else by when the first member ran; those with neither come after the morning’s', () => {
  const at = (scheduledTime?: string) => ({ details: { scheduledTime } })
  const [early, untimed, ran, evening] = [
    session(TODAY, at('06:30')),
    session(TODAY, at()),
    session(TODAY, { ...at(), earliestMatchedStart: `${TODAY}T05:10:00+08:00` }),
    session(TODAY, at('19:00')),
  ]
  // It has the earliest clock time of all, so it comes last only if the day outranks the time.
  const tomorrow = session('2026-06-06', at('05:00'))
  const all = [tomorrow, evening, untimed, early, ran].map((plan) => ({ plan }))
  expect(sortByDayAndTime(all).map(({ plan }) => plan.id)).toEqual(
    [ran, early, untimed, evening, tomorrow].map(({ id }) => id),
  )
})

test('if only some members are shown, a session lists no others, and is left out if it concerns none of them and has no groups', () => {
  const progress = [done(1, 100, { distanceKm: 10, load: 80 }), done(2, 100, { distanceKm: 8, load: 60 })]
  const one = session('2026-06-03', { memberProgress: progress })
  const through = (plan: TrainSet, ...lens: number[]) => limitToMembers(plan, new Set(lens), 1, TODAY)
  // The totals are added up anew from the members who are left: 8 km and a load of 60, without
  // member 1's 10 km and 80.
  expect(through(one, 2)).toMatchObject({ engagedUsers: [2], matchedTotals: { distanceKm: 8, load: 60 } })
  // An unknown load isn't 0.
  const unknown = { ...one, memberProgress: [progress[0]!, done(2, 100, { distanceKm: 8, load: null })] }
  expect(through(unknown, 2)!.matchedTotals).toMatchObject({ load: null, partialLoad: false })
  // Member 1's load of 80 is known and member 2's isn't, so the sum stands but is marked as
  // partial.
  expect(through(unknown, 1, 2)!.matchedTotals).toMatchObject({ load: 80, partialLoad: true })
  const others = session('2026-06-03', { engagedUsers: [1] })
  expect(through(others, 2)).toBeNull()
  // Viewers still see a session that they declined until its day is over, because they may change their mind.
  const declined = { ...others, engagedUsers: [], declinedUsers: [1] }
  expect(through(declined, 1)).toBeNull()
  expect(through({ ...declined, date: TODAY }, 1)).not.toBeNull()

  const variants = ['快组', '慢组'].map((name) => ({ id: name, name, details: {} }))
  const grouped = session('2026-06-03', {
    engagedUsers: [1, 3],
    details: { name: '间歇', teamPlanGroups: { variants, assignments: { 1: '慢组' } } },
  })
  // Member 2 isn't in this session, yet it stays because it has groups.
  expect(through(grouped, 2)).toMatchObject({ engagedUsers: [] })
  // Member 3 takes part without an assignment and gets a list of their own at the end; a group
  // without members keeps its empty list.
  expect(sessionRosterOf(planOf(grouped)).map(({ name, members: own }) => [name, own.length])).toEqual([
    ['快组', 0],
    ['慢组', 1],
    ['未分组', 1],
  ])
})
