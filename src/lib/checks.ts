/** What values from outside are; a number written as text is none. */

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const listIn = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
export const recordsIn = (value: unknown) => listIn(value).filter(isRecord)

/** The text of a field, trimmed. People, coaches and devices write records: where it holds anything else, it is empty. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Null for any other value */
export const oneOf = <Known extends string>(known: readonly Known[], value: unknown): Known | null =>
  known.find((one) => one === value) ?? null

export const finiteNumberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

export const positiveNumberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null

export const isAtLeastZero = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0

/** As counts, ids and versions are */
export const isWholeNumber = (value: unknown, least = 1, most = Number.MAX_SAFE_INTEGER): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most

export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** What is known of it; null where nothing is, which isn't none. */
export function sumKnown(values: readonly (number | null | undefined)[]): number | null {
  const known = values.filter(isAtLeastZero)
  return known.length ? sumOf(known) : null
}

/** Of those that are known */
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

/** The list from before where it holds the same, so that nothing that shows it is drawn again */
export const reuseIfSame = <Item>(
  before: readonly Item[] | undefined,
  now: readonly Item[],
): readonly Item[] =>
  before?.length === now.length && now.every((item, place) => item === before[place]) ? before : now
