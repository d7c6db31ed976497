import { Sun, Sunset } from '@lucide/vue'
import type { CalendarSession } from '@/training/days/sessions'

const HALVES = [
  { label: '上午', icon: Sun, tone: 'text-time-am', isAfternoon: false },
  { label: '下午', icon: Sunset, tone: 'text-time-pm', isAfternoon: true },
]

/** Morning and afternoon, each with its sessions in the given order */
export const halvesOf = (sessions: readonly CalendarSession[]) =>
  HALVES.map((half) => ({
    ...half,
    sessions: sessions.filter(({ isAfternoon }) => isAfternoon === half.isAfternoon),
  }))
