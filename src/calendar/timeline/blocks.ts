import { clamp } from '@/lib/checks'
import { isDone, type CalendarSession } from '@/training/days/sessions'

/** A session on the timeline. Blocks that would touch are in different lanes. */
export interface TimelineBlock {
  session: CalendarSession
  /** Minutes since midnight */
  start: number
  end: number
  /** 0 is the top one. */
  lane: number
  /** The lane is free between these minutes, so the text may be wider than the block. */
  freeFrom: number
  freeUntil: number
}

export const TIMELINE_START = 5 * 60
export const TIMELINE_END = 23 * 60
const LANE_GAP = 5
/** The shortest block that has room for its text, in minutes */
const SHORTEST = { done: 120, planned: 180 }
const MINUTES_PER_KM = 6
const USUAL_START = { morning: 8 * 60, afternoon: 18 * 60, done: 7 * 60 }

const inDay = (minute: number) => clamp(minute, TIMELINE_START, TIMELINE_END)

/** The distance of a minute from the left edge, in per cent of the width */
export const positionOfMinute = (minute: number): number =>
  ((minute - TIMELINE_START) / (TIMELINE_END - TIMELINE_START)) * 100

function startOf(session: CalendarSession): number {
  if (session.startMinute !== null) return session.startMinute
  if (isDone(session)) return USUAL_START.done
  return session.isAfternoon ? USUAL_START.afternoon : USUAL_START.morning
}

function minutesOf(session: CalendarSession): number {
  const seconds = isDone(session) ? session.entry.durationSeconds : null
  if (seconds) return seconds / 60
  return session.km * MINUTES_PER_KM || (isDone(session) ? 30 : 60)
}

function spanOf(session: CalendarSession): Pick<TimelineBlock, 'session' | 'start' | 'end'> {
  const shortest = SHORTEST[session.kind]
  const start = inDay(startOf(session))
  const end = inDay(start + Math.max(minutesOf(session), shortest))
  // Late in the evening, a short block is extended to the left instead.
  return { session, start: Math.min(start, end - shortest), end }
}

export function layOutBlocks(sessions: readonly CalendarSession[]): {
  blocks: TimelineBlock[]
  lanes: number
} {
  const spans = sessions
    .map(spanOf)
    .sort((a, b) => a.start - b.start || Number(isDone(b.session)) - Number(isDone(a.session)))
  /** The last block of each lane */
  const last: TimelineBlock[] = []
  const blocks = spans.map((span) => {
    const free = last.findIndex(({ end }) => end + LANE_GAP <= span.start)
    const lane = free < 0 ? last.length : free
    const before = last[lane]
    const freeFrom = before ? (before.end + span.start) / 2 : TIMELINE_START
    if (before) before.freeUntil = freeFrom
    return (last[lane] = { ...span, lane, freeFrom, freeUntil: TIMELINE_END })
  })
  return { blocks, lanes: last.length }
}
