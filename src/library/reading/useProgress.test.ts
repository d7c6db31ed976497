import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { callsOf } from '../../../tests/support/people.ts'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { libraryApi, type LibraryBookDetail } from '@/lib/api/library'
import { readerBookOf } from './book'
import { useProgress } from './useProgress'

afterEach(async () => {
  vi.restoreAllMocks()
  await signOutPage()
})

const TITLE = '停下来那几周'

test('a place whose sending failed goes again, though the runner has read no further', async () => {
  const runner = callsOf(await startService(), 'runner')
  await signInPage('runner')
  const book = await readerBookOf((await libraryApi.book(TITLE)).data!)
  const shown = document.createElement('div')
  shown.innerHTML = '<section data-part="2"></section>'
  let follow = () => {}
  const page = mount({
    setup() {
      ;({ follow } = useProgress(book, ref(shown), null))
      return () => null
    },
  })
  const stored = async () =>
    (await runner<LibraryBookDetail>('GET', `/library/book?title=${encodeURIComponent(TITLE)}`)).data.progress

  await runner('POST', '/sample/refuse', { path: '/library/progress', msg: 'service-busy', times: 1 })
  follow()
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const leaveForAnotherApp = () => document.dispatchEvent(new Event('visibilitychange'))
  leaveForAnotherApp()
  expect(await stored()).toBeNull()
  await expect
    .poll(() => {
      leaveForAnotherApp()
      return stored()
    })
    .toMatchObject({ chapter: 2 })
  page.unmount()
})
