/*
 * Checks what a shared link to a team session shows to different people and whom it lets in. The
 * tests build on `begin`, which starts a service, has the captain create a session, and returns
 * helpers that share it and ask for a person's view of a link. A test then changes one thing, such
 * as the invite code or the clock, and reads the same link again. Sharing comes first, since the
 * views and the joins take the link's path.
 */
import { expect, test } from 'vitest'
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { PlanShareEligibility } from '../../src/lib/api/shares.ts'
import type { TeamSignup } from '../../src/lib/api/team-discussion.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, type SampleName } from '../people.ts'

/**
 * The changes replace whole fields. A test that passes its own `details` therefore drops the
 * default ones, including `openToTeamJoin: false`, while `engagedUsers` still holds hemiao unless
 * it is overridden too.
 */
async function begin(changes: Partial<TrainSet> = {}) {
  const service = await startOwnService()
  const as = (person: SampleName) => clientFor(service, person)
  const { data: session } = await as('captain')<TrainSet>('POST', '/team/schedule/trainset', {
    teamId: 501,
    date: todayKey(),
    engagedUsers: [sampleId.hemiao],
    // Other members can't join by themselves, but a link that lets strangers in still works.
    details: { activityType: 'RUN', name: '间歇', openToTeamJoin: false },
    ...changes,
  })
  // Sharing again as the same person keeps the link but updates what it allows, so tests call this
  // twice to open or close a link that is already out.
  const share = async (person: SampleName, allowTeamJoin: boolean) => {
    const { data } = await as(person)<{ shareToken: string }>('POST', `/shares/team_plan/${session.id}`, {
      allowTeamJoin,
    })
    return `/share-links/${data.shareToken}`
  }
  const seenBy = async (person: SampleName, link: string) =>
    (await as(person)<PlanShareEligibility>('GET', `${link}/plan-eligibility`)).data
  return { world: service.world, as, session, share, seenBy }
}

test('only a manager’s link lets strangers join a session, and each member has a link of their own', async () => {
  const { as, share, seenBy } = await begin()
  const [open, closed] = [await share('captain', true), await share('hemiao', true)]
  expect(open).not.toBe(closed)
  // Hemiao asked to let strangers in but doesn't manage the team, so the answer is the bare closed
  // one, without team, session or code.
  expect(await seenBy('stranger', closed)).toEqual({
    joinable: false,
    alreadyParticipant: false,
    member: false,
    groupMode: false,
  })
  expect(await seenBy('hemiao', closed)).toMatchObject({ alreadyParticipant: true, inviteCode: null })

  const { inviteCode } = await seenBy('stranger', open)
  const join = (link: string) =>
    as('stranger')('POST', `${link}/join-team-plan`, { groupId: null, inviteCode })
  // The code is a valid one from the captain's link, yet the closed link is refused before any
  // code is compared. This has to run before the successful join, which makes the stranger a
  // member.
  expect(await join(closed)).toMatchObject({ msg: 'share-plan-not-open' })
  expect(await join(open)).toMatchObject({ code: 200 })
  expect(await seenBy('stranger', open)).toMatchObject({ member: true, alreadyParticipant: true })

  await share('captain', false)
  // The stranger belongs to the team by now, so somebody else from outside has to ask.
  expect(await seenBy('friend', open)).not.toHaveProperty('activity')
})

test('once there is a new invite code, links that were sent before let no stranger in until they are shared again', async () => {
  const { as, share, seenBy } = await begin()
  const link = await share('captain', true)
  expect(await seenBy('stranger', link)).toMatchObject({ joinable: true })
  await as('captain')('POST', '/team/501/invite-code')
  // A link admits strangers while the code's `madeAt` is not later than the share's `updatedAt`.
  // Shared at 10 with a code made at 20, it fails, as 20 <= 10 is false; shared again at 30, it
  // passes. The token stays the same throughout.
  expect(await seenBy('stranger', link)).toMatchObject({ joinable: false })
  expect(await share('captain', true)).toBe(link)
  expect(await seenBy('stranger', link)).toMatchObject({ joinable: true })
})

test('a stranger who can’t join the session doesn’t join the team either', async () => {
  const variants = ['A', 'B'].map((id) => ({ id, name: id, details: { activityType: 'RUN' } }))
  const { as, share, seenBy } = await begin({
    details: { activityType: 'RUN', teamPlanGroups: { variants, assignments: {} } },
  })
  const link = await share('captain', true)
  const { inviteCode } = await seenBy('stranger', link)
  const join = (groupId: string | null) =>
    as('stranger')('POST', `${link}/join-team-plan`, { groupId, inviteCode })
  // With variants A and B, group C is refused before the invite code is used. If the team were
  // joined first, the next check would find `member: true`.
  expect(await join('C')).toMatchObject({ msg: 'team-plan-group-required' })
  expect(await seenBy('stranger', link)).toMatchObject({ member: false, groupMode: true })
  expect(await join('B')).toMatchObject({ code: 200 })
  expect(await seenBy('stranger', link)).toMatchObject({ selectedGroupId: 'B' })
})

test('once a shared session has begun, its link shows time and place only to participants, and nobody can join', async () => {
  const today = todayKey()
  // Tomorrow, because 08:30 today may already have passed when the test runs.
  const { world, as, share, seenBy } = await begin({
    date: shiftDateKey(today, 1),
    details: { activityType: 'RUN', name: '间歇', scheduledTime: '08:30', location: '西门' },
  })
  const link = await share('captain', true)
  // Read before the clock moves, since the closed answer that follows carries no code.
  const { inviteCode, activity } = await seenBy('stranger', link)
  expect(activity).toMatchObject({ time: '08:30', location: '西门' })

  // The offset is in milliseconds and lands one minute after the start. If it is 20:00 today at
  // +08:00, the gap is 12 hours 31 minutes, or 45,060,000.
  world.clockOffset = Date.parse(`${shiftDateKey(today, 1)}T08:31:00+08:00`) - Date.now()
  expect(await seenBy('stranger', link)).not.toHaveProperty('activity')
  expect(await as('stranger')('POST', `${link}/join-team-plan`, { inviteCode })).toMatchObject({
    msg: 'share-plan-not-open',
  })
  // Hemiao is in the default `engagedUsers`, so the details stay visible although joining is over.
  expect(await seenBy('hemiao', link)).toMatchObject({
    joinable: false,
    alreadyParticipant: true,
    activity: { time: '08:30' },
  })
})

test('a session’s link and its sign-up’s link count the same people: those who said that they come', async () => {
  const tomorrow = shiftDateKey(todayKey(), 1)
  const { as, session, share, seenBy } = await begin({ date: tomorrow })
  const messages = '/team/501/discussion/messages'
  const signup = { kind: 'SIGNUP', teamTrainSetId: session.id, clientRequestId: 'signup' }
  const { data: message } = await as('captain')<{ id: number }>('POST', messages, signup)
  const link = await share('captain', true)
  const counts = async () => [
    (await seenBy('member', link)).activity!.goingCount,
    (await as('member')<TeamSignup>('GET', `${messages}/${message.id}/signup-preview`)).data.goingCount,
  ]
  // Hemiao is already on the session's list, but being expected is not an answer; the count takes
  // in `GOING` responses.
  expect(await counts()).toEqual([0, 0])
  await as('hemiao')('PUT', `${messages}/${message.id}/signup`, { response: 'GOING', paceGroup: null })
  expect(await counts()).toEqual([1, 1])
})
