/*
 * Runs `useArrivals` in a mounted component against a test service, next to the reads whose lists
 * it should refresh. The tests change data through separate clients, so the page can learn of it
 * only by looking again. They fake the interval timers before mounting and then advance them by 30
 * seconds, which is how often `useArrivals` looks for new notices.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import type { InjuryRecord } from '@/lib/api/injuries'
import type { AppNotification } from '@/lib/api/notifications'
import { onNews } from '@/lib/news'
import { useArrivals } from './arrivals'
import { useAllNotices, useUnreadCount } from './reading'

test('a notice that arrives while another one is read is noticed, although their number stays the same', async () => {
  const service = await startService()
  await signPageInAs('runner')
  // Has to come before mounting, so that the interval is started on the fake clock. Timeouts and
  // dates stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const runner = clientFor(service, 'runner')
  const notify = async (text: string) => {
    const notice = {
      person: 'runner',
      type: 'TEAM_PLAN_CHANGED',
      title: text,
      content: { teamId: 501, text },
    }
    await runner('POST', '/sample/notify', notice)
  }
  await notify('已加入团队训练')

  const heard = vi.fn<() => void>()
  let notices: readonly AppNotification[] | undefined
  let unread: number | undefined
  const setup = () => {
    useArrivals(() => ({ view: 'home', over: null }))
    onNews('training', heard)
    const [all, count] = [useAllNotices(), useUnreadCount()]
    // Reading the values inside the render function makes the component render again when they
    // change, which copies the latest ones into the test's variables. Nothing is drawn.
    return () => void ([notices, unread] = [all.entries.value, count.data.value])
  }
  const page = mount({ setup })
  const noticeWith = (title: string) => notices?.find((notice) => notice.title === title)
  await expect.poll(() => noticeWith('已加入团队训练')).toBeDefined()
  await expect.poll(() => unread).toBeGreaterThan(0)
  // Reading one notice takes 1 from this count and the next notice adds 1, so a watcher of the
  // count alone may see no change.
  const before = unread
  await runner('POST', `/notification/${noticeWith('已加入团队训练')!.id}/read`)
  await notify('训练取消')
  vi.advanceTimersByTime(30_000)
  // Exactly one call: the first page that `useArrivals` gets only sets its starting point and
  // publishes no news.
  await expect.poll(() => heard.mock.calls.length).toBe(1)
  await expect.poll(() => noticeWith('训练取消')).toBeDefined()
  expect(unread).toBe(before)
  page.unmount()
  vi.useRealTimers()
  await signPageOut()
})

test('a notice about an injury leaves the open list when the injury is deleted, also if it was read before', async () => {
  const service = await startService()
  const member = clientFor(service, 'member')
  const { data: injuries } = await member<InjuryRecord[]>('GET', '/injuries')
  // With everything read beforehand, the deletion doesn't lower the unread count. Only the missing
  // id in the newest notices can tell the page to load its list again.
  await clientFor(service, 'captain')('POST', '/notification/read-all')
  await signPageInAs('captain')
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let shown = ''
  const setup = () => {
    useArrivals(() => ({ view: 'home', over: null }))
    const { entries } = useAllNotices()
    return () => void (shown = JSON.stringify(entries.value))
  }
  const page = mount({ setup })
  await expect.poll(() => shown).toContain('陈一鸣 右小腿')
  await member('DELETE', `/injuries/${injuries[0]!.id}`)
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => shown).not.toContain('陈一鸣 右小腿')
  // Another entry must remain, as an emptied list would pass the check above, too.
  expect(shown).toContain('魏来')
  page.unmount()
  vi.useRealTimers()
  await signPageOut()
})
