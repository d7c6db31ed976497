import { normalizeSportType } from '../../../src/training/workout/sport.ts'
import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { activitiesOf, runOf, type Glance, type Run } from '../../figures/glance.ts'
import { courseName } from '../../runs/courses.ts'
import { courseOf, isEasy, isHard, isLong, isRace, isSetNamed, repsOf } from '../../figures/which-run.ts'
import { dayOf, isRun, type Activity } from '../../runs/activity.ts'
import { MEANS_LAST, type FigureAsked, type Kind, type Sport } from '../reading/figure-asked.ts'
import type { Period } from '../../figures/periods.ts'

/** Whose records these are, and as much of them as the asking one may see */
export interface Teller {
  glance: Glance
  userId: number
  /** 你, or the teammate's name */
  name: string
  activities: readonly Activity[]
  isOwn: boolean
}

export const ownRecords = (glance: Glance): Teller => ({
  glance,
  userId: glance.userId,
  name: '',
  activities: activitiesOf(glance),
  isOwn: true,
})

/** Weeks without a run count, those before the first record don't. */
export const recordedSince = (day: DateKey, { activities }: Teller): DateKey => {
  const first = dayOf(activities[0]!)
  return day > first ? day : first
}

const KINDS: Record<Kind, (run: Run) => boolean> = {
  race: isRace,
  trail: ({ activity, entry }) =>
    entry.name.includes('越野') || /trail/i.test(activity.item.trainResult.activitySubType ?? ''),
  reps: (run) => repsOf(run).length > 0,
  long: (run) => (isLong(run) || /长距离|长跑/.test(run.entry.name)) && !isRace(run),
  easy: isEasy,
  // Short climbs are no tempo run, even where they are too short to be repetitions.
  tempo: (run) => isHard(run) && !isRace(run) && !repsOf(run).length && !/坡|×/.test(run.entry.name),
  hills: ({ entry }) => entry.name.includes('坡'),
  hard: isHard,
}

/** Nobody's half marathon is measured to the metre. */
const NEAR = 0.05
const MEASURED = 0.05
/** Seconds per kilometre */
const NEAR_PACE = 10

const fitsDistance = ({ entry }: Run, { km, isAtLeast }: FigureAsked): boolean => {
  if (!km) return true
  const ran = entry.distanceKm ?? 0
  // 29.7 are no 30.
  return isAtLeast ? ran >= km - MEASURED : Math.abs(ran / km - 1) < NEAR
}

const isIndoor = ({ item }: Activity) => /treadmill|indoor/i.test(item.trainResult.activitySubType ?? '')

/** Began between these hours, on this day of the week */
const fitsClock = ({ entry, day }: Run, { hours, weekdays }: FigureAsked): boolean => {
  const hour = Number(entry.clock.slice(0, 2))
  return (
    (!hours || (hour >= hours[0] && hour < hours[1])) && (!weekdays || weekdays.includes(weekdayIndex(day)))
  )
}

const TRACK = /操场|田径场|体育场/

const fitsPlace = (run: Run, { place, kind }: FigureAsked): boolean => {
  if (!place || kind === 'race') return true
  const course = courseOf(run)
  if (TRACK.test(place)) return course === 'track'
  return (
    run.entry.name.includes(place) ||
    (course !== undefined && course !== 'track' && courseName(course).includes(place))
  )
}

/** The app has no sport of its own for walks. */
const isOfSport = ({ item: { trainResult } }: Activity, sport: Sport) =>
  sport === 'WALK'
    ? /walk|hik/i.test(`${trainResult.activityType} ${trainResult.activitySubType}`)
    : normalizeSportType(trainResult.activityType) === sport

export const within =
  ({ from, to }: Pick<Period, 'from' | 'to'>) =>
  ({ day }: { day: DateKey }) =>
    day >= from && day <= to

/** On a Monday morning 这周 has nothing to tell yet: then it is the week before, and its name says so. */
export function orWeekBefore(period: Period, tellers: readonly Teller[], nobody = '还没跑'): Period {
  const monday = mondayOf(tellers[0]?.glance.today ?? period.from)
  const hasRuns = (time: Period) =>
    tellers.some(({ activities }) =>
      activities.some((activity) => isRun(activity) && within(time)({ day: dayOf(activity) })),
    )
  if (period.of !== 'week' || period.from !== monday || hasRuns(period)) return period
  const [from, to] = [shiftDateKey(monday, -7), shiftDateKey(monday, -1)]
  const before = { ...period, from, to, name: `${period.name}${nobody}，上周` }
  return hasRuns(before) ? before : period
}

/** What the question is about, oldest first */
export function runsMeant(
  teller: Teller,
  asked: FigureAsked,
  period: Pick<Period, 'from' | 'to'> | undefined = asked.periods[0],
): Run[] {
  const { activities, glance } = teller
  const { sport, kind, isThis } = asked
  if (isThis) {
    const known = activities.find(({ item }) => item.trainResult.id === glance.activityId)
    // 那次长跑 is the last long one.
    if (!known && kind) {
      const all = runsMeant(teller, { ...asked, isThis: false }, period)
      // 越野那次 is the race, and no run up the hill at home.
      // 6 个 1000 那次 is the last of those.
      const races =
        kind === 'trail'
          ? all.filter(isRace)
          : kind === 'reps'
            ? all.filter((run) => isSetNamed(run, asked.text))
            : []
      return (races.length ? races : all).slice(-1)
    }
    return [known ?? activities.filter(isRun).at(-1)].flatMap((activity) => (activity ? runOf(activity) : []))
  }
  const found = activities
    .filter((activity) => !period || within(period)({ day: dayOf(activity) }))
    .filter((activity) => isOfSport(activity, sport))
    .map(runOf)
    .filter(({ activity }) => !asked.isIndoor || isIndoor(activity))
    .filter(({ entry }) => !asked.title || entry.name.includes(asked.title))
    .filter((run) => (sport !== 'RUN' || !kind || KINDS[kind](run)) && fitsDistance(run, asked))
    .filter((run) => fitsClock(run, asked) && fitsPlace(run, asked))
    .filter(
      ({ entry }) => !asked.near || Math.abs((entry.paceSecondsPerKm ?? Infinity) - asked.near) <= NEAR_PACE,
    )
    .filter(({ entry }) => !asked.heartOver || (entry.heartRate ?? 0) > asked.heartOver)
    .filter(({ entry }) => !asked.longerThan || (entry.durationSeconds ?? 0) >= asked.longerThan)
    .filter(({ entry }) => !asked.heartUnder || (entry.heartRate ?? Infinity) < asked.heartUnder)
    .filter((run) => !asked.isWithoutRaces || !isRace(run))
    .filter(({ entry }) => !asked.fasterThan || (entry.paceSecondsPerKm ?? Infinity) < asked.fasterThan)
  if (!asked.isMain) return found
  const [longest] = found.sort((a, b) => (b.entry.distanceKm ?? 0) - (a.entry.distanceKm ?? 0))
  return longest ? [longest] : []
}

/** PB 那天, 最快那次: of several runs the fastest, else the last */
export function oneMeant(runs: readonly Run[], text: string): Run | undefined {
  if (!/pb|纪录|最[好快]的?(那|一)[场次]/i.test(text)) return runs.at(-1)
  const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm ?? Infinity
  return [...runs].sort((a, b) => paceOf(a) - paceOf(b))[0]
}

/** 上次长跑在哪跑的: of all of these the last */
export const lastIfMeant = (runs: Run[], { text, periods }: FigureAsked): Run[] =>
  MEANS_LAST.test(text) && !periods.length ? runs.slice(-1) : runs
