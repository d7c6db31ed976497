import { setTimeout as pause } from 'node:timers/promises'
import { createMiddleware } from 'hono/factory'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { ServiceContext, ServiceEnv } from './responses.ts'
import { worldPart } from './world.ts'

/** Something that goes wrong on purpose; `routes/sample.ts` tells how to ask for it. */
export interface Fault {
  /** As the client writes it, `/team/12/members`; `*` stands for anything. */
  path: string
  method?: string
  /** How often; without it until the world behaves again. */
  times?: number
  delay?: number
  refusal?: { status?: number; msg?: string; body?: unknown }
  /** How many bytes of the answer arrive before the connection breaks. */
  cutAfter?: number
}

export const faults = worldPart('faults', () => ({ list: [] as Fault[] }))

export function isAt(path: string, c: ServiceContext): boolean {
  const pattern = path.split('*').map((text) => text.replaceAll(/[\\^$.|?+()[\]{}]/g, '\\$&'))
  return new RegExp(`^/api${pattern.join('.*')}$`).test(c.req.path)
}
const concerns = ({ path, method }: Fault, c: ServiceContext) =>
  (!method || method.toUpperCase() === c.req.method) && isAt(path, c)

/** Takes what concerns this call, and strikes off what has happened often enough. */
function takeFaults(c: ServiceContext): Fault[] {
  const here = faults(c.get('world'))
  const taken = here.list.filter((fault) => concerns(fault, c))
  for (const fault of taken) if (fault.times) fault.times -= 1
  here.list = here.list.filter((fault) => fault.times !== 0)
  return taken
}

export const misbehave = createMiddleware<ServiceEnv>(async (c, next) => {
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

/** The server drops the connection when a body fails; this code keeps it from reporting that as an error. */
const brokenOff = () => Object.assign(new Error('Cut off on purpose'), { code: 'ERR_STREAM_PREMATURE_CLOSE' })

function cutOff(answer: Response, after: number): Response {
  const reader = answer.body?.getReader()
  let left = after
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const piece = left > 0 ? (await reader?.read())?.value : undefined
      if (piece) {
        controller.enqueue(piece.subarray(0, left))
        left -= piece.length
        return
      }
      // What came before must have left, or the server answers with it as if it were whole.
      await pause(50)
      void reader?.cancel()
      controller.error(brokenOff())
    },
    cancel: (reason) => reader?.cancel(reason),
  })
  return new Response(body, { status: answer.status, headers: answer.headers })
}
