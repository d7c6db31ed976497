import type { JobQueue } from '@/lib/api/jobs'
import { formatClockTime, momentMillis } from '@/lib/time'

/** When a plan would be ready if it were requested now; empty without a current estimate */
export function queueText(queue: JobQueue | undefined, now: Date): string {
  const { aheadCount, runningCount, estimatedStartAt, estimatedFinishAt } = queue ?? {}
  if (!(momentMillis(estimatedFinishAt) > now.getTime())) return ''
  const ready = `${formatClockTime(estimatedFinishAt)} 左右排好`
  const isAhead = (aheadCount ?? 0) > 0
  const start = isAhead && formatClockTime(estimatedStartAt)
  return [
    (runningCount ?? 0) > 0 && `正在生成 ${runningCount} 份`,
    isAhead ? `排队 ${aheadCount} 份` : (runningCount ?? 0) > 0 && '无需排队',
    start ? `预计 ${start} 开始、${ready}` : `预计 ${ready}`,
  ]
    .filter(Boolean)
    .join('，')
}
