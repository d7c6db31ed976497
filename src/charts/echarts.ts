import { LineChart, type LineSeriesOption } from 'echarts/charts'
import { GridComponent, type GridComponentOption, type TooltipComponentOption } from 'echarts/components'
import { init, use, type ComposeOption, type ECharts } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'

/** The pieces that some chart needs; add yours here. Nothing else imports the library. */
use([CanvasRenderer, GridComponent, LineChart])

export type ChartOption = ComposeOption<GridComponentOption | LineSeriesOption | TooltipComponentOption>
export type { LineSeriesOption }
export type Chart = ECharts
export const createChart = (place: HTMLElement): Chart => init(place)
