/*
 * Checks body status, injuries and team health against a service that each test starts for itself,
 * so changes in one don't reach another. Most tests act as sample people through HTTP clients, and
 * some call the service's functions directly on its `world`. Several move the world's clock,
 * because check-ins, analyses and healing dates depend on the day. The expectations rely on the
 * sample data, such as the member's check-in with HURT and an open injury.
 */
import { expect, test } from 'vitest'
import type { InjuryRecord, TeamInjuryBoard } from '../../src/lib/api/injuries.ts'
import type { BodyStatus, StatusAnalysis } from '../../src/lib/api/status.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { noticesOf } from '../notices.ts'
import { sampleId } from '../people.ts'
import { teamWeek } from '../plans/team-week.ts'
import { sharingOf } from '../visibility/health-sharing.ts'
import { statusCard } from '../talk/cards.ts'
import { teams } from '../teams/teams.ts'
import { injuriesOf, injuryBreaksOf } from './injuries.ts'
import { METRICS, metricOf } from './recovery.ts'
import { saveCheckin } from './status.ts'
import { membersToInvite } from './team-health.ts'

test('an earlier check-in with 有伤在身 no longer counts once all injuries have healed', async () => {
  const call = clientFor(await startOwnService(), 'member')
  const status = async () => (await call<BodyStatus>('GET', '/status/me/body')).data!.status
  const { injuries, checkin } = await status()
  expect(checkin?.overall).toBe('HURT')
  // Only the first open injury is changed. The final expectation therefore also needs the member
  // to have no other open one, as `latestCheckin` asks for all to be healed.
  const change = (to: string) => call('PUT', `/injuries/${injuries[0]!.id}/status`, { status: to })
  await change('REDUCED')
  // A milder status isn't healing, so the check-in still stands.
  expect((await status()).checkin?.overall).toBe('HURT')
  await change('RECOVERED')
  expect((await status()).checkin).toBeNull()
})

test('teammates read how a run felt, but not the note about it, also on status cards', async () => {
  const { world, ...service } = await startOwnService()
  const [runner, member] = (['runner', 'member'] as const).map((who) => clientFor(service, who))
  // Reads the runner's newest run as the member sees it. `recentRunsOf` keeps the newest even
  // without feedback, so there is a run to attach feedback to.
  const shown = async () =>
    (await member!<BodyStatus>('GET', `/status/users/${sampleId.runner}/body`)).data.status.recentRuns[0]!
  const { trainResultId } = await shown()
  const noPain = {
    painPresent: false,
    painKind: null,
    painSeverity: null,
    painLocations: null,
    painImpact: null,
  }
  const feeling = { completionFeeling: 'HARD', perceivedEffort: 9, illnessPresent: false }
  const feedback = { ...feeling, ...noPain, note: '昨晚吵架了' }
  await runner!('PUT', `/statistic/activity-feedback/${trainResultId}`, feedback)
  // The same run by both routes, the body endpoint and the status card.
  const seen = [await shown(), statusCard(world, sampleId.member, sampleId.runner)?.runs![0]]
  // Shows that the feedback did arrive; otherwise the missing note would prove nothing.
  for (const run of seen) expect(run).toMatchObject({ perceivedEffort: 9 })
  // Searching the whole text finds the note under whatever field it might appear.
  expect(JSON.stringify(seen)).not.toContain(feedback.note)
})

test('a runner’s own status card, which others get, leaves out private runs', async () => {
  const { world, ...service } = await startOwnService()
  const runner = clientFor(service, 'runner')
  const { recentRuns } = (await runner<BodyStatus['status']>('GET', '/status/me')).data
  // Builds the card anew on each call, so the second call sees the changed visibility.
  const days = () => statusCard(world, sampleId.runner, sampleId.runner)!.runs!.map(({ date }) => date)
  // On some days, the runner's latest run is private from the start.
  const [shown] = days()
  // The runner's own list includes private runs, so the run is looked up by the date that the card
  // shows instead of taking the first.
  const { trainResultId } = recentRuns.find(({ date }) => date === shown)!
  await runner('PATCH', `/statistic/train/${trainResultId}/visibility`, { visibility: 'PRIVATE' })
  expect(days()).not.toContain(shown)
})

test('the pain chart uses the runner’s date, also before eight in the morning, when UTC is a day behind', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'member')
  // Half past six tomorrow morning at UTC+8. If today is 10 May, this is 11 May there but still
  // 22:30 on 10 May in UTC.
  const at = Date.parse(`${todayKey()}T06:30:00+08:00`) + 86_400_000
  service.world.clockOffset = at - Date.now()
  const { injuries } = (await call<BodyStatus>('GET', '/status/me/body')).data.status
  const told = [{ injuryId: injuries[0]!.id, painScore: 7, trend: 'WORSE' }]
  await call('POST', '/status/checkins', { overall: 'HURT', note: null, injuries: told })
  const { data } = await call<StatusAnalysis>('GET', `/status/users/${sampleId.member}/analysis`)
  // The point must carry the runner's new date; one derived from UTC would be a day earlier.
  expect(data.painSeries[0]!.points.at(-1)).toEqual({ date: shiftDateKey(todayKey(), 1), value: 7 })
})

test('the coach’s analysis of a runner is outdated on the next day, or once the runs that the viewer sees have changed', async () => {
  const service = await startOwnService()
  const [captain, runner] = (['captain', 'runner'] as const).map((who) => clientFor(service, who))
  const path = `/status/users/${sampleId.runner}/analysis`
  const reading = async () => (await captain!<StatusAnalysis>('GET', path)).data.ai.status
  // A run of today, added before the analysis is made, so that hiding it later changes what the
  // captain sees.
  const run = { date: `${todayKey()}T00:00:00`, activityType: 'RUN', distanceKm: 5, durationSeconds: 1500 }
  const { data } = await runner!<{ trainResult: { id: number } }>('POST', '/statistic/train/manual', run)
  await captain!('POST', path)
  expect(await reading()).toBe('READY')
  const { id } = data.trainResult
  await runner!('PATCH', `/statistic/train/${id}/visibility`, { visibility: 'PRIVATE' })
  // The date is still the same here, so only the hidden run can have made the analysis outdated.
  expect(await reading()).toBe('NONE')
  await captain!('POST', path)
  expect(await reading()).toBe('READY')
  // Now only the clock moves, which tests the other reason separately.
  await captain!('POST', '/sample/clock', { days: 1 })
  expect(await reading()).toBe('NONE')
})

test('a break from running ends on the day on which the runner reports less pain, even if only in the injury form', async () => {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'runner')
  const { data: injuries } = await call<InjuryRecord[]>('GET', '/injuries')
  const [from, to] = [todayKey(), shiftDateKey(todayKey(), 5)]
  // Reuses an existing record as a complete form and replaces what matters here: a new site, and
  // pain of 6 starting today.
  const ankle = { ...injuries[0], bodySite: '左踝', status: 'NORMAL', painScore: 6, startedOn: from }
  const { data } = await call<InjuryRecord>('POST', '/injuries', ankle)
  await call('POST', '/sample/clock', { days: 5 })
  // This is the injury form and no check-in is sent, yet the lower pain has to end the break on
  // day five.
  await call('PUT', `/injuries/${data.id}`, { ...ankle, painScore: 2 })
  expect(injuryBreaksOf(world, sampleId.runner)).toContainEqual({ from, to })
})

test('a runner gets no notice about their own check-in', async () => {
  const { world } = await startOwnService()
  // The sample runner may already have notices, so the count is compared instead of expecting
  // none.
  const before = noticesOf(world, sampleId.runner).length
  const told = [{ injuryId: injuriesOf(world, sampleId.runner)[0]!.id, painScore: 2, trend: 'SAME' as const }]
  saveCheckin(world, sampleId.runner, { overall: 'GOOD', note: null, injuries: told })
  expect(noticesOf(world, sampleId.runner)).toHaveLength(before)
})

test('a member who mustn’t run isn’t invited to the team’s runs if the captain may know about the injury', async () => {
  const { world } = await startOwnService()
  const team = teams(world).find(({ id }) => id === 501)!
  // While the injury is visible to the captain, `running` leaves the member out; `fit` would leave
  // out anybody with an open injury, however mild.
  const { everybody, fit, running } = membersToInvite(world, team, sampleId.captain)
  const week = teamWeek(todayKey(), everybody, fit, running)
  expect(week).toHaveLength(3)
  for (const { participants } of week) expect(participants!.userIds).not.toContain(sampleId.member)
  // The runner's knee lets her run, but not fast.
  expect(week.filter(({ participants }) => participants!.userIds.includes(sampleId.runner))).toHaveLength(2)
  // Both kinds of sharing have to go, since `membersToInvite` takes the injury into account if
  // either the body status or the injuries are visible. With neither, the member counts as having
  // no injury and is back in `running`.
  sharingOf(world, sampleId.member).summary = false
  sharingOf(world, sampleId.member).injuries.clear()
  expect(membersToInvite(world, team, sampleId.captain).running).toContain(sampleId.member)
})

test('an injury that is reopened by mistake and marked as healed again on the same day healed when it did', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  const healed = async () =>
    (await call<InjuryRecord[]>('GET', '/injuries')).data.find(({ status }) => status === 'RECOVERED')!
  // Kept as the reference. Its id is used for every later change, since `healed` finds nothing by
  // status while the injury is reopened, unless another one has healed.
  const before = await healed()
  const change = (status: string) => call<InjuryRecord>('PUT', `/injuries/${before.id}/status`, { status })
  // Two rounds, so the original date must also survive a repeated mistake.
  for (let mistakes = 0; mistakes < 2; mistakes++) {
    expect((await change('REDUCED')).data.recoveredOn).toBeNull()
    await change('RECOVERED')
  }
  expect(await healed()).toMatchObject({ recoveredOn: before.recoveredOn, dayCount: before.dayCount })
  // This time a day passes before it is marked as healed, so the old date no longer applies and
  // the new day counts.
  await change('REDUCED')
  await call('POST', '/sample/clock', { days: 1 })
  expect((await change('RECOVERED')).data.recoveredOn).toBe(shiftDateKey(todayKey(), 1))
})

test('if the training groups are hidden, teammates don’t read an injured member’s group', async () => {
  const service = await startOwnService()
  const [captain, runner] = (['captain', 'runner'] as const).map((who) => clientFor(service, who))
  // Counts the board's open injuries that come with a group name.
  const groups = async (call: typeof captain) => {
    const { data } = await call!<TeamInjuryBoard>('GET', '/team/501/injuries')
    return data.items.filter(({ trainingGroupName }) => trainingGroupName).length
  }
  // The board only lists injuries that are shared with the viewer, so the member first shares with
  // the team. Otherwise the runner's count could be zero for the wrong reason.
  await clientFor(service, 'member')('PUT', '/team/501/health-sharing?shared=true&scope=TEAM')
  expect(await groups(runner)).toBeGreaterThan(0)
  await captain!('PUT', '/team/501/training-groups/visibility', { visibleToMembers: false })
  expect(await groups(runner)).toBe(0)
  // Hiding the groups from members must not take them from the captain.
  expect(await groups(captain)).toBeGreaterThan(0)
})

// Each answer from Huawei Health with the device state it leads to. All three states belong to
// `LOCKED_OUT` in the recovery code.
test.each([
  ['EXPIRED', 'REAUTH_NEEDED'],
  ['DENIED', 'NO_DATA_FROM_SOURCE'],
  ['BETA_LIMITED', 'PROVIDER_LIMITED'],
])(
  'if Huawei Health answers %s, the last nights are shown as old, and the watch is %s',
  async (authState, state) => {
    const { world, ...service } = await startOwnService()
    const call = clientFor(service, 'member')
    await call('POST', '/sample/device', {
      person: 'member',
      vendor: 'huawei',
      binding: { bound: true, authState },
    })
    const { data } = await call<BodyStatus>('GET', '/status/me/body')
    expect(data.deviceSync).toEqual([{ provider: 'HUAWEI', state }])
    // STALE also means that enough nights were found for a usual range, since a shorter record
    // would be CALIBRATING.
    expect(data.recovery!.find(({ key }) => key === 'sleep')).toMatchObject({ state: 'STALE' })
    // The nights end nine days ago but still fill the whole span, which takes an account at least
    // 37 days old: 28 + 9.
    expect(metricOf(world, sampleId.member, METRICS[0]!).nights).toHaveLength(28)
  },
)
