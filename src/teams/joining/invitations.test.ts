/*
 * Mounts the list of invitations against a started service, where one person is invited by two
 * teams, and checks that answering one invitation neither blocks nor repeats the other.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { OwnTeam } from '@/lib/api/team'
import TeamInvitations from '../directory/TeamInvitations.vue'

afterEach(signPageOut)

test('two invitations that are accepted at the same time are both sent, each once', async () => {
  const service = await startService()
  for (const [person, teamId] of [
    ['captain', 501],
    ['friend', 502],
  ] as const)
    await clientFor(service, person)('POST', `/team/${teamId}/invitations`, {
      content: [{ invitee: sampleId.stranger }],
    })
  const stranger = clientFor(service, 'stranger')
  await signPageInAs('stranger')
  const page = mount(TeamInvitations)
  const buttons = () => page.findAll('button').filter((button) => button.text() === '接受')
  await expect.poll(() => buttons().length).toBe(2)
  // Holds the answers back for 300 ms, so that the later clicks come while the first requests are
  // still under way.
  await stranger('POST', '/sample/delay', { path: '/team/invitation/*', ms: 300 })
  // Both lists are collected before the first click, so the order is first, second, first, second:
  // each button is pressed twice.
  for (const button of [...buttons(), ...buttons()]) await button.trigger('click')
  // Sorted because the two answers may finish in either order.
  await expect.poll(() => page.emitted('accepted')?.flat().sort()).toEqual([501, 502])
  const { data } = await stranger<OwnTeam[]>('GET', `/user/${sampleId.stranger}/teams`)
  expect(JSON.stringify(data)).toMatch(/501.*502|502.*501/)
  page.unmount()
})
