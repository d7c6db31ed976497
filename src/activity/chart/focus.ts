import { shallowReactive } from 'vue'
import type { SampleSpan } from '@/training/track'
import type { Bounds } from '@/charts/axis-range'
import type { SlopeSpan } from './slopes'

/** What the large chart and the map beside it show and highlight together; both may change it. */
export interface ChartFocus {
  /** Under the pointer, on the chart or on the map */
  hovered: number | null
  /** The visible seconds: set this to make the chart show a certain stretch. */
  visible: Bounds
  /** The efforts that a selection on the chart touches; none while nothing is selected */
  brushed: readonly SampleSpan[]
  /** The last press on the chart, a new object each time */
  picked: { sample: number } | null
  /** A climb or descent to be shown on the map, a new object each time */
  located: { slope: SlopeSpan } | null
}

export const createChartFocus = (duration: number): ChartFocus =>
  shallowReactive({
    hovered: null,
    visible: { min: 0, max: duration },
    brushed: [],
    picked: null,
    located: null,
  })
