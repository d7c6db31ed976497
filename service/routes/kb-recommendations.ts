/*
 * Collects suggested links, files and uploaded books in a part of the world kept for them. Each
 * POST route checks its input and reduces it to a label for display and a key for the thing meant.
 * `suggest` then deals with repeats, the daily limit and the status, in that order. `recordOf`
 * keeps the user id, key and day out of the answers.
 */
import type { KbRecommendation } from '../../src/lib/api/kb-recommendations.ts'
import { trimmedText } from '../../src/lib/checks.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { uploadFor } from '../library/own/uploads.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { readerOf } from '../teams/reader.ts'
import { worldPart } from '../world.ts'

/** Suggestions for the knowledge base. Its editors aren't in the sample world, so none is ever accepted. */

const suggested = worldPart('kb-recommendations', () => ({
  next: 1,
  all: [] as (KbRecommendation & { userId: number; what: string; day: DateKey })[],
}))

const MAX_PER_DAY = 20
/**
 * Judges by the ending alone, in either case: `Notes.PDF` passes, `notes.pdf.zip` doesn't.
 */
const FILES = /\.(?:pdf|epub|docx|pptx|xlsx|csv|txt|md|markdown|html?)$/i

const routes: Routes = (api) => {
  const recordOf = ({ id, label, status, message }: KbRecommendation) => ({ id, label, status, message })

  /** `what` identifies the suggested thing, whoever suggests it. */
  function suggest(c: ServiceContext, label: string, what: string, refused?: string) {
    const { all } = suggested(c.get('world'))
    const userId = userIdOf(c)
    // If a suggestion is sent again, as after a lost answer, the stored one is returned, unless it was rejected.
    const own = all.find((one) => one.userId === userId && one.what === what && one.status !== 'REJECTED')
    if (own) return ok(c, recordOf(own))
    const day = todayOf(c.get('world'), userId)
    // Rejected and duplicate entries count too, because they are stored like the others. With 20
    // on the runner's current day, the next one is refused, but a repeat returned above costs
    // nothing.
    if (all.filter((one) => one.userId === userId && one.day === day).length >= MAX_PER_DAY)
      return refuse(c, 'too-many-recommendations')
    // The runner's own submitted entry was already returned above, so a match here comes from
    // somebody else.
    const isKnown = all.some((one) => one.what === what && one.status === 'SUBMITTED')
    const status = refused ? 'REJECTED' : isKnown ? 'DUPLICATE' : 'SUBMITTED'
    const id = suggested(c.get('world')).next++
    all.unshift({ id, label, status, message: refused ?? null, userId, what, day })
    return ok(c, recordOf(all[0]!))
  }

  api.get('/kb/recommendations', (c) =>
    ok(
      c,
      suggested(c.get('world'))
        .all.filter(({ userId }) => userId === userIdOf(c))
        .map(recordOf),
    ),
  )
  api.post('/kb/recommendations/link', async (c) => {
    const { url } = await c.req.json<{ url?: unknown }>()
    // `canParse` goes first because the constructor throws on a bad address. The label drops the
    // query and a trailing slash while the key keeps the full address, so two links that differ
    // only in their query are separate suggestions with equal labels.
    const address = URL.canParse(trimmedText(url)) ? new URL(trimmedText(url)) : null
    if (!address || !/^https?:$/.test(address.protocol)) return refuse(c, 'recommend-url-invalid')
    // The linked page isn't loaded.
    return suggest(c, address.host + address.pathname.replace(/\/$/, ''), `link ${address.href}`)
  })
  api.post('/kb/recommendations/file', async (c) => {
    const { file } = await c.req.parseBody()
    if (!(file instanceof File)) return refuse(c, 'upload-failed')
    // A refused file still goes to `suggest`, so the runner finds it in their list as REJECTED
    // with this message.
    const refused = FILES.test(file.name) ? undefined : '这种文件收不了'
    return suggest(c, file.name, `file ${file.name} ${file.size}`, refused)
  })
  api.post('/kb/recommendations/upload', async (c) => {
    const { uploadId } = await c.req.json<{ uploadId?: unknown }>()
    const upload = uploadFor(c.get('world'), readerOf(c.get('world'), userIdOf(c)), Number(uploadId))
    // Being able to read a shared upload isn't enough; to anyone but its owner it looks unknown.
    if (!upload || upload.ownerId !== userIdOf(c)) return refuse(c, 'upload-not-found')
    if (upload.status !== 'READY') return refuse(c, 'upload-not-ready')
    return suggest(c, `《${upload.title}》`, `upload ${upload.title} ${upload.author}`)
  })
}

export default routes
