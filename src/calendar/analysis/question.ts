import type { DateKey } from '@/lib/time'

/** The question that `AnalysisDialog` sends to the coach */
export const analysisQuestion = (start: DateKey, end: DateKey): string =>
  `请分析我在 ${start} 至 ${end} 的训练状态，结合计划安排和已完成训练，判断训练负荷、强度分布、恢复安排和执行风险是否合理，并给出可以直接执行的调整建议。`
