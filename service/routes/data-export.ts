/*
 * Builds a person's archive from this service's own API: `filesOf` gets `read`, which requests a
 * path in-process with the caller's own headers, and `zipStream` turns the files into the response
 * body. A set of user ids for each world lets a person have one export at a time.
 */
import { filesOf, runningDataExports, zipStream } from '../account/data-export.ts'
import { refuse, type Routes } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const WHO = ['Cookie', 'Authorization', 'X-KLVR-Session-Mode', 'X-Sample-World']

/** The caller's data as one archive */
const routes: Routes = (api) => {
  api.get('/user/data-export', (c) => {
    const [world, userId] = [c.get('world'), userIdOf(c)]
    if (runningDataExports(world).has(userId)) return refuse(c, 'data-export-in-progress')
    // No `await` stands between the check and this line, so two requests can't both get past the
    // check.
    runningDataExports(world).add(userId)

    // Headers that weren't sent are left out, because an empty `X-Sample-World` would name another world.
    const headers = WHO.flatMap((name): [string, string][] => {
      const value = c.req.header(name)
      return value === undefined ? [] : [[name, value]]
    })
    async function read(path: string) {
      const { code, msg, data } = await (await api.request(`/api${path}`, { headers })).json()
      // A refusal is recognised by the `code` in the body, and it stops the export rather than
      // leaving a gap in it.
      if (code !== 200) throw new Error(`${path}: ${msg}`)
      return data
    }
    // The id leaves the set only through this callback. Without it, each later export of this
    // person would be refused.
    const body = zipStream(filesOf(world, userId, read), () => runningDataExports(world).delete(userId))
    return c.body(body, 200, { 'Content-Type': 'application/zip' })
  })
}

export default routes
