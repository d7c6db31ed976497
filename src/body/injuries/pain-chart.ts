/*
 * Works out the coordinates and labels of a pain chart from one injury record; drawing is left to
 * the caller. Check-ins are reduced to one score a day and become dots joined by a path, while
 * painful runs are marked by day and severity. Both groups share one time axis, so they are
 * collected before its scale is made.
 */
import { linearScale } from '@/charts/plot/scale'
import type { InjuryRecord } from '@/lib/api/injuries'
import type { DateKey } from '@/lib/time'
import { PAIN_SEVERITY_OPTIONS } from '@/training/body/feedback'
import { optionLabel } from '@/training/body/options'
import { formatShortDateWithYear, localDateOf } from '@/training/format'

/** How much an injury hurt from day to day, as reported in check-ins and after runs. */
export interface PainChartGeometry {
  width: number
  height: number
  left: number
  right: number
  /** The y of a score of 0 */
  base: number
  /** The line through the dots */
  path: string
  /** The score of the last dot */
  latest: number | undefined
  dots: { cx: number; cy: number; label: string }[]
  runs: { cx: number; severity: number; label: string }[]
  yTicks: { y: number; label: string }[]
  firstLabel: string
  lastLabel: string
}

const LEFT = 24
const TOP = 10
/**
 * Midnight in UTC keeps neighbouring days equally far apart, even where the local clock changes.
 */
const dayMillis = (day: DateKey) => Date.parse(`${day}T00:00:00Z`)

/** Null if there is nothing to draw. */
export function injuryPainChart(record: InjuryRecord, width = 320, height = 120): PainChartGeometry | null {
  const worst = new Map<DateKey, number>()
  for (const { kind, painScore, createdAt } of record.events ?? []) {
    // The type is tested rather than the value, so a score of 0 counts as a report.
    if (kind !== 'CHECKIN' || typeof painScore !== 'number' || !createdAt) continue
    const day = localDateOf(createdAt)
    // Several check-ins on one day leave the highest score: 3 and then 6 gives 6.
    worst.set(day, Math.max(worst.get(day) ?? 0, painScore))
  }
  const painful = (record.painReports ?? []).flatMap(({ painPresent, activityDate, painSeverity }) =>
    painPresent && activityDate ? [{ day: activityDate.slice(0, 10), painSeverity }] : [],
  )
  if (!worst.size && !painful.length) return null

  const start = record.startedOn?.slice(0, 10)
  // The start date widens the axis even if nothing was reported on it. Days written as year, month
  // and day sort correctly as text.
  const days = [...worst.keys(), ...painful.map(({ day }) => day), ...(start ? [start] : [])].sort()
  const [first, last] = [days[0]!, days.at(-1)!]
  const right = width - 8
  const base = height - 34
  const along = linearScale(dayMillis(first), dayMillis(last), LEFT, right)
  const xOf = (day: DateKey) => along(dayMillis(day))
  // Pixels grow downwards, so 0 lies at `base` and 10 at `TOP`. At the default height of 120 that
  // is 86 and 10.
  const up = linearScale(0, 10, base, TOP)
  const yOf = (score: number) => up(Math.min(10, Math.max(0, score)))

  // The map keeps the order in which days were met. The path and `latest` need them by date.
  const scores = [...worst].sort(([one], [other]) => (one < other ? -1 : 1))
  const dots = scores.map(([day, score]) => ({
    cx: xOf(day),
    cy: yOf(score),
    label: `${formatShortDateWithYear(day)} ${score} 分`,
  }))
  return {
    width,
    height,
    left: LEFT,
    right,
    base,
    path: dots.map(({ cx, cy }, index) => `${index ? 'L' : 'M'}${cx.toFixed(1)} ${cy.toFixed(1)}`).join(' '),
    latest: scores.at(-1)?.[1],
    dots,
    runs: painful.map(({ day, painSeverity }) => ({
      cx: xOf(day),
      severity: painSeverity ?? 1,
      label: `${formatShortDateWithYear(day)} 跑完报疼${
        painSeverity ? `（${optionLabel(PAIN_SEVERITY_OPTIONS, painSeverity)}）` : ''
      }`,
    })),
    yTicks: [10, 5, 0].map((score) => ({ y: yOf(score), label: String(score) })),
    firstLabel: formatShortDateWithYear(first),
    lastLabel: formatShortDateWithYear(last, first),
  }
}
