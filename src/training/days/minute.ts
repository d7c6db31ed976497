/*
 * A computed value that follows `now`: at 07:30 it is 7 * 60 + 30 = 450.
 */
import { computed } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { zonedTimeOfDay } from '@/lib/time'

/** Minutes since midnight on the runner's clock */
export function useMinuteOfDay() {
  const { now } = useNowClock()
  return computed(() => {
    const [hours = 0, minutes = 0] = zonedTimeOfDay(now.value).split(':').map(Number)
    return hours * 60 + minutes
  })
}
