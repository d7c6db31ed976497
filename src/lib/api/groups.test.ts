import type { InternalAxiosRequestConfig } from 'axios'
import { beforeEach, expect, test } from 'vitest'
import { startService } from '../../../tests/support/service.ts'
import { apiClient, uploadClient } from './http'
import { injuryApi } from './injuries'
import { notificationApi } from './notifications'
import { athleteProfileApi, teamVisibilityApi } from './profile'
import { scheduleApi } from './schedule'
import { shareApi } from './shares'

/** What was sent; each request waits for its answer. */
let sent: { line: string; body: unknown; answer: (data?: unknown) => void }[] = []

function capture(config: InternalAxiosRequestConfig) {
  return new Promise<never>((resolve) => {
    const line = `${config.method?.toUpperCase()} ${apiClient.getUri(config).replace(/^\/api/, '')}`
    const answer = (data: unknown = null) =>
      resolve({ data: { code: 200, data }, status: 200, statusText: '', headers: {}, config } as never)
    sent.push({ line, body: config.data, answer })
  })
}

beforeEach(async () => {
  await startService()
  sent = []
  apiClient.defaults.adapter = capture
  uploadClient.defaults.adapter = capture
})

const nextRequest = async (count = 1) => {
  await expect.poll(() => sent.length).toBe(count)
  return sent[count - 1]!
}

test.each<[line: string, call: () => Promise<unknown>, body?: string]>([
  [
    'PUT /schedule/',
    () => scheduleApi.matchTrainTaskWithRecords(5, [1]),
    '{"soloTrainSetId":5,"trainResultsIds":[1]}',
  ],
  [
    'DELETE /schedule/match?userID=0',
    () => scheduleApi.unmatchTrainTaskWithRecords(5, [1], 0),
    '{"soloTrainSetId":5,"trainResultsIds":[1]}',
  ],
  ['DELETE /schedule/trainset/5?userID=7', () => scheduleApi.deleteTrainSet(5, 7)],
  [
    'POST /statistic/train/lap-corrections/5/apply',
    () => scheduleApi.applyLapCorrectionDraft(5),
    '{"acknowledgedLapNumbers":[]}',
  ],
  [
    'POST /ai/athlete-profile/goals/a%2Fb/undo',
    () => athleteProfileApi.undoGoalChange('a/b', null),
    '{"previous":null}',
  ],
  ['GET /injuries?includeRecovered=true', () => injuryApi.listMine()],
  ['PUT /team/3/health-sharing?shared=false', () => injuryApi.setSharing(3, false)],
  ['POST /notification/read-all?userID=7', () => notificationApi.markAllRead(7), '{}'],
  ['POST /shares/activity/5', () => shareApi.createOrRefresh('activity', 5), '{}'],
])('%s', async (line, call, body) => {
  void call()
  expect(await nextRequest()).toMatchObject({ line, body })
})

test('the profile is read after the changes that are still on their way', async () => {
  void teamVisibilityApi.patch(7, { shareFitnessWithTeam: false })
  const change = await nextRequest()
  const own = teamVisibilityApi.get(7)
  const others = [teamVisibilityApi.get(8), teamVisibilityApi.get(8)]
  const read = await nextRequest(2)
  read.answer({ shareFitnessWithTeam: true })
  const [first, second] = await Promise.all(others)
  expect(first).toEqual(second)
  expect(first).not.toBe(second)

  change.answer()
  ;(await nextRequest(3)).answer({ shareFitnessWithTeam: false })
  expect((await own).data).toEqual({ shareFitnessWithTeam: false })
})
