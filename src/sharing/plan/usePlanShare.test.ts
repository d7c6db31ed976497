/*
 * Checks that closing a session's link to outsiders is remembered the next time it is shared. A
 * captain publishes a session and opens its sharing three times: to close the link, to find it
 * still closed and open it again, and to find it open. Each time, what the composable says is
 * compared with what a stranger is told.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainSet } from '@/lib/api/records'
import type { PlanShareEligibility } from '@/lib/api/shares'
import { shiftDateKey, todayKey } from '@/lib/time'
import { usePlanShare } from './usePlanShare'

test('a link that a manager has closed to people outside the team stays closed when it is shared again', async () => {
  const service = await startService()
  const [captain, stranger] = [clientFor(service, 'captain'), clientFor(service, 'stranger')]
  await signPageInAs('captain')
  // Dated tomorrow, because `usePlanShare` lets outsiders in only for sessions that aren't over.
  const { data: plan } = await captain<TrainSet>('POST', '/team/schedule/trainset', {
    teamId: 501,
    date: shiftDateKey(todayKey(), 1),
    engagedUsers: [],
    details: { activityType: 'RUN', name: '间歇' },
  })
  // Mounts a new component each time, so that only what is stored carries over. The token is set
  // once the link has been made.
  async function open() {
    let share!: ReturnType<typeof usePlanShare>
    const dialog = mount(
      defineComponent(() => {
        share = usePlanShare({ plan, source: 'team' })
        return () => h('p')
      }),
    )
    await expect.poll(() => share.token.value).not.toBe('')
    return { share, close: () => dialog.unmount() }
  }
  const letsIn = async (token: string) =>
    (await stranger<PlanShareEligibility>('GET', `/share-links/${token}/plan-eligibility`)).data.joinable

  const first = await open()
  const token = first.share.token.value
  expect([first.share.letsIn.value, await letsIn(token)]).toEqual([true, true])
  await first.share.letIn(false)
  first.close()

  const again = await open()
  // The token stays the same, so reopening the link would also affect copies sent earlier.
  expect(again.share.token.value).toBe(token)
  expect([again.share.letsIn.value, await letsIn(token)]).toEqual([false, false])
  await again.share.letIn(true)
  again.close()
  const { share, close } = await open()
  expect([share.letsIn.value, await letsIn(token)]).toEqual([true, true])
  close()
  await signPageOut()
})
