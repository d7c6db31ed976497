import type { TeamPlanVariant, TrainSet } from '@/lib/api/records'

export const TEAM_PLAN_GROUP_LIMITS = { groups: 26, nameLength: 30 }

type MemberId = number | string | null | undefined

/** The session of the member's group; null if they have none */
export function assignedPlanVariant(plan: TrainSet, memberId: MemberId): TeamPlanVariant | null {
  const groups = plan.details?.teamPlanGroups
  if (!groups || memberId == null) return null
  const variantId = groups.assignments?.[memberId]
  return (variantId && groups.variants?.find((variant) => variant.id === variantId)) || null
}

export function isGroupChoicePending(plan: TrainSet, memberId: MemberId): boolean {
  return Boolean(plan.details?.teamPlanGroups) && !assignedPlanVariant(plan, memberId)
}

/** The plan as one group trains it: the group's session at the team's time and place. */
export function mergePlanVariant<T extends TrainSet>(plan: T, variant: TeamPlanVariant): T {
  const team = plan.details
  return {
    ...plan,
    details: {
      ...variant.details,
      name: team?.name?.trim() ? team.name : variant.name,
      description: variant.details?.description || team?.description,
      slot: team?.slot,
      scheduledTime: team?.scheduledTime,
      location: team?.location,
      teamPlanGroups: team?.teamPlanGroups,
      trainingGroupName: variant.name,
    },
  }
}

export function resolveMemberVariant<T extends TrainSet>(plan: T, memberId: MemberId): T {
  const variant = assignedPlanVariant(plan, memberId)
  return variant ? mergePlanVariant(plan, variant) : plan
}

/** One plan for each group, or the plan itself if it has no groups */
export function expandPlanVariants<T extends TrainSet>(plan: T): T[] {
  const variants = plan.details?.teamPlanGroups?.variants
  if (!variants?.length) return [plan]
  return variants.map((variant) => {
    const merged = mergePlanVariant(plan, variant)
    return { ...merged, details: { ...merged.details, teamPlanGroups: null } }
  })
}
