/** "12.5 公里" as its number and unit; a text without one, such as a time, stays whole. */
export function splitQuantity(text: string): { value: string; unit: string } {
  const [, value, unit] = /^(.*?\d)\s*(公里|米|分钟|小时|秒|次)$/.exec(text.trim()) ?? []
  return { value: value ?? text.trim(), unit: unit ?? '' }
}
