/*
 * Mounts the dialog on a message, types a new text, and then changes the message through the API,
 * so that the dialog still holds the older version. Saving must ask first: canceling leaves the
 * other edit in place, and confirming replaces it with the typed text.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { discussionApi } from '@/lib/api/team-discussion'
import { useConfirmDialog } from '@/lib/confirm'
import EditDialog from './EditDialog.vue'

test('a message that was also edited on another device is only overwritten if the runner agrees', async () => {
  await startService()
  await signPageInAs('runner')
  const said = { kind: 'TEXT', body: '六点南门', clientRequestId: 'meeting' } as const
  const { data: message } = await discussionApi.createDiscussionMessage(501, said)
  const page = mount(EditDialog, { props: { message, open: true }, attachTo: document.body })
  await expect.poll(() => document.querySelector('textarea')).toBeTruthy()
  const words = document.querySelector('textarea')!
  words.value = '六点半南门'
  words.dispatchEvent(new Event('input'))
  await discussionApi.updateDiscussionMessage(501, message.id, { body: '六点北门' })

  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  // Returns only once the question is open, so that the next line can answer it.
  const save = async () => {
    document.querySelector('form')!.dispatchEvent(new Event('submit'))
    await expect.poll(() => confirmState.open).toBe(true)
  }
  const stored = async () => (await discussionApi.getDiscussionMessage(501, message.id)).data.body
  await save()
  handleCancel()
  expect(await stored()).toBe('六点北门')
  await save()
  handleConfirm()
  // The confirmed save goes on after `handleConfirm` returns, so the stored text is read only
  // after the dialog reports it.
  await expect.poll(() => page.emitted('saved')).toHaveLength(1)
  expect(await stored()).toBe('六点半南门')
  page.unmount()
  await signPageOut()
})
