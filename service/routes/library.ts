/*
 * Serves the library's books, chapters and topics, and records what the caller does with them.
 * Handlers look up a book by its title, refuse if the library doesn't have it, and leave the work
 * to the library's modules. `caller` supplies the world and user id that those functions take
 * first. The lists for training and for citations join library data with team recommendations or
 * with uploads.
 */
import type { BookProgress } from '../../src/lib/api/library.ts'
import { bookQuestionsOf, citationCounts, passageOfCitation } from '../coach/talk/cited-books.ts'
import { glanceAt } from '../figures/glance.ts'
import { readingsFor } from '../figures/readings.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { books, bookTitled, hotTopics, matchingChapters, termForPhrase, topicCard } from '../library/books.ts'
import { answerCrowdTag, crowdTagAt } from '../library/crowd.ts'
import {
  countBookReaders,
  detailFor,
  isInLibrary,
  saveProgress,
  setOnShelf,
  summaryFor,
  trainingShelf,
  voteOnBook,
} from '../library/shelf.ts'
import { uploadsOnShelf } from '../library/own/uploads.ts'
import { recommendationItems, recommendationsFor } from '../library/recommendations/recommended.ts'
import { countThoughtsByBook } from '../library/thoughts/thoughts.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { readerOf } from '../teams/reader.ts'
import { teammatesOf } from '../teams/teams.ts'

/** Books, chapters, topics, and the runner's own shelf */
const routes: Routes = (api) => {
  // `as const` makes this a tuple, so that it can be spread into functions with a fixed number of
  // parameters.
  const caller = (c: ServiceContext) => [c.get('world'), userIdOf(c)] as const

  api.get('/library', (c) => {
    const text = c.req.query('q')?.trim() ?? ''
    const isMine = c.req.query('mine') === 'true'
    const [world, userId] = caller(c)
    // Teammates and thought counts are the same for the whole list, so they are fetched once,
    // before the loop over the books.
    const teammates = teammatesOf(world, userId)
    const discussed = countThoughtsByBook(world, userId)
    const found = books.flatMap((book) => {
      // An empty array is truthy and keeps the book, so without a search text all books are
      // listed. With one, a falsy result from `matchingChapters` drops the book.
      const matchedChapters = text ? matchingChapters(book, text) : []
      const teammatesReading = countBookReaders(world, teammates, book.title)
      return matchedChapters
        ? [
            {
              ...summaryFor(world, userId, book),
              matchedChapters,
              teammatesReading,
              discussionCount: discussed.get(book) ?? 0,
            },
          ]
        : []
    })
    // A book that was started counts as the runner's even if it isn't on the shelf: 40 percent
    // read and not added is listed, 0 percent and not added isn't. `total` counts what is left
    // after this filter.
    const listed = isMine ? found.filter(({ added, percent }) => added || percent) : found
    return ok(c, { books: listed, total: listed.length })
  })

  api.get('/library/book', (c) => {
    const book = bookTitled(c.req.query('title') ?? '')
    return book ? ok(c, detailFor(...caller(c), book)) : refuse(c, 'library-book-not-found')
  })

  api.get('/library/chapter', (c) => {
    // An unknown title, a missing index and an index out of range all end as undefined and get the
    // same refusal.
    const chapter = bookTitled(c.req.query('title') ?? '')?.chapters[Number(c.req.query('index'))]
    return chapter ? ok(c, { analysis: chapter.text }) : refuse(c, 'library-chapter-not-found')
  })

  api.get('/library/book/asks', (c) => ok(c, bookQuestionsOf(...caller(c), c.req.query('title') ?? '')))

  // Registers two routes that differ only in the value of `isOn`: the plain path adds a book, and
  // `/remove` takes it off.
  for (const isOn of [true, false]) {
    api.post(`/library/shelf${isOn ? '' : '/remove'}`, async (c) => {
      const { title } = await c.req.json<{ title?: unknown }>()
      if (!isInLibrary(title)) return refuse(c, 'library-book-not-found')
      setOnShelf(...caller(c), title, isOn)
      return ok(c, { title, added: isOn })
    })
  }

  api.post('/library/progress', async (c) => {
    // The title only names the book; the remaining fields are what gets saved.
    const { title, ...progress } = await c.req.json<BookProgress & { title?: unknown }>()
    if (!isInLibrary(title)) return refuse(c, 'library-book-not-found')
    saveProgress(...caller(c), title, progress)
    return ok(c)
  })

  api.post('/library/vote', async (c) => {
    const { title, chapter, vote: value } = await c.req.json()
    // `includes` compares strictly, so the text "1" is refused while the numbers 1, 0 and -1 pass.
    if (!isInLibrary(title) || ![1, 0, -1].includes(value)) return refuse(c, 'library-book-not-found')
    voteOnBook(...caller(c), title, chapter ?? null, value)
    return ok(c, { rewriting: false })
  })

  api.get('/library/for-my-training', (c) => {
    const readings = readingsFor(glanceAt(...caller(c)))
    const heard = recommendationItems(
      c.get('world'),
      recommendationsFor(c.get('world'), readerOf(...caller(c))),
    )
    const picks = readings.picks.map((pick) => {
      // A pick may lack a chapter, and undefined doesn't equal null, so it is turned into null
      // before it is compared with the recommendation's chapter. `find` attaches the first match
      // only, even if several teams recommend the same thing.
      const teamRecommend = heard.find(
        ({ bookTitle, chapter }) => bookTitle === pick.title && chapter === (pick.chapter ?? null),
      )
      return teamRecommend ? { ...pick, teamRecommend } : pick
    })
    // `picks` comes after the spread, so that it replaces the plain picks in `readings`.
    return ok(c, { ...readings, picks })
  })

  api.get('/library/topics', (c) => ok(c, hotTopics))
  api.get('/library/topic', (c) => {
    const card = topicCard(c.req.query('key') ?? '')
    return card ? ok(c, card) : refuse(c, 'library-topic-not-found')
  })
  api.get('/library/crowd/term', (c) => {
    const phrase = c.req.query('q')?.trim() ?? ''
    const term = termForPhrase(phrase)
    // A term that names no topic stands as its own, by its key. An unknown phrase is answered with
    // null, not refused.
    return ok(c, term ? { phrase, topicKey: term.topic ?? term.key, topicName: term.name } : null)
  })
  api.post('/library/crowd/term', async (c) => {
    const { yes } = await c.req.json<{ yes?: boolean }>()
    return ok(c, { learned: yes === true })
  })

  api.get('/library/crowd/tag', (c) => {
    const book = bookTitled(c.req.query('title') ?? '')
    const chapter = c.req.query('chapter')
    // The chapter is still text here, and "0" is truthy, so the first chapter isn't mistaken for a
    // missing one. A missing or empty parameter becomes null.
    return ok(c, book ? crowdTagAt(...caller(c), book, chapter ? Number(chapter) : null) : null)
  })
  api.post('/library/crowd/tag', async (c) => {
    const { title, chapter, ...sent } = await c.req.json<Record<string, unknown>>()
    // `isInLibrary` goes first because the title may be anything the client sent, and `bookTitled`
    // looks up by text.
    const book = isInLibrary(title) && bookTitled(title)
    if (!book) return refuse(c, 'library-book-not-found')
    // Only a JSON number counts as a chapter; the text "2" is treated like no chapter at all. A
    // string that comes back is an error code.
    const answered = answerCrowdTag(...caller(c), book, typeof chapter === 'number' ? chapter : null, sent)
    return typeof answered === 'string' ? refuse(c, answered) : ok(c, answered)
  })

  api.post('/langchain/citation-shelf/digest', async (c) => {
    // The digest is the text of the passage found for the citation; if none is found, the request
    // is refused.
    const passage = passageOfCitation(...caller(c), await c.req.json())
    return passage ? ok(c, { digest: passage.text }) : refuse(c, 'quoted-source-not-found')
  })
  api.get('/langchain/citation-shelf', (c) =>
    ok(c, {
      books: [
        ...trainingShelf(...caller(c), citationCounts(...caller(c))),
        ...uploadsOnShelf(c.get('world'), readerOf(...caller(c))),
      ],
    }),
  )
}

export default routes
