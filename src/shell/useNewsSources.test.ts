import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { signInPage, signOutPage } from '../../tests/support/client.ts'
import { startService } from '../../tests/support/service.ts'
import { onNews } from '@/lib/news'
import { useNewsSources } from './useNewsSources'

test('a page that is open over midnight reads anew, though nobody touches it', async () => {
  await startService()
  await signInPage('runner')
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: new Date('2027-01-13T15:59:50Z'),
  })
  const heard = vi.fn<() => void>()
  const setup = () => {
    useNewsSources(() => ({ view: 'home', over: null }) as never)
    onNews('training', heard)
    return () => null
  }
  const page = mount({ setup }, { global: { plugins: [createPinia()] } })
  expect(heard).not.toHaveBeenCalled()
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => heard.mock.calls.length).toBe(1)
  page.unmount()
  vi.useRealTimers()
  await signOutPage()
})
