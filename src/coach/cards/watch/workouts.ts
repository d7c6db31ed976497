import { isRecord, listOrEmpty, trimmedText } from '@/lib/checks'
import { isDateKey } from '@/lib/time'
import { slashDate, weekdayName } from '@/training/format'
import type { ToolResult } from '../../process/tool-result'

/** Workouts that the coach has prepared for the watch */

export interface Workout {
  /** The id of the draft, with which the service finds the workout */
  token: string
  date: string
  name: string
  /** What the workout consists of, line by line: 热身 2 公里 */
  summary: readonly string[]
}

export interface Workouts {
  items: readonly Workout[]
  /** 12/27、12/29: the days that aren't included */
  rejected: string
}

const textsIn = (value: unknown) => listOrEmpty(value).map(trimmedText).filter(Boolean)

function readWorkout(value: unknown): Workout[] {
  const item = isRecord(value) ? value : {}
  const token = trimmedText(item.draftToken)
  const name = trimmedText(item.name) || '训练'
  return token ? [{ token, date: trimmedText(item.date), name, summary: textsIn(item.summary) }] : []
}

export function readWorkouts({ record }: ToolResult, tool: string): Workouts | null {
  const isBatch = tool === 'proposeCorosWorkouts' && record.status === 'draft-batch'
  if (!isBatch && !(tool === 'proposeCorosWorkout' && record.status === 'draft')) return null
  const listed = (value: unknown): unknown[] => (isBatch && Array.isArray(value) ? value : [])
  const items = (isBatch ? listed(record.items) : [record]).flatMap(readWorkout)
  const rejected = listed(record.rejected).flatMap((one) => (isRecord(one) ? trimmedText(one.date) : []))
  return items.length ? { items, rejected: rejected.map(shownDay).join('、') } : null
}

const shownDay = (date: string) => (isDateKey(date) ? slashDate(date) : date)
/** 12/26 周六 */
export const workoutDayText = ({ date }: Workout): string =>
  isDateKey(date) ? `${slashDate(date)} ${weekdayName(date)}` : date
