import { computed, getCurrentInstance, onMounted, onUnmounted, shallowRef, type Ref } from 'vue'
import {
  DEFAULT_TIME_ZONE,
  detectDeviceTimeZone,
  getUserTimeZone,
  setUserTimeZone,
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
/** The local service, which imports this file through the message texts, has no phone: there it is the default zone. */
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

/** The clock runs while at least one component that uses it is mounted. */
export function useNowClock(): NowClock {
  tick()
  if (getCurrentInstance()) {
    onMounted(join)
    onUnmounted(leave)
  }
  return clock
}

export const useToday = (): NowClock['today'] => useNowClock().today

/** 中国时间, 巴黎时间; 中欧时间 if the app has no name of its own for the zone */
function clockName(zone: string): string {
  const label = timeZoneLabel(zone).replace(/（.*/, '')
  if (!label.includes('/')) return label
  const day = new Date().toLocaleDateString('zh-CN', { timeZone: label, timeZoneName: 'long' })
  return day.replace(/^\S+\s|标准|夏令/g, '')
}

/**
 * 09:00（中国时间）: adds the name of the time zone, unless China, the account and the phone have the same time now.
 * `zone` is the one in which `time` is given: for team sessions China's, otherwise the account's.
 */
export function withTimeZone(time: string, zone = timeZone.value): string {
  const at = Date.now()
  const shown = [DEFAULT_TIME_ZONE, timeZone.value, phoneZone.value].map((one) => zonedTimeOfDay(at, one))
  return !time || new Set(shown).size === 1 ? time : `${time}（${clockName(zone)}）`
}

/** Updates `today` and `hour` after a change of the runner's time zone. */
export function bumpClockZone() {
  timeZone.value = getUserTimeZone()
}

/** Call this whenever the signed-in runner's record is set or cleared. */
export function syncUserTimeZone(user: { timezone?: string | null } | null | undefined) {
  setUserTimeZone(user?.timezone)
  bumpClockZone()
}
