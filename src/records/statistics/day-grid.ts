/*
 * Lays out recent training as one cell per day, oldest week first. The current week is complete up
 * to Sunday, so it can hold days after today, which are marked and carry no training. By default
 * there are 84 cells; the one at index 9 is the Wednesday of week 1.
 */
import type { LoadTrendDay } from '@/lib/api/schedule'
import { WEEK_LENGTH, type DateKey } from '@/lib/time'
import type { IntensityClass } from '@/training/zones/anchors'
import { dayLabel, opacityForShare, trainingDays } from '@/training/load/training-days'
import { datesFrom, mondaysUntil } from '@/training/load/training-weeks'

export interface GridCell {
  /** 0 is the oldest. */
  week: number
  /** 0 for Monday */
  weekday: number
  date: DateKey
  /** Null on days without known training */
  key: IntensityClass | null
  weight: number
  /**
   * Null for 0 km, too
   */
  km: number | null
  future: boolean
  /**
   * True if the day isn't in the future and the data has no entry for it
   */
  unknown: boolean
  label: string
}

/** The days of the last weeks, each week from Monday to Sunday */
export function dayGridCells(days: readonly LoadTrendDay[], today: DateKey, weeks = 12): GridCell[] {
  const { known, heaviestLoad } = trainingDays(days)
  return datesFrom(mondaysUntil(today, weeks)[0]!, weeks * WEEK_LENGTH).map((date, index) => {
    const future = date > today
    const day = future ? undefined : known.get(date)
    const key = day?.purpose ?? null
    return {
      week: Math.floor(index / WEEK_LENGTH),
      weekday: index % WEEK_LENGTH,
      date,
      key,
      weight: day && key ? opacityForShare(day.load / heaviestLoad) : 0,
      km: day?.km || null,
      future,
      unknown: !future && !day,
      label: dayLabel(date),
    }
  })
}
