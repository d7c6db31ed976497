import { splitQuantity } from '@/records/quantity'
import type { PlanEntry } from '@/training/entries/entries'
import { isRacePlan } from './model'

/** The one figure for what is planned today: the repetitions where the name is made of them, else the amount. */
export function todayFigure(plan: PlanEntry): { figure: string; unit: string; note: string } {
  const prefix = isRacePlan(plan) ? '比赛 · ' : ''
  const note = `${prefix}还没练`
  const repeats = /(\d+)\s*[×x*]\s*(\d+(?:\.\d+)?)\s*(米|公里|分钟)?/.exec(plan.name)
  if (repeats) return { figure: `${repeats[1]}×${repeats[2]}`, unit: repeats[3] ?? '', note }
  if (!plan.targetLabel) return { figure: plan.name, unit: '', note }
  const { value, unit } = splitQuantity(plan.targetLabel)
  const figure = unit === '公里' ? Number(value).toFixed(1) : value
  return { figure, unit, note: `${prefix}${plan.name} · 还没练` }
}
