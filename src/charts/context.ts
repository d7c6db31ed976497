import { computed, inject, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import { isDark, resolveCssColor } from '@/ui'
import { FONT_SCALE_PX, useFontScale } from '@/ui/font-scale'

/** What a view asks of every chart in it, such as one that is about to become a picture. */
export interface ChartRenderContext {
  dark?: MaybeRefOrGetter<boolean>
  /** Drawn at once, without motion */
  still?: boolean
}

const contextKey: InjectionKey<ChartRenderContext> = Symbol('chart-render-context')

export const provideChartRenderContext = (context: ChartRenderContext) => provide(contextKey, context)
export const useChartRenderContext = () => inject(contextKey, null)

export const prefersStillCharts = (): boolean => useChartRenderContext()?.still || prefersReducedMotion()

export function useDarkMode() {
  const dark = useChartRenderContext()?.dark
  return computed(() => (dark === undefined ? isDark.value : toValue(dark)))
}

/** Canvas texts in the page's own font */
export function documentFontFamily(): string {
  const family =
    typeof document === 'undefined' ? '' : getComputedStyle(document.documentElement).fontFamily.trim()
  return family || 'sans-serif'
}

/** What an option is drawn with: canvases know neither theme variables nor the runner's font size. */
export interface ChartInk {
  /** Of a theme variable, such as --metric-vital */
  color: (variable: string) => string
  /** What is left of a colour in warm-ups, jogs and cool-downs */
  wash: number
  /** Pixels */
  rem: (size: number) => number
}

function readInk(rootSize: number): ChartInk {
  const colors = new Map<string, string>()
  return {
    color(variable) {
      let color = colors.get(variable)
      if (color === undefined) colors.set(variable, (color = resolveCssColor(variable)))
      return color
    },
    wash: Number(getComputedStyle(document.documentElement).getPropertyValue('--wash')),
    rem: (size) => Math.round(size * rootSize),
  }
}

/** A new one whenever the theme changes, so that an option computed with it is drawn again. */
export function useChartInk() {
  const dark = useDarkMode()
  const { fontScale } = useFontScale()
  return computed(() => {
    void dark.value
    return readInk(FONT_SCALE_PX[fontScale.value])
  })
}
