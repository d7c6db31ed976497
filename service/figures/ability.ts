import { vdotCandidates } from '../../src/home/bests/efforts.ts'
import { raceTimes, ZONES } from '../../src/home/bests/race-times.ts'
import type { DanielsZone, RaceEquivalents } from '../../src/lib/api/schedule.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { estimateThresholdPace, parseClockTime } from '../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { raceForecast } from '../../src/training/races/forecast.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { raceEquivalents } from '../profile/race-equivalents.ts'
import { ratingOf } from '../profile/told.ts'
import { isRun } from '../runs/activity.ts'
import { bestEfforts } from '../runs/efforts.ts'
import { recoveryLimit } from '../runs/planned.ts'
import { heartRateAt } from '../fitness.ts'
import { isPresent, weightTold } from './body.ts'
import { raceNamed } from './question.ts'
import { resultNamed } from './race-times.ts'
import { maybeFigures } from './may-i.ts'
import { activitiesOf, activitiesOfDays, once, runsOfDays, type Glance } from './glance.ts'
import { repsPace } from './runs.ts'
import { isEasy, lastRun } from './which-run.ts'
import { isNew, usualEasyPace } from './weeks.ts'
import { numberIn, paceText, shortNumber, tableOf } from './words.ts'

/** What the runner can do: as the first page has it from the best run of late, and as the profile says. */

const RECENT_DAYS = 90

export const worth = once((glance) => {
  const recent = activitiesOfDays(glance, RECENT_DAYS + 1)
  const [strongest] = vdotCandidates(bestEfforts(recent, glance.today).distances)
  return strongest ? raceEquivalents(strongest.effort.distanceM, strongest.effort.elapsedSeconds) : null
})

/** As the first page writes them: 10 公里, 半马 */
const timesOver = once((glance) => {
  const known = worth(glance)
  return new Map(known ? raceTimes(known).map(({ name, time }) => [name, time]) : [])
})

const HALF = 21.0975
const RACES: [name: string, km: number][] = [
  ['5 公里', 5],
  ['10 公里', 10],
  ['半马', HALF],
  ['全马', 42.195],
]

/** Seconds for a race; null for any other distance than the usual ones */
export function secondsOver(glance: Glance, km: number): number | null {
  const name = RACES.find(([, known]) => Math.abs(known - km) < 0.1)?.[0]
  return parseClockTime(name && timesOver(glance).get(name))
}

// ---- Paces and their heart rates ----

const profile = once((glance) => profileFormOf(profileOf(glance.world, glance.userId), glance.today))

const pacesIn = (known: RaceEquivalents | null, zone: DanielsZone): number[] =>
  (known?.danielsTrainingPaces[zone]?.match(/\d+:\d\d/g) ?? []).flatMap(
    (clock) => parseClockTime(clock) ?? [],
  )

/** Seconds per kilometre, the faster first; one value for all but easy runs */
const pacesOf = (glance: Glance, zone: DanielsZone): number[] => pacesIn(worth(glance), zone)
/** From the fastest to the slowest pace of an easy run */
export const easyPaces = (glance: Glance): readonly [fast: number, slow: number] | null => {
  const [fast, slow] = pacesOf(glance, 'easy')
  return fast && slow ? [fast, slow] : null
}

/** So much quicker than repeats of several minutes */
const STRIDES_QUICKER = 0.93
/** Of the few hundred metres after an easy run */
export const stridesPace = (glance: Glance): number | null => {
  const [interval] = pacesOf(glance, 'interval')
  return interval ? Math.round(interval * STRIDES_QUICKER) : null
}

/** Kilometres an hour at the pace of easy runs, as a treadmill has them */
function easySpeedText(glance: Glance): string | null {
  const paces = easyPaces(glance)
  return (
    paces &&
    [...paces]
      .reverse()
      .map((pace) => shortNumber(3600 / pace))
      .join('–')
  )
}

/** 4:45–5:17/公里 */
function easyPaceText(known: RaceEquivalents | null): string | undefined {
  const [fast, slow] = pacesIn(known, 'easy')
  return fast && slow ? `${paceText(fast).replace('/公里', '')}–${paceText(slow)}` : undefined
}

/** What somebody trains at who races that fast */
export const trainingPaces = (km: number, seconds: number) => {
  const known = raceEquivalents(km * 1000, seconds)
  const [[interval], [threshold]] = [pacesIn(known, 'interval'), pacesIn(known, 'threshold')]
  return {
    interval: paceText(interval),
    threshold: paceText(threshold),
    easy: easyPaceText(known) ?? null,
    /** What it takes over the other distances */
    equals: known
      ? raceTimes(known)
          .filter(({ name }) =>
            RACES.some(([race, other]) => race === name && other < km - 0.1 && other >= 5),
          )
          .map(({ name, time }) => `${name} ${time}`)
          .join('、')
      : null,
  }
}

/** As the profile has it; null where it contradicts the best run of late, so that one of them is old. */
const threshold = once((glance) => {
  const pace = estimateThresholdPace(profile(glance))?.ltSec
  const [[marathon = Infinity], [interval = 0]] = [pacesOf(glance, 'marathon'), pacesOf(glance, 'interval')]
  return pace && pace < marathon && pace > interval ? pace : null
})

/** Seconds that the profile expects of a race; by the best run of late where the profile is old or looked at from the past */
export function forecastOver(glance: Glance, km: number): number | null {
  if (!isPresent(glance) || !threshold(glance)) return secondsOver(glance, km)
  return Math.round(raceForecast(ratingOf(glance.world, glance.userId), km) ?? 0) || null
}

export const thresholdToday = (glance: Glance) => threshold(glance) ?? pacesOf(glance, 'threshold')[0]

/** Null for somebody of whose heart the profile says nothing */
export function heartRateFor(glance: Glance, pace: number | null | undefined): number | null {
  const { restingHeartRate, maxHeartRate, weightKg } = profile(glance)
  const atThreshold = thresholdToday(glance)
  if (!pace || !atThreshold || !restingHeartRate || !maxHeartRate) return null
  return Math.round(
    heartRateAt(atThreshold / pace, {
      restingHeartRate: Number(restingHeartRate),
      maxHeartRate: Number(maxHeartRate),
      kilograms: Number(weightKg),
    }),
  )
}

export const easyHeartRate = (glance: Glance) => heartRateFor(glance, pacesOf(glance, 'easy')[0])

export function meFigures(glance: Glance) {
  const easy = runsOfDays(glance, 28).filter((run) => isEasy(run) && run.entry.cadence)
  return {
    easyPace: easyPaceText(worth(glance)),
    easySpeed: easySpeedText(glance),
    easyHr: easyHeartRate(glance),
    thresholdPace: paceText(thresholdToday(glance)),
    thresholdHr: profile(glance).lactateThresholdHeartRate || heartRateFor(glance, thresholdToday(glance)),
    intervalPace: paceText(pacesOf(glance, 'interval')[0]),
    /** As long as something hurts */
    easyLimit: paceText(recoveryLimit(thresholdToday(glance) ?? Number.NaN)),
    vdot: worth(glance)?.vdot,
    cadence: Math.round(sumOf(easy.map(({ entry }) => entry.cadence!)) / easy.length),
    runs: activitiesOf(glance).filter(isRun).length,
    maxHr: profile(glance).maxHeartRate,
  }
}

const SPREAD_SECONDS = 5

export function pacesFigures(glance: Glance) {
  const [fast, slow] = pacesOf(glance, 'easy')
  const [marathon] = pacesOf(glance, 'marathon')
  const [interval] = pacesOf(glance, 'interval')
  const atThreshold = thresholdToday(glance)
  const hearts = [slow, fast].map((pace) => heartRateFor(glance, pace))
  if (!fast || !slow || !marathon || !interval || !atThreshold || hearts.includes(null)) return {}
  const clock = (pace: number) => paceText(pace).replace('/公里', '')
  const around = (name: string, pace: number) => {
    const band = [pace - SPREAD_SECONDS, pace + SPREAD_SECONDS]
    const [high, low] = band.map((edge) => heartRateFor(glance, edge))
    return [name, band.map(clock).join('–'), `${low}–${high}`]
  }
  return {
    table: tableOf(
      ['强度', '配速', '心率'],
      [
        ['恢复跑', `慢于 ${clock(slow)}`, `${hearts[0]} 以下`],
        ['轻松跑', `${clock(fast)}–${clock(slow)}`, hearts.join('–')],
        around('马拉松配速', marathon),
        around('乳酸阈', atThreshold),
        around('间歇', interval),
      ],
    ),
  }
}

/** Of the lane that the question names, as the first page has it */
export function laneFigures(glance: Glance) {
  const lane = ZONES.find(({ name }) => glance.question.includes(`${name}这一档`))?.key
  const pace = lane === 'easy' ? easyPaceText(worth(glance)) : lane && paceText(pacesOf(glance, lane)[0])
  return { pace }
}

// ---- Races ----

const TRUST: Record<string, string> = { '': '可信', 上限: '只是上限', 参考: '参考' }

const trustTable = (races: ReturnType<typeof raceTimes>) =>
  tableOf(
    ['距离', '成绩', '可不可信'],
    races.map(({ name, time, note, isRun }) => [name, time, isRun ? '跑出来的' : TRUST[note]!]),
  )

/** Of the distance that the question names; of a goal the race itself has more to say. */
function overNamed(glance: Glance) {
  const km = /目标/.test(glance.question) ? null : raceNamed(glance.question)
  const seconds = km && forecastOver(glance, km)
  if (!seconds) return {}
  return {
    over: RACES.find(([, known]) => known === km)?.[0],
    overTime: formatClockDuration(seconds),
    overPace: paceText(seconds / km),
  }
}

/** The same over each distance, whether one is asked for or all of them */
export function ableFigures(glance: Glance) {
  const paceOver = (km: number) => paceText((forecastOver(glance, km) ?? 0) / km)
  const timeOver = (km: number) => {
    const seconds = forecastOver(glance, km)
    return seconds ? formatClockDuration(seconds) : undefined
  }
  const known = worth(glance)
  if (!known) return overNamed(glance)
  const times = new Map(RACES.map(([name, km]) => [name, timeOver(km)]))
  return {
    ...overNamed(glance),
    '10k': timeOver(10),
    half: timeOver(HALF),
    '5kPace': paceOver(5),
    '10kPace': paceOver(10),
    shorter: trustTable(
      raceTimes(known)
        .filter(({ name }) => !name.endsWith('马'))
        .map((race) => ({ ...race, time: times.get(race.name) ?? race.time })),
    ),
    table: tableOf(
      ['距离', '成绩', '配速'],
      RACES.map(([name, km]) => [name, times.get(name) ?? '—', paceOver(km)]),
    ),
  }
}

/** Of a result that the question tells, and of what somebody wants to eat or do */
export const toldFigures = (glance: Glance) => ({ ...maybeFigures(glance), ...resultFigures(glance) })

function resultFigures({ question }: Glance) {
  const result = resultNamed(question)
  const known = result && raceEquivalents(result.km * 1000, result.seconds)
  if (!known) return {}
  const races = raceTimes(known)
  const over = RACES.find(([, km]) => km === result.over)?.[0]
  const overTime = races.find(({ name }) => name === over)?.time
  return {
    vdot: known.vdot,
    easyPace: easyPaceText(known),
    table: trustTable(races),
    over,
    overTime,
    ...(result.wanted &&
      overTime && {
        verdict: (parseClockTime(overTime) ?? 0) > result.wanted ? '还差一截' : '够得着',
        wanted: formatClockDuration(result.wanted),
      }),
  }
}

// ---- Situations ----

/** Nobody runs to the second. */
const CLEARLY_FASTER = 5
const isTooFast = (glance: Glance, pace: number | null | undefined) =>
  Boolean(pace) && !isNew(glance) && pace! < (pacesOf(glance, 'easy')[0] ?? 0) - CLEARLY_FASTER

/** Kilograms for each square metre, as for whoever has them in the profile */
const SLIM = 22
const HEIGHT = /(1[4-9]\d)(?!\d|\s*(?:斤|公斤|kg|米))|1米([4-9]\d?|[四五六七八九])/i

const MASS_INDEX = /BMI\D{0,3}(\d{2}(?:\.\d+)?)/i
/** From here on the knees want weeks of walking first. */
const HEAVY = 27
export const USUAL_HEIGHT = 1.65

/** What somebody says of their own height and weight; who names only the weight is as tall as most. */
export function massTold(question: string, usualHeight?: number): number {
  const [, index] = MASS_INDEX.exec(question) ?? []
  if (index) return Number(index)
  const [, centimetres, more = ''] = HEIGHT.exec(question) ?? []
  const tenths = numberIn(more) * (more.length > 1 ? 1 : 10)
  const height = centimetres || more ? (Number(centimetres) || 100 + tenths) / 100 : usualHeight
  return height ? (weightTold(question) ?? NaN) / height ** 2 : NaN
}

/** 我 158 厘米 90 斤 想再瘦五斤, 我 BMI 17 还想瘦 */
const isSlimTold = ({ question, persons }: Glance) => persons.includes('slim') || massTold(question) < SLIM
/** 我 165 130 斤 能跑步吗 */
const isLightTold = ({ question }: Glance) => massTold(question, USUAL_HEIGHT) < HEAVY

/** Over a half marathon: from here on a stiff shoe helps. */
const QUICK = 95 * 60

export const abilitySituations = {
  namesPlates: ({ question }: Glance) => question.includes('碳板'),
  quick: (glance: Glance) => (forecastOver(glance, HALF) ?? Infinity) < QUICK,
  slimTold: isSlimTold,
  lightTold: isLightTold,
  tooFast: (glance: Glance) => isTooFast(glance, lastRun(glance)?.entry.paceSecondsPerKm),
  easyTooFast: (glance: Glance) => isTooFast(glance, usualEasyPace(glance)),
  /** Faster than the best run of late would have them */
  fastReps: (glance: Glance) =>
    (repsPace(glance) ?? Infinity) < (pacesOf(glance, 'interval')[0] ?? 0) - CLEARLY_FASTER,
  /** The heart was where an easy run keeps it. */
  calm: (glance: Glance) => (lastRun(glance)?.entry.heartRate ?? 0) <= (easyHeartRate(glance) ?? 0),
}
