import { daysBetween, isDateKey, shiftDateKey, type DateKey } from '@/lib/time'

export interface StreakState {
  /** The length of the last streak: days in a row with training */
  days: number
  /** Null without any training */
  daysSinceLast: number | null
  phase: 'none' | 'fire' | 'ice'
  fireLevel: number
  iceLevel: number
}

/** In both lists, the first step that is reached counts. */
const FIRE_FROM_DAYS = [10, 7, 3, 1]
const ICE_FROM_DAYS = [7, 4, 2]
const levelOf = (steps: readonly number[], days: number) =>
  steps.length - steps.findIndex((step) => days >= step)

/** `dates` are the days with training. A time of day in them is ignored. */
export function streakStateOf(dates: Iterable<string>, today: DateKey): StreakState {
  const active = new Set([...dates].map((date) => date.slice(0, 10)).filter(isDateKey))
  const last = [...active].sort().at(-1)
  if (!last) return { days: 0, daysSinceLast: null, phase: 'none', fireLevel: 0, iceLevel: 0 }
  let days = 1
  while (active.has(shiftDateKey(last, -days))) days += 1
  const daysSinceLast = Math.max(0, daysBetween(last, today))
  const isCold = daysSinceLast >= ICE_FROM_DAYS.at(-1)!
  return {
    days,
    daysSinceLast,
    phase: isCold ? 'ice' : 'fire',
    fireLevel: isCold ? 0 : levelOf(FIRE_FROM_DAYS, days),
    iceLevel: isCold ? levelOf(ICE_FROM_DAYS, daysSinceLast) : 0,
  }
}

const ICE_WORDS = ['', '蒙了一层霜', '结了厚厚一层霜', '冻住了']

export function streakText({ phase, days, daysSinceLast, fireLevel, iceLevel }: StreakState): string {
  if (phase === 'none') return '还没有训练记录'
  if (phase === 'ice') return `已经 ${daysSinceLast} 天没训练，${ICE_WORDS[iceLevel]}`
  return `连续 ${days} 天${fireLevel === 4 ? '，火焰变成青色了' : ''}`
}
