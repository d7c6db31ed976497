import { isAtLeastZero, positiveNumberOrNull } from '@/lib/checks'
import type { TrainResultItem } from '@/lib/api/records'
import { formatClockDuration } from '@/training/format'
import { PACE_UNIT, PACE_UNIT_SHORT, paceWithoutUnit } from '@/training/quantities'
import { lapDistanceMeters, lapPaceSecPerKm, recordedLapSeconds } from '@/training/zones/lap-pace'
import type { LapRecord } from '@/training/zones/segmentation'
import { metresOf } from '../metres'
import type { ActivityModel } from '../model/useActivityModel'

/** The columns of a table of laps */

export interface LapColumn {
  key: 'distance' | 'duration' | 'pace' | 'speed' | 'equivalentPace' | 'heartRate' | 'cadence'
  label: string
  unit: string
  /** One for each lap; null if it wasn't measured */
  values: readonly (number | null)[]
  write: (value: number) => string
}

const wholeText = (value: number) => String(Math.round(value))
export const kilometresText = (metres: number) => (metres / 1000).toFixed(2)

interface LapSources {
  laps: readonly LapRecord[]
  isRide: boolean
  cadence: ActivityModel['cadence']['value']
  /** Null for rides, and without notable slopes */
  equivalentPaceOf: ((lap: LapRecord) => number | null) | null
}

const ALWAYS_KEPT = ['distance', 'equivalentPace']

/** A column without any values is left out, unless it is one of `ALWAYS_KEPT`. */
export function lapColumns({ laps, isRide, cadence, equivalentPaceOf }: LapSources): LapColumn[] {
  const valuesOf = (measure: (lap: LapRecord) => number | null | undefined) =>
    laps.map((lap) => positiveNumberOrNull(measure(lap)))
  const paces = valuesOf(lapPaceSecPerKm)
  const columns: (LapColumn | null)[] = [
    {
      key: 'distance',
      label: '距离',
      unit: '公里',
      values: valuesOf(lapDistanceMeters),
      write: kilometresText,
    },
    {
      key: 'duration',
      label: '时间',
      unit: '',
      values: valuesOf(recordedLapSeconds),
      write: formatClockDuration,
    },
    isRide
      ? {
          key: 'speed',
          label: '速度',
          unit: '公里/时',
          values: paces.map((pace) => pace && 3600 / pace),
          write: (speed) => speed.toFixed(1),
        }
      : { key: 'pace', label: '配速', unit: PACE_UNIT, values: paces, write: paceWithoutUnit },
    equivalentPaceOf && {
      key: 'equivalentPace',
      label: '等强配速',
      unit: PACE_UNIT_SHORT,
      values: valuesOf(equivalentPaceOf),
      write: paceWithoutUnit,
    },
    {
      key: 'heartRate',
      label: '心率',
      unit: 'bpm',
      values: valuesOf(({ avgHeartRate }) => avgHeartRate),
      write: wholeText,
    },
    {
      key: 'cadence',
      label: cadence.label,
      unit: cadence.unit,
      // While a runner stands still, the watch may go on recording the last cadence.
      values: valuesOf(
        (lap) => lapDistanceMeters(lap) && lap.avgCadence && lap.avgCadence * cadence.multiplier,
      ),
      write: wholeText,
    },
  ]
  return columns.filter(
    (column): column is LapColumn =>
      column !== null && (ALWAYS_KEPT.includes(column.key) || column.values.some(Boolean)),
  )
}

export const cellText = ({ values, write }: LapColumn, lap: number): string => {
  const value = values[lap]
  return value ? write(value) : '-'
}

/** On narrow screens there are only these columns; a press on a lap shows its other figures. */
const ALWAYS_SHOWN = ['distance', 'pace', 'speed', 'heartRate']
const LEADING = ['pace', 'speed']
export const cellClasses = ({ key }: LapColumn) => [
  'relative pr-3',
  { 'hidden @min-[30rem]:table-cell': !ALWAYS_SHOWN.includes(key), figure: LEADING.includes(key) },
]

/** All known figures of one lap */
export function lapFacts(
  { originalDistanceMeters }: LapRecord,
  lapIndex: number,
  columns: readonly LapColumn[],
) {
  const facts = columns
    .filter(({ values }) => values[lapIndex])
    .map((column) => ({
      label: column.label,
      value: cellText(column, lapIndex),
      unit: column.key === 'distance' ? 'km' : column.unit,
    }))
  if (originalDistanceMeters) {
    facts.splice(1, 0, { label: '手表原记', value: kilometresText(originalDistanceMeters), unit: 'km' })
  }
  return facts
}

/** The indexes of the first laps with the highest and the lowest value; null if no two differ */
export function columnExtremes({ values }: LapColumn): { most: number; least: number } | null {
  const known = values.filter((value) => value !== null)
  const [most, least] = [Math.max(...known), Math.min(...known)]
  return most > least ? { most: values.indexOf(most), least: values.indexOf(least) } : null
}

const NOTABLE_CLIMB = 0.01

/** Whether climb and descent together are more than 1% of the distance */
export function hasNotableElevation(activity: TrainResultItem): boolean {
  const { totalElevationGainMeters: up, totalElevationLossMeters: down } = activity.trainResult
  const metres = metresOf(activity)
  return isAtLeastZero(up) && isAtLeastZero(down) && metres !== null && (up + down) / metres > NOTABLE_CLIMB
}
