import { daysBetween, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { raceGoalStatusGroup, type RaceGoalForm } from '@/training/races/race-goals'

/** The goal in a new profile, and the question that asks the coach for a first week */

export interface ProfileGoal {
  name: string
  isRace: boolean
  /** Null unless the next race has a date after today */
  weeks: number | null
}

/** Expects sorted goals, the next race first. */
export function profileGoalOf(goals: readonly RaceGoalForm[], today: DateKey): ProfileGoal {
  const race = goals.find((goal) => raceGoalStatusGroup(goal, today) < 2)
  if (!race) return { name: '提升体能', isRace: false, weeks: null }
  const days = race.targetRaceDate ? daysBetween(today, race.targetRaceDate) : 0
  return {
    name: race.raceType || race.targetRaceName || '目标赛事',
    isRace: true,
    weeks: days > 0 ? Math.max(1, Math.round(days / WEEK_LENGTH)) : null,
  }
}

export const profileGoalText = ({ name, weeks }: ProfileGoal) =>
  weeks ? `距「${name}」约 ${weeks} 周` : `当前目标「${name}」`

export function firstWeekQuestion(
  { name, isRace, weeks }: ProfileGoal,
  vdot: number | undefined,
  hasRuns: boolean,
) {
  const facts = [
    '我刚建好了训练档案',
    vdot && `参考跑力约 ${vdot}`,
    isRace && `目标是${weeks ? ` ${weeks} 周后的` : ''}${name}`,
  ]
  const wish = hasRuns
    ? '请结合我最近的训练记录和这份配速档案，给我接下来第一周的训练建议。'
    : '请按我刚校准的 5 档配速，帮我安排接下来第一周的训练建议。'
  return `${facts.filter(Boolean).join('，')}。${wish}`
}
