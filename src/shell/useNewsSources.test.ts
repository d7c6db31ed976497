/*
 * Checks when a mounted page is told to read training again, with the place changed by hand and
 * the clock partly faked.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick, shallowReactive } from 'vue'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { startService } from '../../tests/support/service.ts'
import type { OnScreen } from '@/inbox/arrivals'
import { onNews } from '@/lib/news'
import { useNewsSources } from './useNewsSources'

test('an open page is told to read training again at midnight, and when the view changes more than five minutes later', async () => {
  await startService()
  await signPageInAs('runner')
  // 15:59:50 UTC is ten seconds before midnight at UTC+8, so advancing by 30 seconds crosses it.
  // Timeouts stay real.
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: new Date('2027-01-13T15:59:50Z'),
  })
  const heard = vi.fn<() => void>()
  const place = shallowReactive<OnScreen>({ view: 'home', over: null })
  const setup = () => {
    useNewsSources(() => place)
    onNews('training', heard)
    return () => null
  }
  const page = mount({ setup })
  expect(heard).not.toHaveBeenCalled()
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => heard.mock.calls.length).toBe(1)

  // The news at midnight restarted the five minutes, so this change comes too early. Six more
  // minutes publish nothing by themselves; only the next change does.
  place.view = 'groups'
  await nextTick()
  vi.advanceTimersByTime(6 * 60_000)
  expect(heard).toHaveBeenCalledTimes(1)
  place.view = 'home'
  await nextTick()
  expect(heard).toHaveBeenCalledTimes(2)
  page.unmount()
  vi.useRealTimers()
  await signPageOut()
})
