import type { PlanVersion } from '@/lib/api/generated-plans'
import type { PlanWeek } from '@/lib/api/plan-skeleton'
import type { DateKey } from '@/lib/time'
import { isPlanEnded, planEndDateKey } from './goals'
import { planDayKey } from './weeks'

/**
 * Groups the versions of the runner's plans. A long plan is made block by block, and each block may have been made more
 * than once.
 */

function groups<Key>(versions: readonly PlanVersion[], keyOf: (version: PlanVersion) => Key) {
  const found = new Map<Key, PlanVersion[]>()
  for (const version of versions) {
    const key = keyOf(version)
    found.set(key, [...(found.get(key) ?? []), version])
  }
  return found
}

const firstWeekOf = ({ firstWeekNumber }: PlanVersion) => firstWeekNumber ?? 1

/** The same for all blocks of one long plan */
const arcOf = ({ arcKey, id }: PlanVersion) => arcKey || `plan:${id}`

export const versionsOfArc = (versions: readonly PlanVersion[], one: PlanVersion) =>
  versions.filter((version) => arcOf(version) === arcOf(one))

const newestOf = (versions: readonly PlanVersion[]) =>
  versions.find(({ latestInSegment }) => latestInSegment) ?? versions[0]!

/** One version for each plan: the shown one, or else the newest of its last block */
export function versionPerPlan(versions: readonly PlanVersion[], shownId: number | null): PlanVersion[] {
  return Array.from(groups(versions, arcOf).values(), (arc) => {
    const last = Math.max(...arc.map(firstWeekOf))
    return (
      arc.find(({ id }) => id === shownId) ?? newestOf(arc.filter((version) => firstWeekOf(version) === last))
    )
  })
}

/** The number of weeks of the whole long plan; null if unknown */
export function arcWeeksOf(versions: readonly PlanVersion[], one: PlanVersion): number | null {
  const lengths = versionsOfArc(versions, one).flatMap(({ lastWeekNumber, weekCount, arcWeeks }) => [
    lastWeekNumber ?? weekCount ?? 0,
    arcWeeks ?? 0,
  ])
  return Math.max(0, ...lengths) || null
}

// ---- Blocks ----

/** The blocks of the shown plan: `shown` itself, and the newest version of each other block */
export function blocksOf(versions: readonly PlanVersion[], shown: PlanVersion): PlanVersion[] {
  const blocks = groups(versionsOfArc(versions, shown), firstWeekOf)
  return Array.from(blocks)
    .sort(([one], [other]) => one - other)
    .map(([first, block]) => (first === firstWeekOf(shown) ? shown : newestOf(block)))
}

/** All versions of the shown block, including the shown one */
export const versionsOfBlock = (versions: readonly PlanVersion[], shown: PlanVersion) =>
  versionsOfArc(versions, shown).filter((version) => firstWeekOf(version) === firstWeekOf(shown))

/** A week of the whole plan, and the id of the version to which it belongs */
export interface VersionedWeek extends PlanWeek {
  planId: number
}

/**
 * The earliest block that hasn't ended and of which no version is in the calendar. Of the shown block, only the shown
 * version counts.
 */
export const nextCalendarBlock = (versions: readonly PlanVersion[], shown: PlanVersion, today: DateKey) =>
  blocksOf(versions, shown).find((block) => {
    const made = block === shown ? [block] : versionsOfBlock(versions, block)
    return !isPlanEnded(block, today) && !made.some(({ applied }) => applied)
  }) ?? null

/** The weeks of all blocks, numbered from the plan's start, without those that share a day with an earlier one */
export function joinBlocks(
  blocks: readonly { version: PlanVersion; weeks: readonly PlanWeek[] }[],
): VersionedWeek[] {
  const taken = new Set<DateKey>()
  return blocks.flatMap(({ version, weeks }) =>
    weeks.flatMap((week, index) => {
      const days = week.days.map(planDayKey)
      if (days.some((day) => taken.has(day))) return []
      for (const day of days) taken.add(day)
      return [{ ...week, week: firstWeekOf(version) + index, planId: version.id }]
    }),
  )
}

// ---- Days ----

/** Whether another plan or version is in the calendar on some of these days: the training of both would add up. */
export const overlapsOtherPlan = (
  days: readonly DateKey[],
  versions: readonly PlanVersion[],
  planId: number,
) =>
  versions.some(({ id, applied, startDate, weekCount }) => {
    const start = startDate?.slice(0, 10)
    if (!applied || id === planId || !start || !weekCount) return false
    return days.some((day) => day >= start && day <= planEndDateKey(start, weekCount))
  })

/** Whether its race day has passed or, without a race, its last week */
export function isVersionOver(version: PlanVersion, today: DateKey): boolean {
  const race = version.raceDate?.slice(0, 10)
  return race ? race < today : isPlanEnded(version, today)
}
