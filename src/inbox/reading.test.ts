/*
 * Runs the list of notices and its marking as read against a started service, with a second client
 * that changes data behind the page's back.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { toast as sonner } from 'vue-sonner'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import type { InjuryRecord } from '@/lib/api/injuries'
import type { AppNotification } from '@/lib/api/notifications'
import { markToastHostReady, toast } from '@/lib/toast'
import { useAllNotices, useMarkingRead } from './reading'

test('a press on a notice that has disappeared since the list was read only removes it from the list', async () => {
  const member = clientFor(await startService(), 'member')
  await signPageInAs('captain')
  markToastHostReady()
  const error = vi.spyOn(sonner, 'error')
  let notices: readonly AppNotification[] = []
  let reading!: ReturnType<typeof useMarkingRead>
  const setup = () => {
    // The render function reads `entries`, so it runs again on each change and copies the list to
    // `notices`, where the polls can see it.
    const { entries } = useAllNotices()
    reading = useMarkingRead()
    return () => void (notices = entries.value ?? [])
  }
  const page = mount({ setup })
  const ofInjury = () => notices.find((notice) => JSON.stringify(notice).includes('陈一鸣 右小腿'))
  await expect.poll(ofInjury).toMatchObject({ isRead: false })

  const { data: injuries } = await member<InjuryRecord[]>('GET', '/injuries')
  // Deleting the injury takes its notice away on the service, while the page's cached list still
  // holds it.
  await member('DELETE', `/injuries/${injuries[0]!.id}`)
  reading.markRead(ofInjury()!)
  await expect.poll(ofInjury).toBeUndefined()
  // This toast is a marker: an error from the press would stand before it in the calls.
  toast.error('later')
  await expect.poll(() => error.mock.calls.map(([text]) => text)).toEqual(['later'])
  page.unmount()
  await signPageOut()
})
