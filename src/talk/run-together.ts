/*
 * Builds the Chinese lines that a chat shows about a run two people did together, and the values
 * with which an invitation to the next one starts. Parts that are absent from the run drop out of
 * the texts together with their separators.
 */
import type { RunTogether } from '@/lib/api/friends'
import type { DirectMessage } from '@/lib/api/talk'
import {
  momentMillis,
  monthDayWithYear,
  shiftDateKey,
  toDateKey,
  zonedTimeOfDay,
  type DateKey,
} from '@/lib/time'
import { paceText } from '@/training/quantities'
import { formatChatTime } from './chat-time'
import { chatDistanceText } from './quantities'

/**
 * `filter(Boolean)` drops empty strings and 0 as well, so a run with 0 minutes together shows no
 * minutes, and no stray dot either.
 */
const joined = (parts: readonly (string | 0 | null | undefined)[], between = ' · ') =>
  parts.filter(Boolean).join(between)

/** 昨天 07:02 · 世纪公园 */
export const runTogetherWhenText = ({ startedAt, place }: RunTogether, now: number = Date.now()): string =>
  joined([formatChatTime(startedAt, now, true), place?.trim()])

/** 一起 25 分钟 · 你 8.2 公里 5:05/公里 · 他 8 公里 5:11/公里 */
export function runTogetherCompareText(run: RunTogether, otherLabel = '他'): string {
  const ofOne = (who: string, km: number | null | undefined, pace: number | null | undefined) => {
    const did = joined([chatDistanceText(km), paceText(pace)], ' ')
    // With neither distance nor pace, the empty string goes back to the outer `joined`, which
    // leaves the person out instead of showing a bare label.
    return did && `${who} ${did}`
  }
  return joined([
    run.minutesTogether && `一起 ${run.minutesTogether} 分钟`,
    ofOne('你', run.myDistanceKm, run.myPaceSecPerKm),
    ofOne(otherLabel, run.theirDistanceKm, run.theirPaceSecPerKm),
  ])
}

const LONGEST_NOTE = 80

/** 我们3月8日在世纪公园一起跑了 8.2 公里 */
export function runAgainInviteNote({ startedAt, place, myDistanceKm }: RunTogether): string {
  const day = toDateKey(startedAt)
  const where = place?.trim() ? `在${place.trim()}` : ''
  const distance = chatDistanceText(myDistanceKm)
  // The cut takes from the end, so a very long place costs the distance first.
  return `我们${day && monthDayWithYear(day)}${where}一起跑了${distance && ` ${distance}`}`.slice(
    0,
    LONGEST_NOTE,
  )
}

/** What the invitation form starts with */
export interface RunSlot {
  day: DateKey
  time: string
  place: string | null
  distanceKm: number | null
}

/** The next occurrence of the run's weekday and time */
export function nextWeeklyRunSlot(run: RunTogether, now: number = Date.now()): RunSlot {
  const time = zonedTimeOfDay(run.startedAt).slice(0, 5)
  const isOver = (day: DateKey) =>
    day < toDateKey(now) || (day === toDateKey(now) && time < zonedTimeOfDay(now).slice(0, 5))
  // Moves in whole weeks, which keeps the weekday. For a run on 8 March seen on 18 March, 15 March
  // is over, so it becomes 22 March.
  let day = shiftDateKey(toDateKey(momentMillis(run.startedAt)), 7)
  while (isOver(day)) day = shiftDateKey(day, 7)
  // 8.2 km becomes 8; 0.4 km rounds to 0, which turns into null.
  return { day, time, place: run.place ?? null, distanceKm: Math.round(run.myDistanceKm ?? 0) || null }
}

/** 你拍了拍「高明」的跑鞋 */
export function pokeText({ mine, body }: Pick<DirectMessage, 'mine' | 'body'>, name: string): string {
  const suffix = body?.trim() || '的跑鞋'
  return mine ? `你拍了拍「${name}」${suffix}` : `「${name}」拍了拍你${suffix}`
}
