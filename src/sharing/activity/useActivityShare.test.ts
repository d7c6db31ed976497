/*
 * Checks that `useActivityShare` still sends the last changes when its component unmounts. The
 * test shares a run, shows a name and a caption, removes both and unmounts at once. It reads the
 * result through the share link, as a visitor would get it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData } from '@/lib/api/records'
import type { ActivityShareSnapshot } from '@/lib/api/shares'
import { shiftDateKey, todayKey } from '@/lib/time'
import { useActivityShare } from './useActivityShare'

test('what the runner removes just before the dialog closes disappears from the link, too', async () => {
  const runner = clientFor(await startService(), 'runner')
  const userId = await signPageInAs('runner')
  const days = `dateFrom=${shiftDateKey(todayKey(), -14)}&dateTo=${todayKey()}`
  const { data } = await runner<ScheduleData>('GET', `/schedule/query?${days}&userId=${userId}`)
  // A run with a route, from the last two weeks.
  const run = data.trainResults.find(({ summary }) => summary?.routePolyline)!
  const link = await runner<{ shareToken: string }>('POST', `/shares/activity/${run.trainResult.id}`, {})
  async function shown() {
    const path = `/share-links/${link.data.shareToken}`
    const { snapshot } = (await runner<{ snapshot: ActivityShareSnapshot }>('GET', path)).data
    return [Boolean(snapshot.ownerName), snapshot.caption ?? '']
  }

  let share!: ReturnType<typeof useActivityShare>
  const dialog = mount(
    defineComponent(() => {
      share = useActivityShare(run)
      return () => h('p')
    }),
  )
  share.choices.showName = true
  share.words.values.caption = '和老王'
  await expect.poll(shown).toEqual([true, '和老王'])
  // Waits until nothing is being sent, so that the removal below needs a request of its own.
  await expect.poll(() => share.isSyncing.value).toBe(false)

  share.choices.showName = false
  share.words.values.caption = ''
  // Unmounted in the same tick as the changes, before the watcher's timer could send them. Only
  // the sync on disposal can update the link.
  dialog.unmount()
  await expect.poll(shown).toEqual([false, ''])
  await signPageOut()
})
