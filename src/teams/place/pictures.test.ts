/*
 * Clicks the picker's button inside a form and expects that no submit event reaches the form.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h } from 'vue'
import PickPictures from './PickPictures.vue'

test('choosing a picture within a form doesn’t send the form', async () => {
  let isSent = false
  const onSubmit = (event: Event) => {
    event.preventDefault()
    isSent = true
  }
  // A form that isn't in the document is never submitted, so without `attachTo` the test would
  // pass for a submit button, too.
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
