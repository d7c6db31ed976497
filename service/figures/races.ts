import { lastRace } from './which-run.ts'
import { daysBetween, mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { raceSplits, splitSpan } from '../../src/plans/race/splits.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import {
  raceGoalDistanceKm,
  raceGoalsFromProfile,
  raceGoalStatusGroup,
  targetResultSeconds,
  type RaceGoalForm,
} from '../../src/training/races/race-goals.ts'
import { localizeUnits } from '../../src/training/workout/coach-words.ts'
import { raceModelOf } from '../maker/plan.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { bodySituations, injuryFigures } from './body.ts'
import { once, type Glance } from './glance.ts'
import { paceNamed, raceNamed } from './question.ts'
import { forecastOver, trainingPaces } from './ability.ts'
import { hopeNamed } from './race-times.ts'
import { dateText, dayText, numberIn, paceText, spaced, tableOf } from './words.ts'

/** The next race: what it is, what the runner wants of it, and what the best run of late says. */

const goalsAhead = ({ world, userId, today }: Glance) =>
  raceGoalsFromProfile(profileOf(world, userId).raceGoals, today).filter(
    (one) => raceGoalStatusGroup(one, today) === 0,
  )

/** Those after the next one */
export const laterRaces = (glance: Glance) =>
  goalsAhead(glance)
    .slice(1)
    .map((goal) => ({ name: nameOf(goal), date: goal.targetRaceDate }))

export const nextRace = once((glance) => {
  const [goal] = goalsAhead(glance)
  if (!goal) return null
  const km = raceGoalDistanceKm(goal) ?? 0
  const typed = targetResultSeconds(goal)
  return {
    goalId: goal.extra.goalId,
    name: nameOf(goal),
    date: goal.targetRaceDate,
    startsAt: goal.scheduledTime || null,
    days: daysBetween(glance.today, goal.targetRaceDate),
    km,
    wanted: goal.targetMode === 'pace' ? typed * km : typed,
    forecast: forecastOver(glance, km) ?? 0,
  }
})

/** 这场 10 公里 for one without a name */
function nameOf({ targetRaceName, raceType }: RaceGoalForm): string {
  const distance = localizeUnits(raceType)
  return targetRaceName || `这场${/^\d/.test(distance) ? ' ' : ''}${distance}`
}

type Race = NonNullable<ReturnType<typeof nextRace>>

const MARATHON = 42.195
/** Seconds a kilometre: nobody hopes for less, and nobody runs faster. */
const WALKING = 480
const RECORD = 150
/** 我目标 1 小时 50 is a half's, whichever race is next. */
const MARATHON_RECORD = 170
/** A time this many times the forecast was meant for a longer distance. */
const FAR_SLOWER = 1.7
const isPossible = (seconds: number, km: number) =>
  seconds / km < WALKING && seconds / km > (km >= MARATHON ? MARATHON_RECORD : RECORD)

const RUN_AT = /[照按用以]\s*([3-9])\s*[分:：]\s*(\d\d)\s*(?:秒)?(?=[去来]?跑|出发|起步|走)/
/** 配速 3:56, and 照 3 分 56 跑 */
function paceHoped(question: string): number {
  const [, minutes, seconds] = RUN_AT.exec(question) ?? []
  return paceNamed(question) ?? (minutes ? Number(minutes) * 60 + Number(seconds) : 0)
}

/** 目标放宽 10 分钟, 目标提快 5 分钟: seconds */
export function changedBy(question: string): number {
  const text = question.replaceAll(/\s/g, '')
  const [, how = '', minutes] =
    /目标[^\d，。]{0,6}?(放宽|往后[放推]|放慢|放低|放松|降低?|下调|往下调|调低|慢|松|提高?|上调|往上[调提]|调高|提快|加快|快|收紧)(?:个|了)?(\d+|[一两二三四五六七八九])分钟?(?!\d|半)/.exec(
      text,
    ) ?? []
  return minutes ? numberIn(minutes) * (/提|上|高|快|紧/.test(how) ? -60 : 60) : 0
}

/** A time that the question hopes for, and what the best run of late says to it; by default over the next race */
export const hoped = once((glance) => {
  const [by, race] = [changedBy(glance.question), nextRace(glance)]
  if (by && race?.wanted) {
    const wanted = race.wanted + by
    return { km: race.km, wanted, forecast: forecastOver(glance, race.km), pace: wanted / race.km }
  }
  const ofPace = paceHoped(glance.question) * (raceNamed(glance.question) ?? nextRace(glance)?.km ?? 0)
  const hope = hopeNamed(glance.question)
  const wanted = hope?.seconds ?? ofPace
  if (!wanted) return null
  // 那全马呢, after 半马能进 1:25 吗, and the other way round: the time was the other distance's.
  const isOfOther =
    hope?.km === MARATHON
      ? !isPossible(wanted, MARATHON)
      : hope?.km && !/目标/.test(glance.question) && wanted > 2 * (forecastOver(glance, hope.km) ?? Infinity)
  if (isOfOther) return null
  // Three hours are a marathon's, also before a half, and 44 minutes are nobody's marathon.
  // Nor is 2:45 a half's of somebody who runs it in 1:22.
  const isOwn = (one: number) => wanted < (forecastOver(glance, one) ?? Infinity) * FAR_SLOWER
  const km =
    hope?.km ??
    [raceNamed(glance.question), nextRace(glance)?.km, MARATHON, 21.0975, 10, 5].find(
      (one) => one && isPossible(wanted, one) && (one === MARATHON || isOwn(one)),
    )
  return km ? { km, wanted, forecast: forecastOver(glance, km), pace: wanted / km } : null
})

/** 目标改成完赛就行 */
export const hopesToFinish = ({ question }: Glance) =>
  /[改换降调][成到为]?(?:能|就)?(?:完赛|跑完)|(?:不(?:冲|追|要|想)[^，]{0,4}成绩|就想).*(?:完赛|跑完)|目标.{0,6}(?:完赛|跑完)(?!时间|成绩|用)|目标.{0,3}(?:别|不用?)[写定设要记]|目标.{0,3}(?:去掉|取消|删)|陪跑(?!.*(?:小时|\d))/.test(
    question.replaceAll(/\s/g, ''),
  )

const TIER_SECONDS = 5

const tiers = ({ km, forecast }: Race) =>
  tableOf(
    ['档', '配速', '成绩'],
    [
      ['保守', TIER_SECONDS],
      ['合理', 0],
      ['进取', -TIER_SECONDS],
    ].map(([name, more]) => {
      const pace = forecast / km + Number(more)
      return [name!, paceText(pace), formatClockDuration(pace * km)]
    }),
  )

/** What is within reach is run for, else what the runner can do. */
export const aimOf = ({ wanted, forecast }: Race) =>
  wanted && wanted >= forecast * CLEARLY_FASTER ? wanted : forecast

/** As the plan's page has them */
const splits = (race: Race) =>
  tableOf(
    ['路段', '配速', '到这里'],
    raceSplits(raceModelOf(race), aimOf(race) / race.km).map((split) => [
      `${split.label} ${splitSpan(split)}`,
      paceText(split.pace),
      formatClockDuration(split.elapsed),
    ]),
  )

// ---- The last days before it ----

type Part = [what: string, isKept: boolean]
const REST: Part = ['歇', false]
const jog = (minutes: number): Part => [`慢跑 ${minutes} 分钟`, false]
const LAST_HARD = 4

/** From the day before the race backwards */
const LAST_DAYS: Part[] = [
  ['慢跑 20 分钟，加 4 次 100 米', true],
  REST,
  jog(30),
  ['2 次 1 公里，比赛配速', true],
  jog(40),
  REST,
  jog(70),
  ['慢跑 40 分钟，加 4 次 100 米', true],
  REST,
  jog(40),
  ['3 次 1 公里，比赛配速', true],
  jog(40),
  REST,
  jog(90),
]

function taperFigures({ date, days, km, name }: Race, { today }: Glance) {
  const left = Math.min(days - 1, lastDays(km))
  if (left < 1) return {}
  const rows = LAST_DAYS.slice(0, left).map(([what, isKept], place) => {
    const day = shiftDateKey(date, -place - 1)
    return [dateText(day), what, isKept ? '保留' : what === '歇' ? '—' : '减量']
  })
  return {
    taperDays: left,
    taper: tableOf(['哪天', '练什么', ''], [...rows.reverse(), [dateText(date), name, '比赛']]),
    ...(days > LAST_HARD && { lastHard: dayText(shiftDateKey(date, -LAST_HARD), today) }),
  }
}

/** 前 10 公里几分过, 30 公里处该几点几分 */
function passingFigures(race: Race, glance: Glance) {
  const [, named] = /(\d+)\s*公里/.exec(glance.question) ?? []
  const hope = hoped(glance)
  const at = Number(named)
  const pace = hope ? hope.pace : aimOf(race) / race.km
  return at > 0 && at < (hope?.km ?? race.km) && pace
    ? { passKm: at, pass: formatClockDuration(Math.round(pace * at)) }
    : {}
}

const GEL_SECONDS = 1800
/** What is eaten after this comes too late. */
const LAST_GEL_SECONDS = 1200
/** The last really long run before it */
const lastLongDays = (km: number) => (km > 30 ? 21 : 14)

/** 4:16 for each kilometre is two seconds too slow for three hours. */
const targetPace = (seconds: number) => paceText(Math.floor(seconds))

/** What the runner is to run, and what follows from it */
function aimFigures(race: Race, { today }: Glance) {
  const { date, days, km } = race
  const aim = aimOf(race)
  return {
    ...(aim && {
      aim: formatClockDuration(aim),
      halfway: formatClockDuration(Math.round(aim / 2)),
      gels: Math.floor((aim - LAST_GEL_SECONDS) / GEL_SECONDS),
      gelKm: Math.round((GEL_SECONDS * km) / aim),
    }),
    ...(days > lastLongDays(km) && { lastLong: dayText(shiftDateKey(date, -lastLongDays(km)), today) }),
    ...(days > lastDays(km) && { taperFrom: dayText(shiftDateKey(date, -lastDays(km)), today) }),
  }
}

const HEALING_DAYS = 28
const BLOCK_DAYS = 56
const LEAST_DAYS = 28

/** 来得及吗 */
export function timeLeft(glance: Glance): string {
  const race = nextRace(glance)
  if (!race) return '来得及，给自己三个月，一周跑三四次。'
  const { name, days } = race
  const left = `${name}还有${days}天`
  const site = bodySituations.injured(glance) ? injuryFigures(glance).site : null
  if (days < LEAST_DAYS) return `练快来不及了，${left}，稳稳跑完就好。`
  if (days < BLOCK_DAYS) return `有点紧，${left}，目标放慢五分钟。`
  if (!site) return `来得及，${left}，够练一个周期。`
  return days < BLOCK_DAYS + HEALING_DAYS
    ? `来得及，${left}；${site}两三周里好起来，就还够练。`
    : `来得及，${left}：先用四周养好${site}，后面还有八周能练。`
}

export function raceFigures(glance: Glance) {
  const race = nextRace(glance)
  if (!race) return {}
  const { name, days, km, wanted, forecast, startsAt } = race
  return {
    name,
    startsAt,
    inTime: spaced(timeLeft(glance)),
    day: dayText(race.date, glance.today),
    days,
    weeks: Math.floor(days / 7),
    ...(wanted && km && { goal: formatClockDuration(wanted), goalPace: targetPace(wanted / km) }),
    ...(forecast && {
      forecast: formatClockDuration(forecast),
      forecastPace: paceText(forecast / km),
      tiers: tiers(race),
      splits: splits(race),
    }),
    ...taperFigures(race, glance),
    ...aimFigures(race, glance),
    ...passingFigures(race, glance),
  }
}

/** 还差多少: of the time that the question names, else of the next race's goal */
export function gapFigures(glance: Glance) {
  const { wanted = 0, forecast } = hoped(glance) ?? nextRace(glance) ?? {}
  const left = wanted && forecast ? forecast - wanted : null
  if (left === null)
    return {
      text: '先说想跑多远、多久，我才算得出差多少。',
      where: '多半差在长跑：后半程还跑得动，成绩就出来了。',
    }
  const [time, by] = [formatClockDuration(wanted), formatClockDuration(Math.abs(left))]
  const site = bodySituations.injured(glance) ? injuryFigures(glance).site : null
  const able = formatClockDuration(forecast!)
  return {
    /** 差在哪 */
    where: spaced(
      left > 0
        ? `差在速度，按最近的成绩是${able}，还差${by}：一周一堂阈值跑，长跑最后几公里跑比赛配速。${site ? `先把${site}养好。` : ''}`
        : site
          ? `差在${site}上：伤之前的成绩值${able}，${time}够得着，先养好它。`
          : `速度不差了，按最近的成绩是${able}；差的是长跑最后几公里跑比赛配速。`,
    ),
    text: spaced(
      left > 0 ? `离 ${time} 还差 ${by}，按最近的成绩算的。` : `不差了，按最近的成绩比 ${time} 还快 ${by}。`,
    ),
  }
}

export function hopedFigures(glance: Glance) {
  const found = hoped(glance)
  if (!found) return {}
  const { km, wanted, forecast, pace } = found
  return {
    ...trainingPaces(km, wanted),
    time: formatClockDuration(wanted),
    ...(forecast && { forecast: formatClockDuration(forecast) }),
    pace: targetPace(pace),
    halfway: formatClockDuration(Math.round(wanted / 2)),
  }
}

// ---- Situations ----

/** So many days before a race nobody gets fitter any more. */
const lastDays = (km: number) => (km > 30 ? 14 : km > 15 ? 10 : 7)
const CLEARLY_FASTER = 0.98
const CLEARLY_SLOWER = 1.05

const ofRace = (test: (race: Race, glance: Glance) => boolean) => (glance: Glance) => {
  const race = nextRace(glance)
  return race !== null && test(race, glance)
}

const LONG_BEFORE = 14
/** 半马前还能喝酒吗 周五有饭局: on a day long before the race */
const NAMES_FEAST = /饭局|聚会|聚餐|应酬|酒局|吃席|喜酒|备赛期|周[一二三四五六日天末]/
const NAMES_EVE = /[明后]天.{0,4}(半马|全马|比赛|马拉松|跑)|前[一两三二]天|前(一)?[晚夜]|赛前[一两二三]/

/** Its downhills stay in the thighs for so many days. */
const LEGS_DAYS = 42
const LONG_RACE_KM = 45

export const raceSituations = {
  feastLongBefore: (glance: Glance) =>
    (nextRace(glance)?.days ?? 0) > LONG_BEFORE &&
    NAMES_FEAST.test(glance.question) &&
    !NAMES_EVE.test(glance.question),
  raceLegs(glance: Glance) {
    const race = lastRace(glance)
    return (
      race !== undefined &&
      (race.entry.distanceKm ?? 0) > LONG_RACE_KM &&
      daysBetween(race.day, glance.today) <= LEGS_DAYS
    )
  },
  hopesToFinish,
  hopesTime: (glance: Glance) => hoped(glance) !== null,
  /** 半马配速多少 of somebody whose next race is a marathon */
  overOther(glance: Glance) {
    const km = raceNamed(glance.question)
    const next = nextRace(glance)?.km ?? 0
    // 半马刚跑出最好成绩，全马目标定多少
    const namesNext = next > 40 && /全马|(?<!半程)马拉松/.test(glance.question)
    return km !== null && !namesNext && Math.abs(km - next) > 0.1
  },
  hopesFar(glance: Glance) {
    const { wanted = 0, forecast } = hoped(glance) ?? {}
    return wanted < (forecast ?? 0) * CLEARLY_FASTER
  },
  /** It hangs on the day. */
  hopesJust(glance: Glance) {
    const { wanted = 0, forecast } = hoped(glance) ?? {}
    return Boolean(forecast) && wanted < forecast! && wanted >= forecast! * CLEARLY_FASTER
  },
  /** A goal that leaves a lot to spare */
  hopesNear(glance: Glance) {
    const { wanted = 0, forecast } = hoped(glance) ?? {}
    return Boolean(forecast) && wanted > forecast! * CLEARLY_SLOWER
  },
  raceToday: ofRace(({ days }) => days === 0),
  raceTomorrow: ofRace(({ days }) => days === 1),
  raceWeek: ofRace(({ date }, { today }) => date <= shiftDateKey(mondayOf(today), 6)),
  raceNear: ofRace(({ days, km }) => days <= lastDays(km)),
  raceMarathon: ofRace(({ km }) => km > 40 && km < 45),
  raceHalf: ofRace(({ km }) => km > 20 && km < 22),
  goalFar: ofRace(({ wanted, forecast }) => wanted > 0 && wanted < forecast * CLEARLY_FASTER),
}
