import { BarChart, LineChart, type BarSeriesOption, type LineSeriesOption } from 'echarts/charts'
import {
  GridComponent,
  TooltipComponent,
  type GridComponentOption,
  type TooltipComponentOption,
} from 'echarts/components'
import { init, use, type ComposeOption, type ECharts } from 'echarts/core'
import { UniversalTransition } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'

/** The pieces that some chart needs; add yours here. Nothing else imports the library. */
use([BarChart, CanvasRenderer, GridComponent, LineChart, TooltipComponent, UniversalTransition])

export type ChartOption = ComposeOption<
  BarSeriesOption | GridComponentOption | LineSeriesOption | TooltipComponentOption
>
export type { LineSeriesOption }
export type Chart = ECharts
export const createChart = (place: HTMLElement): Chart => init(place)
