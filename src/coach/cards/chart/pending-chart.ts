import { type ToolResult } from '../../process/tool-result'
import { toolGroupOf } from '../../process/tools'
import { isRecord, parseJson } from '@/lib/checks'

/** A chart that is still being drawn after the coach has answered */
export interface PendingChart {
  jobId: string
  /** The name of the tool that draws it, without which the result can't be read */
  tool: string
}

export function readPendingChart({ record }: ToolResult, tool: string): PendingChart | null {
  const { kind, jobId } = record
  const isPending = kind === 'training_visualization_pending' && toolGroupOf(tool) === 'chart'
  return isPending && typeof jobId === 'string' && /^[\da-f]{16}$/.test(jobId) ? { jobId, tool } : null
}

const SKIPPED: Record<string, string> = {
  'chart-builder-empty-chart': '缺少对应数据，未生成图表',
  'chart-builder-timeout': '图表生成失败，可重试',
  'chart-builder-model-failed': '图表生成失败，可重试',
  'chart-builder-failed': '图表生成失败，可重试',
}

/** Why there is no chart, though the job has ended */
export function skippedText(result: string | null): string {
  const value = parseJson(result ?? '')
  if (!isRecord(value) || value.kind !== 'training_visualization_skipped') return '未生成图表'
  return SKIPPED[String(value.reason)] ?? '未生成图表，文字结论仍有效'
}
