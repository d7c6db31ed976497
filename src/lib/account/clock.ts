import { computed, getCurrentInstance, onMounted, onUnmounted, shallowRef, type Ref } from 'vue'
import { isRecord } from '../checks'
import { isNativeApp } from '../host/native/platform'
import { readStored } from '../storage'
import {
  daysBetween,
  DEFAULT_TIME_ZONE,
  detectDeviceTimeZone,
  getUserTimeZone,
  isDateKey,
  momentMillis,
  monthDayLabel,
  setUserTimeZone,
  shiftDateKey,
  timeZoneLabel,
  toDateKey,
  zonedHour,
  zonedTimeOfDay,
  type DateKey,
} from '../time'

// ---- One clock for all views, so that a page left open overnight shows the new day ----

export interface NowClock {
  /** Changes once a minute */
  now: Readonly<Ref<Date>>
  today: Readonly<Ref<DateKey>>
  hour: Readonly<Ref<number>>
}

const TICK_MS = 30_000

const now = shallowRef(new Date())
const timeZone = shallowRef(getUserTimeZone())
/** The service has no phone, and borrows texts of the client. */
const phoneZone = shallowRef(globalThis.document ? detectDeviceTimeZone() : DEFAULT_TIME_ZONE)
const clock: NowClock = {
  now,
  today: computed(() => toDateKey(now.value, timeZone.value)),
  hour: computed(() => zonedHour(now.value, timeZone.value)),
}

const minuteOf = (date: Date) => Math.floor(date.getTime() / 60_000)

function tick() {
  const current = new Date()
  if (minuteOf(current) !== minuteOf(now.value)) now.value = current
  phoneZone.value = detectDeviceTimeZone()
}

function tickWhenShown() {
  if (!document.hidden) tick()
}

let users = 0
let timer: ReturnType<typeof setInterval> | undefined

function join() {
  users += 1
  if (users > 1) return
  tick()
  timer = setInterval(tick, TICK_MS)
  document.addEventListener('visibilitychange', tickWhenShown)
  window.addEventListener('focus', tickWhenShown)
  window.addEventListener('pageshow', tickWhenShown)
}

function leave() {
  if (!users) return
  users -= 1
  if (users) return
  clearInterval(timer)
  document.removeEventListener('visibilitychange', tickWhenShown)
  window.removeEventListener('focus', tickWhenShown)
  window.removeEventListener('pageshow', tickWhenShown)
}

/** It runs while at least one component that asked for it is mounted. */
export function useNowClock(): NowClock {
  tick()
  if (getCurrentInstance()) {
    onMounted(join)
    onUnmounted(leave)
  }
  return clock
}

export const useToday = (): NowClock['today'] => useNowClock().today

/** 中国时间, 巴黎时间, and 中欧时间 where the app has no name of its own */
function clockName(zone: string): string {
  const label = timeZoneLabel(zone).replace(/（.*/, '')
  if (!label.includes('/')) return label
  const day = new Date().toLocaleDateString('zh-CN', { timeZone: label, timeZoneName: 'long' })
  return day.replace(/^\S+\s|标准|夏令/g, '')
}

/**
 * 09:00（中国时间）: an hour at which people expect each other, with the clock that it is read on. An hour without a name
 * is China's, so it has none where China, account and phone show the same. Teams meet by China's clock, whatever the
 * runner's; the account's is meant where no zone is given.
 */
export function withClock(time: string, zone = timeZone.value): string {
  const at = Date.now()
  const shown = [DEFAULT_TIME_ZONE, timeZone.value, phoneZone.value].map((one) => zonedTimeOfDay(at, one))
  return !time || new Set(shown).size === 1 ? time : `${time}（${clockName(zone)}）`
}

/** Today and the hour follow a change of the runner's zone. */
export function bumpClockZone() {
  timeZone.value = getUserTimeZone()
}

/** To be called whenever the signed-in runner is set or cleared. */
export function syncUserTimeZone(user: { timezone?: string | null } | null | undefined) {
  setUserTimeZone(user?.timezone)
  bumpClockZone()
}

// ---- Review mode: somebody looks at a runner's records as they stood at a moment, and changes nothing ----

export type ReviewFocus =
  | { kind: 'activity'; trainResultId: string; date?: string }
  | { kind: 'range'; from: DateKey; to: DateKey }

export interface ReviewContext {
  /** What is being reviewed */
  label: string
  /** The moment as of which the client runs */
  recordsCutoff: string
  askedAt?: string
  hideMap: boolean
  focus: ReviewFocus | null
}

const REVIEW_KEY = 'klvr.review.context'

/** Decided once, when the clock is set: a review prepared later concerns the next page. */
let pageContext: ReviewContext | null | undefined

const asRecord = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export function parseReviewFocus(value: unknown): ReviewFocus | null {
  const { kind, trainResultId, date, from, to } = asRecord(value)
  if (kind === 'range') return isDateKey(from) && isDateKey(to) ? { kind, from, to } : null
  if (kind !== 'activity' || !/^\d+$/.test(String(trainResultId))) return null
  return { kind, trainResultId: String(trainResultId), ...(typeof date === 'string' && { date }) }
}

function parseReviewContext(text: string | null | undefined): ReviewContext | null {
  const { label, recordsCutoff, askedAt, hideMap, focus } = asRecord(JSON.parse(text ?? 'null'))
  if (typeof label !== 'string' || typeof recordsCutoff !== 'string') return null
  return {
    label,
    recordsCutoff,
    ...(typeof askedAt === 'string' && { askedAt }),
    hideMap: hideMap === true,
    focus: parseReviewFocus(focus),
  }
}

/** Whoever reviews may not be meant to see where it was: no map, no route. */
export const hidesMap = (): boolean => readReviewContext()?.hideMap === true

/** Null when nobody reviews: without `?review` in the address, in the native shell, and when anything is amiss. */
export function readReviewContext(
  query?: string,
  storage?: Pick<Storage, 'getItem'> | null,
  isNative = isNativeApp(),
): ReviewContext | null {
  if (isNative) return null
  if (query === undefined && pageContext !== undefined) return pageContext
  if (!new URLSearchParams(query ?? globalThis.location?.search).has('review')) return null
  try {
    return parseReviewContext(storage === undefined ? readStored(REVIEW_KEY) : storage?.getItem(REVIEW_KEY))
  } catch {
    return null
  }
}

/**
 * Shifts the time that every part of the page reads to the moment under review. To be called once, before anything else
 * is created. Answers the shift in milliseconds.
 */
export function installReviewClock(context = readReviewContext()): number | null {
  pageContext = context
  const cutoff = momentMillis(context?.recordsCutoff)
  if (Number.isNaN(cutoff)) return null

  const DeviceDate = Date
  const offset = cutoff - DeviceDate.now()
  const reviewNow = () => DeviceDate.now() + offset
  globalThis.Date = new Proxy(DeviceDate, {
    construct: (target, args, newTarget) =>
      Reflect.construct(target, args.length ? args : [reviewNow()], newTarget) as Date,
    apply: () => new DeviceDate(reviewNow()).toString(),
    get: (target, key) => (key === 'now' ? reviewNow : Reflect.get(target, key)),
  })
  return offset
}

export function reviewBannerText({ label, recordsCutoff }: ReviewContext): string {
  const cutoff = momentMillis(recordsCutoff)
  const shown = Number.isNaN(cutoff)
    ? recordsCutoff
    : `${monthDayLabel(toDateKey(cutoff, DEFAULT_TIME_ZONE))} ${zonedTimeOfDay(cutoff, DEFAULT_TIME_ZONE).slice(0, 5)}`
  return `评审只读 · ${label} · 记录截止 ${shown}`
}

const LONGEST_RANGE_DAYS = 14

/** The day to scroll to: a long range is shown from its last fortnight. */
export function clampReviewRange({ from, to }: { from: DateKey; to: DateKey }): DateKey {
  const isLong = daysBetween(from, to) >= LONGEST_RANGE_DAYS
  return isLong ? shiftDateKey(to, 1 - LONGEST_RANGE_DAYS) : from
}
