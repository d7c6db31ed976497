/** A code of the service and what the runner reads for it. */
export interface Option<Value extends string | number = string> {
  value: Value
  label: string
}

export const toOptions = <Value extends string | number>(
  ...pairs: (readonly [Value, string])[]
): Option<Value>[] => pairs.map(([value, label]) => ({ value, label }))

/** Empty for an unknown value. */
export const optionLabel = (options: readonly Option<string | number>[], value: unknown): string =>
  options.find((option) => option.value === value)?.label ?? ''
