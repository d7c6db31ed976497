/*
 * Words the title, days and facts of a saved calendar, with a substitute wherever the record lacks
 * one.
 */
import type { SavedCalendarExport } from '@/lib/api/calendar-exports'
import { momentMillis, monthDayWithYear, toDateKey } from '@/lib/time'

/** Texts about a saved calendar */

export const savedRangeText = ({ dateFrom, dateTo }: SavedCalendarExport): string =>
  dateFrom === dateTo ? dateFrom : `${dateFrom} — ${dateTo}`

/**
 * An empty title falls back to the days as well, not just a missing one.
 */
export const savedTitle = (saved: SavedCalendarExport): string => saved.title || savedRangeText(saved)

const FORMATS: Record<string, string> = { XLSX: 'Excel 日历', PNG: '图片日历' }

export const savedFactsText = ({ format, createdAt }: SavedCalendarExport): string => {
  // A missing time, or one at or before the epoch, gives no date.
  const isDated = createdAt && momentMillis(createdAt) > 0
  return `${FORMATS[format] ?? '详细 HTML'} · ${isDated ? `保存于 ${monthDayWithYear(toDateKey(createdAt))}` : '已保存'}`
}
