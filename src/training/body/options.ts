/** A code of the service and what the runner reads for it. */
export interface Option<Value extends string | number = string> {
  value: Value
  label: string
}

export const toOptions = <Value extends string | number>(
  ...pairs: (readonly [Value, string])[]
): Option<Value>[] => pairs.map(([value, label]) => ({ value, label }))

export const toLabels = <Value extends string | number>(options: readonly Option<Value>[]) =>
  Object.fromEntries(options.map(({ value, label }) => [value, label])) as Readonly<Record<Value, string>>

/** Empty for an unknown value. */
export const optionLabel = (options: readonly Option<string | number>[], value: unknown): string =>
  options.find((option) => option.value === value)?.label ?? ''
