import { Hono } from 'hono'
import { getCookie } from 'hono/cookie'
import { fail, type Routes, type ServiceEnv } from './answers.ts'
import { createWorld, worldNamed, type World } from './world.ts'

const routeFiles = import.meta.glob<{ default: Routes }>('./routes/*.ts', { eager: true })

/** One service; with `world` it answers always from that one, else from the one that the visitor's cookie names. */
export function createService({ world }: { world?: World } = {}): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>().basePath('/api')
  api.use(async (c, next) => {
    c.set('world', world ?? worldNamed(getCookie(c, 'sample-world') ?? 'default'))
    c.set('userId', null)
    c.set('sessionId', null)
    await next()
  })
  for (const path of Object.keys(routeFiles).sort()) routeFiles[path]!.default(api)
  api.notFound((c) => fail(c, 404, 'not-found'))
  api.onError((error, c) => {
    console.error(`${c.req.method} ${c.req.path}`, error)
    return fail(c, 500, 'internal-error')
  })
  return api
}

const shared = createService()
/** The page's own service, with a world for each value of the cookie. */
export const sharedService = (request: Request) => shared.fetch(request)

export { createWorld }
