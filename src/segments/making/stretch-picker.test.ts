/*
 * Checks that the picker's number fields show the corrected stretch rather than what was typed. A
 * small parent component holds the stretch in a ref.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import type { Stretch } from './stretch'
import StretchPicker from './StretchPicker.vue'

test('an end that is typed beyond the run becomes the end of the run, also in its field', async () => {
  const stretch = ref<Stretch>({ start: 0, end: 9.4 })
  const picker = mount(
    defineComponent(
      () => () =>
        h(StretchPicker, {
          way: { points: [], onMap: [] },
          total: 9.4,
          lapKm: null,
          modelValue: stretch.value,
          'onUpdate:modelValue': (next: Stretch) => {
            // Hands the new stretch back as `v-model` would, so the picker renders again with it.
            stretch.value = next
          },
        }),
    ),
  )
  const [start, end] = picker.findAll<HTMLInputElement>('input[type=number]')
  await end!.setValue('12')
  // `setValue` on an input triggers only 'input', so 'change' is sent separately.
  await end!.trigger('change')
  expect(end!.element.value).toBe('9.4')
  await start!.setValue('2')
  await start!.trigger('change')
  expect([start!.element.value, end!.element.value]).toEqual(['2', '9.4'])
})
