/*
 * Mounts the picture picker and a photo's row and checks what a click or a picked file sets off.
 * The first test needs nothing but a form around the picker. The second runs against a started
 * service with two parties: the page, signed in as captain, and a separate admin client that
 * changes the same photo behind its back.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TeamPhoto } from '@/lib/api/team'
import { useConfirmDialog } from '@/lib/confirm'
import { provideTeam } from '../useTeam'
import PhotoRow from './PhotoRow.vue'
import PickPictures from './PickPictures.vue'

test('the button for choosing a picture doesn’t send the form around it', async () => {
  let isSent = false
  const onSubmit = (event: Event) => {
    event.preventDefault()
    isSent = true
  }
  const page = mount(
    () =>
      h(
        'form',
        { onSubmit },
        h(PickPictures, null, () => '替换文件'),
      ),
    {
      attachTo: document.body,
    },
  )
  await page.find('button').trigger('click')
  expect(isSent).toBe(false)
  page.unmount()
})

test('replacing a photo asks before it overwrites a description that somebody else has just changed', async () => {
  const admin = clientFor(await startService(), 'admin')
  const photo = async () =>
    (await admin<{ content: TeamPhoto[] }>('GET', '/team/501/photos')).data.content[0]!
  // Read before the admin's change, so the row keeps working from a description that is out of
  // date by the time a file is picked.
  const old = await photo()
  await signPageInAs('captain')
  const page = mount({
    setup() {
      provideTeam(() => ({ id: 501, name: '江湾跑团', privilege: 'OWNER' }))
      return () => h(PhotoRow, { photo: old, touches: () => [] })
    },
  })
  // The captain's draft differs from both the old description and the admin's, so the last check
  // can tell whose text was kept.
  await page.find('input[aria-label="照片描述"]').setValue('西桥')
  const changes = new FormData()
  changes.set('metadata', JSON.stringify({ photoId: old.id, description: '中桥' }))
  await admin('PUT', '/team/photo', changes)

  page.findComponent(PickPictures).vm.$emit('picked', [new File(['…'], 'bridge.jpg')])
  const { confirmState, handleCancel } = useConfirmDialog()
  // The dialog doesn't open in the same tick as the event, hence the poll.
  await expect.poll(() => confirmState.open).toBe(true)
  handleCancel()
  // Read from the service again, because the page's own copy wouldn't show an overwrite.
  expect((await photo()).description).toBe('中桥')
  page.unmount()
  await signPageOut()
})
