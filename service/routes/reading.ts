/*
 * Keeps a reader's marks in texts and answers requests to explain a passage. Marks are filed by
 * the caller's id and a `target`, the key of the text they are in. For an explanation, `onPassage`
 * checks consent, finds the passage in an upload or a library book, and hands it on with a
 * function that works out its target. The general explanation is then stored as a mark under that
 * target, while the personal one is only returned.
 */
import type { CitationKey, ReadingMark, UploadTextKind } from '../../src/lib/api/reading.ts'
import { knownValueOrNull, trimmedText } from '../../src/lib/checks.ts'
import { bookKeyOf, citationMarkTarget, libraryMarkTarget } from '../../src/library/book-key.ts'
import { hasAgreed } from '../consents.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { passageOfCitation } from '../coach/talk/cited-books.ts'
import { chapterRefOf } from '../coach/desk/passages.ts'
import { abilityFigures, abilitySituations, thresholdToday } from '../figures/ability.ts'
import { glanceAt } from '../figures/glance.ts'
import { nextHardFigures } from '../figures/plan.ts'
import { usualWeekFigures } from '../figures/weeks.ts'
import { paceText } from '../figures/words.ts'
import { bookTitled } from '../library/books.ts'
import {
  explanationOf,
  passageIn,
  personalExplanationOf,
  type Passage,
  type RunnerTraining,
} from '../library/explain.ts'
import { addMark, marksIn, removeMark } from '../library/marks.ts'
import { uploadAsBook, uploadFor } from '../library/own/uploads.ts'
import { uploadedTextKey } from '../library/thoughts/records.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { readerOf } from '../teams/reader.ts'

/**
 * A longer batch is cut without an error: of 310 targets, the first 300 are answered.
 */
const MAX_TARGETS = 300
const LONGEST_QUOTE = 2000

/**
 * Gathers the figures for a personal explanation from a single glance, so that they all describe
 * the same state. `ranEasy` comes from the usual weeks, `easyPace` from the runner's ability. The
 * next hard session's figures are spread in last and would win over an equal name.
 */
function trainingOf(c: ServiceContext): RunnerTraining {
  const glance = glanceAt(c.get('world'), userIdOf(c))
  const { easyPace: ranEasy, hard: hardRuns, weekKm, longKm } = usualWeekFigures(glance)
  return {
    easyPace: abilityFigures(glance).easyPace,
    ranEasy,
    runsTooFast: abilitySituations.easyTooFast(glance),
    thresholdPace: paceText(thresholdToday(glance)),
    weekKm,
    longKm,
    hardRuns,
    ...nextHardFigures(glance),
  }
}

/** Private marks in books, and the coach's explanations of passages */
const routes: Routes = (api) => {
  // Adds the target to each mark, because a batch is answered as one flat list in which nothing
  // else tells the texts apart.
  const marksOf = (c: ServiceContext, target: string) =>
    marksIn(c.get('world'), userIdOf(c), target).map((mark) => ({ ...mark, target }))

  api.get('/reading/marks', (c) => ok(c, marksOf(c, c.req.query('target') ?? '')))
  api.post('/reading/marks/batch', async (c) => {
    const { targets = [] } = await c.req.json<{ targets?: string[] }>()
    return ok(
      c,
      targets.slice(0, MAX_TARGETS).flatMap((target) => marksOf(c, target)),
    )
  })

  // Gives null for an unknown kind, a missing target or quote, or a quote that is too long. The
  // quote is measured after `trimmedText`; 2000 characters still pass, 2001 don't.
  const markSent = async (c: ServiceContext) => {
    const sent = await c.req.json()
    const kind = knownValueOrNull(['HIGHLIGHT', 'BOLD', 'EXPLAIN'] as const, sent.kind)
    const [target, quote] = [trimmedText(sent.target), trimmedText(sent.quote)]
    return kind && target && quote && quote.length <= LONGEST_QUOTE ? { target, mark: { kind, quote } } : null
  }
  const onMark =
    (change: (c: ServiceContext, target: string, mark: ReadingMark) => unknown) =>
    async (c: ServiceContext) => {
      const sent = await markSent(c)
      // A change without a result is answered as null. Sending an EXPLAIN mark to be added gives
      // false instead of a refusal, as the `&&` in that route stops before `addMark`.
      return sent ? ok(c, change(c, sent.target, sent.mark) ?? null) : refuse(c, 'reading-mark-invalid')
    }
  api.post(
    '/reading/marks',
    // Only the coach adds explanations.
    onMark(
      (c, target, mark) => mark.kind !== 'EXPLAIN' && addMark(c.get('world'), userIdOf(c), target, mark),
    ),
  )
  api.post(
    '/reading/marks/remove',
    onMark((c, target, mark) => removeMark(c.get('world'), userIdOf(c), target, mark)),
  )

  // ---- The coach explains a passage ----

  /** A passage of a library book, of an uploaded one, or of what the coach quoted */
  type Sent = Partial<CitationKey> & {
    book?: unknown
    uploadId?: unknown
    part?: UploadTextKind
    chapter?: number | null
    quote?: unknown
  }

  interface Read {
    passage: Passage | null
    /** The key under which marks in this text are stored */
    target: () => string | Promise<string>
  }

  function readInUpload(c: ServiceContext, { uploadId, part = 'text', chapter, quote }: Sent): Read | null {
    const upload = uploadFor(c.get('world'), readerOf(c.get('world'), userIdOf(c)), Number(uploadId))
    if (!upload) return null
    // An overview isn't divided into chapters, so its place is null. The other parts start at
    // chapter 0 if none is named.
    const place = part === 'overview' ? null : (chapter ?? 0)
    // An overview goes with the text's book here, but its marks are filed under 'overview'. Marks
    // in the text itself are filed under 'original'.
    const book = uploadAsBook(upload, part === 'analysis' ? 'analysis' : 'text')
    return {
      passage: passageIn(book, place, trimmedText(quote)),
      target: () => uploadedTextKey(upload.id, part === 'text' ? 'original' : part, place),
    }
  }

  function readIn(c: ServiceContext, { book: title, chapter = null, quote, ...citation }: Sent): Read | null {
    // A citation that is found outranks the title and chapter sent with it; one that isn't found
    // falls back to them.
    const cited = citation.cite ? passageOfCitation(c.get('world'), userIdOf(c), citation) : null
    const book = bookTitled(cited?.title ?? trimmedText(title))
    if (!book) return null
    // Citations count chapters from 1, places from 0: cited chapter 3 is place 2.
    const place = cited ? cited.chapter - 1 : chapter
    return {
      passage: passageIn(book, place, trimmedText(quote)),
      // Worked out only when called, since the personal explanation stores nothing and needs no
      // key.
      target: async () =>
        cited
          ? citationMarkTarget(chapterRefOf(cited))
          : libraryMarkTarget(await bookKeyOf(book.title), place),
    }
  }

  const onPassage =
    (answer: (c: ServiceContext, passage: Passage, target: Read['target']) => Promise<Response> | Response) =>
    async (c: ServiceContext) => {
      const sent = await c.req.json<Sent>()
      // Comes before the lookup, so without consent the answer doesn't reveal whether the passage
      // exists.
      if (!hasAgreed(c.get('world'), userIdOf(c), 'AI_DATA_PROCESSING'))
        return refuse(c, 'ai-consent-required')
      const read = sent.uploadId === undefined ? readIn(c, sent) : readInUpload(c, sent)
      return read?.passage ? answer(c, read.passage, read.target) : refuse(c, 'reading-passage-not-found')
    }
  api.post(
    '/reading/explain',
    onPassage(async (c, passage, target) => {
      const mark = { kind: 'EXPLAIN' as const, quote: passage.quote, note: explanationOf(passage) }
      return ok(c, addMark(c.get('world'), userIdOf(c), await target(), mark))
    }),
  )
  api.post(
    '/reading/personal-explain',
    onPassage((c, passage) => ok(c, personalExplanationOf(passage, trainingOf(c)))),
  )
}

export default routes
