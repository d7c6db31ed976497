import { twoDigits } from '../src/lib/durations.ts'
import { toDateKey, zonedTimeOfDay, type DateKey } from '../src/lib/time.ts'

const MINUTE = 60_000

/** Seconds by which a zone's clocks are ahead of UTC at that moment */
export function utcOffsetAt(ms: number, zone: string): number {
  const minute = Math.floor(ms / MINUTE) * MINUTE
  return (Date.parse(`${toDateKey(minute, zone)}T${zonedTimeOfDay(minute, zone)}Z`) - minute) / 1000
}

/** The offset at noon UTC of that day */
export const utcOffsetOn = (date: DateKey, zone: string): number =>
  utcOffsetAt(Date.parse(`${date}T12:00Z`), zone)

/** The moment at which a zone's clocks show `reading`, such as 2026-03-29T03:10 */
export function momentAt(reading: string, zone: string): number {
  const ms = Date.parse(`${reading}Z`)
  const near = ms - utcOffsetAt(ms, zone) * 1000
  return ms - utcOffsetAt(near, zone) * 1000
}

/** Such as +08:00 */
export function offsetText(utcOffset: number): string {
  const minutes = Math.abs(utcOffset) / 60
  return `${utcOffset < 0 ? '-' : '+'}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(Math.floor(minutes % 60))}`
}

/** The local time with its UTC offset, such as 2026-03-29T03:10:00+02:00 */
export const localTime = (ms: number, utcOffset: number): string =>
  new Date(ms + utcOffset * 1000).toISOString().slice(0, 19) + offsetText(utcOffset)
