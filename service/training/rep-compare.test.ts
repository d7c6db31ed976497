/*
 * Compares the runner's latest 400 m session with the one before it through the service, then
 * checks the answer against reps worked out separately from the run's own details. It also covers
 * the two ways of getting no comparison: no earlier session, and someone else's run.
 */
import { expect, test } from 'vitest'
import type { ScheduleData, TrainResultItem } from '../../src/lib/api/records.ts'
import type { RepComparison } from '../../src/lib/api/segments.ts'
import { buildRepStructure } from '../../src/training/zones/reps.ts'
import { segmentationOf } from '../../src/training/zones/segmentation.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'

test('a session’s reps are compared with the previous ones of the same length on the same track', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const { data } = await call<ScheduleData>('GET', '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01')
  const onTrack = data.trainResults.filter(({ trainResult }) => /^\d+ × 400 米$/.test(trainResult.name!))
  // Relies on the schedule listing runs from oldest to newest.
  const [previous, latest] = onTrack.slice(-2).map(({ trainResult }) => trainResult)
  const compare = (id: number) =>
    call<RepComparison | null>('GET', `/segments/rep-compare?trainResultId=${id}`)

  const comparison = (await compare(latest!.id)).data!
  expect(comparison).toMatchObject({
    track: true,
    repDistanceMeters: 400,
    previousDate: previous!.date.slice(0, 10),
  })
  const { data: detail } = await call<TrainResultItem>('GET', `/statistic/train/${latest!.id}`)
  const { reps } = buildRepStructure(segmentationOf(detail.trainResult))
  // Pairs stop at the shorter of the two sessions, so the reps are cut to the same number.
  expect(comparison.pairs.map(({ thisSeconds }) => thisSeconds)).toEqual(
    reps.slice(0, comparison.pairs.length).map(({ durationS }) => durationS),
  )

  // The first such session has nothing before it, which is an empty answer and not an error.
  expect((await compare(onTrack[0]!.trainResult.id)).data).toBeNull()
  expect(
    await clientFor(service, 'friend')('GET', `/segments/rep-compare?trainResultId=${latest!.id}`),
  ).toMatchObject({
    status: 404,
  })
})
