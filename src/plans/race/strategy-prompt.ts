/*
 * Turns a plan, its weeks, the race aim and the training done so far into one Chinese prompt.
 * `strategyPrompt` collects the facts about the race, has `planDigest` condense the weeks to a few
 * lines, and puts both between an opening request and the fixed instructions. Facts that are
 * unknown are left out, so the coach never reads an empty label.
 */
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { trimmedText } from '@/lib/checks'
import { formatDecimal1 } from '@/lib/durations'
import { daysBetween, type DateKey } from '@/lib/time'
import { formatClockDuration } from '@/training/format'
import { pace, quantityText } from '@/training/quantities'
import { sessionTypeLabel } from '@/training/session/texts'
import { isPlanRunSession } from '@/training/plan/words'
import type { VersionedWeek } from '@/training/plan/versions'
import { classifyPlanWeekPhase, paceSourceText, planDayKey, planPhaseLabel } from '@/training/plan/weeks'
import type { RaceAim } from './race-aim'

/** The prompt with which the coach is asked for a race strategy */

const KEY_SESSIONS = 8
/**
 * The limit is inclusive: a run of exactly 12 km counts as a key session even if its role isn't
 * `KEY`.
 */
const LONG_RUN_KM = 12

function planDigest(weeks: readonly VersionedWeek[], { raceDate, paceAnchor }: PlanSkeleton): string {
  const growth = weeks.map((week) => {
    const phase = planPhaseLabel(classifyPlanWeekPhase(week, raceDate))
    // A missing, zero or negative target adds no distance, so such a week shows only its number
    // and phase.
    const km = week.targetKm && week.targetKm > 0 ? ` ${week.targetKm}km` : ''
    return `W${week.week}${phase && `(${phase})`}${km}`
  })
  // The list is cut after the first eight matches in the order of the weeks, so key sessions late
  // in a long plan don't reach the prompt.
  const keys = weeks
    .flatMap(({ days }) => days.flatMap((day) => (day.sessions ?? []).map((session) => ({ day, session }))))
    .filter(
      ({ session }) =>
        session.sessionRole === 'KEY' ||
        (isPlanRunSession(session) && (session.distanceKm ?? 0) >= LONG_RUN_KM),
    )
    .slice(0, KEY_SESSIONS)
    .map(({ day, session }) => {
      const km = session.distanceKm ? ` ${session.distanceKm}km` : ''
      // Cutting five characters drops the year: 2027-03-14 becomes 03-14.
      return `${planDayKey(day).slice(5)} ${sessionTypeLabel(session) || session.purpose || '重点课'}${km}`
    })
  const basis = paceSourceText(paceAnchor?.source)
  // Without key sessions `keys.length` is 0, which the filter removes together with an empty
  // basis.
  return [
    `周跑量推进：${growth.join(' → ')}`,
    keys.length && `关键课：${keys.join('；')}`,
    basis && `配速依据：${basis}`,
  ]
    .filter(Boolean)
    .join('\n')
}

const FIRST =
  '请结合我的最新成绩档案、近期实际训练记录以及下方这份备战课表，直接为我生成一份专属比赛日执行策略。'
const AGAIN =
  '请结合我的最新成绩档案、近期实际训练完成情况以及下方这份备战课表，重新评估并更新我的专属比赛日策略。'
const WANTED = `请给出结构清晰、可以直接照着执行的比赛策略。正文会原样显示并保存在我的「比赛与配速」策略面板里，所以不要寒暄，也不要邀请我继续聊。按这三点写：
1. **分段配速方案**：按比赛阶段给出配速或每圈目标，以及力气怎么分配。
2. **关键赛段与补给/体感锚点**：最容易掉速的那一段怎么跑，用心率、步频或补给时间作锚点。
3. **赛前激活与风控底线**：热身要做什么，起跑过快或身体发沉时，到什么程度必须马上调整。`

export function strategyPrompt({
  plan,
  weeks,
  aim,
  phase,
  done,
  today,
  isRefresh,
}: {
  plan: PlanSkeleton
  weeks: readonly VersionedWeek[]
  aim: RaceAim
  phase: string
  done: { runs: number; km: number }
  today: DateKey
  isRefresh: boolean
}): string {
  const project = trimmedText(plan.raceProject)
  const date = trimmedText(plan.raceDate).slice(0, 10)
  // This is negative once the race is over, and then the countdown is left out while the date
  // stays.
  const toRace = daysBetween(today, date)
  const even = pace(aim.pace)
  const km = done.km > 0 ? `，累计实跑 ${formatDecimal1(Math.round(done.km * 10) / 10)} 公里` : ''
  const facts = [
    project && `目标赛事：${project}`,
    date && `比赛日期：${date}${toRace >= 0 ? `（距比赛 ${toRace} 天）` : ''}`,
    aim.time && `目标成绩：${formatClockDuration(aim.time)}`,
    even && `目标均速：${quantityText(even)}`,
    phase && `当前所处阶段：${phase}`,
    done.runs && `当前课表实际执行：已完成 ${done.runs} 次训练${km}`,
  ].filter(Boolean)
  // This list isn't filtered, so its empty string survives as a blank line before the
  // instructions.
  return [
    isRefresh ? AGAIN : FIRST,
    `【赛事与执行概况】${facts.join('；')}`,
    `【当前备战课表摘要】${planDigest(weeks, plan)}`,
    '',
    WANTED,
  ].join('\n')
}
