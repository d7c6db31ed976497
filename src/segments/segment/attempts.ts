import type { SegmentAttempt } from '@/lib/api/segments'
import { toDateKey } from '@/lib/time'
import { formatElapsedMillis } from './texts'

/** The runner's own times on a segment, oldest first */

const MAX_CHARTED = 12

/** 3/7 */
export function shortDate(moment: string): string {
  const [, month, day] = toDateKey(moment).split('-').map(Number)
  return `${month}/${day}`
}

interface AttemptBar {
  key: string
  name: string
  /** As a share of the chart's height: the faster, the higher */
  height: number
  isNewest: boolean
  /** Only the best and the newest bar have a time, and only some have a date. */
  time: string | null
  date: string | null
}

const LOWEST = 0.35
const DATE_EVERY = 4

export function attemptBars(attempts: readonly SegmentAttempt[]): AttemptBar[] {
  const times = attempts.map(({ elapsedMillis }) => elapsedMillis)
  const [best, worst] = [Math.min(...times), Math.max(...times)]
  return attempts.slice(-MAX_CHARTED).map(({ startedAt, elapsedMillis }, index, shown) => {
    const isNewest = index === shown.length - 1
    const [date, time] = [shortDate(startedAt), formatElapsedMillis(elapsedMillis)]
    return {
      key: startedAt,
      name: `${date} ${time}`,
      height: best === worst ? 1 : LOWEST + ((1 - LOWEST) * (worst - elapsedMillis)) / (worst - best),
      isNewest,
      time: isNewest || elapsedMillis === best ? time : null,
      date: isNewest || index % DATE_EVERY === 0 ? date : null,
    }
  })
}

export const progressQuestion = (name: string, distance: string, attempts: readonly SegmentAttempt[]) => {
  const latest = attempts.slice(-MAX_CHARTED).map(({ startedAt, elapsedMillis }) => {
    return `${shortDate(startedAt)} ${formatElapsedMillis(elapsedMillis)}`
  })
  return `我在赛段「${name}」（${distance}）上跑过 ${attempts.length} 次，最近几次用时：${latest.join('、')}。结合那几次训练分别是什么课，我在这条路上有没有进步？只比同一类的课。`
}
