import type { Context, Hono } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { World } from './world.ts'

export interface ServiceEnv {
  Variables: {
    world: World
    /** The signed-in person's id, null for a visitor. Set by `identifyCaller` in `sign-in-sessions.ts`. */
    userId: number | null
    /** The id of their session; null for a visitor */
    sessionId: string | null
  }
}

export type ServiceContext = Context<ServiceEnv>

/** Each file in `routes/` exports one as default. */
export type Routes = (api: Hono<ServiceEnv>) => void

/** Sent as bytes: a string would first be searched for invalid characters, which takes time for long answers. */
export const ok = <T>(c: ServiceContext, data: T = null as T) =>
  c.body(Buffer.from(JSON.stringify({ code: 200, msg: 'success', data })), 200, {
    'Content-Type': 'application/json',
  })

/** A refusal that the client reads from the envelope: HTTP 200 with another code. */
export const refuse = (c: ServiceContext, msg: string, code = 400) => c.json({ code, msg, data: null })

/** A refusal with an HTTP status of its own. */
export const fail = (c: ServiceContext, status: ContentfulStatusCode, msg = '') =>
  c.json({ code: status, msg, data: null }, status)
