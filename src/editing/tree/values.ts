/*
 * Brings amounts, paces and heart rates from their stored forms into the one that steps use. Input
 * that isn't a record counts as empty, so the same functions also supply the values for new
 * targets. Each conversion first copies the fields it doesn't know and then writes its own over
 * them. What can't be read gives way to a default, such as a zero amount or the first zone, or is
 * left out, as with the bounds of a range.
 */
import type { TaskIntensityValue, TaskTargetValue } from '@/lib/api/records'
import { finiteNumberOrNull, isRecord } from '@/lib/checks'
import { ZONE_KEYS, type ZoneTable } from '@/training/workout/zone-names'
import { normalizeTrainTarget } from '@/training/workout/targets'

/**
 * Amounts and intensities as steps store them. Older forms are converted, and fields that this client doesn't know are
 * kept.
 */

export type AmountType = 'TIME' | 'DISTANCE' | 'LOAD' | 'REPS'

/**
 * Its keys are also the list that `isAmountType` checks against, so a new kind of amount needs an
 * entry here.
 */
const NO_AMOUNT: Record<AmountType, TaskTargetValue> = {
  TIME: { targetType: 'TIME', duration: 'PT0S' },
  DISTANCE: { targetType: 'DISTANCE', value: 0, unit: 'KM' },
  LOAD: { targetType: 'LOAD', value: 0, unit: 'TL' },
  REPS: { targetType: 'REPS', value: 0 },
}

/**
 * Only own keys count, so inherited names such as `constructor` aren't taken for a type.
 */
export const isAmountType = (type: unknown): type is AmountType => Object.hasOwn(NO_AMOUNT, String(type))

type Fields = Record<string, unknown>

const fieldsOf = (stored: unknown): Fields => (isRecord(stored) ? stored : {})
/** Fields that this client doesn't know */
const othersIn = (fields: Fields, known: readonly string[]): object =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !known.includes(name)))

/** The last three are former names of the amount. */
const AMOUNT_FIELDS = ['targetType', 'duration', 'value', 'unit', 'any', 'time', 'distance', 'load']

export function amountValue(type: AmountType, stored?: unknown): TaskTargetValue {
  const fields = fieldsOf(stored)
  const { duration, value, time, distance, load } = fields
  // Former names are used only where the present one is missing: for a distance, `{ distance: 5 }`
  // is read like `{ value: 5 }`. The unknown fields are passed along too.
  const read = normalizeTrainTarget(type, {
    ...fields,
    duration: duration ?? time,
    value: value ?? (type === 'DISTANCE' ? distance : load),
  })
  // Repetitions are whole and not negative: 7.6 becomes 8, and -2 becomes 0.
  if (read?.targetType === 'REPS') read.value = Math.max(0, Math.round(read.value))
  return { ...othersIn(fields, AMOUNT_FIELDS), ...(read ?? NO_AMOUNT[type]) }
}

/**
 * Makes new objects on each call, so that steps don't share one that may be changed.
 */
export const freeTarget = () => ({ targetType: 'FREE', targetValue: { targetType: 'FREE', any: 0 } })

// ---- Intensity ----

/** Each kind has its own name for a percentage of the threshold. */
const SHARE_MODES: Record<ZoneTable, string> = {
  RUNNING_PACE: 'THRESHOLD_PERCENT',
  CYCLING_POWER: 'FTP_PERCENT',
  SWIMMING_PACE: 'CSS_PERCENT',
}
const HEART_RATE = 'MAXIMUM_HEART_RATE'

export type PaceMode = 'ZONE' | 'ABSOLUTE' | 'PERCENT'

export const isZoneTable = (type: unknown): type is ZoneTable => Object.hasOwn(SHARE_MODES, String(type))
export const isIntensityType = (type: unknown): type is ZoneTable | typeof HEART_RATE =>
  type === HEART_RATE || isZoneTable(type)

/**
 * The percentage names of all kinds lead to `PERCENT`, so a percentage survives a change of kind:
 * `THRESHOLD_PERCENT` read for `CYCLING_POWER` is stored as `FTP_PERCENT`. A missing or unknown
 * mode counts as `ZONE`.
 */
export function paceModeOf({ mode }: { mode?: unknown }): PaceMode {
  if (mode === 'PERCENT' || Object.values(SHARE_MODES).some((share) => share === mode)) return 'PERCENT'
  return mode === 'ABSOLUTE' ? mode : 'ZONE'
}

/** The bounds that are numbers */
function boundsOf(from: unknown, to: unknown) {
  const [low, high] = [finiteNumberOrNull(from), finiteNumberOrNull(to)]
  // A missing bound leaves no key at all, since spreading `false` adds nothing. Comparing with
  // null keeps a bound of 0.
  return { ...(low !== null && { from: low }), ...(high !== null && { to: high }) }
}

const INTENSITY_FIELDS = ['intensityType', 'mode', 'zone', 'from', 'to', 'any', 'percentage']

export function paceValue(kind: ZoneTable, stored?: unknown): TaskIntensityValue {
  const fields = fieldsOf(stored)
  const { zone, from, to } = fields
  const value = { ...othersIn(fields, INTENSITY_FIELDS), intensityType: kind }
  const mode = paceModeOf(fields)
  // A zone has no bounds and a range no zone, so whichever doesn't fit the mode is dropped. An
  // unknown zone becomes `Z1`.
  if (mode === 'ZONE') return { ...value, mode, zone: ZONE_KEYS.find((key) => key === zone) ?? 'Z1' }
  return { ...value, mode: mode === 'PERCENT' ? SHARE_MODES[kind] : mode, ...boundsOf(from, to) }
}

/** In per cent of the maximum heart rate */
export function heartRateValue(stored?: unknown): TaskIntensityValue {
  const fields = fieldsOf(stored)
  const { from, to, percentage } = fields
  // A single percentage counts only if both bounds are missing; 80 then becomes the range from 80
  // to 80.
  const isOneShare = from == null && to == null && percentage != null
  const bounds = isOneShare ? [Number(percentage), Number(percentage)] : [from, to]
  return {
    ...othersIn(fields, INTENSITY_FIELDS),
    intensityType: HEART_RATE,
    ...boundsOf(bounds[0], bounds[1]),
  }
}

export const intensityValue = (type: ZoneTable | typeof HEART_RATE, stored: unknown) =>
  type === HEART_RATE ? heartRateValue(stored) : paceValue(type, stored)

export const noIntensity = () => ({
  intensityType: 'NO_SET',
  intensityValue: { intensityType: 'NO_SET', any: 0 },
})
