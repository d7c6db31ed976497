/*
 * Condenses the events of a planning job into the few figures and texts of its card. The raw
 * events are read once, and progress, drafted weeks and messages are all taken from that result.
 * Texts with nothing to tell come out empty.
 */
import type { JobEvent } from '@/lib/api/jobs'
import { isDateKey } from '@/lib/time'
import { draftedWeeks, readPlanEvents } from '@/plans/making/plan-events'
import { planMessages, planProgress } from '@/plans/making/progress'
import type { GrowingPlan } from '../plan-run'

/** What the card shows of a plan that is being made */

/** 05月14日 */
const dayText = (date: string | null) => (isDateKey(date) ? `${date.slice(5).replace('-', '月')}日` : '')

/** 05月04日起 · 至 07月19日 比赛 */
export const spanText = ({ startDate, raceDate }: GrowingPlan): string => {
  const [start, race] = [dayText(startDate), dayText(raceDate)]
  // A missing date takes its separator along: with just a race date, the text is 至 07月19日 比赛.
  return [start && `${start}起`, race && `至 ${race} 比赛`].filter(Boolean).join(' · ')
}

const DOING = {
  profile: '正在读训练档案',
  period: '正在定周期',
  drafting: '正在排课',
  validate: '正在校验',
} as const

export function growingPlanProgress(jobEvents: readonly JobEvent[]) {
  const events = readPlanEvents(jobEvents)
  const progress = planProgress(events)
  const weeks = draftedWeeks(events)
  // The stage is picked by position, so this depends on the order in which `planProgress` lists
  // them.
  const { totalWeeks, structuredWeeks } = progress.stages[2]!
  const total = totalWeeks ?? progress.arc?.scopeWeeks ?? null
  // Without a total it reads 已排好 3 周 instead of 已排好 3 / 12 周. With no weeks this is 0, which the
  // result below turns into an empty text.
  const drafted = weeks.length && `已排好 ${weeks.length}${total ? ` / ${total}` : ''} 周`
  const structured =
    structuredWeeks && total && `已定下 ${Math.min(total, structuredWeeks)} / ${total} 周关键课`
  // The last resort for `now`, after the count of structured weeks and the newest message.
  const active = progress.stages.find(({ state }) => state === 'active')
  return {
    arc: progress.arc,
    percent: progress.percent === null ? null : Math.min(100, Math.round(progress.percent)),
    /** The first week that can be viewed already */
    firstWeek: weeks[0]?.week ?? null,
    drafted: drafted || '',
    now: structured || planMessages(events).at(-1)?.text || (active ? DOING[active.key] : ''),
  }
}
