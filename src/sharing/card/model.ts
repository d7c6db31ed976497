/*
 * Turns an activity's snapshot into the texts and figures that are shown of it.
 * `SHARE_CARD_FIELDS` says how each figure is read, written and labelled, and the lists of keys
 * are derived from it. `buildActivityShareModel` accepts unknown input, looks up each key of the
 * snapshot with `statOf`, and leaves out figures that are missing or have no text. Stats keep the
 * order of the snapshot's fields.
 */
import type { ActivityShareSnapshot } from '@/lib/api/shares'
import { trimmedText, isRecord } from '@/lib/checks'
import { formatClock, formatHoursClock } from '@/lib/durations'
import { todayKey, WEEKDAY_SHORT_LABELS, weekdayIndex } from '@/lib/time'
import { PACE_UNIT_SHORT, paceWithoutUnit } from '@/training/quantities'
import { normalizeSportType } from '@/training/workout/sport'

/** What the card, the posters and the public page show of an activity: one record, so that they all say the same */

interface Stat {
  key: string
  label: string
  value: string
  unit: string
}

export interface ActivityShareCardModel {
  title: string
  /** 2026 年 12 月 23 日 */
  dateLabel: string
  stats: Stat[]
  caption: string | null
  ownerName: string | null
  routePolyline: string | null
  hasRoute: boolean
  when: { year: number; month: number; day: number; weekday: string; short: string; time: string } | null
}

type Read = (snapshot: ActivityShareSnapshot) => number | undefined

const rounded = (value: number) => String(Math.round(value))
/**
 * Rounds before choosing the format, so that 3599.6 seconds count as 3600 and are written with
 * hours. Zero or less gives an empty text, with which `statOf` drops the figure.
 */
function clock(time: number) {
  const seconds = Math.round(time)
  if (seconds <= 0) return ''
  return seconds < 3600 ? formatClock(seconds) : formatHoursClock(seconds)
}

/**
 * A field with `read` also needs `write`, which `statOf` calls without checking. A field with
 * neither, such as `route`, can be chosen but never becomes a stat.
 */
interface Field {
  key: string
  label: string
  isDefault?: boolean
  unit?: string
  read?: Read
  write?: (value: number) => string
}

/**
 * The order here is also the order of `SHARE_FIELD_KEYS` and `defaultShareFields`.
 */
export const SHARE_CARD_FIELDS: readonly Field[] = [
  {
    key: 'distance',
    label: '距离',
    isDefault: true,
    unit: 'km',
    read: ({ distanceKm }) => distanceKm,
    write: (km) => km.toFixed(2),
  },
  {
    key: 'duration',
    label: '用时',
    isDefault: true,
    read: ({ durationSeconds }) => durationSeconds,
    write: clock,
  },
  {
    key: 'pace',
    label: '配速',
    isDefault: true,
    unit: PACE_UNIT_SHORT,
    read: ({ paceSecondsPerKm }) => paceSecondsPerKm,
    write: (pace) => paceWithoutUnit(pace),
  },
  { key: 'heartRate', label: '心率', unit: 'bpm', read: ({ avgBpm }) => avgBpm, write: rounded },
  {
    key: 'elevation',
    label: '爬升',
    unit: 'm',
    read: ({ elevationGainMeters }) => elevationGainMeters,
    write: rounded,
  },
  { key: 'cadence', label: '步频', unit: 'spm', read: ({ avgCadence }) => avgCadence, write: rounded },
  { key: 'route', label: '轨迹', isDefault: true },
]

/**
 * Takes the place of the pace under the same key, so a choice of fields means the same for every
 * sport.
 */
const AVERAGE_SPEED: Field = {
  key: 'pace',
  label: '均速',
  isDefault: true,
  unit: 'km/h',
  read: ({ paceSecondsPerKm }) => paceSecondsPerKm,
  // Seconds per kilometre to kilometres per hour: 180 gives 3600 / 180 = 20.0.
  write: (pace) => (3600 / pace).toFixed(1),
}

/** What can be shown of an activity. Only runs have a pace; the others have an average speed. */
export const shareFieldsFor = (activityType?: string | null): readonly Field[] =>
  !activityType || normalizeSportType(activityType) === 'RUN'
    ? SHARE_CARD_FIELDS
    : SHARE_CARD_FIELDS.map((field) => (field.key === 'pace' ? AVERAGE_SPEED : field))

export const SHARE_FIELD_KEYS = SHARE_CARD_FIELDS.map(({ key }) => key)
export const defaultShareFields = SHARE_CARD_FIELDS.filter(({ isDefault }) => isDefault).map(({ key }) => key)
export const SHARE_CAPTION_MAX = 140

function statOf(key: string, snapshot: ActivityShareSnapshot): Stat | null {
  const fields = shareFieldsFor(snapshot.activityType)
  // An unknown key finds no field; the empty object then leaves `read` undefined, and the result
  // is null.
  const { label, unit = '', read, write } = fields.find((field) => field.key === key) ?? {}
  const value = read?.(snapshot)
  const text = typeof value === 'number' && Number.isFinite(value) ? write!(value) : ''
  return text ? { key, label: label!, value: text, unit } : null
}

/** Day and time exactly as in `date`: local to the activity, not to the reader */
function momentOf(date: unknown): ActivityShareCardModel['when'] {
  // 2026-12-23T18:42:10 gives the day 2026-12-23 and the time 18:42; a date alone gives an empty
  // time. Anything after the minutes, such as a time zone, is ignored.
  const [, day, time = ''] = /^(\d{4}-\d\d-\d\d)(?:T(\d\d:\d\d))?/.exec(trimmedText(date)) ?? []
  if (!day) return null
  const [year, month, dayOfMonth] = day.split('-').map(Number) as [number, number, number]
  const weekday = `周${WEEKDAY_SHORT_LABELS[weekdayIndex(day)]}`
  return { year, month, day: dayOfMonth, weekday, short: `${month}.${dayOfMonth}`, time }
}

/**
 * Never relies on the shape of `given`: what isn't a record is treated as an empty snapshot, which
 * gives the title `activityLabel` or 训练, no stats and null for the optional parts. `hasRoute`
 * needs both the chosen field and a polyline.
 */
export function buildActivityShareModel(
  given: unknown,
  { activityLabel = '' }: { activityLabel?: string } = {},
): ActivityShareCardModel {
  const snapshot: ActivityShareSnapshot = isRecord(given) ? given : {}
  const fields = Array.isArray(snapshot.fields) ? snapshot.fields : []
  const when = momentOf(snapshot.date)
  const routePolyline = trimmedText(snapshot.routePolyline) || null
  return {
    title: trimmedText(snapshot.name) || activityLabel || '训练',
    dateLabel: when ? `${when.year} 年 ${when.month} 月 ${when.day} 日` : '',
    stats: fields.flatMap((key) => statOf(key, snapshot) ?? []),
    caption: trimmedText(snapshot.caption) || null,
    ownerName: trimmedText(snapshot.ownerName) || null,
    routePolyline,
    hasRoute: fields.includes('route') && routePolyline !== null,
    when,
  }
}

/**
 * A date of 2026-12-23T18:42 gives strivon-run-20261223.png; without a usable date, today's is
 * used.
 */
export const shareCardFileName = ({ date }: ActivityShareSnapshot) =>
  `strivon-run-${(/^\d{4}-\d\d-\d\d/.exec(date ?? '')?.[0] ?? todayKey()).replaceAll('-', '')}.png`
