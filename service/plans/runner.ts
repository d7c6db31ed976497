import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { PERSONAL_BEST_FIELDS, profileFormOf } from '../../src/profile/form.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { worstInjury } from '../../src/training/body/injury.ts'
import { injuryRegionOf, shortSite } from '../../src/training/body/sites.ts'
import { injuriesOf } from '../body/injuries.ts'
import { racesOf } from '../figures/adjusting.ts'
import { limitsOn, REST_DAYS } from '../figures/limits.ts'
import { calendarAt } from '../figures/glance-calendar.ts'
import { glanceAt, runsOfDays, type Glance, type Run } from '../figures/glance.ts'
import { daysSinceFirstActivity, lastBreak } from '../figures/weeks.ts'
import { METRES, profileOf } from '../profile/athlete-profile.ts'
import { thresholdOf } from '../profile/threshold.ts'
import type { World } from '../world.ts'
import type { PlanRequest, PlanRunner } from '../plan-maker/records.ts'
import { roundTo } from '../plan-maker/texts.ts'

/** What a plan is based on, such as how much somebody has run recently, and how fast they are */

const WEEKS_BACK = 6
/** Only the fullest of these weeks count, because lighter or missed ones say little about a usual week. */
const USUAL_WEEKS = 4
/** Somebody who hasn't run for months still isn't a beginner, so runs count for this long. */
const WEEKS_KNOWN = 26

interface DatedDistance {
  day: DateKey
  km: number
}

const distancesOf = (runs: readonly Run[]): DatedDistance[] =>
  runs.map(({ day, entry }) => ({ day, km: entry.distanceKm ?? 0 }))

/** Kilometres of the whole weeks before the week of that day, the newest first */
function weeksBefore(distances: readonly DatedDistance[], day: DateKey): number[] {
  const monday = mondayOf(day)
  return Array.from({ length: WEEKS_BACK }, (_, back) => {
    const [from, to] = [shiftDateKey(monday, -7 * (back + 1)), shiftDateKey(monday, -7 * back)]
    return sumOf(distances.filter((run) => run.day >= from && run.day < to).map(({ km }) => km))
  })
}

export function recentWeeklyKm(world: World, userId: number): number[] {
  const glance = glanceAt(world, userId)
  return weeksBefore(distancesOf(runsOfDays(glance, 7 * (WEEKS_BACK + 1))), glance.today)
}

function averageOfFullest(weeks: readonly number[]): number {
  const fullest = weeks
    .filter(Boolean)
    .sort((one, other) => other - one)
    .slice(0, USUAL_WEEKS)
  return fullest.length ? sumOf(fullest) / fullest.length : 0
}

/** The week of that day has perhaps only begun, so it counts only if it raises the average. */
function usualWeekOf(distances: readonly DatedDistance[], day: DateKey): number {
  const own = distances.filter((run) => run.day >= mondayOf(day) && run.day <= day)
  const before = weeksBefore(distances, day)
  return Math.max(averageOfFullest(before), averageOfFullest([sumOf(own.map(({ km }) => km)), ...before]))
}

function easyPaceOf(runs: readonly Run[]): number | undefined {
  const paces = runs
    .filter(({ entry }) => entry.intensity === 'aerobic')
    .flatMap(({ entry }) => entry.paceSecondsPerKm ?? [])
    .sort((one, other) => one - other)
  return paces[Math.floor(paces.length / 2)]
}

/** The runs of the previous block. The next one assumes that they are done as planned. */
const plannedDistances = ({ previousBlockPlan = [] }: Partial<PlanRequest>): DatedDistance[] =>
  previousBlockPlan.flatMap(({ date, sessions }) =>
    sessions
      .filter(({ activityType }) => activityType === 'RUN')
      .map(({ distanceKm = 0 }) => ({ day: date, km: distanceKm })),
  )

function fullestWeekOf(distances: readonly DatedDistance[]): number {
  const weeks = new Map<DateKey, number>()
  for (const { day, km } of distances) weeks.set(mondayOf(day), (weeks.get(mondayOf(day)) ?? 0) + km)
  return Math.max(0, ...weeks.values())
}

type Volume = Pick<PlanRunner, 'weekKm' | 'longestKm' | 'isAssumed'>

const longestOf = (distances: readonly Pick<DatedDistance, 'km'>[]) =>
  Math.max(0, ...distances.map(({ km }) => km))

/** How much somebody ran in the weeks up to a day */
function volumeBefore(distances: readonly DatedDistance[], day: DateKey): Volume {
  const since = shiftDateKey(day, -7 * WEEKS_BACK)
  return {
    weekKm: Math.round(usualWeekOf(distances, day)),
    longestKm: longestOf(distances.filter((run) => run.day >= since && run.day <= day)),
  }
}

/** For somebody of whom no runs are known, or hardly any */
const ASSUMED = { kmADay: 5, maxKm: 15, longestKm: 3.5 }
const FIRST_DAYS = 14
/** Somebody who has raced 10 km can run 7 km on any Sunday. */
const PROVEN = { share: 0.7, maxKm: 12, weekInLongRuns: 2.5 }

function assumedVolume(days: number, racedKm: number): Volume {
  const provenKm = Math.min(PROVEN.maxKm, racedKm * PROVEN.share)
  const minKm = Math.min(ASSUMED.maxKm, ASSUMED.kmADay * days)
  return provenKm > ASSUMED.longestKm
    ? { weekKm: Math.max(minKm, provenKm * PROVEN.weekInLongRuns), longestKm: provenKm, isAssumed: true }
    : { weekKm: minKm, longestKm: ASSUMED.longestKm, isAssumed: true }
}

/** After shorter races, training goes on as usual. */
const LONG_RACE_KM = 15

/** The last break or, if there was none, the longest race of the last three weeks; `lastDay` is the day before it. */
function pauseOf(glance: Glance, startDate: DateKey) {
  const away = lastBreak(glance)
  const [race] = racesOf(calendarAt(glance))
    .filter(({ isOver, km }) => isOver && km > LONG_RACE_KM)
    .sort((one, other) => other.km - one.km)
  const lastDay = away?.before ?? (race && shiftDateKey(race.date, -1))
  if (!lastDay) return undefined
  const days = away?.days ?? 1
  const weeksSince = Math.max(0, Math.floor(daysBetween(shiftDateKey(lastDay, days), startDate) / 7))
  return { weeks: Math.floor(days / 7), raceKm: away ? undefined : race?.km, weeksSince, lastDay }
}

/** A plan that begins after more days than this doesn't consider today's injury. */
const DAYS_TO_HEAL = 28

export function planRunnerFor(
  world: World,
  userId: number,
  request: Pick<PlanRequest, 'weeklyTrainableDays'> & Partial<PlanRequest>,
): PlanRunner {
  const { analyzeHistory = true, weeklyTrainableDays, startDate } = request
  const glance = glanceAt(world, userId)
  const { today } = glance
  const isLater = startDate !== undefined && startDate > shiftDateKey(today, DAYS_TO_HEAL)
  const injury = isLater
    ? undefined
    : worstInjury(injuriesOf(world, userId).filter(({ status }) => status !== 'RECOVERED'))
  const runs = analyzeHistory ? runsOfDays(glance, 7 * WEEKS_KNOWN) : []
  const planned = plannedDistances(request)
  const pause = analyzeHistory ? pauseOf(glance, startDate ?? today) : undefined
  const volumes = planned.length
    ? [{ weekKm: fullestWeekOf(planned), longestKm: longestOf(planned) }]
    : [injury?.startedOn, pause?.lastDay, today].flatMap((day) =>
        day ? volumeBefore(distancesOf(runs), day) : [],
      )
  const form = profileFormOf(profileOf(world, userId), today)
  const bests = PERSONAL_BEST_FIELDS.flatMap(({ field, distance }) => {
    const seconds = parseClockTime(form[field])
    const metres = METRES[distance]
    return seconds && metres ? [{ km: metres / 1000, seconds }] : []
  })
  const known = volumes.find(({ weekKm }) => weekKm)
  const assumed = assumedVolume(weeklyTrainableDays, longestOf(bests))
  // In a runner's first two weeks, nobody knows their usual week yet, but their longest run is known.
  const isFirst = !planned.length && daysSinceFirstActivity(glance) < FIRST_DAYS
  const isLittle = !known || (isFirst && known.weekKm < assumed.weekKm)
  const volume = isLittle
    ? { ...assumed, longestKm: Math.max(assumed.longestKm, known?.longestKm ?? 0) }
    : known
  const recent = runs.filter(({ day }) => day >= shiftDateKey(today, -7 * WEEKS_BACK))
  const born = form.birthDate.slice(0, 4)
  return {
    weekKm: roundTo(volume.weekKm, 0.1),
    longestKm: roundTo(volume.longestKm, 0.1),
    isAssumed: volume.isAssumed,
    pause: volume.isAssumed ? undefined : pause,
    thresholdPace: parseClockTime(form.lactateThresholdPace) ?? undefined,
    threshold: thresholdOf(world, userId),
    bests,
    easyPace: easyPaceOf(recent),
    age: Number(form.age) || (born ? Number(today.slice(0, 4)) - Number(born) : undefined),
    injury: injury && {
      site: shortSite(injury.bodySite),
      region: injuryRegionOf(injury),
      status: injury.status as 'NORMAL',
    },
    // A day off, as after wine, is over by then.
    startsEasy: limitsOn(glance, shiftDateKey(startDate ?? today, REST_DAYS)).allowed !== 'all',
  }
}
