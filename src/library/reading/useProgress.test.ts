/*
 * Pretends that a book's second chapter is on the page, lets `useProgress` save by unmounting or
 * by hiding the document, and then reads the book again to see which position it opens at. The spy
 * on `saveProgress` still lets the call through; its results are the promises to wait for before
 * checking.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { libraryApi, type LibraryBookDetail } from '@/lib/api/library'
import type { BookLanding } from '@/lib/navigation'
import { readerBookOf, type ReaderBook } from './book'
import { withUnsentProgress } from './unsent-progress'
import { useProgress } from './useProgress'

afterEach(async () => {
  vi.restoreAllMocks()
  await signPageOut()
})

const TITLE = '停下来那几周'

const loadBook = async () => readerBookOf((await libraryApi.book(TITLE)).data!)

/** A page on which the book's second chapter is being read */
function readSecondChapter(book: ReaderBook, landing: BookLanding | null = null) {
  // Never attached to the document, so it has no height and no paragraphs: the position is the
  // very beginning of part 2, without an anchor.
  const shown = document.createElement('div')
  shown.innerHTML = '<section data-part="2"></section>'
  let follow = () => {}
  const page = mount({
    setup() {
      ;({ follow } = useProgress(book, ref(shown), landing))
      return () => null
    },
  })
  // This only starts the delay before saving. Unmounting saves at once, so the tests needn't wait
  // for it.
  follow()
  return page
}

test('a book whose reading position couldn’t be saved still reopens there, unless it was read on another device later', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const reopen = async () => withUnsentProgress(await loadBook()).progress
  await runner('POST', '/sample/refuse', { path: '/library/progress', status: 503 })
  const save = vi.spyOn(libraryApi, 'saveProgress')
  readSecondChapter(await loadBook()).unmount()
  // Settled rather than resolved, since the refused save may reject.
  await Promise.allSettled(save.mock.results.map(({ value }) => value))
  // The service has nothing; the position in the next line comes from the unsent record.
  expect((await loadBook()).progress).toBeNull()
  expect(await reopen()).toMatchObject({ chapter: 2 })

  await runner('POST', '/sample/behave')
  // Sent directly, as another device would, and later than the unsent position in chapter 2, so it
  // has to win.
  await runner('POST', '/library/progress', { title: TITLE, chapter: 4, anchor: null, percent: 90 })
  expect(await reopen()).toMatchObject({ chapter: 4 })
})

// The page shows the beginning of chapter 2 in each case. A landing in chapter 4 makes that
// another chapter, so it counts as reading. With a landing in chapter 2, the saved position must
// be in that chapter and further back: 5 percent is passed, 80 is not, and a quote rules it out.
test.each<[what: string, landing: BookLanding, saved: [chapter: number, percent: number], isMoved: boolean]>([
  ['stays while the runner only looks into another chapter', { part: 2 }, [4, 90], false],
  ['moves once they read on from there', { part: 4 }, [4, 90], true],
  ['moves if they read on where they had stopped', { part: 2 }, [2, 5], true],
  ['stays if they look at an earlier passage of that chapter', { part: 2 }, [2, 80], false],
  ['stays if they look up a quote further on', { part: 2, quote: '慢跑' }, [2, 5], false],
])('the saved position in a book %s', async (_, landing, [chapter, percent], isMoved) => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  await runner('POST', '/library/progress', { title: TITLE, chapter, anchor: null, percent })
  const book = await loadBook()
  const save = vi.spyOn(libraryApi, 'saveProgress')
  readSecondChapter(book, landing).unmount()
  await Promise.allSettled(save.mock.results.map(({ value }) => value))
  const { progress } = await loadBook()
  // The percent tells whether it moved, because in some cases the saved chapter is 2 already.
  expect([progress!.chapter, progress!.percent !== percent]).toEqual([isMoved ? 2 : chapter, isMoved])
})

test('a reading position that couldn’t be saved is sent again, even if the runner has read no further', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const book = await loadBook()
  const stored = async () =>
    (await runner<LibraryBookDetail>('GET', `/library/book?title=${encodeURIComponent(TITLE)}`)).data.progress

  await runner('POST', '/sample/refuse', { path: '/library/progress', msg: 'service-busy', times: 1 })
  const page = readSecondChapter(book)
  // The listener saves only while the document is hidden.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const leaveForAnotherApp = () => document.dispatchEvent(new Event('visibilitychange'))
  leaveForAnotherApp()
  expect(await stored()).toBeNull()
  await expect
    .poll(() => {
      // Until the refusal has come back, the same position counts as sent and is skipped, so the
      // event is repeated with each poll.
      leaveForAnotherApp()
      return stored()
    })
    .toMatchObject({ chapter: 2 })
  page.unmount()
})
