import { daysBetween } from '../../../src/lib/time.ts'
import { raceTimes } from '../../../src/home/bests/race-times.ts'
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { easyPaces, forecastOver, meFigures } from '../../figures/ability.ts'
import { buildFigures, injuryFigures, openInjuries } from '../../figures/body.ts'
import { runsOfDays, type Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { raceNamed, timeNamed } from '../../figures/question.ts'
import { resultNamed } from '../../figures/race-times.ts'
import { hoped, nextRace, raceFigures, timeLeft } from '../../figures/races.ts'
import { daysOfRecords } from '../../figures/weeks.ts'
import { numberIn, paceText, shortNumber, spaced } from '../../figures/words.ts'
import { raceEquivalents } from '../../profile/race-equivalents.ts'
import { resultTold } from '../reading/figure-follow-up.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { distanceText, kmText, timeText } from './amounts.ts'
import { forecastBesideBest } from './hopes.ts'
import type { Tellers } from './tellers.ts'
import { paceAtHeart, paceIn } from './zones.ts'

/** What somebody may run: how far and how long at a pace, how much faster in some months, and how good that is */

const MARATHON = 42.195

export const onceHealed = (glance: Glance): string[] =>
  openInjuries(glance).length ? [`说的是${injuryFigures(glance).site}好了以后，眼下只慢跑。`] : []

// ---- How far, how long, how fast ----

const LATE_DAYS = 28
const NEAR = 0.1
/** The farthest that is run all out within so many seconds, or at such a pace */
function farthest(glance: Glance, isWithin: (seconds: number, km: number) => boolean): number {
  let [near, far] = [0, MARATHON]
  while (far - near > NEAR) {
    const km = (near + far) / 2
    if (isWithin(forecastOver(glance, km) ?? Infinity, km)) near = km
    else far = km
  }
  return near
}

/** So close to what may be run it hangs on the day. */
const NARROW = 0.01

/** 430 跑全马我扛得住吗 */
function heldOver(glance: Glance, pace: number, km: number): string[] | null {
  const able = forecastOver(glance, km)
  if (!able) return null
  const whole = pace * km
  const verdict = whole >= able * (1 + NARROW) ? '扛得住' : whole >= able * (1 - NARROW) ? '刚好' : '扛不住'
  return [
    `${verdict}，${paceText(pace)}跑${distanceText(km)}是${formatClockDuration(Math.round(whole))}，按最近的成绩你能跑${formatClockDuration(able)}。`,
    ...onceHealed(glance),
  ]
}

/** 4 分整我能坚持多久 */
function lengthAt(glance: Glance, pace: number): string[] | null {
  const km = farthest(glance, (seconds, way) => seconds <= pace * way)
  if (!forecastOver(glance, 10)) return null
  if (km < 1) return [`撑不到一公里，${paceText(pace)}对你是冲刺。`, ...onceHealed(glance)]
  const whole =
    km >= MARATHON - 2 * NEAR
      ? '能跑完一个全马'
      : `全力能撑${timeText(pace * km)}，${kmText(Math.round(km))}上下`
  return [`${whole}，${paceText(pace)}。`, ...onceHealed(glance)]
}

/** 一小时我能跑几公里 */
function farIn(glance: Glance, seconds: number): string[] | null {
  const easy = easyPaces(glance)
  if (!easy || !forecastOver(glance, 10)) return null
  const km = farthest(glance, (time) => time <= seconds)
  return [
    `慢跑${Math.round((2 * seconds) / (easy[0] + easy[1]))}公里上下，全力大约${shortNumber(km)}公里。`,
    ...onceHealed(glance),
  ]
}

/** 我伤前十公里能跑多少 */
function beforeHurtTold(glance: Glance): string[] | null {
  const km = raceNamed(glance.question) ?? distanceIn(glance.question) ?? MARATHON
  const able = openInjuries(glance).length ? forecastOver(glance, km) : null
  return able
    ? [
        `伤之前${distanceText(km)}值${formatClockDuration(able)}。`,
        '停一个月，要一个月才找得回来；能不疼地慢跑四周，再看这个数。',
      ]
    : null
}

/** 30 公里我要跑多久 */
function timeOf(glance: Glance, km: number): string[] | null {
  const [easy, able] = [easyPaces(glance), forecastOver(glance, km)]
  if (!easy) return null
  const slowly = timeText((km * (easy[0] + easy[1])) / 2)
  return [
    `慢跑大约${slowly}${able && km <= MARATHON ? `，全力能跑${formatClockDuration(able)}` : ''}。`,
    ...onceHealed(glance),
  ]
}

function holdsTold(glance: Glance): string[] | null {
  const { question } = glance
  const [, metres] = /(?<![\d:：])([1-9]\d00|10000)(?![\d:：])/.exec(question) ?? []
  const pace = paceIn(question)
  // 一公里四分二十 is the pace itself, and 全程 the next race.
  const named = raceNamed(question) ?? distanceIn(question) ?? (metres ? Number(metres) / 1000 : null)
  const km = (pace && named === 1 ? null : named) ?? (/全程/.test(question) ? nextRace(glance)?.km : null)
  if (pace) return km ? heldOver(glance, pace, km) : lengthAt(glance, pace)
  // 心率 170 我能撑多少公里
  const [, heart] = /心率\D{0,3}(1\d\d|20\d)(?!\d)/.exec(question) ?? []
  const atHeart = heart ? paceAtHeart(glance, Number(heart)) : null
  if (atHeart) return lengthAt(glance, atHeart)
  const seconds = timeNamed(question)
  if (seconds) return farIn(glance, seconds)
  if (km) return timeOf(glance, km)
  // 我能跑几公里
  const longest = Math.max(0, ...runsOfDays(glance, LATE_DAYS).map(({ entry }) => entry.distanceKm ?? 0))
  return longest
    ? [`最近四周你最长跑过${kmText(longest)}，一次别多过一成。`, ...onceHealed(glance)]
    : ['先按时间来，走走跑跑 20 分钟，两三公里就很好。', '每周多两三分钟，两个月后多半能连着跑 5 公里。']
}

/** 10 公里我该定多少目标: of a race there is a goal already, of any other distance what may be run */
function goalOverTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  const km = raceNamed(glance.question) ?? distanceIn(glance.question) ?? race?.km
  const able = km && forecastOver(glance, km)
  if (!km || !able) return null
  const wanted = race && Math.abs(race.km - km) < NEAR ? race.wanted : 0
  return [
    `${distanceText(km)}定在${formatClockDuration(able)}左右${wanted ? `，你现在写的是${formatClockDuration(wanted)}` : ''}。`,
    '这是按最近的成绩推的；再留一个慢百分之三的保底。',
    ...onceHealed(glance),
  ]
}

/** So much slower than the forecast nearly every day is good enough for. */
const SURE = 1.03

/** 要是破不了，保底能跑多少 */
function floorTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  const km = raceNamed(glance.question) ?? race?.km
  const able = km && forecastOver(glance, km)
  if (!km || !able) return null
  return [
    `保底${formatClockDuration(Math.round((able * SURE) / 60) * 60)}上下，比最近的成绩推出来的${formatClockDuration(able)}慢百分之三。`,
    ...onceHealed(glance),
  ]
}

const TWO_GOALS = /(?<!\d)([1-5])[:：]?([0-5]\d)(?!\d).{1,6}?(?<!\d)([1-5])[:：]?([0-5]\d)(?!\d)/

/** 305 和 310 哪个目标更稳 */
function steadierTold(glance: Glance): string[] | null {
  const [, ...named] = TWO_GOALS.exec(glance.question) ?? []
  const race = nextRace(glance)
  const able = race?.forecast
  if (!named.length || !able) return null
  const [one, other] = [named.slice(0, 2), named.slice(2)].map(
    ([hours, minutes]) => Number(hours) * 3600 + Number(minutes) * 60,
  ) as [number, number]
  const [fast, slow] = [Math.min(one, other), Math.max(one, other)]
  return [
    `${formatClockDuration(slow)}更稳，按最近的成绩${race.name}能跑${formatClockDuration(able)}。`,
    able <= fast
      ? `${formatClockDuration(fast)}也够得着，余量不多。`
      : `${formatClockDuration(fast)}还差${formatClockDuration(able - fast)}。`,
    ...onceHealed(glance),
  ]
}

/** 春马跑 305，每 5 公里多少 */
function eachFiveTold(glance: Glance): string[] | null {
  const hope = hoped(glance)
  const race = nextRace(glance)
  const [seconds, km] = hope ? [hope.wanted, hope.km] : [race?.wanted, race?.km]
  if (!seconds || !km) return null
  const pace = seconds / km
  return [
    `每 5 公里${formatClockDuration(Math.round(pace * 5))}，平均${paceText(Math.floor(pace))}。`,
    '头一个 5 公里慢 15 秒，后面就按这个数对表。',
  ]
}

/** What is asked after an answer about a time, a race or a pace, each a whole sentence */
export function replyFigures(glance: Glance) {
  const hope = hoped(glance)
  const race = nextRace(glance)
  const [seconds, km] = hope ? [hope.wanted, hope.km] : [race?.wanted, race?.km]
  const { easyHr } = meFigures(glance)
  const figures = raceFigures(glance)
  const taper = 'taperFrom' in figures ? figures.taperFrom : null
  return {
    /** 那要跑几分几 */
    pace:
      seconds && km
        ? spaced(`${formatClockDuration(seconds)}要跑到${paceText(Math.floor(seconds / km))}。`)
        : '先说想跑多远、多久，我替你算配速。',
    /** 我能跑多少, after how long it is until the race */
    result: race?.forecast
      ? spaced(`按最近的成绩，${race.name}能跑${formatClockDuration(race.forecast)}。`)
      : '要有近三个月的一次成绩，才推得出来。',
    /** 比我最好的呢 */
    best: spaced(
      (
        forecastBesideBest({ ...glance, question: '比最好的那次差多少' }) ?? [
          '这个距离还没有成绩，比不出来。',
        ]
      )[0]!,
    ),
    inTime: spaced(timeLeft(glance)),
    taper: taper ? spaced(`${taper}开始减，跑平时的一半。`) : '全马提前两周，半马十天，更短的一周。',
    easyHeart: easyHr
      ? spaced(`不过${easyHr}，高了就走一分钟。`)
      : '能整句说话的时候是多少，就按那个数封顶。',
  }
}

// ---- Some months later ----

const MONTH = 30
/** Of a race's time, in a month of good training; who has run for many years gains half of that. */
const GAINS = [0.003, 0.008] as const
const MOST_MONTHS = 6
const LONG_YEARS = 5

/** 再练三个月, 半年后, 比赛那天: days */
export function daysMeant(glance: Glance): [days: number, when: string] {
  const { question } = glance
  const [, count] = /(\d+|[一两二三四五六])个?月/.exec(question) ?? []
  const [, weeks] = /(\d+|[两二三四五六八十])个?周/.exec(question) ?? []
  if (/半年/.test(question)) return [6 * MONTH, '半年后']
  if (/[一1]年|明年这/.test(question)) return [12 * MONTH, '一年后']
  if (count && !/[一二三四五六\d]月份?/.test(question)) return [numberIn(count) * MONTH, `${count}个月后`]
  if (weeks) return [7 * numberIn(weeks), `${weeks}周后`]
  // 明年春天, 三月份
  const [named] = periodsIn(question, glance.today, 'future').filter(({ from }) => from > glance.today)
  const race = nextRace(glance)
  if (named && !(race && race.date >= named.from && race.date <= named.to))
    return [daysBetween(glance.today, named.from), named.name]
  return race ? [race.days, `${race.name}那天`] : [3 * MONTH, '三个月后']
}

/** Seconds that so many days of training may bring, the least and the most */
export function gainsIn(glance: Glance, now: number, days: number): readonly [least: number, most: number] {
  const months = Math.min(MOST_MONTHS, days / MONTH)
  const slowed = daysOfRecords(glance) > LONG_YEARS * 365 ? 2 : 1
  const gainOf = (gain: number) => Math.round((now * gain * months) / slowed / 10) * 10
  return [gainOf(GAINS[0]), gainOf(GAINS[1])]
}

/** 再练三个月全马能快多少 */
export function gainAheadTold(glance: Glance): string[] | null {
  const km = raceNamed(glance.question) ?? raceNamed(glance.said ?? '') ?? nextRace(glance)?.km ?? MARATHON
  const now = forecastOver(glance, km)
  if (!now) return null
  const [days, when] = daysMeant(glance)
  const [least, most] = gainsIn(glance, now, days)
  // 4 周内能把半马再提 1 分钟吗
  const [, minutes] = /[提快](?:高|升)?(\d+|[一两二三四五六七八十])分钟?(?!\d)/.exec(glance.question) ?? []
  const verdict = minutes
    ? 60 * numberIn(minutes) <= least
      ? '能，'
      : 60 * numberIn(minutes) <= most
        ? '有机会，'
        : '悬，'
    : ''
  return [
    `${verdict}${when}${distanceText(km)}大约${formatClockDuration(now - most)}到${formatClockDuration(now - least)}，现在值${formatClockDuration(now)}。`,
    openInjuries(glance).length
      ? `先要${injuryFigures(glance).site}好起来；养得久，就还是现在这个数。`
      : '前提是中间不断、不伤，长跑也跟得上。',
  ]
}

/** 现在几分 after a goal: over the distance that was asked for */
function worthNowTold(glance: Glance): string[] | null {
  const km = raceNamed(glance.question) ?? nextRace(glance)?.km ?? MARATHON
  const now = forecastOver(glance, km)
  return now
    ? [`${distanceText(km)}现在值${formatClockDuration(now)}，按最近的成绩算的。`, ...onceHealed(glance)]
    : null
}

/** 那配速按多少跑 after what may be run now; a goal has a pace of its own. */
function paceNowTold(glance: Glance): string[] | null {
  const km = hoped(glance) ? null : raceNamed(glance.question)
  const now = km && forecastOver(glance, km)
  return now
    ? [`${distanceText(km)}平均${paceText(now / km)}，头几公里每公里慢5秒。`, ...onceHealed(glance)]
    : null
}

// ---- How good that is ----

/** Seconds for a marathon, up to which somebody is called so among those who run for themselves */
const LEVELS: [upTo: number, name: string][] = [
  [10_800, '业余里很靠前'],
  [12_600, '业余里靠前'],
  [15_300, '业余里中上'],
  [18_000, '跟多数跑者差不多'],
  [Infinity, '刚入门'],
]
/** So far the levels say that it is. */
const FAIRLY_FAST = 15_300
const OLDER = 45

const levelOf = (seconds: number) => LEVELS.find(([upTo]) => seconds < upTo)![1]

/** 算快吗 after a best time or a race: by what the result is worth over a marathon */
export function levelOfResult(question: string, answer: string): string[] | null {
  const result = resultTold(answer)
  const worth = result && raceEquivalents(result.km * 1000, result.seconds)
  const marathon = worth && parseClockTime(raceTimes(worth).find(({ name }) => name === '全马')?.time)
  if (!marathon) return null
  const isFast = marathon < FAIRLY_FAST
  const verdict = /[慢差烂菜低]/.test(question) ? ['不慢', '不算快'] : ['算快的', '不算快']
  return [
    `${verdict[isFast ? 0 : 1]}，${levelOf(marathon)}：${distanceText(result.km)}${formatClockDuration(result.seconds)}。`,
    ...(result.km < MARATHON - 1 ? [`长跑也练够的话，抵得上全马${formatClockDuration(marathon)}。`] : []),
  ]
}

/** 半马 130 算快吗 */
function resultLevelTold({ question }: Glance): string[] | null {
  const result = resultNamed(question)
  return result && levelOfResult(question, `${distanceText(result.km)}${formatClockDuration(result.seconds)}`)
}

/** 我这水平算啥级别, 我比同龄人强吗 */
function levelTold(glance: Glance): string[] | null {
  const now = forecastOver(glance, MARATHON)
  if (!now) return ['还看不出来，先跑满四周。', '[做：到时候全力跑一次 5 公里]，我就说得准。']
  const { age } = buildFigures(glance)
  const isOlder = Number(age) >= OLDER
  return [
    `${levelOf(now)}，按最近的成绩全马值${formatClockDuration(now)}。`,
    `城市马拉松里多数人要跑四个多小时${isOlder ? `，${age}岁的还要再慢一些` : ''}。`,
  ]
}

export const prospectTellers: Tellers = {
  holds: holdsTold,
  'each-five': eachFiveTold,
  'goal-over': goalOverTold,
  'goal-floor': floorTold,
  'goal-steadier': steadierTold,
  'before-hurt': beforeHurtTold,
  'gain-ahead': gainAheadTold,
  level: levelTold,
  'result-level': resultLevelTold,
  'worth-now': worthNowTold,
  'pace-now': paceNowTold,
}
