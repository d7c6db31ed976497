/*
 * Checks that digits typed on an open wheel form one number, which Enter confirms.
 */
import { mount } from '@vue/test-utils'
import { nextTick } from 'vue'
import { expect, test } from 'vitest'
import ChoiceWheelSheet from './ChoiceWheelSheet.vue'

/**
 * The rows are 0, 2, 4 up to 58, so 45 lies between two of them.
 */
const evenSeconds = Array.from({ length: 30 }, (_, row) => ({ value: row * 2, label: String(row * 2) }))

test('a typed number between two rows is taken as it is, and Enter confirms it', async () => {
  const spec = { columns: [{ key: 'seconds', label: '秒', options: evenSeconds }] }
  const sheet = mount(ChoiceWheelSheet, { props: { open: true, spec, modelValue: [10], title: '配速' } })
  await nextTick()
  const wheel = document.querySelector('[role=spinbutton]')!
  for (const key of ['4', '5', 'Enter']) {
    wheel.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    await nextTick()
  }
  // One event with one argument, the list of column values: hence three brackets.
  expect(sheet.emitted('confirm')).toEqual([[[45]]])
})
