/*
 * Reads a typed pace leniently: the text is normalised, tried as a clock time, then as bare
 * digits, and the reading is kept only between 2:00 and 12:00.
 */
import type { PaceReading } from '../../src/lib/api/profile.ts'
import { toHalfWidth } from '../../src/lib/typed-text.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'

/** 4:30 and its like are clear; 4.30 and 430 may mean something else. */
export function parseTypedPace(typed: string): PaceReading {
  const text = toHalfWidth(typed)
    .replaceAll(/\s|\/?(km|公里|千米)$|秒$/gi, '')
    .replaceAll(/分钟?/g, ':')
  const clear = parseClockTime(text)
  const loose = /^(\d{1,2})\.?([0-5]\d)$/.exec(text)
  // Without a clock time, 430 splits into 4 and 30, giving 270 and 4:30; text that matches neither
  // way becomes 0 and is unreadable.
  const seconds = clear ?? (loose ? Number(loose[1]) * 60 + Number(loose[2]) : 0)
  const readable = seconds >= 120 && seconds <= 720
  const canonical = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  return { readable, canonical: readable ? canonical : null, ambiguous: readable && clear === null }
}
