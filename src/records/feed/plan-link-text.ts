import type { ActivityEntry } from '@/training/entries/entries'

/** The tooltip of the button around `PlanMark` */
export function planLinkText({ plan, distanceKm }: ActivityEntry): string {
  // The first match wins: a team plan never shows its completion, and a percentage needs a
  // distance and an unfinished plan.
  if (!plan) return '已配对计划'
  if (plan.source === 'team') return `团队计划：${plan.name}`
  if (!distanceKm) return `已关联计划：${plan.name}`
  if (plan.complete) return `已完成：${plan.name}`
  return `${plan.name} · ${Math.round(plan.completionPercentage ?? 0)}%（还没跑到量）`
}
