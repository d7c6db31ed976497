/*
 * Types a decimal number step by step into an input whose numeric model is fed back to it.
 */
import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { expect, test } from 'vitest'
import Input from './Input.vue'

test('the decimal point stays while a number is typed', async () => {
  const line = mount(Input, {
    props: {
      modelValue: null,
      modelModifiers: { number: true },
      'onUpdate:modelValue': (modelValue) => line.setProps({ modelValue }),
    },
  })
  const field = line.get('input')
  // `1.` is the number 1, so writing the model back as text would erase the point.
  for (const typed of ['1', '1.', '1.5']) {
    await field.setValue(typed)
    await nextTick()
    expect(field.element.value).toBe(typed)
  }
  expect(line.props('modelValue')).toBe(1.5)
})
