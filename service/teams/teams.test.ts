/*
 * Follows team sessions through the HTTP interface as different sample people: deciding on a
 * drafted plan, editing sessions after a member has left, and moving a run between sessions. The
 * tests start their own service, so what one changes can't reach another. Within a test the order
 * of calls matters, because later expectations rest on the state that earlier calls left behind.
 * Results are mostly judged by reading a calendar again after a change.
 */
import { expect, test } from 'vitest'
import type { GeneratedPlanRecord } from '../../src/lib/api/generated-plans.ts'
import type { ScheduleData, TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { sampleId, todayOf } from '../people.ts'
import { draftPlan } from '../plans/draft.ts'
import { teamWeek } from '../plans/team-week.ts'

test('members see a drafted plan for their team, only managers can decide on it, and only members can take part', async () => {
  const service = await startOwnService()
  const userId = sampleId.captain
  const sessions = teamWeek(todayOf(service.world, userId), [userId], [userId], [userId])
  // The draft is put straight into the service's world, so the test needs no generation step. It
  // belongs to the captain and to team 501.
  const id = draftPlan(service.world, { userId, teamId: 501, sessions, isWritten: false })
  const one = `/ai/generated-plans/${id}`
  const [member, admin, friend] = [
    clientFor(service, 'member'),
    clientFor(service, 'admin'),
    clientFor(service, 'friend'),
  ]
  // Called without ids, this sends an empty list, which is the case that must be refused for lack
  // of participants.
  const apply = (...ids: number[]) => ({ defaultEngagedUsers: ids, participantOverrides: [] })

  // Somebody outside the team gets 404, as if there were no such plan, whereas a member can read
  // it and gets 402 when trying to decide on it.
  expect((await friend('GET', one)).status).toBe(404)
  expect((await member<GeneratedPlanRecord>('GET', one)).data).toMatchObject({ canManage: false })
  expect((await member('POST', `${one}/apply`, apply(sampleId.member))).status).toBe(402)
  expect((await member('POST', `${one}/reject`)).status).toBe(402)
  expect((await member('GET', '/team/501/participant-tags')).status).toBe(402)

  expect((await admin<GeneratedPlanRecord>('GET', one)).data).toMatchObject({ canManage: true })
  expect(await admin('POST', `${one}/apply`, apply())).toMatchObject({
    msg: 'generated-plan-participants-required',
  })
  expect(await admin('POST', `${one}/apply`, apply(sampleId.friend))).toMatchObject({
    msg: 'participant-not-in-team',
  })
  // The two refused attempts above must leave the plan a draft, or this one would fail. Once
  // applied, it can't be applied a second time.
  expect(await admin('POST', `${one}/apply`, apply(sampleId.member))).toMatchObject({ code: 200 })
  expect(await admin('POST', `${one}/apply`, apply(sampleId.member))).toMatchObject({
    msg: 'generated-plan-not-draft',
  })

  // Runs can be linked to a team's session, too.
  const today = todayOf(service.world, userId)
  const range = `dateFrom=${today}&dateTo=${shiftDateKey(today, 7)}&userId=${sampleId.member}`
  // Fetches the calendar anew on every call, so that `linked` sees the current state and not an
  // earlier copy.
  const training = async () => (await member<ScheduleData>('GET', `/schedule/query?${range}`)).data
  const { id: teamTrainSetId } = (await training()).teamTrainSets[0]!
  // The run is dated today, the first day of `range`. Outside that range `linked` would not find
  // it and would throw.
  const run = { date: `${today}T06:00`, activityType: 'RUN', distanceKm: 8 }
  const { trainResult } = (await member<TrainResultItem>('POST', '/statistic/train/manual', run)).data
  const linked = async () =>
    (await training()).trainResults.find((item) => item.trainResult.id === trainResult.id)!.trainResult
      .correspondingTeamTrainSetId
  await member('PUT', '/schedule/', {
    soloTrainSetId: null,
    teamTrainSetId,
    trainResultsIds: [trainResult.id],
  })
  expect(await linked()).toBe(teamTrainSetId)
  // A linked run blocks the undo even for an admin, so the link has to be removed before the plan
  // can be taken back.
  expect(await admin('POST', `${one}/undo`)).toMatchObject({ msg: 'generated-plan-changed-since' })
  // The team session's id travels in `soloTrainSetId` here, unlike in the call that made the link,
  // and the team link is still the one that goes.
  await member('DELETE', '/schedule/match', {
    soloTrainSetId: teamTrainSetId,
    trainResultsIds: [trainResult.id],
  })
  expect(await linked()).toBeNull()

  expect((await member('POST', `${one}/undo`)).status).toBe(402)
  expect(await admin('POST', `${one}/undo`)).toMatchObject({ code: 200 })
  expect((await training()).teamTrainSets).toEqual([])
  // Undoing removes the sessions from the calendar but keeps the plan, which is a draft again.
  expect((await admin<GeneratedPlanRecord>('GET', one)).data.status).toBe('DRAFT')
})

test('correcting a session’s text leaves it in the calendars of former members who ran it, and invites nobody', async () => {
  const service = await startOwnService()
  const captain = clientFor(service, 'captain')
  const [member, runner] = [clientFor(service, 'member'), clientFor(service, 'runner')]
  const today = todayOf(service.world, sampleId.captain)
  const days = `dateFrom=${shiftDateKey(today, -28)}&dateTo=${shiftDateKey(today, 14)}`
  const calendarOf = async (call: typeof member) =>
    (await call<ScheduleData>('GET', `/schedule/query?${days}`)).data.teamTrainSets.map(({ id }) => id)
  const calendars = () => Promise.all([member, runner].map(calendarOf))
  // The member leaves before the first snapshot, so both snapshots show the calendar of somebody
  // who is no longer in the team.
  await member('DELETE', '/team/501/member', { userIds: [sampleId.member] })
  const before = await calendars()
  // Without this, two empty calendars would compare as equal and the test would prove nothing.
  expect(before[0]).not.toEqual([])

  const planned = `/team/schedule/query?teamId=501&withResults=false&${days}`
  for (const session of (await captain<ScheduleData>('GET', planned)).data.teamTrainSets) {
    // The whole session is sent back with just its place changed. The people on it stay as they
    // were, so any difference in the calendars would come from the edit itself.
    const details = { ...session.details, location: '东门' }
    // oxlint-disable-next-line no-await-in-loop -- as a captain does it
    const edited = await captain('PUT', `/team/schedule/trainset/${session.id}`, { ...session, details })
    expect(edited).toMatchObject({ code: 200 })
  }
  // Compares ids and their order for both people: the former member must lose nothing, and the
  // runner must gain nothing.
  expect(await calendars()).toEqual(before)
})

test('a run that a member moves from a team’s session to one of their own no longer counts for the team’s', async () => {
  const service = await startOwnService()
  const member = clientFor(service, 'member')
  const today = todayOf(service.world, sampleId.member)
  const days = `dateFrom=${shiftDateKey(today, -28)}&dateTo=${today}`
  const runs = async () => (await member<ScheduleData>('GET', `/schedule/query?${days}`)).data.trainResults
  // Relies on the sample data holding a run from the last 28 days that is linked to a team
  // session.
  const { trainResult: run } = (await runs()).find((one) => one.trainResult.correspondingTeamTrainSetId)!
  const details = { activityType: 'RUN', name: '自己跑' }
  // The new session falls on the run's own day: a date such as `2024-05-01T06:00` is cut to
  // `2024-05-01`.
  const own = { date: run.date.slice(0, 10), details }
  const { data: session } = await member<TrainSet>('POST', '/schedule/trainset', own)

  // Names no team session, yet the run's link to one must end, so that it counts for one session
  // and not for two.
  await member('PUT', '/schedule/', { soloTrainSetId: session.id, trainResultsIds: [run.id] })
  // The run is fetched again, because `run` still holds the links from before the move.
  expect((await runs()).find(({ trainResult }) => trainResult.id === run.id)!.trainResult).toMatchObject({
    correspondingTrainSetId: session.id,
    correspondingTeamTrainSetId: null,
  })
})
