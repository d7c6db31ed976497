/*
 * Mounts the date field and checks which input makes it emit `jump`. The first test tells typing
 * from picking by the keydown that comes before the input; fake timers keep a typed date waiting.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import DateJump from './DateJump.vue'

test('typing a date part by part causes a single jump, and picking a date jumps to it at once', async () => {
  vi.useFakeTimers()
  const field = mount(DateJump, { props: { label: '定位日期', day: '', start: () => '' } })
  const input = field.get('input')
  const type = async (date: string) => {
    await input.trigger('keydown', { key: date.at(-1) })
    await input.setValue(date)
  }
  // Each date is a valid intermediate value; only the last survives the wait.
  for (const date of ['0202-03-05', '2025-03-01', '2025-03-15']) await type(date)
  expect(field.emitted('jump')).toBeUndefined()
  vi.advanceTimersByTime(2000)
  await type('2025-04-15')
  // No timers advance here, so leaving the field must itself send the typed date.
  await input.trigger('blur')
  await input.setValue('2024-01-02')
  vi.useRealTimers()
  expect(field.emitted('jump')).toEqual([['2025-03-15'], ['2025-04-15'], ['2024-01-02']])
})

test('on an iPhone, whose picker writes today into an empty field, opening it doesn’t jump, but choosing today does', async () => {
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)' })
  const field = mount(DateJump, { props: { label: '定位日期', day: '', start: () => '2025-03-10' } })
  const input = field.get('input')
  await input.trigger('pointerdown')
  // Acts as the picker only if pressing the field left it empty.
  if (!input.element.value) await input.setValue('2025-04-01')
  expect(field.emitted('jump')).toBeUndefined()
  await input.setValue('2025-04-01')
  expect(field.emitted('jump')).toEqual([['2025-04-01']])
})
