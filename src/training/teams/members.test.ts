/*
 * Runs the member composables against a started service, with a captain signed in on the page.
 * Separate clients first set up remarks or a new team through requests, then the composables read
 * the result. Reads finish later, so the tests poll before they look at anything else.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { sampleId } from '../../../service/people.ts'
import { nameForOthers, personName } from '@/lib/person-name'
import { useTeamMembers } from './own-teams'
import { useHurtMembers } from './who-comes'

afterEach(signPageOut)

/**
 * Composables need a component's setup to run in. `mount` calls setup before it returns, so `made`
 * is set by then.
 */
const within = <T>(setup: () => T): T => {
  let made!: T
  mount({ setup: () => ((made = setup()), () => null) })
  return made
}

// The member has only the team's remark, the runner has both, so the runner's entry shows which
// one wins.
test('a team mate is shown under the viewer’s own name for them, else under the team’s; others see neither', async () => {
  const service = await startService()
  const captain = clientFor(service, 'captain')
  await captain('PUT', `/team/501/members/${sampleId.member}/remark`, { remark: '老请假' })
  await captain('PUT', `/team/501/members/${sampleId.runner}/remark`, { remark: '周三组' })
  await captain('PUT', `/user/remarks/${sampleId.runner}`, { remark: '跑得飞快' })
  await signPageInAs('captain')
  const { data } = within(() => useTeamMembers(() => 501))
  const called = (id: number) => personName(data.value?.find(({ userId }) => userId === id))
  await expect.poll(() => [called(sampleId.member), called(sampleId.runner)]).toEqual(['老请假', '跑得飞快'])
  const names = data.value!.map(nameForOthers)
  // Keeps names that are empty or equal to a remark, so an empty list means that everybody has a
  // name and no remark leaked.
  expect(names.filter((name) => !name || ['老请假', '周三组', '跑得飞快'].includes(name))).toEqual([])
})

test('even in a new team, with which nobody has shared the injury itself, a captain knows who must not run', async () => {
  const service = await startService()
  const captain = clientFor(service, 'captain')
  const { data: team } = await captain<{ id: number }>('POST', '/team', { name: '夜跑', contact: '周遥' })
  const { data: invitation } = await captain<{ code: string }>('POST', `/team/${team.id}/invite-code`)
  await clientFor(service, 'member')('POST', '/team/invite-code/join', { code: invitation.code })
  await signPageInAs('captain')
  const { hurt, mustRest } = within(() => useHurtMembers(() => team.id))
  // Waiting for the member's entry first matters: before the read, `false` for the captain would
  // prove nothing.
  await expect.poll(() => hurt.value.get(sampleId.member)).toBe('STOPPED')
  expect([mustRest(sampleId.member), mustRest(sampleId.captain)]).toEqual([true, false])
})
