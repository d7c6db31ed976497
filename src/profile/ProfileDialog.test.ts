/*
 * Runs the profile dialog against a test service, from typing in the form to the profile that is
 * stored in the end. `open` gives each test its own service and dialog, plus a second client,
 * `call`, that changes the profile without the page knowing. A test must therefore invalidate the
 * profile before the dialog can show such a change.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { signPageInAs } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { profileKey, type AthleteProfile } from '@/lib/api/profile'
import { invalidate } from '@/lib/requests/read'
import ProfileDialog from './ProfileDialog.vue'

async function open(props: InstanceType<typeof ProfileDialog>['$props'] = {}) {
  const call = clientFor(await startService(), 'runner')
  const read = async () => (await call<AthleteProfile>('GET', '/ai/athlete-profile')).data
  // Sends the whole profile as it is stored now, with just the given fields replaced.
  const write = async (fields: AthleteProfile) =>
    call('PUT', '/ai/athlete-profile', { ...(await read()), ...fields })
  await signPageInAs('runner')
  // The handler passes the new state back as a prop, since the dialog couldn't close otherwise. It
  // is attached to the document because the helpers below search there and not in the wrapper.
  const dialog = mount(ProfileDialog, {
    props: { open: true, 'onUpdate:open': (isOpen) => dialog.setProps({ open: isOpen }), ...props },
    attachTo: document.body,
  })
  return { dialog, call, read, write }
}
const page = () => document.body.textContent!
async function press(name: string) {
  // Looked up anew at each poll, because the button may appear or become enabled only later.
  const button = () =>
    [...document.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')].find((one) =>
      (one.getAttribute('aria-label') ?? one.textContent!).trim().startsWith(name),
    )
  await expect.poll(button).toBeDefined()
  button()!.click()
  await nextTick()
}
const field = (name: string) => document.querySelector<HTMLInputElement>(`[data-field=${name}] input`)!
async function type(name: string, text: string) {
  field(name).value = text
  // Setting `value` from a script fires no event, so the form would not notice the text without
  // this one.
  field(name).dispatchEvent(new Event('input'))
  await nextTick()
}

test('a threshold that changes elsewhere arrives in the open form, and a half-typed weight stays', async () => {
  const { dialog, read, write } = await open()
  await press('基础资料')
  await type('weightKg', '5')
  await write({ lactateThreshold: { pace: '4:01', source: 'coach_estimated' } })
  await invalidate(...profileKey)
  await expect.poll(page).toContain('Orv教练按训练记录估的')
  // Reading the profile again must not overwrite a field that the runner is editing.
  expect(field('weightKg').value).toBe('5')

  await press('保存')
  expect(page()).toContain('体重需要在 20-300 之间')
  await type('weightKg', '52.5')
  // The error goes away on typing, before the next attempt to save.
  expect(page()).not.toContain('体重需要')
  await press('保存')
  await expect.poll(() => dialog.emitted('saved')).toHaveLength(1)
  expect(dialog.props('open')).toBe(false)
  // The threshold written by the other client has survived the save.
  expect(await read()).toMatchObject({ weightKg: 52.5, lactateThreshold: { pace: '4:01' } })
})

test('if the service refuses a field that the guided steps don’t have, they still show the error, and the runner can correct it in the full form', async () => {
  const { dialog, call, read } = await open({ guided: true })
  // With `times: 1`, just the first save is refused and the second one below gets through.
  const refusal = { path: '/ai/athlete-profile', method: 'PUT', msg: 'invalid-resting-heart-rate', times: 1 }
  await call('POST', '/sample/refuse', refusal)
  await press('体重加 1 公斤')
  await press('继续')
  await press('继续')
  await press('保存')
  await expect.poll(page).toContain('静息心率需要在 30-120 之间')

  await press('去修改')
  // The field may not exist until the full form is shown, hence the `?.` despite the type.
  await expect.poll(() => field('restingHeartRate')?.getAttribute('aria-invalid')).toBe('true')
  await type('restingHeartRate', '48')
  expect(page()).not.toContain('静息心率需要')
  await press('保存')
  await expect.poll(() => dialog.emitted('saved')).toHaveLength(1)
  // The weight raised in the guided steps is kept on the way to the full form.
  expect(await read()).toMatchObject({ weightKg: 54, restingHeartRate: 48 })
})

test('a threshold typed by hand no longer counts as the watch’s estimate', async () => {
  const { dialog, read, write } = await open()
  await write({ lactateThreshold: { pace: '4:01', source: 'coros_estimated' } })
  await invalidate(...profileKey)
  await expect.poll(page).toContain('高驰估算')
  await press('乳酸阈值')
  await type('lactateThresholdPace', '5')
  await press('保存')
  await expect.poll(() => dialog.emitted('saved')).toHaveLength(1)
  const { lactateThreshold } = await read()
  // The lone `5` is completed to minutes and seconds.
  expect(lactateThreshold).toMatchObject({ pace: expect.stringMatching(/^5:/) })
  expect(lactateThreshold).not.toHaveProperty('source')
})
