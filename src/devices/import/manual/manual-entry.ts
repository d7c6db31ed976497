import { formatClock } from '@/lib/durations'
import { momentMillis, toDateKey, zonedTimeOfDay } from '@/lib/time'
import { DISTANCE_PARTS_WHEEL, PACE_WHEEL, wheelOptions, type WheelSpec } from '@/training/inputs/wheels'
import type { SportType } from '@/training/workout/sport'

/** An activity that no device recorded, as the runner enters it */
export interface ManualActivity {
  /** On the runner's clock, to the minute */
  date: string
  setType: 'SINGLE' | 'GROUP'
  activityType: SportType
  name: string
  description: string
  metres: number | null
  seconds: number | null
  trainLoad: string | number
  activeKilocalories: string | number
}

/** The start of an activity that has just ended: on the runner's clock, to the minute */
export function startOfJustEnded(seconds: number | null): string {
  const start = Date.now() - 1000 * (seconds ?? 0)
  return `${toDateKey(start)}T${zonedTimeOfDay(start).slice(0, 5)}`
}

export function newManualActivity(): ManualActivity {
  return {
    date: startOfJustEnded(null),
    setType: 'SINGLE',
    activityType: 'RUN',
    name: '',
    description: '',
    metres: null,
    seconds: null,
    trainLoad: '',
    activeKilocalories: '',
  }
}

const MINUTE_MS = 60_000

/** Why the activity can't be saved yet; empty if it can */
export function manualFault({ date, seconds }: ManualActivity): string {
  if (!date) return '请选择日期'
  const end = momentMillis(date) + 1000 * (seconds ?? 0)
  return end > Date.now() + MINUTE_MS ? '这次训练还没结束，请检查日期时间和时长' : ''
}

const amountIn = (typed: string | number): number | undefined => {
  const amount = typed === '' ? Number.NaN : Number(typed)
  return Number.isFinite(amount) && amount >= 0 ? amount : undefined
}

export const manualActivityPayload = (entry: ManualActivity, userId: number) => ({
  userId,
  date: entry.date.length === 16 ? `${entry.date}:00` : entry.date,
  setType: entry.setType,
  activityType: entry.activityType,
  name: entry.name.trim() || undefined,
  description: entry.description.trim() || undefined,
  distanceKm: entry.metres === null ? undefined : entry.metres / 1000,
  durationSeconds: entry.seconds ?? undefined,
  trainLoad: amountIn(entry.trainLoad),
  activeKilocalories: amountIn(entry.activeKilocalories),
})

const FASTEST = 120
const SLOWEST = 1200

/** A run's seconds per kilometre; null for other sports, and if the pace is unknown or implausible */
export function paceOf({ activityType, metres, seconds }: ManualActivity): number | null {
  if (activityType !== 'RUN' || !metres || !seconds) return null
  const pace = Math.round((1000 * seconds) / metres)
  return pace >= FASTEST && pace <= SLOWEST ? pace : null
}

export const durationText = (seconds: number) =>
  seconds >= 3600
    ? `${Math.floor(seconds / 3600)}:${formatClock(seconds % 3600).padStart(5, '0')}`
    : formatClock(seconds)

// ---- The wheels ----

/** Some races last for six days. */
const hours = { key: 'hours', label: '时', options: wheelOptions(0, 144) }
export const DURATION_WHEEL: WheelSpec = {
  columns: [hours, ...PACE_WHEEL.columns],
  separators: ['', ':', ':'],
}
export const durationValues = (seconds: number) => [
  Math.floor(seconds / 3600),
  Math.floor(seconds / 60) % 60,
  seconds % 60,
]
export const durationSeconds = ([hours = 0, minutes = 0, seconds = 0]: readonly number[]) =>
  hours * 3600 + minutes * 60 + seconds

/** Rides go further than runs. */
export const DISTANCE_WHEEL: WheelSpec = {
  columns: [
    {
      ...DISTANCE_PARTS_WHEEL.columns[0]!,
      options: wheelOptions(0, 400),
    },
    ...DISTANCE_PARTS_WHEEL.columns.slice(1),
  ],
}
