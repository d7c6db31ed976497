import { toDateKey, zonedTimeOfDay, type DateKey } from '../src/lib/time.ts'

/** Seconds by which a zone's clocks are ahead of UTC at a day's noon. */
export function utcOffsetOn(date: DateKey, zone: string): number {
  const noon = Date.parse(`${date}T12:00Z`)
  return (Date.parse(`${toDateKey(noon, zone)}T${zonedTimeOfDay(noon, zone)}Z`) - noon) / 1000
}

const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')

/** Such as +08:00 */
export function offsetText(utcOffset: number): string {
  const minutes = Math.abs(utcOffset) / 60
  return `${utcOffset < 0 ? '-' : '+'}${twoDigits(minutes / 60)}:${twoDigits(minutes % 60)}`
}

/** A date-time that reads as the runner's clock and as a moment. */
export const localTime = (ms: number, utcOffset: number): string =>
  new Date(ms + utcOffset * 1000).toISOString().slice(0, 19) + offsetText(utcOffset)
