/*
 * Mounts a small chart and drives its slider with keyboard and pointer events. The chosen stop is
 * kept in a ref outside the chart: the cursor asks for an index, the ref takes it, and the next
 * render hands it back. So the tests can read both the ref and the text for screen readers. Each
 * test opens its own chart, with nothing chosen.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { PlotCursor, PlotFrame } from '.'

function openChart() {
  const stop = ref<number | null>(null)
  const chart = mount(
    defineComponent(
      () => () =>
        h(PlotFrame, { x: { from: 0, to: 32 } }, () =>
          h(PlotCursor, {
            stops: [0, 8, 16, 32],
            label: '负荷',
            read: (stop) => `第 ${stop + 1} 天`,
            modelValue: stop.value,
            'onUpdate:modelValue': (wanted) => (stop.value = wanted ?? null),
          }),
        ),
    ),
  )
  const slider = chart.get('[role=slider]')
  const point = (event: string, offsetX: number, pointerType = 'mouse') =>
    slider.trigger(event, { offsetX, pointerType })
  return { stop, slider, point }
}

test('arrow keys move the cursor from stop to stop, and screen readers hear each', async () => {
  const { stop, slider } = openChart()
  // While nothing is chosen (null), the slider reads out the last of the four stops.
  expect(slider.attributes('aria-valuetext')).toBe('第 4 天')
  for (const [key, text] of [
    ['ArrowLeft', '第 3 天'],
    ['Home', '第 1 天'],
    ['ArrowLeft', '第 1 天'],
    ['PageUp', '第 4 天'],
  ]) {
    await slider.trigger('keydown', { key })
    expect(slider.attributes('aria-valuetext')).toBe(text)
  }
  await slider.trigger('keydown', { key: 'Escape' })
  expect(stop.value).toBeNull()
})

test('when the mouse leaves without a click, or a touch scrolls the page, the cursor returns to where it was', async () => {
  const { stop, point } = openChart()
  // The offsets fit a chart 320 px wide, which is what `useWidth` gives before it has measured
  // anything: 10 px per unit. So 75 is at 7.5, nearest to the stop at 8, index 1.
  await point('pointerenter', 75)
  await point('pointermove', 75)
  expect(stop.value).toBe(1)
  await point('pointerleave', 400)
  expect(stop.value).toBeNull()

  await point('pointerenter', 150)
  await point('click', 150)
  await point('pointerleave', 400)
  expect(stop.value).toBe(2)

  // The click has fixed index 2, so the cancelled touch must fall back to that and not to null.
  await point('pointerenter', 310, 'touch')
  await point('pointermove', 310, 'touch')
  expect(stop.value).toBe(3)
  await point('pointercancel', 310, 'touch')
  expect(stop.value).toBe(2)
})
