/*
 * Derives the Chinese texts for a planned strength session: its kind, its name and a one-line
 * summary.
 */
import type { TrainSet } from '@/lib/api/records'
import { sessionHeadline } from '@/training/session/texts'
import { strengthCategoryOf, strengthKindLabel } from '@/training/strength/category'

export const planKind = (plan: TrainSet) => strengthCategoryOf(plan) ?? 'STRENGTH'

/**
 * `||` rather than `??`, so that a name of spaces only, which trims to an empty string, also gives
 * way to the kind's label.
 */
export const planName = (plan: TrainSet): string =>
  plan.details?.name?.trim() || strengthKindLabel(planKind(plan))

/** 核心 · 5 个动作 · 共 14 组 · 40 分钟 */
export function planLine(plan: TrainSet): string {
  const kind = strengthKindLabel(planKind(plan))
  const minutes = plan.details?.planCoach?.durationMin
  // The kind is left out if the name already contains it. Missing parts, and a duration of 0, are
  // falsy and leave no stray separator.
  return [
    !planName(plan).includes(kind) && kind,
    sessionHeadline(plan.details ?? {}),
    minutes && `${minutes} 分钟`,
  ]
    .filter(Boolean)
    .join(' · ')
}
