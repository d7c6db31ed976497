/*
 * Tests the library through its API: search, what each runner keeps for themselves, the sources of
 * topics, and the readings suggested for a runner's training. Each test starts its own service, so
 * shelves and marks saved in one don't show up in another. The titles and search words are those
 * of the real book data, so a change to the books can break these tests.
 */
import { expect, test } from 'vitest'
import type {
  LibraryBookDetail,
  LibraryBookSummary,
  LibraryHotTopic,
  LibraryTopicCard,
  TrainingReadings,
} from '../../src/lib/api/library.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'

test('a book is found by the title of a chapter, and each runner has their own shelf, reading position and marks', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  const friend = clientFor(service, 'friend')
  // Reduces each book found to its title and the chapters that matched, so that `toEqual` also
  // notices a book too many.
  const listed = async (text: string) => {
    const { data } = await runner<{ books: LibraryBookSummary[] }>('GET', `/library?q=${text}`)
    return data.books.map(({ title, matchedChapters }) => [title, matchedChapters])
  }
  // The search text is only the beginning of the chapter's title, which is enough for a match.
  expect(await listed('停了以后')).toEqual([['先跑慢', ['停了以后掉多少']]])
  expect(await listed('划船')).toEqual([])

  const title = '口袋里的胶'
  // The position is sent as 41.6 percent, but comes back below as 42, a whole number.
  await runner('POST', '/library/progress', { title, chapter: 2, anchor: '4', percent: 41.6 })
  await runner('POST', '/library/shelf', { title })
  const bookOf = async (who: typeof runner) =>
    (await who<LibraryBookDetail>('GET', `/library/book?title=${title}`)).data
  expect(await bookOf(runner)).toMatchObject({
    added: true,
    progress: { chapter: 2, anchor: '4', percent: 42 },
  })
  // The friend asks the same service for the same book, so null shows that the shelf and the
  // position belong to one runner.
  expect(await bookOf(friend)).toMatchObject({ added: null, progress: null })

  const mark = { target: 'library:k:0', kind: 'BOLD', quote: '一小时以内' }
  await runner('POST', '/reading/marks', mark)
  // Sent twice on purpose: the list below must contain the mark only once.
  await runner('POST', '/reading/marks', mark)
  expect((await runner('POST', '/reading/marks/batch', { targets: [mark.target] })).data).toEqual([mark])
  expect((await friend('GET', `/reading/marks?target=${mark.target}`)).data).toEqual([])
})

test('every topic leads to chapters that exist', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  const { data: topics } = await call<LibraryHotTopic[]>('GET', '/library/topics')
  expect(topics).toHaveLength(8)
  for (const { key } of topics) {
    const { sources } = (await call<LibraryTopicCard>('GET', `/library/topic?key=${key}`)).data
    // `chapter` counts from 0, as does the `index` that the chapter's route expects, so it is
    // passed on unchanged.
    for (const { title, chapter } of sources) {
      const { data } = await call<{ analysis: string }>(
        'GET',
        `/library/chapter?title=${title}&index=${chapter}`,
      )
      expect(data.analysis.length).toBeGreaterThan(300)
    }
  }
})

test('the first reading suggested to an injured runner is about their injury, and a newcomer gets a suggestion, too', async () => {
  const service = await startOwnService()
  const readingsOf = async (name: 'runner' | 'newcomer') =>
    (await clientFor(service, name)<TrainingReadings>('GET', '/library/for-my-training')).data
  const { picks, fallback, contextTags } = await readingsOf('runner')
  expect(fallback).toBe(false)
  // Only the first pick is checked for the injured right knee (右膝); the others may be about
  // anything.
  expect(picks[0]).toMatchObject({ title: '停下来那几周', reason: expect.stringContaining('右膝') })
  expect(contextTags).toHaveLength(picks.length)
  // `toMatchObject` compares the length of arrays, too, so the newcomer must get exactly one pick.
  expect(await readingsOf('newcomer')).toMatchObject({ fallback: true, picks: [{ title: '先跑慢' }] })
})

test('a search for 乳酸阈 finds the chapter that explains it, although its title only says 阈值', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  const { data } = await call<{ books: LibraryBookSummary[] }>('GET', '/library?q=乳酸阈')
  // The title doesn't contain the search text. The match comes from `termForPhrase`, which finds a
  // term by the words beginners use and so leads to the chapters that explain it.
  expect(data.books).toMatchObject([{ title: '组与组之间', matchedChapters: ['阈值是一条什么线'] }])
})
