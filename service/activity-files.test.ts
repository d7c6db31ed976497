/*
 * Uploads running files in several formats to a started service and checks what becomes of each. A
 * helper posts the files with their metadata as one form, then polls the job's events until the
 * import summary appears, and hands back one result per file. The second upload needs the run that
 * the first one stored, because it checks how a repeated and a longer recording of the same start
 * are treated.
 */
import { expect, test, vi } from 'vitest'
import { fitFile } from '../tests/support/activity-files.ts'
import { callsOf } from '../tests/support/people.ts'
import { startService } from '../tests/support/service.ts'
import type { ImportResultItem } from '../src/lib/api/activity-files.ts'
import type { JobEvent } from '../src/lib/api/jobs.ts'
import type { TrainResultItem } from '../src/lib/api/records.ts'

const start = new Date('2014-05-01T07:30:00+08:00')
/**
 * `seconds` fills only the lap's total. The two trackpoints stay five minutes apart, so 300 is the
 * value that agrees with them.
 */
const lap = (seconds: number, metres: number) =>
  `<Lap><TotalTimeSeconds>${seconds}</TotalTimeSeconds><Track>
    <Trackpoint><Time>2014-05-02T00:00:00Z</Time><DistanceMeters>0</DistanceMeters></Trackpoint>
    <Trackpoint><Time>2014-05-02T00:05:00Z</Time><DistanceMeters>${metres}</DistanceMeters></Trackpoint></Track></Lap>`
const tcx = (activities: number) =>
  `<Activities>${`<Activity Sport="Running"><Id/>${lap(300, 1000).replace('<Track>', '<Track>')}</Activity>`.repeat(activities)}</Activities>`
/**
 * The second row has no title and an unreadable time, so one of the two activities fails.
 */
const list =
  '活动类型,日期,标题,距离,时间\n跑步,2013-05-01 07:00:00,晨跑,10.5,00:55:10\n跑步,2013-05-03 07:00:00,,5,bad\n'

test('each format of a watch’s file becomes a run, and every other file its reason', async () => {
  const runner = callsOf(await startService(), 'runner')
  async function imported(files: Record<string, string | Uint8Array>) {
    const form = new FormData()
    for (const [name, content] of Object.entries(files))
      form.append('files', new File([content as BlobPart], name))
    const items = Object.keys(files).map((fileName) => ({ fileName, activityType: 'RUN' }))
    form.append('metadata', new File([JSON.stringify({ items })], 'metadata.json'))
    const { data } = await runner<{ jobId: string }>('POST', '/statistic/train/import/jobs', form)
    // Until the summary exists, `find` gives undefined and reading its payload throws, which makes
    // `waitFor` try again, for up to 15 seconds.
    return vi.waitFor(async () => {
      const { data: events } = await runner<JobEvent[]>('GET', `/jobs/${data.jobId}/events`)
      const summary = events.find(({ eventType }) => eventType === 'import_summary')!
      return JSON.parse(String(summary.payloadJson)).result.items as ImportResultItem[]
    }, 15_000)
  }

  const results = await imported({
    'run.fit': fitFile({ start, km: 3 }),
    'damaged.fit': fitFile({ start, km: 3 }).subarray(0, 400),
    'run.tcx': tcx(1),
    'two.tcx': tcx(2),
    'list.csv': list,
    'laps.csv': 'Laps,Time,Distance\n1,5:00,1.0\n',
    'samples.csv': 'Timestamp,Distance\n2014-06-01 07:00:00,0\n2014-06-01 07:05:00,1000\n',
  })
  expect(results.map(({ fileName, status, errorMsg }) => [fileName, status, errorMsg ?? ''])).toEqual([
    ['run.fit', 'success', ''],
    ['damaged.fit', 'failed', 'invalid-file-content'],
    ['run.tcx', 'success', ''],
    ['two.tcx', 'failed', 'tcx-multiple-activities'],
    ['list.csv', 'success', ''],
    ['laps.csv', 'failed', 'lap-summary-activity-date-required'],
    ['samples.csv', 'success', ''],
  ])
  // A list of which only a part could be imported still has the status `success`; the counts show
  // the failed row.
  expect(results[4]).toMatchObject({ activityCount: 2, importedCount: 1, failedCount: 1 })

  const [again, longer] = await imported({
    'again.fit': fitFile({ start, km: 3 }),
    'longer.fit': fitFile({ start, km: 4 }),
  })
  expect([again!.status, longer!.status]).toEqual(['duplicate', 'overwritten'])
  // The stored run must now have the data of the longer file, 4 km instead of 3.
  const { id } = longer!.trainData!.trainResult
  const { data: detail } = await runner<TrainResultItem>('GET', `/statistic/train/${id}`)
  expect(detail.summary).toMatchObject({ distance: 4, avgBPM: 142 })
  expect(detail.trainResult.date).toBe('2014-05-01T07:30:00+08:00')
  expect(detail.trainResult.data!.at(-1)).toMatchObject({
    distance: 4000,
    positionLatitude: expect.closeTo(31.23, 4),
  })
})
