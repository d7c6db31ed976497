import { setTimeout as pause } from 'node:timers/promises'
import { createMiddleware } from 'hono/factory'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { ServiceContext, ServiceEnv } from './responses.ts'
import { worldPart } from './world.ts'

/** A fault that a test or a developer injects; `routes/sample.ts` describes how. */
export interface Fault {
  /** As the client writes it, without `/api`: `/team/12/members`; `*` stands for anything. */
  path: string
  method?: string
  /** How many times it happens; without a number, it lasts until `/sample/behave` is called. */
  times?: number
  delay?: number
  refusal?: { status?: number; msg?: string; body?: unknown }
  /** How many bytes of the answer arrive before the connection breaks. */
  cutAfter?: number
}

export const faults = worldPart('faults', () => ({ list: [] as Fault[] }))

export function matchesPath(path: string, c: ServiceContext): boolean {
  const pattern = path.split('*').map((text) => text.replaceAll(/[\\^$.|?+()[\]{}]/g, '\\$&'))
  return new RegExp(`^/api${pattern.join('.*')}$`).test(c.req.path)
}
const appliesTo = ({ path, method }: Fault, c: ServiceContext) =>
  (!method || method.toUpperCase() === c.req.method) && matchesPath(path, c)

/** Returns the faults for this call, and removes those that have now happened often enough. */
function takeFaults(c: ServiceContext): Fault[] {
  const here = faults(c.get('world'))
  const taken = here.list.filter((fault) => appliesTo(fault, c))
  for (const fault of taken) if (fault.times) fault.times -= 1
  here.list = here.list.filter((fault) => fault.times !== 0)
  return taken
}

export const injectFaults = createMiddleware<ServiceEnv>(async (c, next) => {
  if (c.req.path.startsWith('/api/sample/')) return next()
  const taken = takeFaults(c)
  const refusal = taken.find((fault) => fault.refusal)?.refusal
  if (refusal) c.res = refuseWith(c, refusal)
  else await next()
  for (const { delay, cutAfter } of taken) {
    if (delay) await pause(delay)
    if (cutAfter !== undefined) c.res = cutOff(c.res, cutAfter)
  }
})

function refuseWith(c: ServiceContext, { status, msg, body }: NonNullable<Fault['refusal']>): Response {
  const code = (status ?? (msg === undefined ? 500 : 200)) as ContentfulStatusCode
  if (body !== undefined) return typeof body === 'string' ? c.text(body, code) : c.json(body, code)
  if (msg === undefined) return c.body(null, code)
  return c.json({ code: code === 200 ? 400 : code, msg, data: null }, code)
}

/** The server drops the connection if a body fails. With this code it doesn't log an error. */
const brokenOff = () => Object.assign(new Error('Cut off on purpose'), { code: 'ERR_STREAM_PREMATURE_CLOSE' })

function cutOff(answer: Response, after: number): Response {
  const reader = answer.body?.getReader()
  let remaining = after
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const piece = remaining > 0 ? (await reader?.read())?.value : undefined
      if (piece) {
        controller.enqueue(piece.subarray(0, remaining))
        remaining -= piece.length
        return
      }
      // Gives the server time to send the previous bytes. Otherwise it would send them as a complete answer.
      await pause(50)
      void reader?.cancel()
      controller.error(brokenOff())
    },
    cancel: (reason) => reader?.cancel(reason),
  })
  return new Response(body, { status: answer.status, headers: answer.headers })
}
