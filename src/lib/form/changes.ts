/** A record changes elsewhere while it is edited here: whatever was typed stays, and everything else follows. */

export const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Only what changed there and not here; otherwise the very same value stays, and with it what is half typed. */
export const newer = <T>(typed: T, before: T, now: T): T =>
  isSame(typed, before) && !isSame(before, now) ? now : typed

type Fields = Record<string, unknown>

export const changedFields = <T extends object>(typed: T, before: T): (keyof T)[] =>
  (Object.keys({ ...before, ...typed }) as (keyof T)[]).filter(
    (field) => !isSame(typed[field], before[field]),
  )

/** Field by field */
export const mergeFields = <T extends object>(typed: T, before: T, now: T): T =>
  Object.fromEntries(
    Object.keys({ ...now, ...typed }).map((field) => [
      field,
      newer((typed as Fields)[field], (before as Fields)[field], (now as Fields)[field]),
    ]),
  ) as T

/** What was changed here and there, and not to the same */
export const conflictsOf = <T extends object>(typed: T, before: T, now: T): (keyof T)[] =>
  changedFields(typed, before).filter(
    (field) => !isSame(before[field], now[field]) && !isSame(typed[field], now[field]),
  )
