import { vdotCandidates } from '../../src/home/bests/efforts.ts'
import { DANIELS_ZONES, raceTimes } from '../../src/home/bests/race-times.ts'
import type { DanielsZone, RaceEquivalents } from '../../src/lib/api/schedule.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { estimateThresholdPace, parseClockTime } from '../../src/training/ability/estimate.ts'
import { raceForecast } from '../../src/training/races/forecast.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { raceEquivalents } from '../profile/race-equivalents.ts'
import { ratingOf } from '../profile/derived-profile.ts'
import { isRun } from '../runs/activity.ts'
import { bestEfforts } from '../runs/efforts.ts'
import { recoveryLimit } from '../runs/planned.ts'
import { heartRateAt } from '../fitness.ts'
import { isGlanceOfToday } from './body.ts'
import { activitiesOf, activitiesOfDays, memoize, runsOfDays, type Glance } from './glance.ts'
import { repsPace } from './runs.ts'
import { isEasy, runInQuestion } from './which-run.ts'
import { isNewRunner, usualEasyPace } from './weeks.ts'
import { paceText, tableOf } from './words.ts'

/** Estimates what the runner can do, from the best recent run and from the profile. */

const RECENT_DAYS = 90

export const recentEquivalents = memoize((glance) => {
  const recent = activitiesOfDays(glance, RECENT_DAYS + 1)
  const [strongest] = vdotCandidates(bestEfforts(recent, glance.today).distances)
  return strongest ? raceEquivalents(strongest.effort.distanceM, strongest.effort.elapsedSeconds) : null
})

/** Race times as the app shows them, by the distance's name: 10 公里, 半马 */
const timesOver = memoize((glance) => {
  const known = recentEquivalents(glance)
  return new Map(known ? raceTimes(known).map(({ name, time }) => [name, time]) : [])
})

const RACES: [name: string, km: number][] = [
  ['5 公里', 5],
  ['10 公里', 10],
  ['半马', 21.0975],
  ['全马', 42.195],
]

/** In seconds; null if the distance isn't in `RACES`, or if no time is known */
export function raceSecondsOver(glance: Glance, km: number): number | null {
  const name = RACES.find(([, known]) => Math.abs(known - km) < 0.1)?.[0]
  return parseClockTime(name && timesOver(glance).get(name))
}

// ---- Paces and their heart rates ----

const profile = memoize((glance) => profileFormOf(profileOf(glance.world, glance.userId), glance.today))

const pacesIn = (known: RaceEquivalents | null, zone: DanielsZone): number[] =>
  (known?.danielsTrainingPaces[zone]?.match(/\d+:\d\d/g) ?? []).flatMap(
    (clock) => parseClockTime(clock) ?? [],
  )

/** In seconds per kilometre: the fastest and slowest for easy runs, one for other zones; empty if unknown */
const pacesOf = (glance: Glance, zone: DanielsZone): number[] => pacesIn(recentEquivalents(glance), zone)

/** 4:45–5:17/公里 */
function easyPaceText(known: RaceEquivalents | null): string | undefined {
  const [fast, slow] = pacesIn(known, 'easy')
  return fast && slow ? `${paceText(fast).replace('/公里', '')}–${paceText(slow)}` : undefined
}

/**
 * The threshold pace that follows from the profile. Null if there is none, or if it contradicts the best recent run,
 * because one of them must be outdated.
 */
export const profileThreshold = memoize((glance) => {
  const pace = estimateThresholdPace(profile(glance))?.ltSec
  const [[marathon = Infinity], [interval = 0]] = [pacesOf(glance, 'marathon'), pacesOf(glance, 'interval')]
  return pace && pace < marathon && pace > interval ? pace : null
})

/**
 * The expected race time in seconds, from the runner's rating. The best recent run decides instead if
 * `profileThreshold` is null, or if the glance is at an earlier day.
 */
export function forecastOver(glance: Glance, km: number): number | null {
  if (!isGlanceOfToday(glance) || !profileThreshold(glance)) return raceSecondsOver(glance, km)
  return Math.round(raceForecast(ratingOf(glance.world, glance.userId), km) ?? 0) || null
}

export const thresholdToday = (glance: Glance) => profileThreshold(glance) ?? pacesOf(glance, 'threshold')[0]

/** Null unless `pace`, the threshold pace, and the resting and maximum heart rates are known */
function heartRateFor(glance: Glance, pace: number | null | undefined): number | null {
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

const easyHeartRate = (glance: Glance) => heartRateFor(glance, pacesOf(glance, 'easy')[0])

export function abilityFigures(glance: Glance) {
  const easy = runsOfDays(glance, 28).filter((run) => isEasy(run) && run.entry.cadence)
  return {
    easyPace: easyPaceText(recentEquivalents(glance)),
    easyHr: easyHeartRate(glance),
    thresholdPace: paceText(thresholdToday(glance)),
    thresholdHr: profile(glance).lactateThresholdHeartRate || heartRateFor(glance, thresholdToday(glance)),
    intervalPace: paceText(pacesOf(glance, 'interval')[0]),
    /** While something hurts, runs should be slower than this. */
    easyLimit: paceText(recoveryLimit(thresholdToday(glance) ?? Number.NaN)),
    vdot: recentEquivalents(glance)?.vdot,
    cadence: Math.round(sumOf(easy.map(({ entry }) => entry.cadence!)) / easy.length),
    runs: activitiesOf(glance).filter(isRun).length,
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

/** The pace of the training zone that the question names */
export function namedZoneFigures(glance: Glance) {
  const lane = DANIELS_ZONES.find(({ name }) => glance.parsed.text.includes(`${name}这一档`))?.key
  const pace =
    lane === 'easy' ? easyPaceText(recentEquivalents(glance)) : lane && paceText(pacesOf(glance, lane)[0])
  return { pace }
}

// ---- Races ----

const TRUST: Record<string, string> = { '': '可信', 上限: '只是上限', 参考: '参考' }

const trustTable = (races: ReturnType<typeof raceTimes>) =>
  tableOf(
    ['距离', '成绩', '可不可信'],
    races.map(({ name, time, note, isRun }) => [name, time, isRun ? '跑出来的' : TRUST[note]!]),
  )

export function equivalentTimesFigures(glance: Glance) {
  const paceOver = (km: number) => paceText((raceSecondsOver(glance, km) ?? 0) / km)
  const known = recentEquivalents(glance)
  if (!known) return {}
  return {
    '10k': timesOver(glance).get('10 公里'),
    '10kPace': paceOver(10),
    shorter: trustTable(raceTimes(known).filter(({ name }) => !name.endsWith('马'))),
    table: tableOf(
      ['距离', '成绩', '配速'],
      RACES.map(([name, km]) => [name, timesOver(glance).get(name) ?? '—', paceOver(km)]),
    ),
  }
}

/** What follows from a race result that the question mentions */
export function resultFigures({ parsed: { km, seconds } }: Glance) {
  const known = km && seconds ? raceEquivalents(km * 1000, seconds) : null
  if (!known) return {}
  return { vdot: known.vdot, easyPace: easyPaceText(known), table: trustTable(raceTimes(known)) }
}

// ---- Situations ----

/** In seconds per kilometre; only a larger difference counts. */
const CLEARLY_FASTER = 5
const isTooFast = (glance: Glance, pace: number | null | undefined) =>
  Boolean(pace) && !isNewRunner(glance) && pace! < (pacesOf(glance, 'easy')[0] ?? 0) - CLEARLY_FASTER

export const abilitySituations = {
  tooFast: (glance: Glance) => isTooFast(glance, runInQuestion(glance)?.entry.paceSecondsPerKm),
  easyTooFast: (glance: Glance) => isTooFast(glance, usualEasyPace(glance)),
  /** The repetitions were clearly faster than the interval pace that the best recent run suggests. */
  fastReps: (glance: Glance) =>
    (repsPace(glance) ?? Infinity) < (pacesOf(glance, 'interval')[0] ?? 0) - CLEARLY_FASTER,
  /** The heart rate was no higher than on an easy run, or isn't known. */
  calm: (glance: Glance) => (runInQuestion(glance)?.entry.heartRate ?? 0) <= (easyHeartRate(glance) ?? 0),
}
