/*
 * Requests a runner's whole data export over HTTP, unpacks the ZIP in memory and compares its
 * files with what the service's other endpoints return. One test follows a runner with recorded
 * activities and an uploaded avatar, one signs in without choosing a sample world, and one checks
 * the limit on simultaneous exports. The first and last each start a service of their own, so that
 * uploads and running exports don't leak between them.
 */
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSample } from '../../src/lib/api/records.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { createService } from '../index.ts'
import { sampleId, type SampleName } from '../people.ts'
import { startSignInSession } from '../sign-in-sessions.ts'

async function begin(person: SampleName) {
  const service = await startOwnService()
  const { token } = startSignInSession(service.world, sampleId[person])
  // Resolves once the headers are there, while the body may still be streaming. Aborting `signal`
  // therefore cancels an export that is under way.
  const ask = (signal?: AbortSignal) =>
    fetch(`${service.url}/api/user/data-export`, { signal, headers: { Authorization: `Bearer ${token}` } })
  return { ask, service }
}

/**
 * In the order of the columns in the CSV files, since whole rows are compared as joined text.
 */
const FIELDS = [
  'timestamp',
  'distance',
  'heartRate',
  'cadence',
  'enhancedSpeed',
  'elevationMeters',
  'positionLatitude',
  'positionLongitude',
  'power',
] as const

test('a data export has the account, the samples of every recorded activity, and the uploaded avatar', async () => {
  const { ask, service } = await begin('rentian')
  const picture = new FormData()
  picture.append('file', new Blob(['a face'], { type: 'image/png' }), 'face.png')
  await clientFor(service, 'rentian')('POST', `/user/${sampleId.rentian}/avatar`, picture)
  const files = unzipSync(new Uint8Array(await (await ask()).arrayBuffer()))
  const read = (name: string) => JSON.parse(strFromU8(files[`${name}.json`]!))
  expect(read('账号')).toMatchObject({ name: 'rentian', email: 'rentian@strivon.example' })
  const { trainResults } = read('训练与课表')
  const recorded = trainResults.filter(
    ({ trainResult }: { trainResult: { hasTimeSeries: boolean } }) => trainResult.hasTimeSeries,
  )
  const tables = Object.keys(files).filter((name) => name.endsWith('.csv'))
  // Without this, an export with no tables would pass if no activity counted as recorded, as 0
  // equals 0.
  expect(tables.length).toBeGreaterThan(0)
  expect(tables).toHaveLength(recorded.length)
  const [{ trainResult: first }] = recorded
  const { data } = await clientFor(service, 'rentian')<TrainResultItem>('GET', `/statistic/train/${first.id}`)
  const rows = strFromU8(files[tables.find((name) => name.includes(String(first.id)))!]!).split('\n')
  // `join` turns null and undefined into empty text, just as the export leaves such cells empty.
  const rowOf = (sample: TrainSample) => FIELDS.map((field) => sample[field]).join()
  expect(rows.slice(1)).toEqual(data!.trainResult.data!.map(rowOf))
  const [face] = Object.entries(files).filter(([name]) => name.startsWith('图片/avatar/'))
  expect(strFromU8(face![1])).toBe('a face')
})

test('without a `sample-world` cookie, the export comes from the default sample world', async () => {
  const service = createService()
  const signIn = {
    method: 'POST',
    body: '{"person":"newcomer"}',
    headers: { 'X-KLVR-Session-Mode': 'bearer' },
  }
  const { data } = await (await service.request('/api/sample/sign-in', signIn)).json()
  const headers = { Authorization: `Bearer ${data.token}` }
  const answer = await service.request('/api/user/data-export', { headers })
  const files = unzipSync(new Uint8Array(await answer.arrayBuffer()))
  expect(JSON.parse(strFromU8(files['账号.json']!))).toMatchObject({ name: 'newcomer' })
})

test('a runner can have only one export at a time, and can start another after aborting it', async () => {
  const { ask } = await begin('veteran')
  // Reads only the headers. The unread body keeps the export running, and a refusal is JSON rather
  // than a ZIP.
  const isFile = async (signal?: AbortSignal) =>
    (await ask(signal)).headers.get('Content-Type') === 'application/zip'
  const [first, second] = [new AbortController(), new AbortController()]
  expect(await isFile(first.signal)).toBe(true)
  expect(await (await ask()).json()).toMatchObject({ msg: 'data-export-in-progress' })
  first.abort()
  // The service notices the closed connection a little later, so the request is repeated until it
  // is accepted.
  await expect.poll(() => isFile(second.signal)).toBe(true)
  second.abort()
})
