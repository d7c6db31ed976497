/*
 * Gathers the runs of a plan by intensity zone, for a table of paces and for the session types
 * that use a zone. `runsOf` leaves out race day, and `zonedParts` breaks a session into the parts
 * that name a zone. `zonePacesOf` collects pace bands, sessions and weeks in sets per zone, so
 * repetitions count once, and then sorts the zones and turns the sets into texts.
 */
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { PaceBandRow, PlanWeek } from '@/lib/api/plan-skeleton'
import { trimmedText } from '@/lib/checks'
import { sessionTypeLabel } from '@/training/session/texts'
import { zoneCssVar, zoneName, zoneNumber } from '@/training/workout/zone-names'
import { parsePaceRange } from '@/training/zones/intensity-distribution'
import { rowPaceFromText } from '@/training/plan/steps'
import { isPlanRunSession } from '@/training/plan/words'
import { planDayKey } from '@/training/plan/weeks'

/** The pace of each intensity in a plan, and the weeks in which it occurs */

export interface ZonePaces {
  /** Z2 */
  zone: string
  /** 有氧基础 */
  label: string
  /** 4'40"–5'19" /公里, or several; empty if none is known */
  pace: string
  /** Seconds per kilometre; null for an open end, both null without a pace */
  fast: number | null
  slow: number | null
  /** 第 1–3、5 周 · 12 节 */
  usageLabel: string
  /**
   * A CSS `var(…)` expression, not a colour value, so it works only where CSS is evaluated.
   */
  color: string
}

const MAX_RANGES = 5

/** 第 1–3、5 周 */
export function formatWeekRanges(weeks: readonly number[]): string {
  // The ranges below rely on ascending numbers without repetitions: a repeated week would start a
  // range of its own.
  const numbers = [...new Set(weeks)]
    .filter((week) => Number.isFinite(week) && week > 0)
    .sort((a, b) => a - b)
  const ranges: [number, number][] = []
  for (const week of numbers) {
    // The last range grows in place while weeks follow each other: 1, 2, 3, 5 gives [1, 3] and [5,
    // 5].
    const range = ranges.at(-1)
    if (range && week === range[1] + 1) range[1] = week
    else ranges.push([week, week])
  }
  if (!ranges.length) return ''
  const texts = ranges
    .slice(0, MAX_RANGES)
    .map(([first, last]) => (first === last ? first : `${first}–${last}`))
  // The cut is made by ranges, but the number names weeks: 1, 3, 5, 7, 9, 11 shows five entries
  // and then 等 6 周.
  return `第 ${texts.join('、')}${ranges.length > MAX_RANGES ? ` 等 ${numbers.length}` : ''} 周`
}

interface PlannedRun {
  week: number
  date: string
  session: AiPlanSession
}

const runsOf = (weeks: readonly PlanWeek[], raceDate: string | null | undefined): PlannedRun[] => {
  // Only the date part is compared, so a race date with a time still matches its day. Without a
  // race date no day is left out.
  const race = raceDate?.slice(0, 10)
  return weeks.flatMap(({ week, days }) =>
    days
      .filter((day) => !race || planDayKey(day) !== race)
      .flatMap((day) =>
        (day.sessions ?? [])
          .filter(isPlanRunSession)
          .map((session) => ({ week, date: planDayKey(day), session })),
      ),
  )
}

const zoneKeyOf = ({ zone }: { zone?: string | null }) => trimmedText(zone).toUpperCase()
/**
 * The session itself comes last as a part of its own, so its zone counts even if no segment names
 * it. Parts without a zone are dropped.
 */
const zonedParts = (session: AiPlanSession) =>
  [...(session.segments ?? []), session].filter((part) => zoneKeyOf(part))

/** The easiest intensity first; race day doesn't count. If no session has a `paceBand`, `table` gives the pace. */
export function zonePacesOf(
  weeks: readonly PlanWeek[],
  raceDate?: string | null,
  table: readonly PaceBandRow[] = [],
): ZonePaces[] {
  const zones = new Map<string, { bands: Set<string>; sessions: Set<string>; weeks: Set<number> }>()
  for (const { week, date, session } of runsOf(weeks, raceDate)) {
    for (const part of zonedParts(session)) {
      const zone = zoneKeyOf(part)
      const found = zones.get(zone) ?? { bands: new Set(), sessions: new Set(), weeks: new Set() }
      zones.set(zone, found)
      const band = trimmedText(part.paceBand)
      if (band) found.bands.add(band)
      // Parts of one session share week, date and slot, so a session with several segments in a
      // zone is counted once.
      found.sessions.add(`${week}|${date}|${session.slot ?? ''}`)
      found.weeks.add(week)
    }
  }
  // Zones without a positive number go to the end. Two of them have equal rank and are sorted by
  // name, which also avoids subtracting Infinity from Infinity.
  const rank = (zone: string) => (zoneNumber(zone) > 0 ? zoneNumber(zone) : Infinity)
  return Array.from(zones)
    .sort(([a], [b]) => (rank(a) === rank(b) ? a.localeCompare(b) : rank(a) - rank(b)))
    .map(([zone, { bands, sessions, weeks: used }]) => {
      const own = table.filter((band) => band.zone.toUpperCase() === zone).map(({ text }) => text)
      // This is decided for each zone on its own: a single band from a session replaces all rows
      // of the table for that zone.
      const texts = bands.size ? [...bands] : own
      return {
        zone,
        label: zoneName(zone, 'RUNNING_PACE'),
        pace: texts.map(rowPaceFromText).join(' · '),
        ...parsePaceRange(texts.join(' ')),
        usageLabel: [formatWeekRanges([...used]), `${sessions.size} 节`].filter(Boolean).join(' · '),
        color: `var(${zoneCssVar(zone)})`,
      }
    })
}

/** The types of sessions that include the zone, the most frequent first, without race day */
export function zoneSessionUsage(
  weeks: readonly PlanWeek[],
  zone: string,
  raceDate?: string | null,
): { label: string; count: number }[] {
  const counts = new Map<string, number>()
  for (const { session } of runsOf(weeks, raceDate)) {
    // `zone` is compared as it is, so it must be in upper case like the `zone` of `ZonePaces`. A
    // session counts once, however many of its parts match.
    if (!zonedParts(session).some((part) => zoneKeyOf(part) === zone)) continue
    const label = sessionTypeLabel(session)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  // The sort is stable, so types with the same count stay in the order in which they first occur
  // in the plan.
  return Array.from(counts, ([label, count]) => ({ label, count })).sort((a, b) => b.count - a.count)
}
