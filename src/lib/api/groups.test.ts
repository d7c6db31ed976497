/*
 * Pins the method, address and JSON body that calls from several API modules send, and checks how
 * visibility reads are held back and shared. Before each test the test service starts afresh and a
 * watcher answers every request with a promise that stays open until the test settles it. That
 * lets a test keep one request pending and see which others still go out.
 */
import { beforeEach, expect, test } from 'vitest'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { injuryApi } from './injuries'
import { notificationApi } from './notifications'
import { athleteProfileApi, teamVisibilityApi } from './profile'
import { scheduleApi } from './schedule'
import { shareApi } from './shares'

/** The requests sent so far; each waits until the test answers it. */
let sent: { line: string; body: unknown; answer: (data?: unknown) => void }[] = []

beforeEach(async () => {
  await startService()
  sent = []
  watchRequests(
    (line, { body }) =>
      new Promise((resolve) => {
        // Wraps the data in an envelope with code 200, because the client treats any other code as
        // a refusal.
        const answer = (data: unknown = null) => resolve(Response.json({ code: 200, data }))
        sent.push({ line, body, answer })
      }),
  )
})

/**
 * Waits until the number of requests equals `count`, then returns the last of them.
 */
const nextRequest = async (count = 1) => {
  await expect.poll(() => sent.length).toBe(count)
  return sent[count - 1]!
}

// A row without `body` expects `undefined`, so a call that began to send a body would fail.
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
])('the request %s has the expected address and body', async (line, call, body) => {
  // Not awaited, because nothing answers this request and the promise would stay open.
  void call()
  expect(await nextRequest()).toMatchObject({ line, body })
})

test('reading a runner’s visibility settings waits for changes to them that are still being sent', async () => {
  void teamVisibilityApi.patch(7, { shareFitnessWithTeam: false })
  const change = await nextRequest()
  const own = teamVisibilityApi.get(7)
  const others = [teamVisibilityApi.get(8), teamVisibilityApi.get(8)]
  // Three reads were called, yet only the second request appears: both reads for 8 share it, and
  // the one for 7 waits behind its change.
  const read = await nextRequest(2)
  read.answer({ shareFitnessWithTeam: true })
  const [first, second] = await Promise.all(others)
  expect(first).toEqual(second)
  // Equal but separate objects, so a caller that alters its result leaves the other's alone.
  expect(first).not.toBe(second)

  // Answering the change lets the read for 7 leave as the third request.
  change.answer()
  ;(await nextRequest(3)).answer({ shareFitnessWithTeam: false })
  expect((await own).data).toEqual({ shareFitnessWithTeam: false })
})
