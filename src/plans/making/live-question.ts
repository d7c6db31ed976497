import type { DateKey } from '@/lib/time'

/** The question about a session of a plan that is still being made */
export const liveSessionQuestion = (week: number, date: DateKey, title: string): string =>
  `帮我看看新课表里 第 ${week} 周 ${date} 的「${title}」怎么跑更稳？`
