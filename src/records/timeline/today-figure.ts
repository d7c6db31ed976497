import type { PlanEntry } from '@/training/entries/entries'
import { planEntryStatusText } from '@/training/entries/plan-entries'
import { distance, type Quantity } from '@/training/quantities'
import { repsFigure } from '@/training/session/reps-figure'
import { isRacePlan } from '@/training/entries/entry-effort'

/** 6 × 1000 米 says nothing that the figure doesn't. */
const REPS_AS_NAME = /^\d+\s*[×x*]\s*[\d.]+\s*(米|公里|分钟)?$/

/** The one figure for what is planned today: its amount, or the repetitions that make up its whole name. */
export function todayFigure(plan: PlanEntry): Quantity & { note: string } {
  const { name, targetKm, targetLabel } = plan
  const status = plan.partial ? planEntryStatusText(plan) : '还没练'
  const noteOf = (...facts: string[]) =>
    [isRacePlan(plan) && '比赛', ...facts, status].filter(Boolean).join(' · ')
  const reps = plan.activityType === 'RUN' && repsFigure((plan.raw ?? plan.rawTeam)?.details?.trainTask)
  if (reps) return { ...reps, note: noteOf(REPS_AS_NAME.test(name) ? '' : name, targetLabel) }
  if (!targetLabel) return { value: name, unit: '', note: noteOf() }
  const amount = targetKm === null ? { value: targetLabel, unit: '' } : distance(targetKm, 1)
  return { ...amount, note: noteOf(name) }
}
