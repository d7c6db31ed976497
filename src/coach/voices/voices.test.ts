/*
 * Checks how voice keys are normalised and labelled, and how the picker behaves while a choice is
 * being saved. The second test mounts the real component for a signed-in runner against the test
 * service, first with a save that succeeds and then with one that is refused.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { useUserStore } from '@/lib/account/user'
import { post } from '@/lib/requests/requests'
import { coachVoiceLabel, normalizeCoachVoice } from './coach-voice'
import CoachVoicePicker from './CoachVoicePicker.vue'

test('a voice is recognised in capitals and with spaces around it, and an unknown one counts as none', () => {
  expect([' DANIELS ', 'nobody', null].map(normalizeCoachVoice)).toEqual(['daniels', '', ''])
  expect(['canova', 'nobody'].map(coachVoiceLabel)).toEqual(['卡诺瓦式', '暂不指定'])
})

test('a newly chosen voice is shown at once, and the previous one again if saving fails', async () => {
  await startService()
  const id = await signPageInAs('runner')
  const user = useUserStore()
  user.userInfo = { id, name: 'runner' }
  const picker = mount(CoachVoicePicker, { props: { retryable: true } })
  const chosen = () => picker.get('[aria-checked="true"]').text()
  const choose = (name: string) =>
    picker
      .findAll('[role="radio"]')
      .find((voice) => voice.text().includes(name))!
      .trigger('click')

  await choose('丹尼尔斯式')
  // Read straight after the click, before waiting for the save, which is what “at once” means
  // here.
  expect(chosen()).toContain('丹尼尔斯式')
  // Waiting for `saved` matters: the voice stored now is the one that the refused choice below
  // must fall back to.
  await expect.poll(() => picker.emitted('saved')).toEqual([['daniels']])
  expect(user.userInfo?.coachTone).toBe('daniels')

  await post('/sample/refuse', { path: '/user/*', msg: 'invalid-request', times: 1 })
  await choose('利迪亚德式')
  await expect.poll(() => picker.find('[role="alert"]').exists()).toBe(true)
  expect(chosen()).toContain('丹尼尔斯式')
  // Lets pending promises settle while the runner is still signed in.
  await flushPromises()
  await signPageOut()
})
