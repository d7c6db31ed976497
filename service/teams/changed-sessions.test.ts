/*
 * Runs the rules for team sessions and notices of teammates' runs through the API of a service
 * started for each test. In the first two tests, begin() has the captain schedule a session for
 * today and the member record a run on the same day, and the test then acts on that pair.
 * Decisions about the match go through the plan-match address with the revision read just before.
 * The third test needs no session, only a follower, a teammate and the level at which that
 * teammate shares.
 */
import { expect, test } from 'vitest'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import type { ActivityPlanMatch } from '../../src/lib/api/plan-match.ts'
import type { TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId } from '../people.ts'

/**
 * The order matters: the session exists before the run is recorded, and both carry today's date,
 * so they are 0 days apart and well within the window for a match. Only hemiao is engaged, which
 * the tests rely on when they read the progress.
 */
async function begin() {
  const service = await startOwnService()
  const [hemiao, captain] = [clientFor(service, 'hemiao'), clientFor(service, 'captain')]
  const { data: session } = await captain<TrainSet>('POST', '/team/schedule/trainset', {
    teamId: 501,
    date: todayKey(),
    engagedUsers: [sampleId.hemiao],
    details: { activityType: 'RUN', name: '间歇', description: '6 × 1000 米' },
  })
  const run = {
    date: `${todayKey()}T00:10`,
    activityType: 'RUN',
    name: '晨跑',
    distanceKm: 5,
    durationSeconds: 1800,
  }
  const { data } = await hemiao<TrainResultItem>('POST', '/statistic/train/manual', run)
  return { hemiao, captain, session, runId: data.trainResult.id }
}

test('a member can record, but only once, what they ran instead of the team’s session, and the captain is notified', async () => {
  const { hemiao, captain, session, runId } = await begin()
  const path = `/statistic/train/${runId}/plan-match`
  // Reads the revision anew before each decision, because a decision made with an outdated one is
  // refused as stale. Without this, a second call could fail for that reason instead of the one
  // under test.
  const say = async (action: string, details?: object) => {
    const { revision } = (await hemiao<ActivityPlanMatch>('GET', path)).data
    return hemiao<ActivityPlanMatch>('POST', path, {
      action,
      revision,
      planId: session.id,
      teamId: 501,
      details,
    })
  }
  const changed = { activityType: 'RUN', name: '慢跑 5 公里', description: '腿沉' }
  // The session is suggested like one of the member's own, but no notice asks about it.
  expect((await hemiao<ActivityPlanMatch>('GET', path)).data).toMatchObject({
    band: 'REVIEW',
    confirmed: false,
    notificationPending: false,
    plan: { id: session.id, teamId: 501 },
  })
  // Confirming only links the run to the session and stores no version of the member's own, so a
  // change is still possible afterwards.
  expect((await say('CONFIRM')).data).toMatchObject({ confirmed: true, changed: false, canChange: true })
  expect((await say('CHANGE', changed)).data).toMatchObject({
    changed: true,
    canChange: false,
    originalPlan: { name: '间歇' },
    changedPlan: { name: '慢跑 5 公里' },
  })
  // The first change is stored by now, and its presence alone leads to the refusal, even though
  // the details sent are the same.
  expect(await say('CHANGE', changed)).toMatchObject({ msg: 'plan-match-already-changed' })

  const { data } = await captain<{ teamTrainSets: TrainSet[] }>(
    'GET',
    `/team/schedule/query?teamId=501&dateFrom=${todayKey()}&dateTo=${todayKey()}&withPlanProgress=true`,
  )
  // The session has one engaged user, so the first entry must be that of hemiao. The captain sees
  // the changed details there beside the session.
  const [progress] = data.teamTrainSets.find(({ id }) => id === session.id)!.memberProgress!
  expect(progress).toMatchObject({ userId: sampleId.hemiao, changedDetails: { name: '慢跑 5 公里' } })
  const inbox = await captain<{ records: AppNotification[] }>('GET', '/notification/list?size=50')
  expect(inbox.data.records.find(({ type }) => type === 'TEAM_PLAN_CHANGED')).toMatchObject({
    content: {
      athleteName: '何苗',
      originalPlanName: '间歇',
      planName: '慢跑 5 公里',
      trainSetId: session.id,
    },
  })
})

test('a team’s session that a member has run can’t be deleted or moved to another day, but can otherwise be edited', async () => {
  const today = todayKey()
  const { hemiao, captain, session, runId } = await begin()
  const path = `/statistic/train/${runId}/plan-match`
  const { revision } = (await hemiao<ActivityPlanMatch>('GET', path)).data
  await hemiao('POST', path, { action: 'CONFIRM', revision, planId: session.id, teamId: 501 })
  // Sends the whole session with the changes laid over it, so that a refusal can only come from
  // the field that a test replaces.
  const edit = (changes: Partial<TrainSet>) =>
    captain<TrainSet>('PUT', `/team/schedule/trainset/${session.id}`, { ...session, ...changes })
  expect(await edit({ date: shiftDateKey(today, 7) })).toMatchObject({ msg: 'team-plan-already-run' })
  expect(await captain('DELETE', `/team/schedule/trainset/${session.id}`)).toMatchObject({
    msg: 'team-plan-already-run',
  })
  // Even if the member who ran the session then declines it, it can't be deleted.
  expect(await hemiao('PUT', `/team/trainset/${session.id}/leave`)).toMatchObject({ code: 200 })
  expect(await captain('DELETE', `/team/schedule/trainset/${session.id}`)).toMatchObject({
    msg: 'team-plan-already-run',
  })
  // Spreading the old details keeps the activity type, name and description. The date isn't
  // touched, so the rule against moving the session doesn't apply.
  const details = { ...session.details, location: '东门' }
  expect((await edit({ details })).data).toMatchObject({ date: today, details: { location: '东门' } })
})

test('a follower gets one notice of each run of a teammate, and reads it as long as the run is shared', async () => {
  const service = await startOwnService()
  const [hemiao, liangdong] = [clientFor(service, 'hemiao'), clientFor(service, 'liangdong')]
  // Asks for the unread count and then for the list, so a notice made twice by repeated requests
  // would show up as a higher number.
  const heard = async () => {
    await hemiao('GET', '/notification/unread-count')
    const { data } = await hemiao<{ records: AppNotification[] }>('GET', '/notification/list?size=50')
    return data.records.filter(({ type }) => type === 'TEAM_ACTIVITY_UPLOADED').length
  }
  const run = async (name: string) =>
    liangdong('POST', '/statistic/train/manual', {
      date: `${todayKey()}T00:10`,
      activityType: 'RUN',
      name,
      distanceKm: 5,
      durationSeconds: 1800,
    })
  const path = `/subscription/${sampleId.liangdong}`
  expect(await clientFor(service, 'stranger')('POST', path)).toMatchObject({ msg: 'not-teammates' })
  await hemiao('POST', path)
  await run('晨跑')
  // The two calls run one after the other, and the second must still find 1.
  expect([await heard(), await heard()]).toEqual([1, 1])
  await liangdong('PUT', '/user/team-sharing/501', { level: 'NONE' })
  await run('夜跑')
  // Without sharing, the notice of the first run disappears, too, so the count falls from 1 to 0.
  expect(await heard()).toBe(0)
  await liangdong('PUT', '/user/team-sharing/501', { level: 'FULL' })
  // Two runs are recorded by now, but sharing again brings the count back to 1, not 2.
  expect(await heard()).toBe(1)
  expect((await hemiao('GET', `${path}/status`)).data).toBe(true)
})
