import {
  canPairWithPlan,
  daysBetweenDates,
  isActivityEntry,
  type ActivityEntry,
  type PlanEntry,
  type TrainingEntry,
} from '@/training/entries/entries'

/** Which activities can be linked with which planned sessions, and why others can't. */

export interface PairCandidate {
  plan: PlanEntry
  daysApart: number
}

export const isPlanEntry = (entry: TrainingEntry): entry is PlanEntry => !isActivityEntry(entry)

/** Why the two can't be linked; empty if they can. The text may depend on which of them was dragged. */
function pairRejection(plan: PlanEntry, activity: ActivityEntry, dragged: 'plan' | 'activity'): string {
  if (!canPairWithPlan(plan, activity.date)) {
    return plan.canMatchTeamPlan ? '团队计划须在训练日期前后两天内' : '只能配对排给自己的团队计划'
  }
  if (activity.planned) return '这次训练已经配过计划了'
  if (plan.activityType === activity.activityType) return ''
  return dragged === 'plan'
    ? `项目对不上：拖来的是${plan.activityLabel}，这次训练是${activity.activityLabel}`
    : `项目对不上：这节课是${plan.activityLabel}，拖来的是${activity.activityLabel}`
}

export const canPair = (plan: PlanEntry, activity: ActivityEntry): boolean =>
  !pairRejection(plan, activity, 'plan')

/**
 * Why the dragged entry can't be linked to the other: empty if it can, null for two plans or two activities, which are
 * never linked
 */
export function dropRejection(dragged: TrainingEntry, target: TrainingEntry): string | null {
  if (isActivityEntry(dragged)) {
    return isActivityEntry(target) ? null : pairRejection(target, dragged, 'activity')
  }
  return isActivityEntry(target) ? pairRejection(dragged, target, 'plan') : null
}

/** The plans that an activity can be linked with, the nearest day first; of two equally near, the later one */
export function pairCandidates(
  entries: readonly TrainingEntry[],
  { date, activityType }: ActivityEntry,
): PairCandidate[] {
  return entries
    .filter(isPlanEntry)
    .filter((plan) => plan.activityType === activityType && canPairWithPlan(plan, date))
    .map((plan) => ({ plan, daysApart: daysBetweenDates(plan.date, date) }))
    .sort((a, b) => a.daysApart - b.daysApart || b.plan.date.localeCompare(a.plan.date))
}

/** Counts the plans that aren't candidates because of their sport or, for team plans, their day; empty without any. */
export function pairFilterNotice(
  entries: readonly TrainingEntry[],
  { date, activityType, activityLabel }: ActivityEntry,
): string {
  const plans = entries.filter(isPlanEntry)
  const others = plans.filter((plan) => canPairWithPlan(plan, date) && plan.activityType !== activityType)
  const tooFar = plans.filter((plan) => plan.canMatchTeamPlan && !canPairWithPlan(plan, date))
  const reasons = [
    others.length ? `${others.length} 节不是${activityLabel}` : '',
    tooFar.length ? `${tooFar.length} 节团队计划不在前后两天内` : '',
  ].filter(Boolean)
  return reasons.length ? `另有 ${reasons.join('、')}，配不上这次训练` : ''
}

/** The activities that can be linked with a plan: those of its day, then the others, each newest first */
export function linkCandidates(entries: readonly TrainingEntry[], plan: PlanEntry): ActivityEntry[] {
  const isOther = ({ date }: ActivityEntry) => Number(date !== plan.date)
  return entries
    .filter(isActivityEntry)
    .filter((activity) => canPair(plan, activity))
    .sort((a, b) => isOther(a) - isOther(b) || b.startedAt - a.startedAt)
}
