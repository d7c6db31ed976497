import { fail, type Routes } from '../responses.ts'
import { files } from '../files.ts'
import { publicRoute } from '../sign-in-sessions.ts'

/** Browsers may show files of these types. All others are only downloaded: HTML, for example, could run scripts. */
const SHOWN = /^(image\/(jpeg|png|webp|gif|avif|svg\+xml)|(video|audio)\/[\w.+-]+)$/

/** `bytes=0-1023`, `bytes=1024-` or `bytes=-512`; null if the range is invalid or outside the file */
function partOf(range: string, size: number): [from: number, to: number] | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? []
  if (first === undefined || (!first && !last)) return null
  const from = first ? Number(first) : Math.max(0, size - Number(last))
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1
  return from <= to && from < size ? [from, to] : null
}

/** Stored files need no sign-in, only their key, because pictures in a page are requested without our headers. */
const routes: Routes = (api) => {
  api.get('/storage/:name{.+}', publicRoute, (c) => {
    const file = files(c.get('world')).get(c.req.param('name'))
    const { case_name: caseName, access_key: accessKey } = c.req.query()
    if (!file || file.caseName !== caseName || file.accessKey !== accessKey) return fail(c, 404, 'not-found')
    const { bytes, type } = file
    const headers = {
      'Content-Type': type || 'application/octet-stream',
      'Cache-Control': 'private, max-age=31536000, immutable',
      'X-Content-Type-Options': 'nosniff',
      // If somebody opens the file directly, its scripts must not run on this origin.
      'Content-Security-Policy': "sandbox; default-src 'none'",
      'Accept-Ranges': 'bytes',
      ...(!SHOWN.test(type) && { 'Content-Disposition': 'attachment' }),
    }
    // Safari only plays a video or a voice note if it can request parts of the file.
    const range = c.req.header('Range')
    if (!range) return c.body(bytes, 200, headers)
    const part = partOf(range, bytes.byteLength)
    if (!part) return c.body(null, 416, { 'Content-Range': `bytes */${bytes.byteLength}` })
    const [from, to] = part
    return c.body(bytes.slice(from, to + 1), 206, {
      ...headers,
      'Content-Range': `bytes ${from}-${to}/${bytes.byteLength}`,
    })
  })
}

export default routes
