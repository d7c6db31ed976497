/*
 * Splits all weeks of a plan into the coloured parts of a bar and marks which of them the current
 * job drafts. `readPhases` turns unchecked event data into phases or null; `arcParts` limits the
 * week numbers and then draws either those phases or, without them, up to three plain parts.
 */
import { clamp, isRecord } from '@/lib/checks'
import { weekSpanText } from '@/training/plan/weeks'
import { countIn, numberIn, textIn } from './plan-events'

/** All weeks of a plan, of which one job may draft only a part */

interface ArcPhase {
  name: string
  weeks: number
  /**
   * Null if the event doesn't say; then the phase's weeks decide.
   */
  inScope: boolean | null
  startWeek: number | null
  endWeek: number | null
}

export interface ArcPart {
  key: string
  name: string
  weeks: number
  kind: 'scope' | 'done' | 'later'
  /** 第 5–8 周 · 本次先排 */
  sub: string
  /**
   * The name of a CSS variable, not a colour value.
   */
  color: string
}

const PHASE_COLORS = ['--brand', '--phase-2', '--phase-3', '--phase-4'] as const
const RACE_COLOR = '--plan-bar-race'

export function readPhases(list: unknown): ArcPhase[] | null {
  const phases = (Array.isArray(list) ? list : []).filter(isRecord).flatMap((phase) => {
    const name = textIn(phase, 'name')
    // Rounded before the check below, so a phase of 0.4 weeks becomes 0 and is dropped.
    const weeks = Math.round(countIn(phase, 'weeks') ?? 0)
    const inScope = typeof phase.inScope === 'boolean' ? phase.inScope : null
    const span = { startWeek: numberIn(phase, 'startWeek'), endWeek: numberIn(phase, 'endWeek') }
    return name && weeks ? [{ name, weeks, inScope, ...span }] : []
  })
  return phases.length ? phases : null
}

interface Arc {
  arcWeeks: number
  /** How many of them this job plans, beginning with `firstWeek` */
  scopeWeeks: number
  firstWeek: number
  phases: readonly ArcPhase[] | null
}

export function arcParts({ arcWeeks, scopeWeeks, firstWeek, phases }: Arc): ArcPart[] {
  const all = Math.max(1, Math.round(arcWeeks))
  // Keeps the drafted weeks inside the plan: with 18 weeks, a start in week 5 and a scope of 20,
  // `count` becomes 14 and `last` 18.
  const first = clamp(Math.round(firstWeek), 1, all)
  const count = clamp(Math.round(scopeWeeks), 1, all - first + 1)
  const last = first + count - 1
  return phases ? phaseParts(phases, first, last) : plainParts(all, first, last)
}

const NOTES = { scope: ' · 本次先排', later: ' · 后续', done: '' } as const

function phaseParts(phases: readonly ArcPhase[], first: number, last: number): ArcPart[] {
  let next = 1
  return phases.map(({ name, weeks, inScope, startWeek, endWeek }, index) => {
    // A phase without its own start follows the one before it: phases of 6 and 4 weeks cover weeks
    // 1–6 and 7–10.
    const start = startWeek ?? next
    const end = endWeek ?? start + weeks - 1
    next = end + 1
    // One shared week is enough: if weeks 5–8 are drafted, a phase of weeks 1–6 is in scope. An
    // explicit `inScope` overrides this.
    const isPlanned = inScope ?? (start <= last && end >= first)
    const kind = isPlanned ? 'scope' : end < first ? 'done' : 'later'
    const isOnly = phases.length === 1
    const isLast = index === phases.length - 1 && !isOnly
    const note = isOnly && kind === 'scope' ? '' : NOTES[kind]
    // The last of several phases gets the race colour; others beyond the fourth repeat the fourth
    // colour.
    const color = isLast ? RACE_COLOR : PHASE_COLORS[Math.min(index, PHASE_COLORS.length - 1)]!
    return { key: `${index}-${name}`, name, weeks, kind, sub: weekSpanText(start, end) + note, color }
  })
}

/** Used until the phases are known */
function plainParts(all: number, first: number, last: number): ArcPart[] {
  const weeks = last - first + 1
  const isPart = weeks < all
  const part = (
    kind: ArcPart['kind'],
    name: string,
    [from, to]: readonly [number, number],
    color: string,
    sub = weekSpanText(from, to),
  ): ArcPart[] => (from > to ? [] : [{ key: kind, name, weeks: to - from + 1, kind, sub, color }])

  const whole = weeks === 1 ? '第 1 周 · 单周' : `共 ${weeks} 周`
  // `part` returns nothing for a reversed span, so a job from week 1 has no earlier part and one
  // up to the final week no later part. Weeks 5–8 of 18 give 1–4, 5–8 and 9–18.
  return [
    ...part('done', '前期阶段', [1, first - 1], '--phase-1'),
    ...part(
      'scope',
      isPart ? '本次先排' : '本次排课',
      [first, last],
      '--brand',
      isPart ? weekSpanText(first, last) : whole,
    ),
    ...part('later', '后续阶段', [last + 1, all], '--phase-3', `${weekSpanText(last + 1, all)} · 待排`),
  ]
}
