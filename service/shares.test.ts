import { expect, test } from 'vitest'
import { callsOf } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { conversationsOf } from './coach/talk/conversations.ts'
import { sampleId } from './people.ts'
import { diaryOf } from './training/diary.ts'
import { calendarSnapshot } from './training/shown.ts'

test('a link closes with what it shows', async () => {
  const service = await startOwnService()
  const call = callsOf(service, 'runner')
  const { activities } = diaryOf(service.world, sampleId.runner)
  const [first, second] = activities.slice(-2).map(({ item }) => item.trainResult.id)
  const talk = conversationsOf(service.world, sampleId.runner)[0]!.id
  const session = diaryOf(service.world, sampleId.runner).trainSets.at(-1)!.id
  const run = '/statistic/train'
  for (const [shown, method, path, body] of [
    [`activity/${first}`, 'DELETE', `${run}/${first}`],
    [`activity/${second}`, 'PATCH', `${run}/${second}/visibility`, { visibility: 'PRIVATE' }],
    [`solo_plan/${session}`, 'DELETE', `/schedule/trainset/${session}`],
    [`conversation/${talk}`, 'DELETE', `/langchain/conversations/${talk}`],
  ] as const) {
    const link = (await call<{ shareToken: string }>('POST', `/shares/${shown}`, {})).data.shareToken
    expect(await call('GET', `/share-links/${link}`)).toMatchObject({ code: 200 })
    await call(method, path, body)
    const { msg } = await call('GET', `/share-links/${link}`)
    expect([shown, msg]).toEqual([shown, 'share-not-found'])
  }
})

test('a calendar for everybody keeps the coach’s reasons to itself', async () => {
  const service = await startOwnService()
  const call = callsOf(service, 'runner')
  const date = '2030-01-02'
  for (const description of ['放松跑', '{"why":"右膝外侧疼，所以减量"}'])
    await call('POST', '/schedule/trainset', { date, details: { activityType: 'RUN', description } })
  const { plans } = calendarSnapshot(diaryOf(service.world, sampleId.runner), date, date)
  expect(plans!.map(({ description }) => description)).toEqual(['放松跑', null])
})
