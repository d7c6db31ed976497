/*
 * Picks the leading figure of today's session and joins the remaining facts into a note.
 */
import type { PlanEntry } from '@/training/entries/entries'
import { planEntryStatusText } from '@/training/entries/plan-entries'
import { quantityText, type Quantity } from '@/training/quantities'
import { isNamedByReps, leadingFigure, sessionTotalLabel } from '@/training/session/facts'
import { isRacePlan } from '@/training/entries/entry-effort'

/** The leading figure of a session that is planned today, and the note beside it */
export function todayFigure(plan: PlanEntry, mustRest = false): Quantity & { note: string } {
  const { name, facts } = plan
  const figure = leadingFigure(facts)
  const { whole } = facts
  // Parts that don't apply are falsy and filtered out below. The total is left out when it is the
  // very object that leads.
  const notes = [
    isRacePlan(plan) && '比赛',
    figure && !isNamedByReps(name) && name,
    whole && whole !== figure && `${sessionTotalLabel(facts)} ${quantityText(whole)}`,
    plan.partial ? planEntryStatusText(plan) : mustRest ? '不练' : '还没练',
  ]
  // Without a figure the name leads, so the note omits it.
  return { ...(figure ?? { value: name, unit: '' }), note: notes.filter(Boolean).join(' · ') }
}
