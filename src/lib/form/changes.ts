import { isRecord } from '../checks'

/** Merges what was typed with a record that changed elsewhere: typed fields stay, all others are updated. */

const sortFields = (_field: string, value: unknown) =>
  isRecord(value)
    ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
    : value

/**
 * Whether both would be stored alike. The order of fields doesn't count: a cached answer keeps its own if a new one has
 * the same values.
 */
export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one, sortFields) === JSON.stringify(other, sortFields)

/** `now` if the value only changed elsewhere. Otherwise `typed` itself, so that half-typed input stays. */
export const mergeValue = <T>(typed: T, before: T, now: T): T =>
  isSame(typed, before) && !isSame(before, now) ? now : typed

type Fields = Record<string, unknown>

export const changedFields = <T extends object>(typed: T, before: T): (keyof T)[] =>
  (Object.keys({ ...before, ...typed }) as (keyof T)[]).filter(
    (field) => !isSame(typed[field], before[field]),
  )

export const mergeFields = <T extends object>(typed: T, before: T, now: T): T =>
  Object.fromEntries(
    Object.keys({ ...now, ...typed }).map((field) => [
      field,
      mergeValue((typed as Fields)[field], (before as Fields)[field], (now as Fields)[field]),
    ]),
  ) as T

/** Fields that were changed here and elsewhere, to different values */
export const conflictingFields = <T extends object>(typed: T, before: T, now: T): (keyof T)[] =>
  changedFields(typed, before).filter(
    (field) => !isSame(before[field], now[field]) && !isSame(typed[field], now[field]),
  )
