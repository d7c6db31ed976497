import type { PlannedSession } from '@/training/days/sessions'
import { quantityText, type Quantity } from '@/training/quantities'
import { leadingFigure, recoveryLabel, sessionTotalLabel } from '@/training/session/facts'
import { repsDetailText } from '@/training/session/reps'

/** A session in short: its most important figure, and the few facts that go with it */
interface SessionLead {
  figure: Quantity
  /** 3 × 1000 米 + 4 × 200 米 if the figure is 7 组; empty if the figure says it all */
  parts: string
  facts: { label: string; value: Quantity }[]
  /** 热身 2.5 公里, 放松 2 公里; empty if there is neither */
  around: string[]
}

const known = (facts: readonly (readonly [label: string, value: Quantity | null])[]) =>
  facts.flatMap(([label, value]) => (value ? [{ label, value }] : []))

export function sessionLead({ name, facts }: Pick<PlannedSession, 'name' | 'facts'>): SessionLead {
  const { reps, recovery, whole, exerciseCount, warmup, cooldown } = facts
  const figure = leadingFigure(facts)
  return {
    figure: figure ?? { value: name, unit: '' },
    parts: reps ? repsDetailText(reps) : '',
    facts: known([
      // Under its label a pace needs no unit.
      [reps ? '每组配速' : '配速', facts.pace && { ...facts.pace, unit: '' }],
      [recoveryLabel(facts), recovery],
      ['动作', exerciseCount ? { value: String(exerciseCount), unit: '个' } : null],
      [sessionTotalLabel(facts), figure === whole ? null : whole],
    ]),
    around: known([
      ['热身', warmup],
      ['放松', cooldown],
    ]).map(({ label, value }) => `${label} ${quantityText(value)}`),
  }
}
