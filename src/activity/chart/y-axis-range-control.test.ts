import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import ChartYAxisRangeControl from './ChartYAxisRangeControl.vue'

function controlOf(inverted = false) {
  const props = { min: 0, max: 200, step: 1, lower: 120, upper: 180, label: '心率', manual: true, inverted }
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
])('the %s goes with %s to %i', async (name, key, value) => {
  const control = controlOf()
  await control.get(`[aria-label=心率${name}]`).trigger('keydown', { key })
  expect(control.emitted(name === '上限' ? 'update:upper' : 'update:lower')).toEqual([[value]])
})

test.each([
  [false, 150, 121],
  [false, 40, 200],
  [true, 195, 190],
])(
  'dragged (inverted: %s) to %i it stays between the other end and the edge',
  async (inverted, clientY, value) => {
    const control = controlOf(inverted)
    const handle = control.get('[aria-label=心率上限]')
    await handle.trigger('pointermove', { clientY })
    expect(control.emitted('update:upper')).toBeUndefined()
    await handle.trigger('pointerdown', { clientY, pointerId: 1 })
    expect(control.emitted('update:upper')).toEqual([[value]])
  },
)
