import type { PlanDay, PlanWeek } from '@/lib/api/plan-skeleton'
import { daysBetween, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'

/** The phases, numbers and days of a plan's weeks, and their texts */

export type PlanPhase = 'accumulation' | 'transformation' | 'taper' | 'race' | 'other'

export const PLAN_PHASE_LABELS: Readonly<Record<PlanPhase, string>> = {
  accumulation: '累积',
  transformation: '转化',
  taper: '减量',
  race: '比赛',
  other: '训练',
}

export const PLAN_PHASE_COLOR_VARS: Readonly<Record<PlanPhase, string>> = {
  accumulation: '--intensity-aerobic',
  transformation: '--intensity-threshold',
  taper: '--intensity-recovery',
  race: '--plan-bar-race',
  other: '--intensity-unknown',
}

/** Empty if the phase is unknown */
export const planPhaseLabel = (phase: PlanPhase): string =>
  phase === 'other' ? '' : PLAN_PHASE_LABELS[phase]

/** Checked in this order against a week's block and theme */
const PHASE_WORDS: readonly [PlanPhase, RegExp][] = [
  ['taper', /减量|taper|realization|比赛周/i],
  ['transformation', /转化|transformation|transmutation|peak|specific|专项|强化/i],
  ['accumulation', /累积|积累|accumulation|base|build|基础/i],
]

/** 专项强化 for 专项强化（SPECIFIC） */
export const weekTheme = ({ theme }: Pick<PlanWeek, 'theme'>): string =>
  (theme ?? '').replace(/\s*[（(][A-Za-z_\s-]+[)）]\s*$/, '').trim()

const dayOfText = (text: string | null | undefined): DateKey => (text ?? '').slice(0, 10)

export const planDayKey = ({ date }: Pick<PlanDay, 'date'>): DateKey => dayOfText(date)

export const weekIncludesDay = ({ days }: Pick<PlanWeek, 'days'>, date: DateKey) =>
  date !== '' && days.some((day) => planDayKey(day) === date)

export function classifyPlanWeekPhase(week: PlanWeek, raceDate: string | null | undefined): PlanPhase {
  if (weekIncludesDay(week, dayOfText(raceDate))) return 'race'
  const words = `${week.block ?? ''} ${week.theme ?? ''}`
  return PHASE_WORDS.find(([, pattern]) => pattern.test(words))?.[0] ?? 'other'
}

/** The last week that has begun by that day, or else the first */
export const weekAt = <Week extends PlanWeek>(weeks: readonly Week[], date: DateKey): Week | undefined =>
  weeks.filter(({ days }) => days.some((day) => planDayKey(day) <= date)).at(-1) ?? weeks[0]

/**
 * The number of the week of `date`, counted on from `week`, which ends on `lastDay`; null after the plan's last week
 */
export function weekNumberBeyond(
  week: number,
  lastDay: DateKey,
  date: DateKey,
  weekCount: number,
): number | null {
  const number = week + Math.ceil(Math.max(0, daysBetween(lastDay, date)) / WEEK_LENGTH)
  return number > weekCount ? null : number
}

/** The number of the plan's week on that day, drafted or not; null before the first of `weeks` and after the plan */
export function weekNumberAt(weeks: readonly PlanWeek[], date: DateKey, weekCount: number): number | null {
  const week = weekAt(weeks, date)
  const [first, last] = [week?.days[0], week?.days.at(-1)]
  if (!week || !first || !last || planDayKey(first) > date) return null
  return weekNumberBeyond(week.week, planDayKey(last), date, weekCount)
}

/** The days of these weeks until today; null before the first */
export function elapsedRange(weeks: readonly PlanWeek[], today: DateKey): WeekRange | null {
  const dates = weeks.flatMap(({ days }) => days.map(planDayKey))
  const [dateFrom, last] = [dates[0], dates.at(-1)]
  if (!dateFrom || !last || dateFrom > today) return null
  return { dateFrom, dateTo: last < today ? last : today }
}

/** 第 6 周, 第 1–12 周 */
export const weekSpanText = (first: number, last: number): string =>
  first === last ? `第 ${first} 周` : `第 ${first}–${last} 周`

/** What a plan's paces are based on: 按近期半马成绩推算; empty if unknown */
export function paceSourceText(source: string | null | undefined): string {
  const [first = ''] = (source ?? '').split('、')
  const known = first.trim()
  if (!known) return ''
  const basis = /^\d/.test(known) ? `按 ${known}` : `按${known}`
  return /外推$|推算$/.test(known) ? basis : `${basis}推算`
}
