import { computed, inject, provide, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import { isDark, resolveCssColor } from '@/ui'
import { FONT_SCALE_PX, useFontScale } from '@/ui/font-scale'

/** Settings for all charts inside a component, such as a poster */
export interface ChartRenderContext {
  dark?: MaybeRefOrGetter<boolean>
  /** Drawn for an exported picture, so without animation */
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

/** The page's own font, for text on a canvas */
export function documentFontFamily(): string {
  const family =
    typeof document === 'undefined' ? '' : getComputedStyle(document.documentElement).fontFamily.trim()
  return family || 'sans-serif'
}

/** Colours and sizes as plain values, for canvases and calculations, which can't use CSS variables and rem */
export interface ChartInk {
  /** The colour in a CSS variable such as `--metric-vital` */
  color: (variable: string) => string
  /** The opacity of paler parts, for example warm-ups */
  wash: number
  /** Converts rem to pixels */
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

/** Changes with the theme and the font size, so that whatever is drawn with it is drawn again */
export function useChartInk() {
  const dark = useDarkMode()
  const { fontScale } = useFontScale()
  return computed(() => {
    void dark.value
    return readInk(FONT_SCALE_PX[fontScale.value])
  })
}
