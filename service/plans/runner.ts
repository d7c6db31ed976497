import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { PERSONAL_BESTS, profileFormOf } from '../../src/profile/form.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { injuriesOf } from '../body/injuries.ts'
import { glanceAt, runsOfDays, type Run } from '../figures/glance.ts'
import { METRES, profileOf } from '../profile/athlete-profile.ts'
import type { World } from '../world.ts'
import type { PlanRequest, Runner } from '../maker/records.ts'

/** What a plan is made from: how much somebody has run of late, and how fast they can. */

const WEEKS_BACK = 6
/** Of those weeks; the lighter ones and the missed ones say little of a usual one. */
const USUAL_WEEKS = 4
/** Whose running nobody knows, for each day that they want to train */
const UNKNOWN = { kmADay: 5, longestShare: 0.35 }

interface Way {
  day: DateKey
  km: number
}

const waysOf = (runs: readonly Run[]): Way[] =>
  runs.map(({ day, entry }) => ({ day, km: entry.distanceKm ?? 0 }))

/** Kilometres of the whole weeks before that day's, the newest first */
function weeksBefore(ways: readonly Way[], day: DateKey): number[] {
  const monday = mondayOf(day)
  return Array.from({ length: WEEKS_BACK }, (_, back) => {
    const [from, to] = [shiftDateKey(monday, -7 * (back + 1)), shiftDateKey(monday, -7 * back)]
    return sumOf(ways.filter((way) => way.day >= from && way.day < to).map(({ km }) => km))
  })
}

export function weeksOfLate(world: World, userId: number): number[] {
  const glance = glanceAt(world, userId)
  return weeksBefore(waysOf(runsOfDays(glance, 7 * (WEEKS_BACK + 1))), glance.today)
}

function usualWeekOf(ways: readonly Way[], day: DateKey): number {
  const fullest = weeksBefore(ways, day)
    .filter(Boolean)
    .sort((one, other) => other - one)
    .slice(0, USUAL_WEEKS)
  return fullest.length ? sumOf(fullest) / fullest.length : 0
}

function easyPaceOf(runs: readonly Run[]): number | undefined {
  const paces = runs
    .filter(({ entry }) => entry.intensity === 'aerobic')
    .flatMap(({ entry }) => entry.paceSecondsPerKm ?? [])
    .sort((one, other) => one - other)
  return paces[Math.floor(paces.length / 2)]
}

/** What is still to run of the block before counts as run. */
const waysAhead = ({ previousBlockPlan = [] }: Partial<PlanRequest>, today: DateKey): Way[] =>
  previousBlockPlan
    .filter(({ date }) => date >= today)
    .flatMap(({ date, sessions }) =>
      sessions
        .filter(({ activityType }) => activityType === 'RUN')
        .map(({ distanceKm = 0 }) => ({ day: date, km: distanceKm })),
    )

/** An injury of today says nothing of a block that begins later. */
const DAYS_TO_HEAL = 28

export function runnerFor(
  world: World,
  userId: number,
  request: Pick<PlanRequest, 'weeklyTrainableDays'> & Partial<PlanRequest>,
): Runner {
  const { analyzeHistory = true, weeklyTrainableDays, startDate } = request
  const glance = glanceAt(world, userId)
  const { today } = glance
  const isLater = startDate !== undefined && startDate > shiftDateKey(today, DAYS_TO_HEAL)
  const injury = isLater ? undefined : injuriesOf(world, userId).find(({ status }) => status !== 'RECOVERED')
  const runs = analyzeHistory ? runsOfDays(glance, 7 * (WEEKS_BACK * 2 + 1)) : []
  const ahead = waysAhead(request, today)
  /** The last day that is known, run or planned */
  const now = ahead.length ? startDate! : today
  const ways = [...waysOf(runs), ...ahead]
  const weekKm = usualWeekOf(ways, injury?.startedOn ?? now)
  const form = profileFormOf(profileOf(world, userId), today)
  const recent = runs.filter(({ day }) => day >= shiftDateKey(today, -7 * WEEKS_BACK))
  const longestKm = Math.max(
    0,
    ...ways.filter(({ day }) => day >= shiftDateKey(now, -7 * WEEKS_BACK)).map(({ km }) => km),
  )
  const born = form.birthDate.slice(0, 4)
  return {
    weekKm: Math.round(weekKm) || UNKNOWN.kmADay * weeklyTrainableDays,
    longestKm: Math.round(longestKm * 10) / 10 || UNKNOWN.kmADay * weeklyTrainableDays * UNKNOWN.longestShare,
    thresholdPace: parseClockTime(form.lactateThresholdPace) ?? undefined,
    bests: PERSONAL_BESTS.flatMap(({ field, distance }) => {
      const seconds = parseClockTime(form[field])
      const metres = METRES[distance]
      return seconds && metres ? [{ km: metres / 1000, seconds }] : []
    }),
    easyPace: easyPaceOf(recent),
    age: Number(form.age) || (born ? Number(today.slice(0, 4)) - Number(born) : undefined),
    injury: injury && { site: injury.bodySite.split(' · ')[0]!, status: injury.status as 'NORMAL' },
  }
}
