import type { BodySignal, MemberStatus } from '@/lib/api/status'
import { worstInjury } from '@/training/body/injury'
import type { CalendarDay } from '@/training/days/runner-calendar'

/** Notes about the runner's body, which are shown below the bar of a day */

/** 右膝疼 2/3 after a painful run; otherwise, but only for today, the worst injury: 右膝 · 3/10 */
export function painText(
  { date, isToday }: Pick<CalendarDay, 'date' | 'isToday'>,
  { recentRuns, injuries }: MemberStatus,
): string {
  const run = recentRuns.find((other) => other.painPresent && other.date.startsWith(date))
  if (run) {
    const sites = run.painLocations?.slice(0, 2).join('、') || '有地方'
    return `${sites}疼${run.painSeverity ? ` ${run.painSeverity}/3` : ''}`
  }
  const worst = isToday && worstInjury(injuries)
  if (!worst) return ''
  const { bodySite, painScore } = worst
  return typeof painScore === 'number' ? `${bodySite} · ${painScore}/10` : bodySite
}

/** The texts of the first two signals */
export const dayNoteText = (signals: readonly BodySignal[] | null | undefined): string =>
  (signals ?? [])
    .map(({ text }) => text)
    .filter(Boolean)
    .slice(0, 2)
    .join(' · ')
