/*
 * Checks that `TeamLevel` goes back to the earlier level when the service refuses a change. The
 * service is told to refuse the request for team 501, then the button for another level is
 * clicked.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../../tests/support/client.ts'
import { clientFor } from '../../../../tests/support/people.ts'
import { startService } from '../../../../tests/support/service.ts'
import type { TeamSharing } from '@/lib/api/preferences'
import TeamLevel from './TeamLevel.vue'

test('a visibility that the service refuses doesn’t stay chosen', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const team: TeamSharing = { teamId: 501, teamName: '江湾跑团', level: 'FULL' }
  const page = mount(TeamLevel, { props: { team } })
  const chosen = () => page.get('[aria-pressed=true]').text()
  await runner('POST', '/sample/refuse', {
    path: '/user/team-sharing/501',
    method: 'PUT',
    msg: 'internal-error',
  })
  await page
    .findAll('button')
    .find((button) => button.text() === '不可见')!
    .trigger('click')
  // The choice shows at once, before the service has answered; the refusal then brings back
  // `FULL`, labelled 全部可见.
  expect(chosen()).toBe('不可见')
  await expect.poll(chosen).toBe('全部可见')
  page.unmount()
  await signPageOut()
})
