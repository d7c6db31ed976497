/*
 * Takes in runners' own books, shares them with teams and serves their chapters, page images and
 * reading progress. Routes for a single book go through `reading`, which needs read access, or
 * `owning`, which adds ownership on top. Recognizing pages and analyzing also need the runner's
 * consent to AI processing. The progress route passes requests without an `uploadId` on, so it has
 * to be registered before the library's route of the same path.
 */
import type { BookProgress } from '../../src/lib/api/library.ts'
import type { UploadDetail } from '../../src/lib/api/library-uploads.ts'
import { isWholeNumber, trimmedText } from '../../src/lib/checks.ts'
import { scannedPagesIn } from '../../src/library/reading/paragraphs.ts'
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { formatOf } from '../library/own/files.ts'
import {
  addUpload,
  analyze,
  readableUploads,
  recognize,
  recordOf,
  removeUpload,
  saveUploadProgress,
  uploadFor,
  type Upload,
} from '../library/own/uploads.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { readerOf } from '../teams/reader.ts'
import { teamsOf } from '../teams/teams.ts'

/**
 * 30 MiB, or 31,457,280 bytes; a file of exactly this size still passes.
 */
const LARGEST = 30 * 2 ** 20
const LONGEST_NAME = 200

/** Uploaded books. People who may not read one don't even learn that it exists. */
const routes: Routes = (api) => {
  const reader = (c: ServiceContext) => readerOf(c.get('world'), userIdOf(c))

  /** Null unless the caller is in all of these teams */
  function teamsNamed(c: ServiceContext, ids: readonly unknown[]): number[] | null {
    // The set removes duplicates, so that the sizes can be compared: [3, 3, 5] asks for two teams,
    // and a caller who is only in team 3 gets null. An empty list gives an empty array, not null,
    // and so shares with no team.
    const wanted = new Set(ids.map(Number))
    const own = teamsOf(c.get('world'), userIdOf(c)).filter(({ id }) => wanted.has(id))
    return own.length === wanted.size ? own.map(({ id }) => id) : null
  }

  type Answer = (c: ServiceContext, upload: Upload) => Response | Promise<Response>
  const reading = (answer: Answer) => (c: ServiceContext) => {
    const upload = uploadFor(c.get('world'), reader(c), Number(c.req.param('id')))
    return upload ? answer(c, upload) : refuse(c, 'upload-not-found')
  }
  const owning = (answer: Answer) =>
    reading((c, upload) =>
      upload.ownerId === userIdOf(c) ? answer(c, upload) : refuse(c, 'upload-not-found'),
    )
  const agreed = (c: ServiceContext) => hasAgreed(c.get('world'), userIdOf(c), 'AI_DATA_PROCESSING')

  api.get('/library/uploads', (c) => {
    const all = readableUploads(c.get('world'), reader(c)).map((upload) =>
      recordOf(c.get('world'), upload, reader(c)),
    )
    return ok(c, { mine: all.filter(({ mine }) => mine), shared: all.filter(({ mine }) => !mine) })
  })

  api.post('/library/uploads', async (c) => {
    // With `all`, a field sent several times arrives as an array and one sent once as a single
    // value, which is why `teamIds` is wrapped and flattened below. Two files under `file` also
    // arrive as an array and are refused.
    const { file, title, author, teamIds = [] } = await c.req.parseBody({ all: true })
    if (!(file instanceof File)) return refuse(c, 'upload-failed')
    const format = formatOf(file.name)
    if (!format) return refuse(c, 'upload-format-unsupported')
    if (file.size > LARGEST) return refuse(c, 'upload-too-large')
    const teams = teamsNamed(c, [teamIds].flat())
    if (!teams) return refuse(c, 'not-team-member')
    // Without a title, the file name serves without its last ending: `my.book.epub` becomes
    // `my.book`.
    const sent = {
      ownerId: userIdOf(c),
      title: (trimmedText(title) || file.name.replace(/\.[^.]*$/, '')).slice(0, LONGEST_NAME),
      author: trimmedText(author).slice(0, LONGEST_NAME),
      fileName: file.name,
      teamIds: teams,
    }
    const upload = addUpload(c.get('world'), sent, format, new Uint8Array(await file.arrayBuffer()))
    return ok(c, { id: upload.id })
  })

  const one = '/library/uploads/:id{[0-9]+}'
  api.get(
    one,
    reading((c, upload) =>
      ok<UploadDetail>(c, {
        book: recordOf(c.get('world'), upload, reader(c)),
        chapters: upload.chapters.map(({ title, text, analysis }, index) => {
          // Only books with page images have scanned pages to count. A chapter with 12 of them
          // reports 0 characters and 12 pages; a chapter of plain text reports its length and 0
          // pages.
          const pageCount = upload.pages.length ? scannedPagesIn(text).length : 0
          return { index, title, chars: pageCount ? 0 : text.length, pageCount, analyzed: analysis !== null }
        }),
        progress: upload.progress.get(userIdOf(c)) ?? null,
        overview: upload.overview,
      }),
    ),
  )
  api.get(
    `${one}/chapter`,
    reading((c, upload) => {
      // A missing index becomes NaN and finds no chapter, just like one out of range.
      const chapter = upload.chapters[Number(c.req.query('index'))]
      if (!chapter) return refuse(c, 'chapter-not-found')
      // Pages without recognized text are left out: if a chapter has pages 4 to 6 and only 5 was
      // recognized, the list holds one entry.
      const pages = (upload.pages.length ? scannedPagesIn(chapter.text) : []).flatMap((page) => {
        const text = upload.recognized.get(page)
        return text ? [{ page, text }] : []
      })
      return ok(c, { text: chapter.text, analysis: chapter.analysis, pages })
    }),
  )

  const page = `${one}/pages/:page{[0-9]+}`
  api.get(
    page,
    reading((c, { pages }) => {
      // Pages count from 1 in the address and from 0 in the array. Page 0 looks up -1 and finds
      // nothing.
      const image = pages[Number(c.req.param('page')) - 1]
      if (!image) return refuse(c, 'page-not-found')
      // `nosniff` makes browsers keep to the declared image type instead of guessing one from the
      // bytes.
      return c.body(image, 200, { 'Content-Type': 'image/jpeg', 'X-Content-Type-Options': 'nosniff' })
    }),
  )
  api.post(
    `${page}/recognize`,
    owning((c, upload) => {
      if (!agreed(c)) return refuse(c, 'ai-consent-required')
      const number = Number(c.req.param('page'))
      // A book without page images has an upper bound of 0, so no page number passes.
      if (!isWholeNumber(number, 1, upload.pages.length)) return refuse(c, 'page-not-found')
      const text = recognize(upload, number)
      return text ? ok(c, { text }) : refuse(c, 'page-recognize-failed')
    }),
  )

  api.put(
    `${one}/teams`,
    owning(async (c, upload) => {
      const { teamIds } = await c.req.json<{ teamIds?: unknown }>()
      // An empty list is truthy and gets through, which withdraws the book from all teams. A body
      // without an array is refused like a team the caller isn't in.
      const teams = Array.isArray(teamIds) && teamsNamed(c, teamIds)
      if (!teams) return refuse(c, 'not-team-member')
      upload.teamIds = teams
      return ok(c)
    }),
  )
  api.post(
    `${one}/remove`,
    owning((c, upload) => {
      removeUpload(c.get('world'), upload)
      return ok(c)
    }),
  )
  api.post(
    `${one}/analyze`,
    owning((c, upload) => {
      if (!agreed(c)) return refuse(c, 'ai-consent-required')
      if (upload.status !== 'READY') return refuse(c, 'upload-not-ready')
      // The answer doesn't wait for the analysis, so it confirms the start and not the result.
      void analyze(upload)
      return ok(c)
    }),
  )

  /** Saves how far an uploaded book was read. For library books, `library.ts` does it. */
  api.post('/library/progress', async (c, next) => {
    // `uploadId` is split off so that it isn't saved with the progress. Hono keeps the parsed body
    // for the next handler.
    const { uploadId, ...progress } = await c.req.json<BookProgress & { uploadId?: unknown }>()
    if (uploadId === undefined) return next()
    const upload = uploadFor(c.get('world'), reader(c), Number(uploadId))
    if (!upload) return refuse(c, 'upload-not-found')
    // Read access is enough here, since progress is kept per reader.
    saveUploadProgress(c.get('world'), upload, userIdOf(c), progress)
    return ok(c)
  })
}

export default routes
