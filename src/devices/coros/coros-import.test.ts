/*
 * Checks the COROS readiness flag in mounted components against a running sample service, and the
 * texts for the results of sending. The first test takes the views through several states in
 * sequence, so each step relies on the one before it.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { queryClient } from '@/lib/requests/read'
import { invalidateBinding } from '../binding-reads'
import { corosSendResultText, loadCorosOAuthReady } from './coros-import'

const Reader = defineComponent(() => {
  const isReady = loadCorosOAuthReady()
  return () => (isReady.value ? 'ready' : 'not ready')
})

test('only a runner who has authorised COROS can send training to the watch, and all views notice a change', async () => {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const views = [mount(Reader), mount(Reader)]
  const become = (text: string) => expect.poll(() => views.map((view) => view.text())).toEqual([text, text])
  await become('ready')

  // Connected, but by password: the flag must turn false although `connected` is true.
  const data = { connected: true, authMode: 'PASSWORD' }
  // The prepared answer serves one request, so the second invalidation reads the account's own
  // state and the views are ready again.
  await call('POST', '/sample/refuse', {
    path: '/coros/session',
    status: 200,
    times: 1,
    body: { code: 200, data },
  })
  await invalidateBinding('coros')
  await become('not ready')
  await invalidateBinding('coros')
  await become('ready')

  await signPageInAs('veteran')
  await become('not ready')
  // The flag is also false before an answer arrives, so the check is repeated once no request is
  // running.
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  await become('not ready')
})

test.each([
  [{ alreadyThere: true, onCalendar: false }, true, '高驰日历已有该课，未重复发送'],
  [{ alreadyThere: false, onCalendar: false }, false, '高驰已接收，但日历暂未查到，可重试'],
  [{ alreadyThere: false }, true, '已发到高驰训练日历'],
])('after sending a session, the result %o counts as success: %s', (result, landed, text) => {
  expect(corosSendResultText(result)).toEqual({ landed, text })
})
