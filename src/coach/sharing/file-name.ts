/*
 * Builds the export's file name from local time, to the minute; months count from zero, hence the
 * added one.
 */
import { twoDigits } from '@/lib/durations'

/** strivon-coach-20270303-0905.png */
export function shareFileName(extension: 'png' | 'pdf', now = new Date()): string {
  const day = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join('')
  return `strivon-coach-${day}-${[now.getHours(), now.getMinutes()].map(twoDigits).join('')}.${extension}`
}
