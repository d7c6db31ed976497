import { createMiddleware } from 'hono/factory'
import { fail, type ServiceContext, type ServiceEnv } from './responses.ts'

const MEBIBYTE = 2 ** 20
const LARGEST_UPLOAD = 64 * MEBIBYTE
/** Visitors don't upload files, so they have a lower limit. */
const LARGEST_OF_VISITORS = MEBIBYTE / 4

function tooLarge(c: ServiceContext) {
  // The rest of the body is still arriving, so the connection can't be reused.
  c.header('Connection', 'close')
  return fail(c, 413, 'attachment-too-large')
}

/** Refuses bodies that are too large, so that nobody can fill the memory. */
export const limitBody = createMiddleware<ServiceEnv>(async (c, next) => {
  let remaining = c.get('userId') === null ? LARGEST_OF_VISITORS : LARGEST_UPLOAD
  const length = c.req.header('Content-Length')
  if (length) return Number(length) > remaining ? tooLarge(c) : next()
  const { body, headers } = c.req.raw
  if (!c.req.header('Transfer-Encoding') || !body) return next()

  // Without a Content-Length the bytes are counted as they arrive.
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      remaining -= piece.length
      if (remaining < 0) controller.error(new Error('The body is too large'))
      else controller.enqueue(piece)
    },
  })
  const counting = { method: c.req.method, headers, body: body.pipeThrough(counted), duplex: 'half' }
  c.req.raw = new Request(c.req.url, counting)
  await next()
  if (remaining < 0) c.res = tooLarge(c)
})
