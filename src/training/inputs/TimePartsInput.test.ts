/*
 * Checks that the button for one more second carries into minutes and hours while the hours are
 * hidden.
 */
import { mount } from '@vue/test-utils'
import { h, ref } from 'vue'
import { expect, test } from 'vitest'
import TimePartsInput from './TimePartsInput.vue'

test.each([
  ['1:05:00', '1:05:01'],
  ['0:59:59', '1:00:00'],
  ['25:30', '0:25:31'],
])('a second more than %s is %s, even if the hours are hidden', async (before, after) => {
  const time = ref(before)
  // Each emitted text is written back to `time`, so the component is driven as it would be by
  // v-model.
  const input = mount(() =>
    h(TimePartsInput, {
      modelValue: time.value,
      hideHours: true,
      distance: '5k',
      'onUpdate:modelValue': (text: string) => (time.value = text),
    }),
  )
  await input.get('[aria-label="增加 1 秒"]').trigger('click')
  expect(time.value).toBe(after)
})
