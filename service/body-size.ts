import { createMiddleware } from 'hono/factory'
import { fail, type ServiceContext, type ServiceEnv } from './responses.ts'

const MEBIBYTE = 2 ** 20
const LARGEST_UPLOAD = 64 * MEBIBYTE
/** Nobody who hasn't signed in sends files. */
const LARGEST_OF_VISITORS = MEBIBYTE / 4

function tooLarge(c: ServiceContext) {
  // The rest of the body is still on its way.
  c.header('Connection', 'close')
  return fail(c, 413, 'attachment-too-large')
}

/** Nobody fills the memory. */
export const limitBody = createMiddleware<ServiceEnv>(async (c, next) => {
  let left = c.get('userId') === null ? LARGEST_OF_VISITORS : LARGEST_UPLOAD
  const length = c.req.header('Content-Length')
  if (length) return Number(length) > left ? tooLarge(c) : next()
  const { body, headers } = c.req.raw
  if (!c.req.header('Transfer-Encoding') || !body) return next()

  // It doesn't say how long it is, so it is counted as it comes.
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      left -= piece.length
      if (left < 0) controller.error(new Error('The body is too large'))
      else controller.enqueue(piece)
    },
  })
  const counting = { method: c.req.method, headers, body: body.pipeThrough(counted), duplex: 'half' }
  c.req.raw = new Request(c.req.url, counting)
  await next()
  if (left < 0) c.res = tooLarge(c)
})
