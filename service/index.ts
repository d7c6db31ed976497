import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import { getCookie } from 'hono/cookie'
import { isRecord } from '../src/lib/checks.ts'
import { fail, type Routes, type ServiceEnv } from './responses.ts'
import { limitBody } from './body-size.ts'
import { prepareEarlierConversations } from './coach/talk/earlier.ts'
import { injectFaults } from './injected-faults.ts'
import { sampleId } from './people.ts'
import { sendAlternativeForms } from './other-forms.ts'
import { prepareHistories } from './segments/prepare-histories.ts'
import { identifyCaller, requireUserUnlessOpen } from './sign-in-sessions.ts'
import { createWorld, worldNamed, type World } from './world.ts'

const routeFiles = import.meta.glob<{ default: Routes }>('./routes/*.ts', { eager: true })

/**
 * Answers may contain what people wrote or uploaded. With this policy, none of it runs if somebody opens an answer as a
 * page.
 */
const NOTHING_RUNS = "default-src 'none'; frame-ancestors 'none'"

/**
 * Creates a service that always uses `world`. If none is given, the cookie `sample-world` names the world for each
 * request, or if that is missing, the header `X-Sample-World`.
 */
export function createService({ world }: { world?: World } = {}): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>().basePath('/api')
  api.use(async (c, next) => {
    const name = getCookie(c, 'sample-world') ?? c.req.header('X-Sample-World') ?? 'default'
    c.set('world', world ?? worldNamed(name))
    c.set('userId', null)
    c.set('sessionId', null)
    await next()
    c.header('X-Request-Id', randomUUID())
    c.header('X-KLVR-Release', 'sample')
    if (!c.res.headers.has('Cache-Control')) c.header('Cache-Control', 'no-store')
    if (!c.res.headers.has('Content-Security-Policy')) c.header('Content-Security-Policy', NOTHING_RUNS)
  })
  api.use(injectFaults, sendAlternativeForms, identifyCaller, limitBody, requireUserUnlessOpen)
  for (const path of Object.keys(routeFiles).sort()) routeFiles[path]!.default(api)
  api.notFound((c) => fail(c, 404, 'not-found'))
  api.onError(async (error, c) => {
    // Many routes take fields from the body without checking that it is an object. If it isn't, the error counts as the
    // caller's fault.
    const isReading = c.req.method === 'GET'
    if (!isReading && !isRecord(await c.req.json().catch(() => null))) return fail(c, 400, 'invalid-request')
    console.error(`${c.req.method} ${c.req.path}`, error)
    return fail(c, 500, 'internal-error')
  })
  return api
}

const shared = createService()
/** Answers the page's requests. */
export const sharedService = (request: Request) => shared.fetch(request)

/** Generates in advance what all worlds share, so that the first request doesn't have to wait for it. */
export async function prepare() {
  const world = createWorld()
  await prepareEarlierConversations(world, sampleId.runner)
  await prepareHistories(world)
  await prepareEarlierConversations(world, sampleId.veteran)
}

export { createWorld }
