/** The greeting for an hour from 0 to 23. */
export function greetingForHour(hour: number): string {
  if (hour >= 6 && hour < 12) return '早上好'
  if (hour >= 12 && hour < 14) return '中午好'
  if (hour >= 14 && hour < 18) return '下午好'
  return '晚上好'
}
