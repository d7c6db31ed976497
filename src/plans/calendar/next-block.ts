import type { BlockCompletion, PlanRequest } from '@/lib/api/generated-plans'
import type { PlanSkeleton } from '@/lib/api/plan-skeleton'
import { WEEK_LENGTH, type DateKey } from '@/lib/time'
import { weekSpanText } from '@/training/plan/weeks'
import { USUAL_CRITERIA, type PlanCriteria } from '../request/criteria'
import { matrixPayload, trainingDaysOf } from '../request/day-matrix'

/** A long plan is made block by block. The request for the next one says how the last one went. */

export const hasNextBlock = (block: BlockCompletion | null | undefined): block is BlockCompletion =>
  Boolean(block && !block.raceInThisBlock && block.nextFirstWeekNumber)

/** 下一阶段：专项（约第 13–18 周） */
export function nextBlockText({
  nextFirstWeekNumber: first,
  nextBlockWeeks: weeks,
  nextStageName,
}: BlockCompletion): string {
  if (!first || !weeks) return '可继续排后续周课表'
  const span = `约${weekSpanText(first, first + weeks - 1)}`
  const name = nextStageName?.trim()
  return `下一阶段：${name ? `${name}（${span}）` : span}`
}

/**
 * Warns the runner, before the next block is drafted, that this one isn't over or wasn't all done. Empty if it is over
 * and all done.
 */
export function unfinishedText(block: BlockCompletion): string {
  const { blockEnded, completionRate, plannedDays = 0, completedDays = 0, weekCount = 1 } = block
  if (blockEnded && (completionRate ?? 0) >= 1) return ''
  const first = block.firstWeekNumber ?? 1
  const span = weekSpanText(first, first + weekCount - 1)
  if (!blockEnded) return `${span}还没结束，下一阶段按原计划的安排往下排。`
  const rate = typeof completionRate === 'number' ? `，完成率 ${Math.round(completionRate * 100)}%` : ''
  return `${span}有 ${plannedDays - completedDays} 节课没有训练记录${rate}，下一阶段按原计划的安排往下排。`
}

const daysToTrain = ({ weeks }: PlanSkeleton) =>
  Math.max(1, ...weeks.map(({ days }) => days.filter(({ sessions }) => sessions?.length).length))

/** The detailed week from the form, unless that is about another race or goal */
function detailedWeekOf(plan: PlanSkeleton, choices: Partial<PlanCriteria>, today: DateKey) {
  const { noRace = false, goal, raceDate, raceProject, dailyMatrixEnabled, dailyMatrix } = choices
  // Without a coming race of the runner's choice, the form was about the race that it proposed.
  const isSameRace =
    !raceDate || raceDate < today || (raceDate === plan.raceDate && raceProject === plan.raceProject)
  const isSameAim = plan.raceDate ? !noRace && isSameRace : noRace && goal === plan.goal
  const isUsed = isSameAim && dailyMatrixEnabled && dailyMatrix && trainingDaysOf(dailyMatrix).length
  return isUsed ? matrixPayload(dailyMatrix) : null
}

/** Repeats most of the runner's wishes for the last block. */
export function nextBlockRequest(
  plan: PlanSkeleton,
  block: BlockCompletion,
  today: DateKey,
  choices: Partial<PlanCriteria>,
): PlanRequest {
  const { availableWeekdays, qualityWeekdays, dayProfiles, analyzeHistory, ...wishes } =
    block.inheritedConstraints ?? {}
  const trainable = Math.max(daysToTrain(plan), availableWeekdays?.length ?? 0, qualityWeekdays?.length ?? 0)
  const aim = plan.raceDate
    ? {
        raceDate: plan.raceDate,
        ...(plan.raceProject && { raceProject: plan.raceProject }),
        ...(plan.targetPaceSecPerKm && { targetPaceSecPerKm: plan.targetPaceSecPerKm }),
      }
    : { ...(plan.goal && { goal: plan.goal }), ...(plan.goalWeeks && { goalWeeks: plan.goalWeeks }) }
  return {
    reasoningEffort: choices.reasoningEffort ?? USUAL_CRITERIA.reasoningEffort,
    ...Object.fromEntries(Object.entries(wishes).filter(([, wish]) => typeof wish === 'boolean')),
    ...aim,
    startDate: block.nextBlockStartDate ?? today,
    weeklyTrainableDays: Math.min(WEEK_LENGTH, trainable),
    ...(availableWeekdays?.length && { availableWeekdays }),
    ...(qualityWeekdays?.length && { qualityWeekdays }),
    ...(dayProfiles ? { dayProfiles } : detailedWeekOf(plan, choices, today)),
    ...(analyzeHistory === false && { analyzeHistory }),
    arcDesign: block.arcDesign,
    firstWeekNumber: block.nextFirstWeekNumber,
    previousBlockCompletion: block.completionRate ?? undefined,
    previousBlockPlan: block.days,
    ...(unfinishedText(block) && { assumeCompleted: true }),
  }
}
