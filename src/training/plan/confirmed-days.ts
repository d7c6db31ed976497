import { shallowRef } from 'vue'
import type { DateKey } from '@/lib/time'

/** The days that the runner has just confirmed, earliest first; soon afterwards the list is empty again. */
export const confirmedDays = shallowRef<readonly DateKey[]>([])

const SHOWN_MS = 2400

export function markConfirmed(dates: readonly DateKey[]) {
  const marked = [...new Set(dates)].sort()
  confirmedDays.value = marked
  setTimeout(() => {
    if (confirmedDays.value === marked) confirmedDays.value = []
  }, SHOWN_MS)
}
