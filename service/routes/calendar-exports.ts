/*
 * Takes finished calendar files by upload, lists a runner's own and serves their content. An
 * upload describes itself in the query and carries the file in the form body. Both are kept side
 * by side in one map, from which the list takes the record and the content route the file. Another
 * route proposes titles for a range of dates and stores nothing.
 */
import { isDateKey } from '../../src/lib/time.ts'
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { people } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { savedExport, savedExports } from '../training/saved-exports.ts'

/** Training calendars that runners saved as files */

const FORMATS = ['HTML', 'PNG', 'XLSX']
const LARGEST = 30 * 2 ** 20

/**
 * '2025-03-09' gives '3月', because Number drops the leading zero.
 */
const monthOf = (date: string) => `${Number(date.slice(5, 7))}月`

const routes: Routes = (api) => {
  const path = '/statistic/training-calendar/exports'

  // The map keeps the order of insertion, so reversing puts the newest first. The spread makes a
  // copy, which leaves the stored order alone.
  api.get(path, (c) =>
    ok(
      c,
      [...savedExports(c.get('world')).values()]
        .filter(({ userId }) => userId === userIdOf(c))
        .map(({ record }) => record)
        .reverse(),
    ),
  )
  api.post(path, async (c) => {
    const { dateFrom, dateTo, format = '', title } = c.req.query()
    const { file } = await c.req.parseBody()
    // Date keys can be compared as text because year, month and day follow each other with fixed
    // widths.
    const isRange = isDateKey(dateFrom) && isDateKey(dateTo) && dateFrom <= dateTo
    if (!isRange || !FORMATS.includes(format) || !(file instanceof File)) return refuse(c, 'invalid-request')
    if (file.size > LARGEST) return refuse(c, 'calendar-export-too-large')
    const all = savedExports(c.get('world'))
    const createdAt = c.get('world').now().toISOString()
    const record = {
      id: all.size + 1,
      title: title ?? null,
      dateFrom,
      dateTo,
      format,
      fileName: file.name,
      createdAt,
    }
    all.set(record.id, { userId: userIdOf(c), record, file })
    return ok(c, record)
  })
  api.post(`${path}/name-suggestion`, (c) => {
    const { dateFrom, dateTo } = c.req.query()
    if (!isDateKey(dateFrom) || !isDateKey(dateTo)) return refuse(c, 'invalid-request')
    // The set merges equal months: 1 to 31 March gives '3月', March to May gives '3月–5月'.
    const months = [...new Set([dateFrom, dateTo].map(monthOf))].join('–')
    const nickname = people(c.get('world')).get(userIdOf(c))?.nickname
    return ok(c, { withNickname: `${nickname}的${months}训练`, withoutNickname: `${months}训练` })
  })
  api.get(`${path}/:id{[0-9]+}/content`, async (c) => {
    const found = savedExport(c)
    if (!found) return fail(c, 404, 'training-calendar-export-not-found')
    return c.body(await found.file.arrayBuffer(), 200, {
      'Content-Type': found.file.type || 'application/octet-stream',
      'X-Content-Type-Options': 'nosniff',
      // If somebody opens the file directly, its scripts must not run on this origin.
      'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    })
  })
}

export default routes
