import { finiteNumberOrNull, isRecord, listOrEmpty, recordsIn, trimmedText } from '@/lib/checks'
import type { ToolResult } from './tool-result'

/** How an analysis came to its figures */
export interface AnalysisMethod {
  question: string
  /** Its successful queries; if there are none, its plan */
  steps: { purpose: string; rows: number | null }[]
  /** How many queries had to be rewritten */
  retried: number
}

export function readAnalysisMethod({ record }: ToolResult): AnalysisMethod | null {
  const analysis = isRecord(record['深入分析']) ? record['深入分析'] : record
  const method = analysis['怎么算的']
  if (!isRecord(method)) return null
  const queries = recordsIn(method['查询'])
    .filter((query) => !('报错' in query))
    .map((query) => ({ purpose: trimmedText(query['目的']), rows: finiteNumberOrNull(query['行数']) }))
  const plan = listOrEmpty(method['计划']).map((step) => ({ purpose: String(step), rows: null }))
  const steps = queries.length ? queries : plan
  if (!steps.length) return null
  return {
    question: trimmedText(method['问题']),
    steps,
    retried: finiteNumberOrNull(method['改写重查']) ?? 0,
  }
}
