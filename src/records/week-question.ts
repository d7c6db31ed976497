import { shiftDateKey, type DateKey } from '@/lib/time'

/** The question to the coach about the week that begins on this Monday */
export const weekQuestion = (monday: DateKey): string =>
  `请分析我的当前周训练计划（${monday} 至 ${shiftDateKey(monday, 6)}），结合计划安排和已完成训练，判断本周训练负荷、强度分布、恢复安排和执行风险是否合理，并给出可以直接执行的调整建议。`
