/*
 * Runs the remark form against a started service while the same remark is written from elsewhere,
 * once as the team's remark and once as the runner's own. The form has to ask before it replaces
 * the other text: cancelling keeps that text, confirming stores the typed one.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { h } from 'vue'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { useConfirmDialog } from '@/lib/confirm'
import { readOwnTeams, type NamedMember } from '@/training/teams/own-teams'
import { provideTeam } from '../useTeam'
import RemarkForm from './RemarkForm.vue'

afterEach(signPageOut)

test.each([
  [
    'another manager wrote about a member',
    false,
    'admin',
    '/team/501/members/ID/remark',
    '/team/501/member-remarks',
  ],
  ['the runner wrote on another device', true, 'captain', '/user/remarks/ID', '/user/remarks'],
] as const)(
  'a remark only replaces what %s meanwhile if the runner agrees',
  async (_, own, other, path, list) => {
    const service = await startService()
    const captain = clientFor(service, 'captain')
    await signPageInAs('captain')
    const team = (await readOwnTeams()).find(({ id }) => id === 501)!
    // Carries no remark, so what is written elsewhere below is news to the form.
    const member = { userId: sampleId.member, username: '陈一鸣' } as NamedMember
    // `provideTeam` has to run in the setup of a component above the form, so a small parent does
    // it.
    const page = mount({
      setup() {
        provideTeam(() => team)
        return () => h(RemarkForm, { member, own })
      },
    })
    await page.get('input').setValue('老请假')
    const written = { remark: '左膝旧伤，别排间歇' }
    await clientFor(service, other)('PUT', path.replace('ID', String(member.userId)), written)

    // Reads what the service holds, whatever the form shows.
    const stored = async () => JSON.stringify((await captain('GET', list)).data)
    const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
    await page.get('form').trigger('submit')
    await expect.poll(() => confirmState.open).toBe(true)
    expect(confirmState.description).toContain(written.remark)
    handleCancel()
    // The form is inert while a submission is being handled, so the second one waits until that is
    // over.
    await expect.poll(() => page.get('form').attributes('inert')).toBeUndefined()
    expect(await stored()).toContain(written.remark)
    // Cancelling must not count as agreement for later: the same text is submitted again and has
    // to raise the question again.
    await page.get('form').trigger('submit')
    await expect.poll(() => confirmState.open).toBe(true)
    handleConfirm()
    await expect.poll(stored).toContain('老请假')
    page.unmount()
  },
)
