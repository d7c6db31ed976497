/*
 * Checks how chips and the free number field work together on one value. The component only emits
 * what was chosen; the value changes when the parent passes it back, which a test does with
 * `setProps` where it matters.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import OptionChips from './OptionChips.vue'

const options = [8, 10, 15].map((value) => ({ value, label: `${value} 次` }))
const custom = { min: 1, max: 99, step: 1, unit: '次', format: (value: number) => `${value} 次` }

test('a value outside the options has its own chip and an open field, which refuses numbers out of range', async () => {
  const chips = mount(OptionChips, { props: { modelValue: 12, options, custom, label: '次数' } })
  const pressed = () => chips.findAll('[aria-pressed="true"]').map((chip) => chip.text())
  // 12 is not among 8, 10 and 15, so it is shown through `custom.format`.
  expect(pressed()).toEqual(['12 次'])
  await chips.get('[aria-expanded]').trigger('click')
  const field = chips.get('input')
  // Below the minimum of 1: the number is reported as refused, and the value stays 12.
  await field.setValue('0')
  expect(chips.get('[role="alert"]').text()).toBe('范围 1–99')
  expect(chips.emitted('update:modelValue')).toBeUndefined()
  expect(chips.emitted('refuse')).toEqual([[0]])
  await field.setValue('20')
  expect(chips.emitted('update:modelValue')).toEqual([[20]])
})

test('typing the 8 of 85 keeps the field open, though 8 has a chip; left empty, the field shows the value again', async () => {
  const chips = mount(OptionChips, { props: { modelValue: 12, options, custom, label: '次数' } })
  await chips.get('input').setValue('8')
  // Plays the parent accepting the 8. If the field closed now because a chip matches, the 5 could
  // not be typed.
  await chips.setProps({ modelValue: 8 })
  const field = chips.get('input')
  await field.setValue('')
  // Refilling waits for the focus to leave; otherwise the field could never be emptied to type
  // something else.
  expect(field.element.value).toBe('')
  await field.trigger('focusout')
  expect(field.element.value).toBe('8')
})

test('the number 5 does not select the option "5"', () => {
  const chips = mount(OptionChips, {
    props: { modelValue: 5, options: [{ value: '5', label: '五' }], label: '数' },
  })
  expect(chips.find('[aria-pressed="true"]').exists()).toBe(false)
})

test('the arrow keys lead from chip to chip', async () => {
  const chips = mount(OptionChips, {
    props: { modelValue: 12, options, custom, label: '次数' },
    attachTo: document.body,
  })
  chips.get('button').element.focus()
  // Each key goes to the chip focused at that moment, so the presses build on one another.
  const press = async (key: string) => {
    await chips.get(':focus').trigger('keydown', { key })
    return document.activeElement?.textContent?.trim()
  }
  expect(await press('ArrowLeft')).toBe('8 次')
  expect(await press('ArrowRight')).toBe('10 次')
  await press('ArrowRight')
  expect(await press('ArrowRight')).toBe('其他')
})

test('several options can be chosen if the value is a list; a single choice can be cleared only if it is optional', async () => {
  const press = async (modelValue: number | number[], optional?: boolean) => {
    const chips = mount(OptionChips, { props: { modelValue, options, label: '次数', optional } })
    await chips.get('button').trigger('click')
    // Undefined means that nothing was emitted, whereas null is an emitted, cleared choice.
    return chips.emitted('update:modelValue')?.at(-1)?.[0]
  }
  expect(await press([15])).toEqual([15, 8])
  expect(await press([15, 8])).toEqual([15])
  expect(await press(8, true)).toBeNull()
  expect(await press(8)).toBeUndefined()
})
