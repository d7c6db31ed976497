/*
 * Mounts the control that sets a chart's y-axis bounds and checks which bounds it emits for keys
 * and for dragging. The control gets a scale of fixed height, so the expected values can be worked
 * out from the pointer's pixels alone. Each case mounts a new control, sends events to it and
 * compares all the updates it emitted, so an extra update fails a test too.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import ChartYAxisRangeControl from './ChartYAxisRangeControl.vue'

/** The scale of 0 to 200 is 100 pixels high, and begins 100 pixels below the top of the screen. */
function controlOf({ lower = 120, upper = 180, inverted = false } = {}) {
  const props = { min: 0, max: 200, step: 1, lower, upper, label: '心率', manual: true, inverted }
  const control = mount(ChartYAxisRangeControl, {
    props: { ...props, formatValue: (value) => `${value} bpm` },
  })
  // Without inversion, pixel 100 is the value 200 and pixel 200 is 0, so a pixel counts for 2.
  // Upper 180 lies at pixel 110 and lower 120 at pixel 140.
  vi.spyOn(control.element, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 100, 20, 100))
  Element.prototype.setPointerCapture = () => {}
  return control
}

// The handles stay one step apart: with bounds of 120 and 180, Home takes the upper one to 121 and
// End takes the lower one to 179.
test.each([
  ['上限', 'ArrowUp', 181],
  ['上限', 'PageDown', 175],
  ['上限', 'Home', 121],
  ['上限', 'End', 200],
  ['下限', 'ArrowLeft', 119],
  ['下限', 'End', 179],
  ['下限', 'Home', 0],
])('the handle for the %s: the key %s moves it to %i', async (name, key, value) => {
  const control = controlOf()
  await control.get(`[aria-label=心率${name}]`).trigger('keydown', { key })
  expect(control.emitted(name === '上限' ? 'update:upper' : 'update:lower')).toEqual([[value]])
})

// A handle moves by the pointer's distance, not to its position: from 115 to 105 is 10 pixels or
// 20 units, so 180 becomes 200. From 110 to 190 would give 20, but the other handle at 120 stops
// it at 121.
test.each<[string, Parameters<typeof controlOf>[0], number, number, object]>([
  ['it moves as far as the pointer', {}, 115, 105, { 'update:upper': [[200]] }],
  ['it stops just before the other handle', {}, 110, 190, { 'update:upper': [[121]] }],
  ['the one for the lower end stops at 0', {}, 145, 250, { 'update:lower': [[0]] }],
  [
    'on an inverted axis, moving it up makes its value smaller',
    { inverted: true },
    195,
    185,
    { 'update:upper': [[160]] },
  ],
  ['nothing changes if the finger hardly moves', {}, 110, 112, {}],
  [
    'if two overlap, dragging up moves the upper one',
    { lower: 100, upper: 101 },
    158,
    138,
    { 'update:upper': [[141]] },
  ],
  [
    'if two overlap, dragging down moves the lower one',
    { lower: 100, upper: 101 },
    142,
    162,
    { 'update:lower': [[60]] },
  ],
  [
    'if two overlap on an inverted axis, dragging up moves the one for the lower value',
    { lower: 100, upper: 101, inverted: true },
    150,
    130,
    { 'update:lower': [[60]] },
  ],
])('dragging a handle: %s', async (_, ends, from, to, events) => {
  const control = controlOf(ends)
  // The first slider gets the events in all cases, even where the lower bound has to move, so the
  // expected handle follows from the pixels and the direction.
  const handle = control.get('[role=slider]')
  // A move before the press must change nothing; an update from it would show up in the comparison
  // below.
  await handle.trigger('pointermove', { clientY: to })
  await handle.trigger('pointerdown', { clientY: from, pointerId: 1 })
  await handle.trigger('pointermove', { clientY: to })
  await handle.trigger('pointerup')
  const updates = Object.entries(control.emitted()).filter(([name]) => name.startsWith('update'))
  expect(Object.fromEntries(updates)).toEqual(events)
})
