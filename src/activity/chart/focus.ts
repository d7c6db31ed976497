import { shallowReactive } from 'vue'
import type { SampleSpan } from '@/training/track'
import type { Bounds } from '@/charts/axis-range'
import type { SlopeSpan } from './slopes'

/** What the large chart and the map above it show and highlight together; both may change it. */
export interface ChartFocus {
  /** The sample to which the runner has moved the chart's cursor. Pointing at a section of the map sets it, too. */
  hovered: number | null
  /** The seconds that the chart shows */
  visible: Bounds
  /** The efforts that a selection on the chart touches; empty without a selection */
  brushed: readonly SampleSpan[]
  /** The sample last pressed on the chart, a new object each time */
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
