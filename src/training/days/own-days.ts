import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useUserStore } from '@/lib/account/user'
import type { ScheduleData } from '@/lib/api/records'
import { runnerId } from '@/lib/session'
import { mondayOf, toDateKey } from '@/lib/time'
import { openDayBook } from './day-book'
import { partedPairs } from './parted'

/** The runner's own days: where they stand now, and since when there are any */
export function useOwnDays() {
  const today = useToday()
  const joined = toDateKey(useUserStore().userInfo?.createdAt ?? '')
  return {
    today,
    thisMonday: computed(() => mondayOf(today.value)),
    /** The day of the account; empty where it isn't known */
    joined,
    open: (source: ScheduleData) =>
      openDayBook(source, today.value, { id: runnerId.value, joined, parted: partedPairs.value }),
  }
}
