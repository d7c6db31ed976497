/*
 * Checks through the API that shared links follow later changes to what they show. Each test
 * starts its own service and acts as the sample runner, so its deletions can't disturb the other
 * tests. Ids are read directly from the service's world, while sharing and changing go through
 * requests. The tests cover single links, merged runs and calendars, whose snapshot must lose some
 * runs and keep others.
 */
import { expect, test } from 'vitest'
import type { AthleteProfile } from '../src/lib/api/profile.ts'
import type { TrainResultItem } from '../src/lib/api/records.ts'
import type { PublicShare, SharedCalendarSnapshot } from '../src/lib/api/shares.ts'
import { clientFor } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { conversationsOf } from './coach/talk/conversations.ts'
import { sampleId } from './people.ts'
import { diaryOf } from './training/diary.ts'
import { calendarSnapshot } from './training/share-snapshots.ts'

test('a link stops working once its content is deleted or made private', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const { activities } = diaryOf(service.world, sampleId.runner)
  // Two different activities are needed, because the first row of the table deletes one and the
  // second must still find its own to hide.
  const [first, second] = activities.slice(-2).map(({ item }) => item.trainResult.id)
  const talk = conversationsOf(service.world, sampleId.runner)[0]!.id
  const session = diaryOf(service.world, sampleId.runner).trainSets.at(-1)!.id
  const run = '/statistic/train'
  // Each row holds what is shared, then the request that should end its link. Only the visibility
  // change has a body.
  for (const [shown, method, path, body] of [
    [`activity/${first}`, 'DELETE', `${run}/${first}`],
    [`activity/${second}`, 'PATCH', `${run}/${second}/visibility`, { visibility: 'PRIVATE' }],
    [`solo_plan/${session}`, 'DELETE', `/schedule/trainset/${session}`],
    [`conversation/${talk}`, 'DELETE', `/langchain/conversations/${talk}`],
  ] as const) {
    const link = (await call<{ shareToken: string }>('POST', `/shares/${shown}`, {})).data.shareToken
    // The link must open first; otherwise a link that never worked would pass the check below.
    expect(await call('GET', `/share-links/${link}`)).toMatchObject({ code: 200 })
    await call(method, path, body)
    const { msg } = await call('GET', `/share-links/${link}`)
    // The shared path is on both sides only so that a failure tells which row it came from.
    expect([shown, msg]).toEqual([shown, 'share-not-found'])
  }
})

test('once a merged run is taken apart, its link no longer shows the parts, which may be hidden later', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const runs = diaryOf(service.world, sampleId.runner).activities.map(({ item }) => item.trainResult)
  // The merge takes this warm-up and the activity right after it in the diary, so the test relies
  // on these two being neighbours.
  const warmup = runs.map(({ name }) => name).lastIndexOf('赛前热身')
  const [part, other] = runs.slice(warmup, warmup + 2).map(({ id }) => id)
  const share = async (id?: number) =>
    (await call<{ shareToken: string }>('POST', `/shares/activity/${id}`, {})).data.shareToken
  const isOpen = async (link: string) => (await call('GET', `/share-links/${link}`)).code === 200

  // This link is made before the merge, to show that it works again after the parts are separated,
  // while the link of the merged run stays closed.
  const partLink = await share(part)
  const ids = [part, other]
  const { data } = await call<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  const mergedLink = await share(data.trainResult.id)
  await call('POST', `/statistic/train/${data.trainResult.id}/unmerge`)
  expect([await isOpen(mergedLink), await isOpen(partLink)]).toEqual([false, true])
})

test('a shared calendar leaves out the coach’s reasons for a session', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const date = '2030-01-02'
  // The first description is plain text and must survive. The second is JSON that holds a reason,
  // and the snapshot must give null in its place.
  for (const description of ['放松跑', '{"why":"右膝外侧疼，所以减量"}'])
    await call('POST', '/schedule/trainset', { date, details: { activityType: 'RUN', description } })
  const { plans } = calendarSnapshot(diaryOf(service.world, sampleId.runner), date, date)
  expect(plans!.map(({ description }) => description)).toEqual(['放松跑', null])
})

test('a shared calendar loses runs that are hidden or deleted later, but keeps those whose load or distance changes', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  // The first and last of these runs set the range of the export, so the diary must be in order of
  // date.
  const runs = diaryOf(service.world, sampleId.runner).activities.slice(-30)
  const days = runs.map(({ item }) => item.trainResult.date.slice(0, 10))
  const form = new FormData()
  form.set('file', new File(['x'], 'calendar.html'))
  const range = `dateFrom=${days[0]}&dateTo=${days.at(-1)}&format=HTML`
  const path = `/statistic/training-calendar/exports?${range}`
  const { id } = (await call<{ id: number }>('POST', path, form)).data
  const { shareToken } = (await call<{ shareToken: string }>('POST', `/shares/calendar/${id}`, {})).data
  // Fetches the link anew on each call, so the counts reflect the changes made in between.
  const shown = async () =>
    (await call<PublicShare>('GET', `/share-links/${shareToken}`)).data.snapshot as SharedCalendarSnapshot
  const before = (await shown()).sessions!.length
  const ticks = async () => (await shown()).plans!.filter(({ done }) => done).length
  const ticksBefore = await ticks()
  // Each of these runs is visible to the team and belongs to a planned session, so losing the run
  // should also cost its plan a tick.
  const [first, second, third] = runs
    .map(({ item }) => item.trainResult)
    .filter(({ visibility, correspondingTrainSetId }) => visibility === 'TEAM' && correspondingTrainSetId)
  await call('DELETE', `/statistic/train/${first!.id}`)
  await call('PATCH', `/statistic/train/${second!.id}/visibility`, { visibility: 'PRIVATE' })
  // Here the plan is deleted and not the run. Of the three changes only the first two may take a
  // tick away, hence the difference of 2.
  await call('DELETE', `/schedule/trainset/${third!.correspondingTrainSetId}`)
  expect(await ticks()).toBe(ticksBefore - 2)
  const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
  // A new threshold pace stands for a change in load, which must not remove any run from the
  // calendar.
  const lactateThreshold = { ...profile.lactateThreshold, pace: '6:30' }
  await call('PUT', '/ai/athlete-profile', { ...profile, lactateThreshold })
  const { summary, trainResult } = runs.slice(2).find(({ item }) => item.summary?.distance)!.item
  // The summary's distance is multiplied by 1000 to get metres, so 10 becomes 10300 with the extra
  // 300.
  const total = { totalDistanceMeters: summary!.distance! * 1000 + 300, acknowledgedTotalDistance: true }
  await call('POST', `/statistic/train/${trainResult.id}/lap-corrections`, total)
  // Only the deleted and the hidden run are gone; the removed plan, the new threshold and the
  // corrected distance cost no session.
  expect((await shown()).sessions).toHaveLength(before - 2)
})
