import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { createMiddleware } from 'hono/factory'
import { matchedRoutes } from 'hono/route'
import { fail, type ServiceContext, type ServiceEnv } from './responses.ts'
import { people, type Person } from './people.ts'
import { worldPart, type World } from './world.ts'

/**
 * Browsers keep the token in a cookie that no script can read; scripts only know the session's id. The native app sends
 * the token in a header, and its cookies are ignored.
 */
interface Session {
  id: string
  token: string
  userId: number
  endsAt: number
}

const SESSION_COOKIE = 'strivon-session'
const CSRF_COOKIE = 'strivon-csrf'
const LIFETIME = 30 * 86_400_000

/** By token */
const sessions = worldPart('sessions', () => new Map<string, Session>())

export function startSignInSession(world: World, userId: number): Session {
  const session: Session = {
    id: randomUUID(),
    token: `strivon_${randomBytes(32).toString('base64url')}`,
    userId,
    endsAt: world.now().getTime() + LIFETIME,
  }
  sessions(world).set(session.token, session)
  return session
}

const sessionsWhere = (world: World, { userId, id }: { userId?: number; id?: string | null }) =>
  [...sessions(world).values()].filter((session) => session.userId === userId || session.id === id)

/** Whether somebody uses the app as this person. If so, the sample world doesn't reply in their name. */
export const isSignedIn = (world: World, userId: number): boolean =>
  sessionsWhere(world, { userId }).some(({ endsAt }) => endsAt > world.now().getTime())

/** Ends one session by its id, or all sessions of a person. */
export function endSignInSessions(world: World, which: { userId: number } | { id: string | null }) {
  for (const { token } of sessionsWhere(world, which)) sessions(world).delete(token)
}

export function expireSignInSessions(world: World, which: { userId: number } | { id: string | null }) {
  for (const session of sessionsWhere(world, which)) session.endsAt = world.now().getTime()
}

const bearerToken = (c: ServiceContext) => /^Bearer (.+)$/i.exec(c.req.header('Authorization') ?? '')?.[1]
const usesBearer = (c: ServiceContext) =>
  c.req.header('X-KLVR-Session-Mode') === 'bearer' || bearerToken(c) !== undefined
export const sentToken = (c: ServiceContext) =>
  usesBearer(c) ? bearerToken(c) : getCookie(c, SESSION_COOKIE)

function currentSession(c: ServiceContext): Session | null {
  const world = c.get('world')
  const session = sessions(world).get(sentToken(c) ?? '')
  return session && session.endsAt > world.now().getTime() ? session : null
}

/** Starts or extends a session. The native app gets its token, a browser a cookie and the session's id. */
export function grantSignInSession(
  c: ServiceContext,
  person: Person,
  session = startSignInSession(c.get('world'), person.id),
) {
  session.endsAt = c.get('world').now().getTime() + LIFETIME
  if (usesBearer(c)) return { token: session.token, sessionId: null, userInfo: person }
  // If the world's clock was moved, the cookie has no expiry date: Playwright would count from the moved time, the
  // browser from the real one.
  const lasts = c.get('world').clockOffset === 0 && { maxAge: LIFETIME / 1000 }
  setCookie(c, SESSION_COOKIE, session.token, { ...cookieOptions(c), ...lasts })
  return { token: null, sessionId: session.id, userInfo: person }
}

/** Extends the current session to the full lifetime. */
export const renewSession = (c: ServiceContext) => grantSignInSession(c, personOf(c), currentSession(c)!)

export const forgetSessionCookie = (c: ServiceContext) =>
  void deleteCookie(c, SESSION_COOKIE, cookieOptions(c))

const cookieOptions = (c: ServiceContext) => ({
  path: '/api',
  httpOnly: true,
  sameSite: 'Lax' as const,
  secure: new URL(c.req.url).protocol === 'https:',
})

const csrfKey = worldPart('csrf-key', () => ({ key: randomBytes(32) }))

export function makeCsrfTokensStale(world: World) {
  csrfKey(world).key = randomBytes(32)
}

/** Belongs to the browser, not to a session, so that it stays valid after signing in, and in every tab. */
export function csrfToken(c: ServiceContext): string {
  let secret = getCookie(c, CSRF_COOKIE)
  if (!secret) {
    secret = randomBytes(16).toString('base64url')
    setCookie(c, CSRF_COOKIE, secret, cookieOptions(c))
  }
  return tokenFor(c, secret)
}

const tokenFor = (c: ServiceContext, secret: string) =>
  createHmac('sha256', csrfKey(c.get('world')).key)
    .update(secret)
    .digest('base64url')

function isForged(c: ServiceContext): boolean {
  if (['GET', 'HEAD', 'OPTIONS'].includes(c.req.method)) return false
  const secret = getCookie(c, CSRF_COOKIE)
  return !secret || c.req.header('X-CSRF-TOKEN') !== tokenFor(c, secret)
}

/** Whether a page of another site sent the request */
function isFromElsewhere(c: ServiceContext): boolean {
  const origin = c.req.header('Origin')
  return origin !== undefined && origin.replace(/^https?:\/\//, '') !== new URL(c.req.url).host
}

/** Finds out who is calling. Refuses forged requests, and tabs whose session isn't the browser's any more. */
export const identifyCaller = createMiddleware<ServiceEnv>(async (c, next) => {
  const session = currentSession(c)
  c.set('userId', session?.userId ?? null)
  c.set('sessionId', session?.id ?? null)
  if (c.req.path.startsWith('/api/sample/') && isFromElsewhere(c)) return fail(c, 403, 'foreign-origin')
  if (!usesBearer(c) && !c.req.path.startsWith('/api/sample/')) {
    const named = c.req.header('X-KLVR-Session-Id')
    if (session && named && named !== session.id) return fail(c, 409, 'session-changed')
    if (isForged(c)) return fail(c, 403, 'The CSRF token is missing or stale')
  }
  await next()
})

/** Marks a route that can be called without signing in. */
export const publicRoute = createMiddleware<ServiceEnv>((_, next) => next())

/** Also true for `/api/sample/…`, and for unknown addresses, so that these answer everybody with a 404. */
function isOpen(c: ServiceContext): boolean {
  const [route, ...others] = matchedRoutes(c).filter(({ method }) => method !== 'ALL')
  if (!route || c.req.path.startsWith('/api/sample/')) return true
  // Only the first matching path answers, so others that match the address don't count.
  return [route, ...others].some(({ handler, path }) => handler === publicRoute && path === route.path)
}

export const requireUser = createMiddleware<ServiceEnv>(async (c, next) => {
  if (c.get('userId') !== null) return next()
  const token = sentToken(c)
  if (!token) return fail(c, 401)
  return fail(c, 401, sessions(c.get('world')).has(token) ? 'auth-expired' : 'invalid-auth')
})

export const requireUserUnlessOpen = createMiddleware<ServiceEnv>(async (c, next) =>
  isOpen(c) ? next() : requireUser(c, next),
)

export function userIdOf(c: ServiceContext): number {
  const userId = c.get('userId')
  if (userId === null) throw new Error(`${c.req.path} is open, and nobody is signed in`)
  return userId
}

export const personOf = (c: ServiceContext): Person => people(c.get('world')).get(userIdOf(c))!
