import { defineAsyncComponent } from 'vue'

/** Loaded when the first chart is shown: the library weighs as much as the rest of a view. */
export const EChart = defineAsyncComponent(() => import('./EChart.vue'))

export type { Chart, ChartOption, LineSeriesOption } from './echarts'
export * from './colors'
export * from './context'
