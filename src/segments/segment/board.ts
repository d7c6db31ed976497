import type { BoardPeriod, SegmentBoard, SegmentBoardEntry } from '@/lib/api/segments'

/** What a board offers to choose from, and how it shows its runners */

export const SEGMENT_BOARD_PERIODS: readonly { value: BoardPeriod; label: string }[] = [
  { value: 'WEEK', label: '本周' },
  { value: 'MONTH', label: '本月' },
  { value: 'YEAR', label: '今年' },
  { value: 'ALL', label: '历史' },
]

export const MAX_BOARD_ROWS = 30

const DAY_MS = 86_400_000
const NEW_RECORD_DAYS = 7
export const isNewRecord = ({ rank, achievedAt }: SegmentBoardEntry, now: Date) =>
  rank === 1 && now.getTime() - Date.parse(achievedAt) < NEW_RECORD_DAYS * DAY_MS

/** The distances to choose from, including that of the shown board. Null, the whole segment, comes first. */
export function distanceChoicesOf({ distances, distanceMeters }: SegmentBoard) {
  const offered = (distances ?? []).map((one) => ({ ...one, distanceMeters: one.distanceMeters ?? null }))
  const own = distanceMeters ?? null
  const all = offered.some((one) => one.distanceMeters === own)
    ? offered
    : [...offered, { distanceMeters: own, runnerCount: 0 }]
  return all.sort((one, other) => (one.distanceMeters ?? 0) - (other.distanceMeters ?? 0))
}

// ---- The finish straight, at the moment when the fastest runner finishes ----

/** Metres from the line back to the left edge: 10, 20, 50, 100, 200 … */
function scaleFor(most: number): number {
  for (let size = 10; ; size *= 10) for (const part of [1, 2, 5]) if (part * size >= most) return part * size
}

/** Returns how far along the straight each runner is, 0 to 1, and how many metres long it is. */
export function finishStraight(entries: readonly Pick<SegmentBoardEntry, 'elapsedMillis'>[], metres: number) {
  const first = Math.min(...entries.map(({ elapsedMillis }) => elapsedMillis))
  const behind = entries.map(({ elapsedMillis }) => metres * (1 - first / elapsedMillis))
  const scale = scaleFor(Math.max(...behind) * 1.05)
  return { scale, shares: behind.map((gap) => 1 - gap / scale) }
}
