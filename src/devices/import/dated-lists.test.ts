/*
 * Runs the import store against a sample service to check which result each lap list gets once it
 * has been given a day. Every upload takes files, sets their days and sends them. The second one
 * relies on the activity that the first has left behind.
 */
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { useImportStore } from './import-store'

const lapList = (name: string, time: string) => new File([`Laps,Time,Distance\n1,${time},1.0\n`], name)

test('of several lap lists, one that exists is skipped, one that fails waits with its day, and the others are imported', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const store = useImportStore()
  const outcomes = () =>
    Object.fromEntries(store.files.map(({ fileName, result }) => [fileName, result?.status ?? 'waiting']))
  async function upload(...lists: [name: string, day: string][]) {
    // The number of lists goes into the time, 5:01 for one and 5:03 for three, so again.csv
    // differs in content from known.csv but has the same day.
    await store.take(lists.map(([name]) => lapList(name, `5:0${lists.length}`)))
    const dayOf = new Map(lists)
    store.change(
      store.waiting.map((file) => ({
        ...file,
        notes: { activityType: 'RUN' },
        needsDate: true,
        activityDate: dayOf.get(file.fileName),
      })),
    )
    await store.send()
  }

  await upload(['known.csv', '2015-03-01'])
  expect(outcomes()).toEqual({ 'known.csv': 'success' })
  store.dismissResults()

  // Refuses a single request, which hits later.csv as the first list sent; the second send then
  // gets through.
  await runner('POST', '/sample/refuse', {
    path: '/statistic/train/csv',
    msg: 'import-service-error',
    times: 1,
  })
  await upload(['later.csv', '2015-03-02'], ['again.csv', '2015-03-01'], ['new.csv', '2015-03-03'])
  expect(outcomes()).toEqual({ 'later.csv': 'waiting', 'again.csv': 'duplicate', 'new.csv': 'success' })
  expect(store.waiting[0]).toMatchObject({ needsDate: true, activityDate: '2015-03-02' })

  await store.send()
  expect(outcomes()['later.csv']).toBe('success')
  await signPageOut()
})
