/** Checks of values from outside; also sums, means and limits. Text such as "5" isn't accepted as a number. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const listOrEmpty = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
export const recordsIn = (value: unknown) => listOrEmpty(value).filter(isRecord)

/** The text of a field, trimmed; empty if the field holds anything but text */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
/** The same, but null instead of an empty text */
export const trimmedTextOrNull = (value: unknown): string | null => trimmedText(value) || null
/** The text as it is, even if it is empty or blank; null if the field holds anything else */
export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** Null if the text isn't JSON */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export const knownValueOrNull = <Known extends string>(
  known: readonly Known[],
  value: unknown,
): Known | null => known.find((one) => one === value) ?? null

export const finiteNumberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

export const positiveNumberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null

export const isAtLeastZero = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0

export const isWholeNumber = (value: unknown, least = 1, most = Number.MAX_SAFE_INTEGER): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most

export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** The sum of the known values, without negative ones; null, not 0, if there are none */
export function sumKnown(values: readonly (number | null | undefined)[]): number | null {
  const known = values.filter(isAtLeastZero)
  return known.length ? sumOf(known) : null
}

/** The mean of the known values; null if none is known */
export function meanOf(values: readonly (number | null | undefined)[]): number | null {
  const known = values.filter((value) => typeof value === 'number')
  return known.length ? sumOf(known) / known.length : null
}

export function medianOf(values: ArrayLike<number>): number | null {
  if (!values.length) return null
  const sorted = Float64Array.from(values).sort()
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** Returns the previous list if its items are the same, so that components don't render it again. */
export const reuseIfSame = <Item>(
  before: readonly Item[] | undefined,
  now: readonly Item[],
): readonly Item[] =>
  before?.length === now.length && now.every((item, place) => item === before[place]) ? before : now
