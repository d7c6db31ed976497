import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import ChartYAxisRangeControl from './ChartYAxisRangeControl.vue'

/** On a rail 100 pixels high, from 100 to 200 */
function controlOf({ lower = 120, upper = 180, inverted = false } = {}) {
  const props = { min: 0, max: 200, step: 1, lower, upper, label: '心率', manual: true, inverted }
  const control = mount(ChartYAxisRangeControl, {
    props: { ...props, formatValue: (value) => `${value} bpm` },
  })
  vi.spyOn(control.element, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 100, 20, 100))
  Element.prototype.setPointerCapture = () => {}
  return control
}

test.each([
  ['上限', 'ArrowUp', 181],
  ['上限', 'PageDown', 175],
  ['上限', 'Home', 121],
  ['上限', 'End', 200],
  ['下限', 'ArrowLeft', 119],
  ['下限', 'End', 179],
  ['下限', 'Home', 0],
])('the handle for the %s moves with the key %s to %i', async (name, key, value) => {
  const control = controlOf()
  await control.get(`[aria-label=心率${name}]`).trigger('keydown', { key })
  expect(control.emitted(name === '上限' ? 'update:upper' : 'update:lower')).toEqual([[value]])
})

test.each<[string, Parameters<typeof controlOf>[0], number, number, object]>([
  ['it moves by as much as the pointer', {}, 115, 105, { 'update:upper': [[200]] }],
  ['it stops just before the other handle', {}, 110, 190, { 'update:upper': [[121]] }],
  ['the lower one stops at 0', {}, 145, 250, { 'update:lower': [[0]] }],
  [
    'its value changes the other way if larger values are lower',
    { inverted: true },
    195,
    185,
    { 'update:upper': [[160]] },
  ],
  ['a finger that only rests on it moves nothing', {}, 110, 112, {}],
  [
    'of two that lie on each other, the upper one moves upwards',
    { lower: 100, upper: 101 },
    158,
    138,
    { 'update:upper': [[141]] },
  ],
  [
    'of two that lie on each other, the lower one moves downwards',
    { lower: 100, upper: 101 },
    142,
    162,
    { 'update:lower': [[60]] },
  ],
  [
    'of two that lie on each other, the one for the lower value moves upwards if larger values are lower',
    { lower: 100, upper: 101, inverted: true },
    150,
    130,
    { 'update:lower': [[60]] },
  ],
])('dragging a handle: %s', async (_, ends, from, to, events) => {
  const control = controlOf(ends)
  const handle = control.get('[role=slider]')
  await handle.trigger('pointermove', { clientY: to })
  await handle.trigger('pointerdown', { clientY: from, pointerId: 1 })
  await handle.trigger('pointermove', { clientY: to })
  await handle.trigger('pointerup')
  const updates = Object.entries(control.emitted()).filter(([name]) => name.startsWith('update'))
  expect(Object.fromEntries(updates)).toEqual(events)
})
