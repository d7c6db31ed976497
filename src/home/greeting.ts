import { computed } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { useUserStore } from '@/lib/account/user'
import { personName } from '@/lib/person-name'

export function greetingForHour(hour: number): string {
  if (hour >= 6 && hour < 12) return '早上好'
  if (hour >= 12 && hour < 14) return '中午好'
  if (hour >= 14 && hour < 18) return '下午好'
  return '晚上好'
}

/** 早上好, and the runner's name if it is known */
export function useGreeting() {
  const user = useUserStore()
  const { hour } = useNowClock()
  return computed(() => [greetingForHour(hour.value), personName(user.userInfo)].filter(Boolean))
}
