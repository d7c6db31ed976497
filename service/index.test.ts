/*
 * Tests the service as a whole: which routes answer without a sign-in, whether a deleted account
 * breaks other runners' requests, which headers an error carries and how large a body may be. The
 * first two tests go through the service's own list of routes, so a new route is covered without
 * being added here. They call the service in memory, while the others send real HTTP requests to a
 * server of their own.
 */
import { expect, test } from 'vitest'
import { clientFor } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { createService, createWorld } from './index.ts'
import { sampleId, type SampleName } from './people.ts'

test('every route needs a signed-in runner, except those for visitors and for tests', async () => {
  const service = createService({ world: createWorld() })
  // Hono lists middleware as routes with the method `ALL`, which are left out here. The set drops
  // duplicates, and `slice(4)` cuts off `/api`.
  const routes = new Set(
    service.routes
      .filter(({ method, path }) => method !== 'ALL' && !path.startsWith('/api/sample/'))
      .map(({ method, path }) => `${method} ${path.slice(4)}`),
  )
  const answering: string[] = []
  for (const route of routes) {
    const [method, path] = route.split(' ') as [string, string]
    // Each parameter, with its pattern if it has one, becomes 1:
    // `/share-links/:token/plan-eligibility` is called as `/share-links/1/plan-eligibility`.
    const address = path.replaceAll(/:\w+(\{[^/]*\})?/g, '1')
    const { status } = await service.request(`/api${address}`, {
      method,
      headers: { 'X-KLVR-Session-Mode': 'bearer' },
    })
    // Any status but 401 counts as answering, even a 400 or 404, because it shows that the request
    // wasn't stopped for lack of a sign-in.
    if (status !== 401) answering.push(route)
  }
  // A route that newly answers visitors fails this test until it is added here. The list must stay
  // in the order that `sort` gives.
  expect(answering.sort()).toEqual([
    'GET /auth/csrf',
    'GET /auth/session',
    String.raw`GET /calendar/:file{.+\.ics}`,
    'GET /events/config',
    String.raw`GET /library/thoughts/public/:id{[0-9]+}`,
    'GET /map-background',
    'GET /media/orv-coach/:file',
    'GET /satellite/appmaptile',
    'GET /share-links/:token',
    'GET /share-links/:token/plan-eligibility',
    'GET /storage/:name{.+}',
    'GET /team/:teamId{[0-9]+}/discussion/messages/:messageId{[0-9]+}/signup-preview',
    'GET /vendors/:vendor/answer',
    'GET /vendors/:vendor/authorize',
    'POST /device-binding/handoff/complete',
    'POST /device-binding/handoff/start',
    'POST /email-verification/code',
    'POST /events/batch',
    'POST /login/name',
    'POST /team/invite-code/preview',
    'POST /user',
    'POST /user/password/reset',
  ])
})

test('after a runner has deleted their account, no GET request by another runner ends in a server error', async () => {
  const service = createService({ world: createWorld() })
  // Returns request options with the person's token, which can be passed on as they are or spread
  // and given another method.
  const signIn = async (person: SampleName) => {
    const headers = { 'X-KLVR-Session-Mode': 'bearer' }
    const body = JSON.stringify({ person })
    const answer = await service.request('/api/sample/sign-in', { method: 'POST', headers, body })
    return { headers: { ...headers, Authorization: `Bearer ${(await answer.json()).data.token}` } }
  }
  const gone = sampleId.runner
  const left = await service.request(`/api/user/${gone}`, { ...(await signIn('runner')), method: 'DELETE' })
  expect(await left.json()).toMatchObject({ code: 200 })

  const captain = await signIn('captain')
  // Parameters with these names point at a team and at the deleted account; all others become 1.
  // So `/:userId` gets the id of the runner who has gone.
  const ids: Record<string, number> = { teamId: 501, userId: gone, friendId: gone }
  const broken: string[] = []
  for (const path of new Set(
    service.routes.filter(({ method }) => method === 'GET').map(({ path }) => path),
  )) {
    const address = path.replaceAll(/:(\w+)(\{[^/]*\})?/g, (_, name) => String(ids[name] ?? 1))
    // A refusal such as 403 or 404 is fine. An error thrown while a GET request is handled becomes
    // a 500 in `onError`, and that is what this looks for.
    if ((await service.request(address, captain)).status >= 500) broken.push(address)
  }
  expect(broken).toEqual([])
})

test('an unknown address gets a 404 as JSON, which isn’t cached and runs no scripts', async () => {
  const { url } = await startOwnService()
  const answer = await fetch(`${url}/api/nowhere`)
  // `createService` adds both headers after the handlers have run, so they must also be on answers
  // that no route gave.
  expect([answer.status, answer.headers.get('Cache-Control')]).toEqual([404, 'no-store'])
  expect(answer.headers.get('Content-Security-Policy')).toContain("default-src 'none'")
  expect(await answer.json()).toMatchObject({ code: 404, msg: 'not-found' })
})

test('a request body of 1 MiB is refused from visitors, but accepted from a signed-in runner', async () => {
  const service = await startOwnService()
  // `bytes` is the length of the filling alone. The JSON around it adds 26 bytes, so `2 ** 20`
  // gives a body slightly over 1 MiB.
  const body = (bytes: number) => JSON.stringify({ events: [], filling: 'x'.repeat(bytes) })
  // `fetch` in Node demands `duplex: 'half'` when the body is a stream.
  const visit = (content: BodyInit) =>
    fetch(`${service.url}/api/events/batch`, {
      method: 'POST',
      headers: { 'X-KLVR-Session-Mode': 'bearer' },
      body: content,
      duplex: 'half',
    } as RequestInit)
  // Shows that visitors may use this route, so the 413 below can only come from the size.
  expect((await visit(body(1000))).status).toBe(200)
  expect((await visit(body(2 ** 20))).status).toBe(413)
  // The same body without a Content-Length
  expect((await visit(new Blob([body(2 ** 20)]).stream())).status).toBe(413)
  const runner = clientFor(service, 'runner')
  expect(await runner('POST', '/events/batch', { events: [], filling: 'x'.repeat(2 ** 20) })).toMatchObject({
    code: 200,
  })
})
