/*
 * Drives the service over HTTP through its `/sample/` routes, which change how it answers, its
 * clock, its sessions and its telemetry. Each test starts a service of its own, so rules and
 * changes left behind by one don't reach the next. Within a test the order of the calls matters,
 * since later expectations build on the state that earlier calls left.
 */
import { expect, test } from 'vitest'
import { clientFor } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { sampleId } from './people.ts'

const me = `/user/${sampleId.runner}`

test('a test can make the service refuse, delay or cut off answers, and say how often', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  const change = (nickname: string) => runner('PUT', me, { nickname })

  // The rule is for one PUT, so the GET that follows neither meets it nor uses it up. The first
  // change does, and the second goes through.
  await runner('POST', '/sample/refuse', { path: '/user/*', method: 'put', msg: 'name-duplicated', times: 1 })
  expect(await runner('GET', me)).toMatchObject({ code: 200 })
  // A refusal with `msg` and no `status` keeps HTTP status 200 and carries its code 400 in the
  // body.
  expect(await change('a')).toMatchObject({ status: 200, code: 400, msg: 'name-duplicated' })
  expect(await change('b')).toMatchObject({ data: { nickname: 'b' } })

  // Without `times` the rule outlasts a single request, so `behave` has to end it before the next
  // steps.
  await runner('POST', '/sample/refuse', { path: '*', status: 503 })
  const down = await fetch(`${service.url}/api/events/config`)
  expect([down.status, await down.text()]).toEqual([503, ''])
  await runner('POST', '/sample/behave')

  await runner('POST', '/sample/delay', { path: me, ms: 300, times: 1 })
  const start = performance.now()
  await runner('GET', me)
  // Slightly less than the 300 ms asked for, so that timer rounding doesn't fail the test.
  expect(performance.now() - start).toBeGreaterThan(290)

  await runner('POST', '/sample/cut', { path: me, after: 20, times: 1 })
  // Node's fetch rejects with `terminated` when the connection ends in the middle of a body. The
  // change itself has been made by then, as the next line shows: the client loses the answer, not
  // the write.
  await expect(change('c')).rejects.toThrow('terminated')
  expect(await runner('GET', me)).toMatchObject({ data: { nickname: 'c' } })
})

test('a page of another site can’t reset the sample world', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  await runner('PUT', me, { nickname: '小林' })
  const forget = (Origin: string) =>
    fetch(`${service.url}/api/sample/forget`, { method: 'POST', headers: { Origin } })
  // Browsers send `null` for pages with an opaque origin, such as sandboxed frames. The last value
  // is the service's own address with one more digit, which a mere comparison of prefixes would
  // let through.
  for (const origin of ['https://elsewhere.example', 'null', `${service.url}0`])
    expect((await forget(origin)).status).toBe(403)
  // The name set before is still there, so the refused calls reset nothing.
  expect(await runner('GET', me)).toMatchObject({ data: { nickname: '小林' } })
  expect((await forget(service.url)).status).toBe(200)
})

test('a test can end sign-in sessions, move the clock and reset the sample world', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  await captain('POST', '/sample/expire-sessions', { person: 'runner' })
  expect(await runner('GET', me)).toMatchObject({ msg: 'auth-expired' })
  // No person is named here, and the caller's own session ends too. The later `/sample/` calls by
  // the captain still have to work without it.
  await captain('POST', '/sample/end-sessions')
  expect(await captain('GET', me)).toMatchObject({ msg: 'invalid-auth' })

  const { data } = await captain<string>('POST', '/sample/clock', { to: '2027-01-01T00:00:00+08:00' })
  // Midnight at +08:00 is 16:00 UTC on the day before. Seconds are cut off because the clock keeps
  // running after it was set.
  expect(data.slice(0, 16)).toBe('2026-12-31T16:00')
  // Counts from the clock as already moved: 16:00 UTC on 31 December becomes 16:00 on 1 January.
  await captain('POST', '/sample/clock', { days: 1 })
  expect(service.world.now().toISOString().slice(0, 10)).toBe('2027-01-01')

  await captain('POST', '/user', { name: 'x' })
  await captain('POST', '/sample/forget')
  expect(service.world.clockOffset).toBe(0)
})

test('a test can read the telemetry, which has each event only once even if it was sent twice', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const event = { clientEventId: 'e1', name: 'view_entered', props: { view: 'home' } }
  const events = [event, { ...event, clientEventId: 'e2', name: 'view_left' }]
  await runner('POST', '/events/batch', { events })
  await runner('POST', '/events/batch', { events })
  // `toMatchObject` also compares the length of arrays, so a second copy of `e1` would fail here.
  // `e2` is left out by its name.
  expect(await runner('GET', '/sample/telemetry?name=view_entered')).toMatchObject({ data: [event] })
  expect(await runner('POST', '/events/batch', { events: [{}] })).toMatchObject({ status: 400 })
  await runner('POST', '/sample/telemetry', { enabled: false })
  expect(await runner('GET', '/events/config')).toMatchObject({ data: { enabled: false, sampleRate: 1 } })
})
