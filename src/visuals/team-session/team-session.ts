/*
 * Turns raw session data into teammates and ranks, and from these makes the comparison text and
 * the geometry of a chart for one metric. `readTeamSession` comes first; `comparisonReading` and
 * `sessionPlot` work on the people it returns. A rep without a value stays in its series as null
 * all the way, so that an index means the same rep for everyone.
 */
import type { Point } from '@/charts/plot'
import { meanOf } from '@/lib/checks'
import { paceWithoutUnit } from '@/training/quantities'
import { SIGNATURE_SERIES_COLORS } from '../frame/format'
import { listOrEmpty, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** One session that a team ran together, rep by rep */

export const METRICS = [
  { key: 'pace', label: '每组配速' },
  { key: 'hr', label: '每组心率' },
  { key: 'recovery', label: '组间恢复' },
] as const
export type Metric = (typeof METRICS)[number]['key']

export interface Teammate extends Record<Metric, (number | null)[]> {
  name: string
  isSelf: boolean
  /** A variable of the theme */
  color: string
}

const [OWN_COLOR, ...OTHER_COLORS] = SIGNATURE_SERIES_COLORS
/**
 * Unreadable values become null instead of being dropped, since dropping one would move later reps
 * to the wrong slot.
 */
const series = (value: unknown) => listOrEmpty(value).map((one) => numberIn(one) ?? null)

export function readTeamSession(data: Fields) {
  // The colour depends on the position in the data, so it stays the same when `sessionPlot`
  // reorders the lines.
  const people = recordsIn(data.people).map((person, index): Teammate => ({
    name: textIn(person.name),
    isSelf: person.self === true,
    color: person.self === true ? OWN_COLOR : OTHER_COLORS[(index + 7) % OTHER_COLORS.length]!,
    pace: series(person.pace),
    hr: series(person.hr),
    recovery: series(person.recovery),
  }))
  const total = numberIn(data.total) ?? people.length
  return {
    people,
    total,
    ranks: recordsIn(data.ranks).flatMap(({ label, rank }) => {
      // An entry without a numeric rank is left out, because neither a colour nor a width could be
      // worked out for it.
      const known = numberIn(rank)
      return known === undefined ? [] : [{ label: textIn(label), rank: known, ...standing(known, total) }]
    }),
  }
}

/**
 * In percent, like the width. Rank 100 of 100 would get 1 and is widened to 4.5.
 */
const SHORTEST_BAR = 4.5

/** The colour of a rank says whether it is in the first, second or last third; better ranks have longer bars. */
function standing(rank: number, total: number) {
  // The bounds are rounded up, so with 10 people the thirds are ranks 1 to 4, 5 to 7 and 8 to 10.
  const tone = ['success', 'warning'].find((_, third) => rank <= Math.ceil(((third + 1) * total) / 3))
  return {
    color: `var(--${tone ?? 'destructive'}-foreground)`,
    width: Math.max(SHORTEST_BAR, (100 * (total - rank + 1)) / total),
  }
}

// ---- Words ----

const valueText = (metric: Metric, value: number): string => {
  if (metric === 'pace') return paceWithoutUnit(value)
  // Recovery is held as a positive number and gets its minus sign only here: 35 is shown as −35.
  return `${metric === 'recovery' ? '−' : ''}${Math.round(value)}`
}

function meanText(metric: Metric, person: Teammate): string {
  const mean = meanOf(person[metric])
  return mean === null ? '—' : valueText(metric, mean)
}

export function comparisonReading(self: Teammate, other: Teammate) {
  const both = (metric: Metric) => `${meanText(metric, self)} vs ${meanText(metric, other)}`
  return {
    title: `你 vs ${other.name}`,
    text: `平均配速 ${both('pace')}；组间恢复 ${both('recovery')}。`,
  }
}

// ---- The drawing ----

export function sessionPlot(people: readonly Teammate[], metric: Metric) {
  // Nulls must go first, as `Math.min` would count them as 0.
  const values = people.flatMap((person) => person[metric].filter((value) => value !== null))
  // Without values `Math.min` would give Infinity, hence 0 and 1. Below, the range is kept at
  // least 1 wide: if all paces are 240, the scale runs from 241 to 240.
  const [least, most] = values.length ? [Math.min(...values), Math.max(...values)] : [0, 1]
  // At least two slots, so that a single rep doesn't make a span from 0 to 0.
  const slots = Math.max(2, ...people.map((person) => person[metric].length))
  // Faster paces are drawn higher, and so are the larger values of the other metrics.
  const [low, high] =
    metric === 'pace' ? [Math.max(most, least + 1), least] : [least, Math.max(most, least + 1)]
  return {
    span: { from: 0, to: slots - 1 },
    scale: {
      low,
      high,
      ticks: values.length ? [low, high].map((at) => ({ at, text: valueText(metric, at) })) : [],
    },
    names: Array.from({ length: slots }, (_, slot) => ({
      at: slot,
      text: metric === 'recovery' ? `${slot + 1}→${slot + 2}` : String(slot + 1),
    })),
    // The runner's own line is drawn last, so that it lies on top.
    lines: [...people]
      .sort((one, other) => Number(one.isSelf) - Number(other.isSelf))
      .map((person) => ({
        person,
        points: person[metric].map((value, slot): Point => [slot, value]),
      })),
  }
}
