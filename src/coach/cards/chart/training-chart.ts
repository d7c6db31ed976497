/*
 * Reads a tool's result as a chart, but gives null without reading it if the tool isn't in the
 * chart group.
 */
import { readChartSpec, type TrainingChartSpec } from '@/visuals/card/spec'
import type { ToolResult } from '../../process/tool-result'
import { toolGroupOf } from '../../process/tools'

export const readTrainingChart = ({ record }: ToolResult, tool: string): TrainingChartSpec | null =>
  toolGroupOf(tool) === 'chart' ? readChartSpec(record) : null
