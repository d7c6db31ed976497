import type { PlanVersion } from '@/lib/api/generated-plans'
import { isDateKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'
import { isGoalOnlyPlan, planGoalText, planMadeAt } from '@/training/plan/goals'
import { arcWeeksOf } from '@/training/plan/versions'

/** Names of the runner's plans, made from each plan's race or goal */

const BADGES: readonly [RegExp, string][] = [
  [/半程|半马/, '半马'],
  [/全程|全马/, '全马'],
  [/10\s*公里|10000\s*米|10k/i, '10K'],
  [/5\s*公里|5000\s*米|5k/i, '5K'],
]

/** 半马, 10K, 800m */
export function planBadge(version: PlanVersion): string {
  if (isGoalOnlyPlan(version)) return '目标'
  const project = version.raceProject?.trim()
  if (!project) return '课表'
  const metres = /^(\d+)\s*米$/.exec(project)?.[1]
  const known = BADGES.find(([pattern]) => pattern.test(project))?.[1]
  return known ?? (metres ? `${metres}m` : project.slice(0, 4))
}

/** 3/21; if it isn't this year, 2027/3/21 */
function raceDayText(raceDate: string | null | undefined): string {
  const day = raceDate?.slice(0, 10)
  return isDateKey(day) ? slashDateWithYear(day) : ''
}

/**
 * 2027/3/21 · 全程马拉松 · 18 周. Plans with the same name that were made at the same time are numbered from the second on:
 * （第 2 份）.
 */
export function planName(versions: readonly PlanVersion[], version: PlanVersion): string {
  const name = ownName(versions, version)
  const alike = versions.filter(
    (other) => other.createdAt === version.createdAt && ownName(versions, other) === name,
  )
  const index = alike.findIndex(({ id }) => id === version.id)
  return index > 0 ? `${name}（第 ${index + 1} 份）` : name
}

function ownName(versions: readonly PlanVersion[], version: PlanVersion): string {
  const weeks = arcWeeksOf(versions, version)
  if (isGoalOnlyPlan(version)) return planGoalText(version.goal, weeks)
  const facts = [raceDayText(version.raceDate), version.raceProject?.trim(), weeks && `${weeks} 周`]
  return facts.filter(Boolean).join(' · ') || `课表 #${version.id}`
}

/** 12-23 07:05 生成; empty if not known */
export function planMadeText(version: PlanVersion): string {
  const madeAt = planMadeAt(version)
  return madeAt && `${madeAt} 生成`
}
