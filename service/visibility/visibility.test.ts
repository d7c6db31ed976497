/*
 * Checks who sees what of other runners, mostly through requests to a running service made by
 * several sample people. A typical test reads something as a teammate, changes a setting as the
 * owner and reads it again, so the order of the steps matters. Some tests also take the service's
 * world to pick a suitable run from a diary or to ask visibilityFor directly. Refusals are told
 * apart by their msg, because it says which rule applied.
 */
import { expect, test } from 'vitest'
import type { InjuryRecord } from '../../src/lib/api/injuries.ts'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import type { SharedStamina } from '../../src/lib/api/member-training.ts'
import type { TrainResult, TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import type { LoadTrend } from '../../src/lib/api/schedule.ts'
import type { BodyStatus } from '../../src/lib/api/status.ts'
import type { DiscussionMessage, DiscussionPage } from '../../src/lib/api/team-discussion.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { sampleId, type SampleName } from '../people.ts'
import type { Activity } from '../runs/activity.ts'
import { canSeeActivity, visibilityFor } from './visibility.ts'
import { diaryOf } from '../training/diary.ts'

/**
 * The team that the runner shares with the captain, the admin and the member.
 */
const RIVER = 501

/**
 * Each test starts a service of its own, since the tests change sharing settings, runs and
 * memberships that would otherwise carry over to the next one.
 */
async function begin() {
  const service = await startOwnService()
  const as = (name: SampleName) => clientFor(service, name)
  const body = (call: ReturnType<typeof as>) =>
    call<BodyStatus>('GET', `/status/users/${sampleId.runner}/body`)
  const people = {
    runner: as('runner'),
    captain: as('captain'),
    admin: as('admin'),
    member: as('member'),
  }
  return { ...service, ...people, stranger: as('stranger'), body }
}

test('teammates see the health figures that a runner shares, and strangers see none', async () => {
  const { runner, member, stranger, body } = await begin()
  expect(await body(stranger)).toMatchObject({ msg: 'status-not-shared' })
  const open = (await body(member)).data
  expect(open.recovery).toContainEqual(expect.objectContaining({ key: 'sleep', latest: expect.any(Number) }))
  // The score is the same as in the status, but what moved it from day to day is kept from
  // teammates.
  expect(open.readiness).toMatchObject({ score: open.status.stamina, ledgerSummary: null })

  const scores = `/team/${RIVER}/members/${sampleId.runner}/stamina-inputs?dateFrom=${todayKey()}&dateTo=${todayKey()}`
  expect((await member<SharedStamina>('GET', scores)).data.staminaScores).toEqual([
    expect.objectContaining({ score: open.status.stamina, ledgerSummary: null }),
  ])

  // Switches off one kind of sharing after the other, but not yet the summary itself, so the
  // request below still succeeds and merely has its figures removed.
  await runner('PUT', `/team/${RIVER}/raw-recovery-sharing?shared=false`)
  await runner('PUT', `/team/${RIVER}/health-sharing?shared=false`)
  await runner('PATCH', '/ai/athlete-profile', { shareStaminaWithTeam: false })
  // The body status isn't asked through one team, so the training has to be closed for both.
  for (const teamId of [RIVER, 502]) await runner('PUT', `/user/team-sharing/${teamId}`, { level: 'NONE' })
  const summary = (await body(member)).data
  // Searches the whole answer as text, so that a figure is found however deep it lies. Even a null
  // under one of these names would fail.
  expect(JSON.stringify(summary)).not.toMatch(/"(latest|low|high|value)":/)
  expect(summary).toMatchObject({
    status: { stamina: null, recentRuns: [], lastActivityAt: null, weekRuns: 0, weekKm: 0 },
    readiness: null,
    mechanical: { painAccessGranted: false, painLinkage: null },
  })

  // The last switch closes the whole page: instead of an answer with gaps, there is a refusal.
  await runner('PUT', '/user/member-status-sharing', { memberStatusShared: false })
  expect(await body(member)).toMatchObject({ msg: 'status-not-shared', data: null })
})

test('a team sees an injury that is shared with it, the captain and the admins he allows can respond, and only the runner can delete it', async () => {
  const { runner, captain, admin, member, stranger } = await begin()
  const { data: injuries } = await runner<InjuryRecord[]>('GET', '/injuries')
  const injury = `/injuries/${injuries[0]!.id}`
  const all = `/team/${RIVER}/members/${sampleId.runner}/injuries`
  // Based on a real record with another site and status, so that the attempts below are refused
  // for the sender's role and not for missing fields.
  const reported = { ...injuries[0], bodySite: '左跟腱', status: 'STOPPED' }
  // While the whole team may see the injury, an ordinary member can read it but do nothing with
  // it.
  expect(await member('GET', injury)).toMatchObject({ data: { canEdit: false, canRespond: false } })
  expect(await member('POST', `${injury}/notes`, { text: '慢慢来' })).toMatchObject({
    msg: 'injury-view-only',
  })
  expect(await captain('POST', `${injury}/notes`, { text: '慢慢来' })).toMatchObject({ code: 200 })
  // A note that the captain enters in the form doesn't replace the runner's, and the runner is notified.
  const rewritten = await captain<InjuryRecord>('PUT', injury, { ...injuries[0], note: '这周只骑车' })
  expect(rewritten.data.note).toBe(injuries[0]!.note)
  // The captain's text is added as the newest event under their own id, while the note field keeps
  // the runner's words.
  expect(rewritten.data.events!.at(-1)).toMatchObject({
    kind: 'NOTE',
    text: '这周只骑车',
    authorId: sampleId.captain,
  })
  const { data: inbox } = await runner<{ records: AppNotification[] }>('GET', '/notification/list?size=50')
  expect(JSON.stringify(inbox.records)).toContain('留言：这周只骑车')
  expect(await captain('DELETE', injury)).toMatchObject({ msg: 'not-authorized' })
  expect(await member('POST', all, reported)).toMatchObject({ msg: 'injury-view-only' })
  // The new injury belongs to the runner in the path, not to the captain who sent it.
  expect(await captain('POST', all, reported)).toMatchObject({ data: { userId: sampleId.runner } })
  expect(await stranger('GET', injury)).toMatchObject({ msg: 'health-not-shared', data: null })

  // Narrows the circle from the team to those who may respond: the member loses sight of the
  // injury, and the captain keeps it.
  await runner('PUT', `/team/${RIVER}/health-sharing?shared=true&scope=ADMINS`)
  expect(await member('GET', injury)).toMatchObject({ msg: 'health-not-shared' })
  expect(await member('GET', all)).toMatchObject({ msg: 'health-not-shared', data: null })
  expect(await captain('GET', injury)).toMatchObject({ data: { canRespond: true } })

  const access = `/team/${RIVER}/health-access`
  // Ends in the bare parameter name; the calls below append the value.
  const adminsSight = `${access}/${sampleId.admin}?allowed`
  expect(await admin('GET', injury)).toMatchObject({ data: { canRespond: true } })
  // Admins can't decide about their own access, not even to confirm what they already have.
  expect(await admin('PUT', `${adminsSight}=true`)).toMatchObject({ code: 400 })
  expect((await captain('PUT', `${adminsSight}=false`)).data).toContainEqual(
    expect.objectContaining({ userId: sampleId.admin, role: 'ADMIN', allowed: false }),
  )
  // The scope is still ADMINS, so an admin who may no longer respond doesn't see the injury
  // either.
  expect(await admin('GET', injury)).toMatchObject({ msg: 'health-not-shared' })
})

test('a friend who is also a teammate sees on the team’s pages only what the team may see', async () => {
  const { world, runner, captain } = await begin()
  // A run that is shared with teams, so that the refusal below comes from the sharing level and
  // not from the run being private.
  const run = diaryOf(world, sampleId.runner)
    .activities.map(({ item }) => item.trainResult)
    .find(({ visibility }) => visibility === 'TEAM')!.id
  await runner('PUT', '/friends/settings', { friendsCanSeeTraining: true })
  await runner('PUT', `/user/team-sharing/${RIVER}`, { level: 'NONE' })
  // The same person asks for the same run on two paths: friendship opens the first, and the level
  // NONE closes the second.
  expect(await captain('GET', `/friends/${sampleId.runner}/activities/${run}`)).toMatchObject({ code: 200 })
  expect((await captain('GET', `/team/${RIVER}/activities/${run}`)).code).not.toBe(200)
})

test('a team’s discussion only shows runs of its present members, whoever posts them', async () => {
  const { world, runner, captain, stranger } = await begin()
  const { id } = diaryOf(world, sampleId.runner)
    .activities.map(({ item }) => item.trainResult)
    .find(({ visibility }) => visibility === 'TEAM')!
  const show = (
    call: typeof runner,
    teamId: number,
    said: object = { reference: { kind: 'ACTIVITY', id } },
  ) => call<DiscussionMessage>('POST', `/team/${teamId}/discussion/messages`, said)
  // The first kilometre of the same run, because parts of a run are checked separately from
  // references to a whole one.
  const stretch = { kind: 'SEGMENT', trainResultId: id, fromKm: 0, toKm: 1 }
  const own = { name: '路人', city: '青江市', contact: '顾平' }
  const { data: team } = await stranger<{ id: number }>('POST', '/team', own)
  // The stranger leads this team, but the runner isn't in it, so the run counts as not found.
  expect(await show(stranger, team.id)).toMatchObject({ msg: 'reference-not-found' })
  // A teammate can't show a part of the run in another team, either.
  const { data: elsewhere } = await captain<{ id: number }>('POST', '/team', own)
  // The captain may see the run in the river team, but that doesn't allow them to carry it into a
  // team without the runner.
  expect(await show(captain, elsewhere.id, stretch)).toMatchObject({ msg: 'invalid-request' })

  const { data: shown } = await show(runner, RIVER)
  const { data: part } = await show(runner, RIVER, stretch)
  // Reads the messages again at each call and finds them by id, so it shows what the captain gets
  // at that moment and not what was true when they were posted.
  const seen = async () => {
    const { data } = await captain<DiscussionPage>('GET', `/team/${RIVER}/discussion/messages?limit=5`)
    const [whole, some] = [shown, part].map(({ id: said }) =>
      data.items.find((message) => message.id === said)!,
    )
    return [whole!.reference!.available, Boolean(some!.segment)]
  }
  expect(await seen()).toEqual([true, true])
  await runner('DELETE', `/team/${RIVER}/member`, { userIds: [sampleId.runner] })
  // Both messages are still in the list, otherwise the lookup would fail; only the run and its
  // part can no longer be seen.
  expect(await seen()).toEqual([false, false])
})

test('a runner who comes back to a team doesn’t share injuries with it until they agree again', async () => {
  const { runner, captain, member } = await begin()
  const injuries = `/team/${RIVER}/members/${sampleId.runner}/injuries`
  // Shows that the injuries were shared before, so that the refusal at the end comes from leaving
  // the team.
  expect(await member('GET', injuries)).toMatchObject({ code: 200 })
  expect(await runner('DELETE', `/team/${RIVER}/member`, { userIds: [sampleId.runner] })).toMatchObject({
    code: 200,
  })
  const { data } = await captain<{ code: string }>('POST', `/team/${RIVER}/invite-code`)
  expect(await runner('POST', '/team/invite-code/join', { code: data.code })).toMatchObject({ code: 200 })
  // Even the captain is refused: leaving deleted the choice for this team, and a missing choice
  // doesn't count as agreement.
  for (const mate of [member, captain])
    expect(await mate('GET', injuries)).toMatchObject({ msg: 'health-not-shared' })
})

test('a runner can show teammates all runs except private ones, or only those of the team’s sessions', async () => {
  const { world, runner } = await begin()
  const { activities } = diaryOf(world, sampleId.runner)
  const [first] = activities as [Activity]
  // Kept in a variable because the link is changed further down; ofPlan holds the same object and
  // changes with it.
  const trainResult: TrainResult = {
    ...first.item.trainResult,
    visibility: 'TEAM',
    correspondingTeamTrainSetId: 7,
  }
  const ofPlan: Activity = { ...first, item: { ...first.item, trainResult } }
  // Works out the visibility anew at each call, so a changed sharing level takes effect. No team
  // is named, so friendship counts here, too.
  const seen = (viewer: keyof typeof sampleId) => {
    const visibility = visibilityFor(world, sampleId[viewer], sampleId.runner)
    return [...activities, ofPlan].filter((activity) => canSeeActivity(visibility, activity))
  }
  const shared = activities.filter(({ item }) => item.trainResult.visibility === 'TEAM')
  // The sample needs at least one run that isn't shared with teams, or the filter would have
  // nothing to hide.
  expect(shared.length).toBeLessThan(activities.length)
  // One more than the diary holds, because ofPlan is only added in this test.
  expect(seen('runner')).toHaveLength(activities.length + 1)
  expect(seen('member')).toEqual([...shared, ofPlan])
  await runner('PUT', `/user/team-sharing/${RIVER}`, { level: 'MATCHED' })
  expect(seen('member')).toEqual([ofPlan])
  // This team doesn't see a run that is linked to another team's session.
  trainResult.correspondingTeamTrainSetId = 11
  // The sharing level belongs to the team: it leaves the member with nothing, while the friend
  // still sees everything that isn't private.
  expect([seen('member'), seen('friend')]).toEqual([[], [...shared, ofPlan]])
  expect(seen('stranger')).toEqual([])
})

test('when a run becomes private, teammates only see that the team’s session was run', async () => {
  const { world, runner, captain, member } = await begin()
  const hide = (call: typeof member, id: number) =>
    call('PATCH', `/statistic/train/${id}/visibility`, { visibility: 'PRIVATE' })
  // Needs a run with a link, because an unlinked one would disappear from the progress altogether
  // once it is private.
  const ran = diaryOf(world, sampleId.captain)
    .activities.map(({ item }) => item.trainResult)
    .filter(({ correspondingTeamTrainSetId }) => correspondingTeamTrainSetId)
    .at(-1)!
  const day = ran.date.slice(0, 10)
  const asked = `/team/schedule/query?teamId=${RIVER}&dateFrom=${day}&dateTo=${day}&withPlanProgress=true`
  const session = async (call: typeof member) =>
    (await call<{ teamTrainSets: TrainSet[] }>('GET', asked)).data.teamTrainSets[0]!
  const captains = ({ memberProgress }: TrainSet) =>
    memberProgress!.find(({ userId }) => userId === sampleId.captain)!
  const before = await session(member)
  const { distanceKm } = captains(before)
  // Makes sure that there is a distance to lose; with zero, the comparison of the totals below
  // would prove little.
  expect(distanceKm).toBeGreaterThan(0)
  await hide(captain, ran.id)
  const after = await session(member)
  // The captain is still listed, which tells that the session was done. Even the percentage is
  // missing, because a private run isn't counted towards it.
  expect(captains(after)).toMatchObject({
    completionPercentage: null,
    activityIds: [],
    earliestMatchedStart: null,
    distanceKm: null,
    load: null,
    durationSeconds: null,
    loadBands: null,
  })
  // The total shrinks by exactly the captain's part, so the others' runs are untouched. The sums
  // are fractions, hence the tolerance.
  expect(after.matchedTotals!.distanceKm).toBeCloseTo(before.matchedTotals!.distanceKm! - distanceKm!, 6)
  expect(captains(await session(captain))).toMatchObject({ distanceKm })

  // With a run missing, the load ratio would be wrong, so it is left out.
  const days = `dateFrom=${shiftDateKey(day, -1)}&dateTo=${day}`
  const trend = `/team/${RIVER}/members/${sampleId.captain}/load-trend?${days}`
  expect((await member<LoadTrend>('GET', trend)).data.days.at(-1)).toMatchObject({
    loadRatio: null,
    ratioUnavailableReason: 'insufficient_coverage',
  })

  // If a runner shares no training with the team, the team only sees how much of its session they did.
  await captain('PATCH', `/statistic/train/${ran.id}/visibility`, { visibility: 'TEAM' })
  // Confirms that the figures are back, so that the next check shows the effect of the sharing
  // level alone.
  expect(captains(await session(member))).toMatchObject({ distanceKm })
  await captain('PUT', `/user/team-sharing/${RIVER}`, { level: 'NONE' })
  // Unlike a private run, one that is merely not shared still counts towards the percentage, which
  // stays as it was.
  expect(captains(await session(member))).toMatchObject({
    completionPercentage: captains(before).completionPercentage,
    activityIds: [],
    distanceKm: null,
    load: null,
    durationSeconds: null,
  })

  const injuries = `/team/${RIVER}/members/${sampleId.runner}/injuries`
  // Collects the ids of the runs named in the pain reports of the injuries, as the member receives
  // them.
  const painfulRuns = async () =>
    (await member<InjuryRecord[]>('GET', injuries)).data
      .flatMap(({ painReports }) => painReports ?? [])
      .map(({ trainResultId }) => trainResultId)
  const [told] = await painfulRuns()
  await hide(runner, told!)
  // The injury is still shared with the team, but a pain report would give away the private run it
  // belongs to.
  expect(await painfulRuns()).not.toContain(told)
})

test('a run that clearly was the team’s session counts without a link, for those who may see the run', async () => {
  const { member, captain, runner } = await begin()
  const date = todayKey()
  const trainTask = { kind: 'SINGLE', targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } }
  // Only the member signs up, so each list of percentages below has one entry at most.
  const session = {
    teamId: RIVER,
    date,
    engagedUsers: [sampleId.member],
    details: { activityType: 'RUN', name: '江边慢跑', trainTask },
  }
  const { id } = (await captain<TrainSet>('POST', '/team/schedule/trainset', session)).data
  const percentages = async (call: typeof member) => {
    const asked = `/team/schedule/query?teamId=${RIVER}&dateFrom=${date}&dateTo=${date}&withPlanProgress=true`
    const { teamTrainSets } = (await call<{ teamTrainSets: TrainSet[] }>('GET', asked)).data
    const { memberProgress } = teamTrainSets.find((one) => one.id === id)!
    return memberProgress!.map(({ completionPercentage }) => completionPercentage)
  }
  const run = { date: `${date}T00:10`, activityType: 'RUN', name: '晨跑' }
  const add = (distanceKm: number, durationSeconds: number) =>
    member<TrainResultItem>('POST', '/statistic/train/manual', { ...run, distanceKm, durationSeconds })
  await add(3, 1100)
  // 3 of 8 kilometres are too few to be taken for the session. The list is empty, without an entry
  // of 0, because people without a matching run are left out.
  expect(await percentages(captain)).toEqual([])
  const { trainResult } = (await add(8, 2900)).data
  expect(await percentages(captain)).toEqual([100])

  await member('PATCH', `/statistic/train/${trainResult.id}/visibility`, { visibility: 'PRIVATE' })
  // For the captain there is no entry at all, not even one without a percentage as for a linked
  // run. The member still sees their own result.
  expect([await percentages(captain), await percentages(member)]).toEqual([[], [100]])
  await member('PATCH', `/statistic/train/${trainResult.id}/visibility`, { visibility: 'TEAM' })
  // The member now shares only runs that are linked to the team's sessions, and this one isn't.
  await member('PUT', `/user/team-sharing/${RIVER}`, { level: 'MATCHED' })
  expect(await percentages(runner)).toEqual([])
})
