import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { startOwnService } from '../../tests/support/own-service.ts'
import { sampleId, type SampleName } from '../people.ts'
import { openSession } from '../sessions.ts'

async function begin(person: SampleName) {
  const { url, world } = await startOwnService()
  const { token } = openSession(world, sampleId[person])
  return (signal?: AbortSignal) =>
    fetch(`${url}/api/user/data-export`, { signal, headers: { Authorization: `Bearer ${token}` } })
}

test('all that was run is there, second by second', async () => {
  const ask = await begin('rentian')
  const files = unzipSync(new Uint8Array(await (await ask()).arrayBuffer()))
  const read = (name: string) => JSON.parse(strFromU8(files[`${name}.json`]!))
  expect(read('账号')).toMatchObject({ name: 'rentian', email: 'rentian@strivon.example' })
  const { trainResults } = read('训练与课表')
  const recorded = trainResults.filter(
    ({ trainResult }: { trainResult: { hasTimeSeries: boolean } }) => trainResult.hasTimeSeries,
  )
  const tables = Object.keys(files).filter((name) => name.endsWith('.csv'))
  expect(tables.length).toBeGreaterThan(0)
  expect(tables).toHaveLength(recorded.length)
})

test('ten years are packed once at a time, and a torn line leaves the way free', async () => {
  const ask = await begin('veteran')
  const isFile = async (signal?: AbortSignal) =>
    (await ask(signal)).headers.get('Content-Type') === 'application/zip'
  const [first, second] = [new AbortController(), new AbortController()]
  expect(await isFile(first.signal)).toBe(true)
  expect(await (await ask()).json()).toMatchObject({ msg: 'data-export-in-progress' })
  first.abort()
  await expect.poll(() => isFile(second.signal)).toBe(true)
  second.abort()
})
