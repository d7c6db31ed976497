/*
 * Checks how colours given as text are read and made paler, and where charts get their settings
 * from. The colour cases need no component. The last test mounts a chart inside a parent that may
 * provide a context, since the settings are injected.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { parseCssColor, withAlpha } from './colors'
import {
  prefersStillCharts,
  provideChartRenderContext,
  useDarkMode,
  type ChartRenderContext,
} from './context'

// Single hexadecimal digits are doubled, so `d` becomes `dd`, 221. An opacity of 7 is limited to
// 1.
test.each([
  ['rgb(34, 197, 94)', [34, 197, 94], 1],
  [' rgba(34 197 94 / 0.45) ', [34, 197, 94], 0.45],
  ['RGBA(1,2,3,7)', [1, 2, 3], 1],
  ['#abc', [170, 187, 204], 1],
  ['#abcd', [170, 187, 204], 221 / 255],
  ['#10203080', [16, 32, 48], 128 / 255],
])('the colour %s is parsed', (text, channels, alpha) => {
  expect(parseCssColor(text)).toEqual({ channels, alpha })
})

test.each(['#abcde', 'teal', 'var(--brand)', 'rgb(10%, 20%, 30%)', '', null])(
  '“%s” isn’t parsed as a colour',
  (text) => expect(parseCssColor(text)).toBeNull(),
)

test('withAlpha changes the opacity of colours that it can parse, and only trims other texts', () => {
  expect(withAlpha('#ff8800', 0.5678)).toBe('rgba(255, 136, 0, 0.568)')
  // Numbers outside 0 to 1 are limited to that range, but NaN counts as fully opaque.
  expect([2, -1, NaN].map((alpha) => withAlpha('#000', alpha))).toEqual([
    'rgba(0, 0, 0, 1)',
    'rgba(0, 0, 0, 0)',
    'rgba(0, 0, 0, 1)',
  ])
  expect(withAlpha(' var(--brand) ', 0.5)).toBe('var(--brand)')
})

test('charts aren’t animated if the device asks for less motion or the view for still charts, and they follow the view’s dark mode', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  const read = (context?: ChartRenderContext) => {
    let found = { isStill: false, dark: ref(false) as Readonly<typeof dark> }
    const Chart = defineComponent(() => {
      found = { isStill: prefersStillCharts(), dark: useDarkMode() }
      return () => null
    })
    // The context is provided one level above the chart, because a component can't inject what it
    // provides itself.
    mount(() => h(defineComponent(() => (context && provideChartRenderContext(context), () => h(Chart)))))
    return found
  }
  const dark = ref(false)
  expect(read().isStill).toBe(true)
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  expect(read().isStill).toBe(false)
  // The device no longer asks for less motion here, so only `still` can stop the animation.
  const picture = read({ still: true, dark })
  expect(picture.isStill).toBe(true)
  // Changed after mounting, to show that the chart keeps following the ref.
  dark.value = true
  expect(picture.dark.value).toBe(true)
})
