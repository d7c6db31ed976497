import type { PlanDay, PlanWeek } from '@/lib/api/plan-skeleton'
import { isDateKey, WEEKDAY_SHORT_LABELS, weekdayIndex } from '@/lib/time'
import { effortHeight } from '@/training/session/bars'
import { sessionMainZone } from '@/training/session/texts'
import { zoneCssVar } from '@/training/workout/zone-names'
import { shortTitle } from '@/training/plan/words'
import { planDayKey, weekTheme } from '@/training/plan/weeks'
import type { PlanProgress } from './progress'

/** The weeks of the plan, which fill as they are drafted. */

export interface BoardWeek {
  number: number
  theme: string
  state: 'placed' | 'working' | 'pending'
  /** 已排好 ✓ */
  status: string
  days: BoardDay[]
}

interface BoardDay {
  /** The weekday (一) until the week is drafted; then a short title or 休息, or empty if the week lacks that day */
  label: string
  /** Null for a day of rest, and while nothing is planned */
  drawn: { zone: string; height: string } | null
}

/** With more weeks, the picture would be too long. */
const MAX_WEEKS = 24

function boardDay(day: PlanDay): BoardDay {
  const session = day.isRestDay ? undefined : day.sessions?.[0]
  if (!session) return { label: '休息', drawn: null }
  const zone = sessionMainZone(session)
  return {
    label: shortTitle(session),
    drawn: { zone: `var(${zoneCssVar(zone)})`, height: `${effortHeight(zone)}%` },
  }
}

const EMPTY_DAYS = WEEKDAY_SHORT_LABELS.map((label): BoardDay => ({ label, drawn: null }))

/** A first week may begin on any day, so each day is placed under its weekday. */
function daysOf(week: PlanWeek): BoardDay[] {
  const { days } = week
  const keys = days.map(planDayKey)
  if (!keys.every(isDateKey)) return days.slice(0, 7).map(boardDay)
  return EMPTY_DAYS.map((empty, weekday) => {
    const day = days[keys.findIndex((key) => weekdayIndex(key) === weekday)]
    return day ? boardDay(day) : { ...empty, label: '' }
  })
}

/** Empty if the number of weeks isn't known yet, or is too large for the picture */
export function weekBoard({ stages, arc }: PlanProgress, live: readonly PlanWeek[]): BoardWeek[] {
  const drafting = stages.find(({ key }) => key === 'drafting')!
  const count = drafting.totalWeeks ?? arc?.scopeWeeks ?? 0
  if (count > MAX_WEEKS) return []
  const first = arc?.firstWeek ?? 1
  const isDrafting = drafting.state === 'active' && drafting.draftedWeeks !== null
  const waits =
    drafting.state === 'active' && !isDrafting ? '定关键课…' : arc?.isSettled ? '骨架展开' : '待排'

  // The drafts of a later block may number their weeks from 1.
  const before = live.some(({ week }) => week < first) ? first - 1 : 0
  const weeks = Array.from({ length: count }, (_, index) => {
    const number = first + index
    return { number, draft: live.find(({ week }) => week + before === number) }
  })
  const next = weeks.findIndex(({ draft }) => !draft)
  return weeks.map(({ number, draft }, index): BoardWeek => {
    if (draft)
      return { number, theme: weekTheme(draft), state: 'placed', status: '已排好 ✓', days: daysOf(draft) }
    const isNext = isDrafting && index === next
    return {
      number,
      theme: '',
      state: isNext ? 'working' : 'pending',
      status: isNext ? '排课中…' : waits,
      days: EMPTY_DAYS,
    }
  })
}
