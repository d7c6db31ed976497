import type { WeekRange } from '@/lib/time'

/** The question to the coach about a week in which running and strength have to fit together */
export const weekQuestion = ({ dateFrom, dateTo }: WeekRange): string =>
  `请核对我 ${dateFrom} 至 ${dateTo} 的跑步、力量和体能安排。先说明课表中的实际日期与内容、已审核依据和缺失信息，再给可选的调整草稿；不要自动改动课表。`
