/*
 * Chooses options by keyboard in a select whose parent stores each choice, going to the empty
 * value and back.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h, ref } from 'vue'
import Select from './Select.vue'

const GENDERS = [
  { value: '', label: '请选择性别' },
  { value: 'MALE', label: '男' },
]

test('an option whose value is empty can be chosen', async () => {
  const value = ref<string | null>('MALE')
  const select = mount(
    () =>
      h(Select, {
        modelValue: value.value,
        options: GENDERS,
        'onUpdate:modelValue': (now) => (value.value = now as string),
      }),
    { attachTo: document.body },
  )
  const choose = async (label: string) => {
    await select.get('button').trigger('keydown', { key: 'Enter' })
    await flushPromises()
    // Searches the whole document, because the list needn't be rendered inside the wrapper.
    const option = [...document.querySelectorAll('[role="option"]')].find((one) =>
      one.textContent?.includes(label),
    )!
    option.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    await flushPromises()
  }
  await choose('请选择性别')
  // The empty string is a real choice here: it must arrive unchanged, and the button must show its
  // label.
  expect(value.value).toBe('')
  expect(select.get('button').text()).toBe('请选择性别')
  await choose('男')
  expect(value.value).toBe('MALE')
})
