import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { classifyRunIntensityByName, isRaceRun } from '../../src/training/entries/entry-effort.ts'
import { buildRepStructure, type RepBout } from '../../src/training/zones/reps.ts'
import { heartRateState } from '../corrections/heart-rates.ts'
import { lapCorrectionState } from '../corrections/lap-distances.ts'
import { kilometresOf, type Activity } from '../runs/activity.ts'
import { courseName } from '../runs/courses.ts'
import { round } from '../numbers.ts'
import { divide } from '../runs/segmentation.ts'
import { diaryOf } from '../training/diary.ts'
import { latestRun, once, runsOfDays, type Glance, type Run } from './glance.ts'
import { periodsIn } from './periods.ts'
import { daysNamed, nameQuoted, raceNamed } from './question.ts'
import { dayText } from './words.ts'

/** Which run a question is about, and of what kind runs are */

// ---- Kinds of runs ----

const HARD = new Set(['threshold', 'critical', 'interval', 'speed', 'sprint'])

/** 西岭越野 75 公里 is called after its distance, which only races are. */
const TRAIL_RACE = /越野\s*\d+\s*公里/

export const isRace = ({ entry }: Run) => isRaceRun(entry) || TRAIL_RACE.test(entry.name)
/** Races, repetitions, tempo */
export const isHard = (run: Run) => isRace(run) || HARD.has(classifyRunIntensityByName(run.entry))
export const isEasy = (run: Run) => !isHard(run)

/** A few strides after a run, or before a race, are no session of their own; long blocks are a tempo run. */
const LEAST_WORK_METRES = 1500
const LONGEST_REP_METRES = 3000

const repsBefore = new WeakMap<Activity, RepBout[]>()
/** None for what is no session of repetitions */
export function repsOf({ activity }: Run): RepBout[] {
  let reps = repsBefore.get(activity)
  if (!reps) {
    const structure = buildRepStructure(divide(activity)?.segmentation)
    const found = structure.structured ? structure.reps.filter(({ paceSecPerKm }) => paceSecPerKm) : []
    const distances = found.map(({ distanceM }) => distanceM)
    const isSession =
      found.length > 1 &&
      sumOf(distances) >= LEAST_WORK_METRES &&
      Math.max(...distances) <= LONGEST_REP_METRES
    repsBefore.set(activity, (reps = isSession ? found : []))
  }
  return reps
}

/** What lay between the repetitions */
export const recoveriesOf = ({ activity }: Run): RepBout[] =>
  buildRepStructure(divide(activity)?.segmentation).repRecoveries

export const courseOf = ({ activity }: Run) => activity.outings[0]?.route?.course

/** The ways of the last weeks, the one that was run most often first */
export function waysRun(glance: Glance, days: number) {
  const ways = new Map<string, { name: string; runs: number; km: number }>()
  for (const run of runsOfDays(glance, days)) {
    const course = courseOf(run)
    if (!course) continue
    const name = courseName(course)
    const { runs, km } = ways.get(name) ?? { runs: 0, km: 0 }
    ways.set(name, { name, runs: runs + 1, km: round(km + kilometresOf(run.activity), 1) })
  }
  return [...ways.values()].sort((a, b) => b.runs - a.runs)
}

// ---- Which run ----

/** A race or a hard session stands for its day, else the longest run. */
export const mainOf = (runs: readonly Run[]): Run | undefined =>
  [...runs].sort(
    (a, b) => Number(isHard(b)) - Number(isHard(a)) || (b.entry.distanceKm ?? 0) - (a.entry.distanceKm ?? 0),
  )[0]

export const runsOn = (glance: Glance, day: string) =>
  runsOfDays(glance, daysBetween(day, glance.today) + 1).filter((run) => run.day === day)

/** Which the question names, and on which nobody ran */
export function dayWithoutRun(glance: Glance): string | undefined {
  const [day] = daysNamed(glance.question, glance.today, 'past')
  const isMissed = day !== undefined && day <= glance.today && !runsOn(glance, day).length
  return isMissed ? dayText(day, glance.today) : undefined
}

/** Metres up for each kilometre */
const HILLY = 12
export const isHilly = ({ entry }: Run) =>
  (entry.elevationMeters ?? 0) >= HILLY * (entry.distanceKm ?? Infinity)

const LONG_SECONDS = 80 * 60
export const isLong = ({ entry }: Run) => (entry.durationSeconds ?? 0) > LONG_SECONDS

/** The watch took steps for heartbeats. */
export const hasWrongHeart = ({ activity }: Run) => Boolean(heartRateState(activity).suspected?.length)
/** The watch measured the rounds of a track wrong. */
export const hasWrongLaps = ({ activity }: Run, { world, userId }: Glance) =>
  lapCorrectionState(diaryOf(world, userId), activity).prominent === true

const LOOKED_THROUGH_DAYS = 28
const ofLate =
  (is: (run: Run, glance: Glance) => boolean) =>
  (run: Run, glance: Glance): boolean =>
    run.day > shiftDateKey(glance.today, -LOOKED_THROUGH_DAYS) && is(run, glance)

const KINDS: [asked: RegExp, is: (run: Run, glance: Glance) => boolean][] = [
  [/心率.{0,8}(不准|不对|错|乱|假|偏)|(修|改|校).{0,4}心率/, ofLate(hasWrongHeart)],
  [
    /(圈|分段|距离|GPS).{0,8}(不准|不对|错|短|长|漂)|(改|校正|修).{0,4}(圈|距离)|记成|量成/,
    ofLate(hasWrongLaps),
  ],
  [/山路|山里|爬山|越野|坡多/, isHilly],
  [/长距离|长跑/, isLong],
  [/间歇|重复跑/, (run) => repsOf(run).length > 0],
  [/节奏跑|阈值/, (run) => isHard(run) && !isRace(run) && !repsOf(run).length],
  [/轻松跑|慢跑|恢复跑/, isEasy],
]

const unspaced = (text: string) => text.replaceAll(/\s/g, '')
const LEAST_NAME = 4
const NAMES_LOOKED_THROUGH = 400

/** 节奏跑 6 公里那天: whose own name the question has */
function runNamed(glance: Glance): Run | undefined {
  const question = unspaced(glance.question)
  if (!/[那这上][一]?[次场趟天回节堂]/.test(question)) return undefined
  const since = shiftDateKey(glance.today, -NAMES_LOOKED_THROUGH)
  return latestRun(glance, ({ entry, day }) => {
    const name = unspaced(entry.name)
    return day > since && name.length >= LEAST_NAME && question.includes(name)
  })
}

const MISTAKEN_DAYS = [1, -1, -7]
/** The one that the question means by its day, name or kind, or that the conversation is about; else the last one */
export const lastRun = once((glance): Run | undefined => {
  const { question, today, activityId } = glance
  const name = nameQuoted(question)
  const [day] = daysNamed(question, today, 'past')
  const onDay = day && day <= today ? runsOn(glance, day) : []
  const isOfKind = KINDS.find(([asked]) => asked.test(question))?.[1]
  // 上周三那次间歇 was the Wednesday before, and 周六的长距离 on Sunday.
  const isOther = day && onDay.length > 0 && isOfKind && !onDay.some((run) => isOfKind(run, glance))
  const otherDay = isOther
    ? MISTAKEN_DAYS.flatMap((by) => runsOn(glance, shiftDateKey(day, by))).find((run) =>
        isOfKind(run, glance),
      )
    : undefined
  const latest = latestRun(glance)
  const [time] = periodsIn(question, today)
  const isThen = ({ day: ran }: Run) => time !== undefined && ran >= time.from && ran <= time.to
  return (
    onDay.find(({ entry }) => entry.name === name) ??
    otherDay ??
    mainOf(onDay) ??
    (name ? latestRun(glance, ({ entry }) => entry.name === name) : undefined) ??
    runNamed(glance) ??
    (activityId ? latestRun(glance, ({ entry }) => entry.id === activityId) : undefined) ??
    (isOfKind && latestRun(glance, (run) => isThen(run) && isOfKind(run, glance))) ??
    (isOfKind && latestRun(glance, (run) => isOfKind(run, glance))) ??
    (latest && mainOf(runsOn(glance, latest.day)))
  )
})

/** 5×1600, 那 4 个 2500: by the length of its repetitions, as its name has it */
export const isSetNamed = ({ entry }: Run, question: string): boolean => {
  const [, counted] = /\d\s*[×xX*乘个组]\s*(\d{3,4})(?!\d)/.exec(question) ?? []
  const [, alone] = /(?<!\d)([1-35]000|[1-9]00|1[26]00|2500)(?!\d|公里|年)/.exec(question) ?? []
  const metres = counted ?? alone
  return metres !== undefined && new RegExp(`×\\s*${metres}(?!\\d)|^${metres}\\s*米`).test(entry.name)
}

export const lastReps = once((glance) => {
  const [, count, metres] = /(\d+)\s*[×xX*乘个组]\s*(\d{3,4})(?!\d)/.exec(glance.question) ?? []
  const exact = count && latestRun(glance, ({ entry }) => entry.name.includes(`${count} × ${metres}`))
  if (exact && repsOf(exact).length) return exact
  const named =
    daysNamed(glance.question, glance.today, 'past').length === 0
      ? latestRun(glance, (run) => isSetNamed(run, glance.question) && repsOf(run).length > 0)
      : undefined
  if (named) return named
  const last = lastRun(glance)
  return last && repsOf(last).length ? last : latestRun(glance, (run) => repsOf(run).length > 0)
})

/** 冬季 in 冬季马拉松, 滨江 in 滨江 10 公里赛 */
const ownName = ({ entry }: Run) =>
  entry.name
    .replaceAll(/\s*(全程|半程)?(马拉松|半马|全马)|[\d.]+\s*(公里|米)|赛$|\d{4}年?|\s/g, '')
    .slice(0, 4)
/** 西岭 says enough, 冬季 doesn't. */
const NO_PLACE = /^(.季|城市|公园|体育|周末|新年|全程|半程)/
export const isRaceNamed = (race: Run, question: string): boolean => {
  const name = ownName(race)
  return name.length > 1 && question.includes(NO_PLACE.test(name) ? name : name.slice(0, 2))
}

/** 上次半马 isn't the trail race after it. */
const SAME_LENGTH = 0.05
const isAsLong = ({ entry }: Run, km: number) => Math.abs((entry.distanceKm ?? 0) - km) < km * SAME_LENGTH

export const lastRace = once((glance) => {
  const named = latestRun(glance, (run) => isRace(run) && isRaceNamed(run, glance.question))
  if (named) return named
  const km = raceNamed(glance.question)
  const asLong = km && latestRun(glance, (run) => isRace(run) && isAsLong(run, km))
  if (asLong) return asLong
  const last = lastRun(glance)
  return last && isRace(last) ? last : latestRun(glance, isRace)
})

/** An easy run, and the one before it that was as easy and on the same way */
export const sameWay = once((glance): { place: string; before: Run; run: Run } | null => {
  const last = lastRun(glance)
  const run = last && isEasy(last) ? last : latestRun(glance, isEasy)
  const course = run && courseOf(run)
  if (!course) return null
  const isAlike = (other: Run) =>
    courseOf(other) === course && other.entry.intensity === run.entry.intensity && isEasy(other)
  const before = latestRun(glance, (other) => other.day < run.day && isAlike(other))
  return before ? { place: courseName(course), before, run } : null
})
