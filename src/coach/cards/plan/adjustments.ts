import { finiteNumberOrNull, isRecord, trimmedText } from '@/lib/checks'

/** A drafted session of which the runner can change the reps, the pace or the recovery before it is applied */
export interface AdjustableSessionFields {
  date: string
  ordinal: number
  detail: string
  reps: { value: number; min: number; max: number } | null
  paceRange: string
  recoveryMode: string
}

export interface Adjustment {
  /** Empty if there are no reps to change, or if the runner has cleared the field */
  reps: number | ''
  paceRange: string
  recoveryMode: string
}

const RECOVERY_MODES = ['慢跑恢复', '走', '原地休息']
export const recoveryModes = ({ recoveryMode }: AdjustableSessionFields): string[] => [
  ...new Set([...(RECOVERY_MODES.includes(recoveryMode) ? [] : [recoveryMode]), ...RECOVERY_MODES]),
]

function readReps(value: unknown): AdjustableSessionFields['reps'] {
  const reps = isRecord(value) ? value : {}
  const proposed = finiteNumberOrNull(reps.value)
  if (proposed === null) return null
  const [min, max] = [reps.min, reps.max].map((limit) => finiteNumberOrNull(limit) ?? proposed)
  return { value: proposed, min: min!, max: max! }
}

export function readAdjustable(value: unknown): AdjustableSessionFields | null {
  if (!isRecord(value)) return null
  const adjustable = {
    date: trimmedText(value.date),
    ordinal: finiteNumberOrNull(value.ordinal) ?? 0,
    detail: trimmedText(value.detail),
    reps: readReps(value.reps),
    paceRange: trimmedText(value.paceRange),
    recoveryMode: trimmedText(value.recoveryMode),
  }
  // Without a date, the service couldn't tell which session is meant.
  const { date, reps, paceRange, recoveryMode } = adjustable
  return date && (reps ?? (paceRange || recoveryMode)) ? adjustable : null
}

export const proposedAdjustment = (adjustable: AdjustableSessionFields | null): Adjustment => ({
  reps: adjustable?.reps?.value ?? '',
  paceRange: adjustable?.paceRange ?? '',
  recoveryMode: adjustable?.recoveryMode ?? '',
})

/** Why the adjustment can't be sent; empty if it can */
export const adjustmentFault = ({ reps: range }: AdjustableSessionFields, { reps }: Adjustment): string =>
  range && reps !== '' && !(Number.isInteger(reps) && reps >= range.min && reps <= range.max)
    ? `组数在 ${range.min}–${range.max} 之间`
    : ''

/** An empty object if nothing is to be changed */
export function sessionOverrides(adjustable: AdjustableSessionFields | null, chosen: Adjustment) {
  if (!adjustable) return {}
  const { date, ordinal, detail, reps, paceRange, recoveryMode } = adjustable
  const pace = chosen.paceRange.trim()
  const changes = {
    ...(reps && chosen.reps !== '' && chosen.reps !== reps.value && { reps: chosen.reps }),
    ...(paceRange && pace && pace !== paceRange && { paceRange: pace }),
    ...(recoveryMode &&
      chosen.recoveryMode !== recoveryMode && {
        recoveryMode: chosen.recoveryMode,
        ...(detail && { detail }),
      }),
  }
  return Object.keys(changes).length ? { sessionOverrides: [{ date, ordinal, ...changes }] } : {}
}
