/*
 * Mounts the notes page against a test service and changes the same note through the API while its
 * editor is open. The first save is canceled and must leave the other edit in place; the second is
 * confirmed and must win.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client'
import { startService } from '../../../tests/support/service'
import { coachNotesApi } from '@/lib/api/coach-memory'
import { useConfirmDialog } from '@/lib/confirm'
import CoachNotes from './CoachNotes.vue'
import MemoryEditor from './MemoryEditor.vue'

test('a note that was also edited elsewhere is only overwritten if the runner agrees', async () => {
  await startService()
  await signPageInAs('runner')
  const listed = async () => (await coachNotesApi.list()).data!
  const note = (await listed()).find(({ kind }) => kind === 'JUDGMENT')!
  const page = mount(CoachNotes)
  const mend = `[aria-label="改：${note.text}"]`
  await expect.poll(() => page.find(mend).exists()).toBe(true)
  await page.get(mend).trigger('click')
  await page.get('textarea').setValue('下坡要收着跑')
  // Changes both fields, so the end of the test can tell that the runner's save replaces `text`
  // but keeps the newer `basis`.
  const elsewhere = { ...note, text: '下坡先别跑', basis: '左膝又疼了' }
  await coachNotesApi.edit(note.id, elsewhere)

  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  // Returns once the dialog is open, because there is nothing to cancel or confirm before that.
  const save = async () => {
    await page.get('form').trigger('submit')
    await expect.poll(() => confirmState.open).toBe(true)
  }
  const now = async () => (await listed()).find(({ id }) => id === note.id)
  await save()
  handleCancel()
  expect(await now()).toMatchObject({ text: elsewhere.text })
  // The entry that was edited elsewhere is read again.
  await expect.poll(() => page.findComponent(MemoryEditor).props('entry').text).toBe(elsewhere.text)
  // Nothing is typed again: the runner's draft has to survive the cancel and the new reading of
  // the entry.
  await save()
  handleConfirm()
  await expect.poll(now).toMatchObject({ text: '下坡要收着跑', basis: elsewhere.basis })
  page.unmount()
  await signPageOut()
})
