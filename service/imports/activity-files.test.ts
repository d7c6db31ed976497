/*
 * Checks file imports from end to end: each test starts its own service, sends files as a runner
 * and compares the status or error code of each one. The first test follows one run through
 * import, correction and replacement, the second covers lists whose times have no zone, and the
 * third covers gzipped content. Within a test the order of imports matters, because later files
 * are compared with the runs that earlier ones left in the diary.
 */
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { fitFile, zipFile } from '../../tests/support/activity-files.ts'
import { importRuns } from '../../tests/support/imported.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { sampleId } from '../people.ts'
import type { TrainResultItem } from '../../src/lib/api/records.ts'

/**
 * This is 23:30 UTC on 30 April, and 01:30 on 1 May in Berlin; the time zone test relies on both.
 */
const start = new Date('2014-05-01T07:30:00+08:00')
const lap = (seconds: number, metres: number) =>
  `<Lap><TotalTimeSeconds>${seconds}</TotalTimeSeconds><Track>
    <Trackpoint><Time>2014-05-02T00:00:00Z</Time><DistanceMeters>0</DistanceMeters></Trackpoint>
    <Trackpoint><Time>2014-05-02T00:05:00Z</Time><DistanceMeters>${metres}</DistanceMeters></Trackpoint></Track></Lap>`
const tcx = (activities: number) =>
  `<Activities>${`<Activity Sport="Running"><Id/>${lap(300, 1000).replace('<Track>', '<Track>')}</Activity>`.repeat(activities)}</Activities>`
/**
 * The second row has no readable time, so it counts as failed while the first is still imported.
 */
const list =
  '活动类型,日期,标题,距离,时间\n跑步,2013-05-01 07:00:00,晨跑,10.5,00:55:10\n跑步,2013-05-03 07:00:00,,5,bad\n'

test('an imported file becomes a run, a longer recording of the same run replaces it, and an unsuitable file is refused with a reason', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const results = await importRuns(runner, {
    'run.fit': fitFile({ start, km: 3 }),
    'damaged.fit': fitFile({ start, km: 3 }).subarray(0, 400),
    'run.tcx': tcx(1),
    'two.tcx': tcx(2),
    'list.csv': list,
    'laps.csv': 'Laps,Time,Distance\n1,5:00,1.0\n',
    'samples.csv': 'Timestamp,Distance\n2014-06-01 07:00:00,0\n2014-06-01 07:05:00,1000\n',
  })
  // The damaged file is cut off after 400 bytes and fails the integrity check. The laps are
  // refused because importFile passes no day to readCsv.
  expect(results.map(({ fileName, status, errorMsg }) => [fileName, status, errorMsg ?? ''])).toEqual([
    ['run.fit', 'success', ''],
    ['damaged.fit', 'failed', 'invalid-file-content'],
    ['run.tcx', 'success', ''],
    ['two.tcx', 'failed', 'tcx-multiple-activities'],
    ['list.csv', 'success', ''],
    ['laps.csv', 'failed', 'lap-summary-activity-date-required'],
    ['samples.csv', 'success', ''],
  ])
  expect(results[4]).toMatchObject({ activityCount: 2, importedCount: 1, failedCount: 1 })

  const { id } = results[0]!.trainData!.trainResult
  const path = `/statistic/train/${id}`
  await runner('PATCH', `${path}/name`, { name: '第一次跑 3 公里' })
  // After the trim, the 3 km file has to be recognised by the recording as it was before the
  // correction, and a corrected run is never replaced, though the distances now differ.
  await runner('POST', `${path}/trim`, { keepFromSeconds: 90, keepToSeconds: 600 })
  const [trimmed] = await importRuns(runner, { 'again.fit': fitFile({ start, km: 3 }) })
  expect(trimmed!.status).toBe('duplicate')
  // Without this step the run would still count as corrected, and the 4 km file below would be a
  // duplicate too.
  await runner('POST', `${path}/untrim`)

  // The same 3 km are a duplicate. The 4 km differ by 1000 m, far more than the 40 m that 1 %
  // allows, so they replace the run, which keeps its id and the name the runner gave it.
  const [again, longer] = await importRuns(runner, {
    'again.fit': fitFile({ start, km: 3 }),
    'longer.fit': fitFile({ start, km: 4 }),
  })
  expect([again!.status, longer!.status]).toEqual(['duplicate', 'overwritten'])
  expect(longer!.trainData!.trainResult).toMatchObject({ id, name: '第一次跑 3 公里' })
  const { data: detail } = await runner<TrainResultItem>('GET', path)
  expect(detail.summary).toMatchObject({ distance: 4, avgBPM: 142 })
  expect(detail.trainResult.date).toBe('2014-05-01T07:30:00+08:00')
  expect(detail.trainResult.data!.at(-1)).toMatchObject({
    distance: 4000,
    // The file has no speeds; they are calculated from the distances.
    enhancedSpeed: expect.closeTo(1000 / 330, 1),
    positionLatitude: expect.closeTo(31.23, 4),
  })
})

test('runs that are already there aren’t imported again from a list without time zones after the runner has changed theirs', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const moveTo = (timezone: string) => runner('PUT', `/user/${sampleId.runner}`, { timezone })
  const statusOf = async (files: Record<string, string | Uint8Array>) =>
    (await importRuns(runner, files)).map(({ status }) => status)
  const listOf = (time: string, km: number) =>
    `活动类型,日期,标题,距离,时间\n跑步,${time},晨跑,${km},00:16:30\n`

  expect(await statusOf({ 'run.fit': fitFile({ start, km: 3 }) })).toEqual(['success'])
  await moveTo('Europe/Berlin')
  // Read in Berlin time, this start is six hours after the recorded one, so only the equal time on
  // the clock shows that it is the same run.
  expect(await statusOf({ 'list.csv': listOf('2014-05-01 07:30:00', 3) })).toEqual(['duplicate'])
  // If the run was in Berlin, the watch's list has its time there.
  expect(await statusOf({ 'list.csv': listOf('2014-05-01 01:30:00', 3) })).toEqual(['duplicate'])
  // A list has no tracks, so it replaces no recording, even if its distance was corrected.
  expect(await statusOf({ 'list.csv': listOf('2014-05-01 07:30:00', 3.2) })).toEqual(['duplicate'])
  // Twelve hours off on the clock and 18 hours off in real time, this is a new run: the same date
  // and distance aren't enough.
  expect(await statusOf({ 'list.csv': listOf('2014-05-01 19:30:00', 3) })).toEqual(['success'])
})

test(
  'compressed files aren’t unpacked beyond the size limit, nor more than once',
  { timeout: 60_000 },
  async () => {
    const runner = clientFor(await startOwnService(), 'runner')
    const member = gzipSync(new Uint8Array(4 * 2 ** 20))
    // Gzip members can be joined into one valid file. These 100 unpack to 400 MiB, well over the
    // limit of 128 MiB.
    const endless = Buffer.concat(Array.from({ length: 100 }, () => member))
    // The last four bytes claim that the content has only 1000 bytes.
    endless.writeUInt32LE(1000, endless.length - 4)
    // Only the outer layer is unpacked, so the FIT reader gets gzipped bytes and rejects them.
    const nested = gzipSync(gzipSync(gzipSync(fitFile({ start }))))
    const started = process.memoryUsage.rss()
    const results = await importRuns(runner, {
      'endless.fit': endless,
      'nested.fit': nested,
      'run.zip': zipFile({ 'run.fit': fitFile({ start }) }),
      'run.fit.gz': gzipSync(fitFile({ start })),
      'packed.fit': gzipSync(fitFile({ start })),
    })
    expect(results.map(({ errorMsg, status }) => errorMsg ?? status)).toEqual([
      'file-too-large',
      'invalid-file-content',
      'unsupported-file-type',
      'unsupported-file-type',
      'success',
    ])
    // Unpacking everything would take 400 MiB, so growth below 300 MiB shows that it stopped
    // early.
    expect(process.memoryUsage.rss() - started).toBeLessThan(300 * 2 ** 20)
  },
)
