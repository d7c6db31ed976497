/*
 * Ties figures in the coach's answer to the laps and load days that tools read in the same turn.
 * buildLiveNumberIndex stores laps under text keys and load days in date order;
 * decorateLiveNumbers then walks a block in reading order and wraps each number for which keyOf
 * finds a key in a `live` element that carries this key. Matching is by string, so keysOf and
 * keyOf must write their keys alike. What stands ahead of a number decides whether it is a target,
 * a time of day or a ratio, so the walk keeps the text already passed, across inline elements.
 */
import type { ChatMessage } from '@/lib/api/coach'
import { isRecord, recordsIn, trimmedText } from '@/lib/checks'
import { formatClock } from '@/lib/durations'
import { isDateKey, type DateKey } from '@/lib/time'
import type { MarkdownElement, MarkdownNode } from '@/talk/markdown/parse'
import { withChildren } from '@/talk/markdown/tree'
import { toolResultOf } from '../../process/tool-result'
import { UNCHANGED_TAGS } from '../layout/metrics'

/**
 * The figures that the coach's tools read for an answer. A figure that the answer repeats can become a link to its
 * source, unless it is a target or belongs to several laps.
 */

export interface ReadLap {
  index: number
  distanceKm: number | null
  durationSeconds: number | null
  paceSecPerKm: number | null
  avgBpm: number | null
}
export interface LapOfActivity {
  lap: ReadLap
  /**
   * `laps` holds the activity's laps that have an index, and the index entries of one activity
   * share this object.
   */
  activity: { id: number; name: string; date: DateKey | null; laps: readonly ReadLap[] }
}
export interface LoadDay {
  date: DateKey
  /** The mean daily load: `acute` of the last 7 days, `usual` of the 21 days before them */
  acute: number | null
  usual: number | null
  ratio: number | null
}

export interface LiveNumberIndex {
  /** The lap behind `duration:4:05`, `pace:3:51` or `bpm:166`; null if several laps share the value */
  laps: ReadonlyMap<string, LapOfActivity | null>
  /** Oldest first */
  loadDays: readonly LoadDay[]
}

type ToolMessage = Pick<ChatMessage, 'role' | 'toolName' | 'content'>

/**
 * Takes numbers and numeric strings: "166" gives 166. A blank string gives null, since Number('')
 * would turn a missing figure into 0; NaN and infinite values give null too.
 */
const numberOf = (value: unknown): number | null => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

const dayOf = (value: unknown): DateKey | null => {
  const day = String(value ?? '').slice(0, 10)
  return isDateKey(day) ? day : null
}

/**
 * The details may be nested under `detail` or be the result itself. A lap without an index is
 * dropped, but one that lacks other figures stays with nulls. Without an id or a single lap there
 * is nothing to link to, so the result is null.
 */
function readActivity(result: Record<string, unknown>): LapOfActivity['activity'] | null {
  const detail = isRecord(result.detail) ? result.detail : result
  const summary = isRecord(detail.summary) ? detail.summary : {}
  const id = numberOf(summary.id ?? result.activityId)
  const laps = recordsIn(detail.laps).flatMap((lap): ReadLap[] => {
    const index = numberOf(lap.index)
    if (index === null) return []
    return [
      {
        index,
        distanceKm: numberOf(lap.distanceKm),
        durationSeconds: numberOf(lap.durationSeconds),
        paceSecPerKm: numberOf(lap.paceSecPerKm),
        avgBpm: numberOf(lap.avgBpm),
      },
    ]
  })
  if (!id || !laps.length) return null
  return { id, name: trimmedText(summary.name), date: dayOf(summary.startTime ?? summary.date), laps }
}

const readLoadDay = (day: Record<string, unknown>): LoadDay[] => {
  const date = dayOf(day.date)
  if (!date) return []
  const { acuteDailyLoad7d: acute, baselineDailyLoad21d: usual, loadRatio: ratio } = day
  return [{ date, acute: numberOf(acute), usual: numberOf(usual), ratio: numberOf(ratio) }]
}

/**
 * A missing duration or pace counts as 0 and so falls below its limit: durations need 10 seconds,
 * paces 60 seconds per km. A heart rate is rounded, so 165.6 is found as `bpm:166`; null or 0
 * gives no key.
 */
function keysOf({ durationSeconds, paceSecPerKm, avgBpm: bpm }: ReadLap): string[] {
  const [duration, pace] = [durationSeconds ?? 0, paceSecPerKm ?? 0]
  return [
    duration >= 10 && `duration:${formatClock(duration)}`,
    pace >= 60 && `pace:${formatClock(pace)}`,
    bpm && `bpm:${Math.round(bpm)}`,
  ].filter((key): key is string => Boolean(key))
}

/** From the messages of one turn; null if its tools read neither laps nor loads */
export function buildLiveNumberIndex(messages: readonly ToolMessage[]): LiveNumberIndex | null {
  const laps = new Map<string, LapOfActivity | null>()
  // An activity may be read twice in a turn. Without this set its laps would meet their own keys
  // the second time, and all of them would count as shared.
  const read = new Set<number>()
  const days = new Map<DateKey, LoadDay>()
  for (const message of messages) {
    const { role, toolName } = message
    if (role !== 'tool') continue
    const { record: result, hasFailed } = toolResultOf(message)
    if (hasFailed) continue
    if (toolName === 'getTrainingActivityDetail' || toolName === 'resolveTrainingActivity') {
      const activity = readActivity(result)
      if (!activity || read.has(activity.id)) continue
      read.add(activity.id)
      for (const lap of activity.laps) {
        // The second lap with a key sets it to null. The test is `has`, not `get`, so a third lap
        // finds the null and can't claim the key again.
        for (const key of keysOf(lap)) laps.set(key, laps.has(key) ? null : { lap, activity })
      }
    } else if (toolName === 'getTrainingLoadTrend') {
      // If a day was read more than once, the last reading stays.
      for (const day of recordsIn(result.days).flatMap(readLoadDay)) days.set(day.date, day)
    }
  }
  const loadDays = [...days.values()].sort((a, b) => a.date.localeCompare(b.date))
  return laps.size || loadDays.length ? { laps, loadDays } : null
}

/**
 * Compares as whole hundredths, so a stored 1.349 matches "1.35" (both 135), while "1.4" is 140
 * and does not.
 */
const hundredths = (ratio: number) => Math.round(ratio * 100)

/** The latest day with this load ratio; `ratio` is text from the answer: 1.35 */
export const loadDayOf = ({ loadDays }: LiveNumberIndex, ratio: string): LoadDay | undefined =>
  loadDays.filter((day) => day.ratio !== null && hundredths(day.ratio) === hundredths(Number(ratio))).at(-1)

// ---- In the answer ----

const NUMBER =
  /(\d{1,2}:\d{2})(\s*\/\s*(?:km|公里))?|(\d{2,3})\s*(?:bpm|次\s*\/\s*分)|(\d{1,2}\.\d{1,2})(?!\d)/gi

const lastPiece = (text: string, ends: RegExp) => text.split(ends).pop()!
const ADVICE = /下次|下回|下一次|建议|目标|争取|控制在|放在|定在|压到|提到|跑到|别超过|不要超过|不超过|以内/
/**
 * Only the current sentence counts, but commas don't end it: in "建议慢一点，4:05" the time is still a
 * target.
 */
const isAdvice = (before: string) => ADVICE.test(lastPiece(before, /[。；;！!？?\n]/))

const TIME_OF_DAY = /早上|上午|中午|下午|晚上|明早|今晚/
/**
 * Here a comma does end the context, so "早上" before a comma says nothing about the time after it.
 * Words such as 出发 count only directly after the time.
 */
const isTimeOfDay = (before: string, after: string) =>
  TIME_OF_DAY.test(lastPiece(before, /[，,、：。；;！!？?\n]/)) || /^\s*(?:出发|起跑|起床|集合)/.test(after)

/**
 * Between 负荷比 and the number at most six characters may stand, without digits or punctuation:
 * "负荷比是 1.35" fits. The words between are then checked for a comparison.
 */
const RATIO_BEFORE = /负荷比([^\d。；;！!？?，,、\n]{0,6})$/
const COMPARED = /超过|高于|低于|大于|小于|不到|不足|突破|[升降][到至]|回到|从|由|比/
/**
 * What follows shows that the number is a bound or part of a range, as in "1.35–1.5" or "1.35 以下",
 * not a reading.
 */
const RATIO_SPAN = /^(?:\.\d|\s*[-–—~～至到]\s*\d|\s*(?:以内|以下|以上|之内|之间|[%％]))/

function keyOf(
  match: RegExpMatchArray,
  before: string,
  after: string,
  index: LiveNumberIndex,
): string | null {
  // One of `time`, `bpm` and `ratio` is set, as they come from different alternatives of NUMBER;
  // `perKm` can only accompany `time`.
  const [, time, perKm, bpm, ratio] = match
  if (isAdvice(before)) return null
  if (ratio) {
    const words = RATIO_BEFORE.exec(before)?.[1]
    if (words === undefined || COMPARED.test(words) || RATIO_SPAN.test(after)) return null
    return loadDayOf(index, ratio) ? `loadRatio:${ratio}` : null
  }
  // Pieces of longer numbers are refused: in "112:30" the match is "12:30" after a digit, and in
  // "1:04:05" it is "1:04" before a colon. A time with "/km" is a pace and skips the second check.
  if (time && /[\d:.]$/.test(before)) return null
  if (time && !perKm && (/^[\d:]/.test(after) || isTimeOfDay(before, after))) return null
  const key = time ? `${perKm ? 'pace' : 'duration'}:${time}` : `bpm:${bpm}`
  // An unknown key gives undefined and a shared one null; neither becomes a link.
  return index.laps.get(key) ? key : null
}

/**
 * Figures in a thing to do are targets, so they stay plain, like those in code, links and sources.
 */
const SHIELDED = new Set([...UNCHANGED_TAGS, 'do'])
const PARAGRAPHS = new Set(['p', 'lead', 'reason', 'section-title', 'li', 'td', 'th'])
const STARTS_ANEW = new Set([...PARAGRAPHS, 'br', 'blockquote'])
const MARKS = new Set(['live', 'do', 'stop'])
const MAX_MARKS = 3

/**
 * Counts nested marks too. Two linked figures, a `do` and a `stop` make 4, which is over
 * MAX_MARKS.
 */
const countMarks = (node: MarkdownNode): number =>
  typeof node === 'string'
    ? 0
    : Number(MARKS.has(node.tag)) + node.children.reduce((sum, child) => sum + countMarks(child), 0)

/** Turns numbers of a block into links to the sources that `keyOf` finds. */
export function decorateLiveNumbers(block: MarkdownElement, index: LiveNumberIndex): MarkdownElement {
  // Shared by `readWords` and `read`, so children must be visited in reading order.
  let before = ''

  const readWords = (words: string): MarkdownNode[] => {
    const pieces: MarkdownNode[] = []
    let end = 0
    for (const match of words.matchAll(NUMBER)) {
      const after = match.index + match[0].length
      const key = keyOf(match, before + words.slice(0, match.index), words.slice(after), index)
      // `end` stays where it was, so a refused number becomes part of the next plain piece.
      if (!key) continue
      if (match.index > end) pieces.push(words.slice(end, match.index))
      pieces.push({ tag: 'live', value: key, children: [match[0]] })
      end = after
    }
    before += words
    if (end < words.length) pieces.push(words.slice(end))
    return pieces
  }

  const read = (element: MarkdownElement, isShielded: boolean): MarkdownElement => {
    if (STARTS_ANEW.has(element.tag)) before = ''
    const shielded = isShielded || SHIELDED.has(element.tag)
    const live = withChildren(
      element,
      element.children.flatMap((child) => {
        if (typeof child !== 'string') return [read(child, shielded)]
        if (!shielded) return readWords(child)
        // Shielded words get no links but still count as context for the numbers after them.
        before += child
        return [child]
      }),
    )
    // With so many marks in one paragraph no link would stand out, so the paragraph gets none.
    return live !== element && PARAGRAPHS.has(element.tag) && countMarks(live) > MAX_MARKS ? element : live
  }
  return read(block, false)
}
