/*
 * Lets two managers create an invite code for the same team, one through the panel and one
 * directly through the service, and checks that the first code survives.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { formatInviteCode } from '@/training/teams/invite-codes'
import TeamInviteCodePanel from './TeamInviteCodePanel.vue'

afterEach(signPageOut)

test('a code that another manager has made and sent meanwhile is shown, not replaced', async () => {
  const captain = clientFor(await startService(), 'captain')
  await signPageInAs('admin')
  const panel = mount(TeamInviteCodePanel, {
    props: { teamId: 501, teamName: '江湾跑团' },
  })
  // Waits until the panel offers to create a code. Otherwise it might load the captain's code at
  // once, and the click would test nothing.
  await expect.poll(() => panel.text()).toContain('生成邀请码')
  const { data: sent } = await captain<{ code: string }>('POST', '/team/501/invite-code')

  await panel.get('button').trigger('click')
  await expect.poll(() => panel.text()).toContain(formatInviteCode(sent.code))
  // The service is asked as well, since the panel's text alone doesn't prove what is stored.
  expect((await captain('GET', '/team/501/invite-code')).data).toMatchObject({ code: sent.code })
})
