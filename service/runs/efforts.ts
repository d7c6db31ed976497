import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { Activity } from './activity.ts'
import { FASTEST_RUN, type Piece } from './outing.ts'

/** The distances in metres for which best times are kept */
export const EFFORT_DISTANCES = [800, 1000, 1500, 3000, 5000, 10_000, 21_097, 42_195] as const

/** The fastest time for a distance anywhere in the run, in seconds; 0 if the run is too short */
function bestTime(metres: number[], seconds: number[], distance: number): number {
  const last = metres.length - 1
  if (metres[last]! < distance) return 0
  const timeAt = (place: number, at: number) => {
    const share = (at - metres[place]!) / (metres[place + 1]! - metres[place]! || 1)
    return seconds[place]! + share * (seconds[place + 1]! - seconds[place]!)
  }
  let best = Infinity
  // The speed is constant within a piece, so the fastest stretch starts or ends where a piece does.
  for (let start = 0, end = 0; metres[start]! + distance <= metres[last]!; start++) {
    while (end < last - 1 && metres[end + 1]! < metres[start]! + distance) end++
    best = Math.min(best, timeAt(end, metres[start]! + distance) - seconds[start]!)
  }
  for (let start = 0, end = 1; end <= last; end++) {
    if (metres[end]! < distance) continue
    while (start < last - 1 && metres[start + 1]! < metres[end]! - distance) start++
    best = Math.min(best, seconds[end]! - timeAt(start, metres[end]! - distance))
  }
  return Math.round(best)
}

/** The best time for each distance, or 0. The first piece that is too fast for a run, and all after it, don't count. */
export function bestTimes(
  pieces: readonly Piece[],
  distances: readonly number[] = EFFORT_DISTANCES,
): number[] {
  const metres = [0]
  const seconds = [0]
  for (const piece of pieces) {
    if (piece.metres > piece.seconds * FASTEST_RUN) break
    metres.push(metres.at(-1)! + piece.metres)
    seconds.push(seconds.at(-1)! + piece.seconds)
  }
  return distances.map((distance) => bestTime(metres, seconds, distance))
}

/** The best effort of each activity over one distance, in the order of the activities */
export function effortsAtDistance(activities: readonly Activity[], distanceM: number) {
  const place = (EFFORT_DISTANCES as readonly number[]).indexOf(distanceM)
  return activities.flatMap(({ item, bestTimes }) => {
    const elapsedSeconds = bestTimes[place]
    if (!elapsedSeconds) return []
    const { id, date, name } = item.trainResult
    return [{ distanceM, elapsedSeconds, date, trainResultId: id, name, source: 'ACTIVITY' }]
  })
}

const RECENT_DAYS = 90

export function bestEfforts(activities: readonly Activity[], today: DateKey) {
  const recentSince = shiftDateKey(today, -RECENT_DAYS)
  const distances = EFFORT_DISTANCES.map((distanceM) => {
    const fastestFirst = effortsAtDistance(activities, distanceM).sort(
      (a, b) => a.elapsedSeconds - b.elapsedSeconds,
    )
    const recent = fastestFirst.find(({ date }) => date >= recentSince)
    return { distanceM, best: fastestFirst[0] ?? null, recent: recent ?? null }
  })
  return { complete: true, recentDays: RECENT_DAYS, distances: distances.filter(({ best }) => best) }
}
