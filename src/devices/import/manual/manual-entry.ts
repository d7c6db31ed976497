import { formatClock } from '@/lib/durations'
import { getUserTimeZone, toDateKey, zonedTimeOfDay } from '@/lib/time'
import { DISTANCE_PARTS_WHEEL, type WheelSpec } from '@/training/inputs/wheels'
import type { SportType } from '@/training/workout/sport'

/** An activity that nothing recorded, as the runner tells it. */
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

export function newManualActivity(): ManualActivity {
  const zone = getUserTimeZone()
  return {
    date: `${toDateKey(Date.now(), zone)}T${zonedTimeOfDay(Date.now(), zone).slice(0, 5)}`,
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

const amountIn = (typed: string | number): number | undefined => {
  const amount = typed === '' ? Number.NaN : Number(typed)
  return Number.isFinite(amount) && amount >= 0 ? amount : undefined
}

export const manualActivityBody = (entry: ManualActivity, userId: number) => ({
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

/** Seconds per kilometre, as far as somebody may have run them */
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

const numbers = (last: number) =>
  Array.from({ length: last + 1 }, (_, value) => ({ value, label: String(value).padStart(2, '0') }))

export const DURATION_WHEEL: WheelSpec = {
  columns: [
    { key: 'hours', label: '时', options: numbers(23).map(({ value }) => ({ value, label: String(value) })) },
    { key: 'minutes', label: '分', options: numbers(59) },
    { key: 'seconds', label: '秒', options: numbers(59) },
  ],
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
      options: numbers(400).map(({ value }) => ({ value, label: String(value) })),
    },
    ...DISTANCE_PARTS_WHEEL.columns.slice(1),
  ],
}
