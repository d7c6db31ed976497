import type { PlanEntry } from '@/training/entries/entries'
import { planEntryStatusText } from '@/training/entries/plan-entries'
import { distance, type Quantity } from '@/training/quantities'
import { isRacePlan } from './model'

/** The one figure for what is planned today: its amount, or the repetitions that make up its whole name. */
export function todayFigure(plan: PlanEntry): Quantity & { note: string } {
  const { name, targetKm, targetLabel } = plan
  const status = plan.partial ? planEntryStatusText(plan) : '还没练'
  const noteOf = (...facts: string[]) =>
    [isRacePlan(plan) && '比赛', ...facts, status].filter(Boolean).join(' · ')
  const [, repeats, size, unit = ''] = /^(\d+)\s*[×x*]\s*(\d+(?:\.\d+)?)\s*(米|公里|分钟)?$/.exec(name) ?? []
  if (repeats) return { value: `${repeats}×${size}`, unit, note: noteOf(targetLabel) }
  if (!targetLabel) return { value: name, unit: '', note: noteOf() }
  const amount = targetKm === null ? { value: targetLabel, unit: '' } : distance(targetKm, 1)
  return { ...amount, note: noteOf(name) }
}
