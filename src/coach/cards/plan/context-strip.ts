import type { ScheduleData } from '@/lib/api/records'
import { shiftDateKey, type DateKey, type WeekRange } from '@/lib/time'
import { runnerCalendar } from '@/training/days/runner-calendar'
import { isDone, sessionColors } from '@/training/days/sessions'
import { weekdayName } from '@/training/format'
import type { ChangedDay } from './day-changes'

/** The first day that the draft changes, the two days before it and the two after it */

interface StripDay {
  date: DateKey
  /** 周六, or 周六·改 if the day changes */
  name: string
  dayOfMonth: number
  isChanged: boolean
  /** What is planned or done on the day, such as 间歇 or 休息, in at most four characters */
  tag: string
  /** Null on a rest day */
  zone: Record<string, string> | null
}

const AROUND = 2
export const stripRange = (anchor: DateKey): WeekRange => ({
  dateFrom: shiftDateKey(anchor, -AROUND),
  dateTo: shiftDateKey(anchor, AROUND),
})

const TAGS: readonly [words: RegExp, tag: string][] = [
  [/恢复|放松/, '恢复'],
  [/有氧|轻松/, '有氧'],
  [/长距离/, '长距'],
  [/阈值/, '阈值'],
  [/临界|比赛配速/, '临界'],
  [/摄氧量|VO₂|VO2|间歇|金字塔/, '间歇'],
  [/重复跑|速度/, '速度'],
  [/冲刺/, '冲刺'],
  [/力量/, '力量'],
  [/核心/, '核心'],
  [/爆发力|增强式/, '爆发'],
  [/技术/, '技术'],
  [/灵活/, '灵活'],
]
const LONGEST = 4

/** Looks for a known kind in the name first, then in the effort: 6 × 1000 米 is 间歇 because of its effort. */
const sessionTag = ({ name, effort }: { name: string; effort: string }): string =>
  [name, effort].flatMap((text) => TAGS.find(([words]) => words.test(text))?.[1] ?? [])[0] ??
  (effort || name).slice(0, LONGEST)

export function contextStrip(
  anchor: DateKey,
  changes: readonly ChangedDay[],
  schedule: ScheduleData,
  today: DateKey,
): StripDay[] {
  const calendar = runnerCalendar(schedule, today, { id: null, joined: '' })
  const { dateFrom } = stripRange(anchor)
  return Array.from({ length: 2 * AROUND + 1 }, (_, ahead) => {
    const date = shiftDateKey(dateFrom, ahead)
    const change = changes.find((day) => day.date === date)
    const sessions = calendar.day(date).sessions
    const main = sessions.find(isDone) ?? sessions[0]
    const [first] = change ? change.after : main ? [{ ...main, zone: sessionColors(main) }] : []
    return {
      date,
      name: weekdayName(date) + (change ? '·改' : ''),
      dayOfMonth: Number(date.slice(8)),
      isChanged: change !== undefined,
      tag: first ? sessionTag(first) : '休息',
      zone: first?.zone ?? null,
    }
  })
}
