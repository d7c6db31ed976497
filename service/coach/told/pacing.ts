/*
 * Turns a question about pace, pacers, supplies or energy into advice with numbers worked out for
 * the runner. Each teller reads numbers from the question by pattern, fills what is missing from
 * the runner's aim, easy pace, plan or weight, and returns null when too little is left to reckon
 * with. The race opening and the pacer both rest on an aimed time, the gels and the calories on
 * the easy pace. pacingTellers joins these answers with those of three neighbouring tables.
 */
import { formatClockDuration } from '../../../src/training/format.ts'
import { forecastOver, meFigures } from '../../figures/ability.ts'
import { buildFigures } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { ahead, inWords } from '../../figures/plan.ts'
import { raceNamed } from '../../figures/question.ts'
import { aimOf, hoped, nextRace } from '../../figures/races.ts'
import { dayText, numberIn, paceText, secondsPerKm, shortNumber } from '../../figures/words.ts'
import { prospectTellers } from './prospects.ts'
import type { Tellers } from './tellers.ts'
import { untilRaceTellers } from './until-race.ts'
import { paceIn, zoneTellers } from './zones.ts'

/** How fast, behind whom and with what in the pockets: reckoned from what the runner is worth and has planned */

/** 前五公里, 头 10 公里 */
const FIRST_PART = /(?:前|头|起步|开头|开始)的?\s*(\d+|[一两二三五六八十])\s*个?\s*(?:公里|k)/i
const FIRST_HALF = /前半[程段]?|上半程/
/** What counts as the beginning, where nobody says how far */
const beginningOf = (km: number) => (km > 30 ? 10 : km > 15 ? 5 : km > 8 ? 2 : 1)
/** Seconds a kilometre that are held back at first */
const HELD_BACK = [3, 6] as const

/**
 * Finds the distance and time to pace for: first a hope that hoped reads, then a race named in the
 * question, then the next race. The runner's aim counts only if the distance is that of the next
 * race; any other gets a forecast.
 */
function runFor(glance: Glance) {
  const hope = hoped(glance)
  if (hope) return { km: hope.km, seconds: hope.wanted }
  const race = nextRace(glance)
  // 前 5 公里 is no race of five kilometres.
  const km = raceNamed(glance.question.replace(FIRST_PART, '').replace(FIRST_HALF, '')) ?? race?.km
  if (!km) return null
  const seconds = race?.km === km ? aimOf(race) : forecastOver(glance, km)
  return seconds ? { km, seconds } : null
}

function beginningTold(glance: Glance): string[] | null {
  const run = runFor(glance)
  if (!run) return null
  const [, named] = FIRST_PART.exec(glance.question) ?? []
  const isHalf = !named && FIRST_HALF.test(glance.question)
  // A length named in the question wins, then the half, and last the length that beginningOf
  // gives: 10 kilometres for a marathon, 5 for a half marathon.
  const part = isHalf ? '前半程' : `前 ${named ? numberIn(named) : beginningOf(run.km)} 公里`
  const pace = run.seconds / run.km
  // Added seconds make the pace slower, so the first value is the upper limit of speed: 263
  // seconds a kilometre give 4:26 and 4:29.
  const [least, most] = HELD_BACK.map((seconds) => paceText(pace + seconds))
  return [
    `${part}跑 ${least!.replace('/公里', '')}–${most}，别更快。`,
    `${formatClockDuration(run.seconds)} 平均是 ${paceText(pace)}。前面让出几秒，后面还得回来；前面抢的，后面要加倍还。`,
    '[做：头一公里只看表]，谁超都让他走。',
  ]
}

const FIVE_MINUTES = 300
/** Nobody runs to the second, and so much slower is another race. */
const NEARLY = 60
const TOO_SLOW = 660
/**
 * 440, 4:40 and 4：40 all read as four hours forty. The lookarounds keep out longer numbers,
 * decimals, and amounts such as 150斤 or 400米.
 */
const GROUP = /(?<![\d.])([1-5])\s*[:：]?\s*([0-5]\d)(?![\d.]|\s*(?:公里|米|斤|人))/g
const groupText = (seconds: number) => formatClockDuration(seconds).replace(/:00$/, '')

function pacerTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  const aim = race && aimOf(race)
  if (!aim) return null
  const groups = [...glance.question.matchAll(GROUP)]
    .map(([, hours, minutes]) => Number(hours) * 3600 + Number(minutes) * 60)
    .sort((one, other) => one - other)
  // The groups are sorted, so this takes the fastest that fits. For an aim of 3:05 a pacer of 3:15
  // still passes, while 3:20 is too slow and 2:30 too fast.
  const [fits] = groups.filter((seconds) => seconds > aim - NEARLY && seconds < aim + TOO_SLOW)
  // Rounded up to full five minutes, so the suggested group is never faster than the aim: 3:07
  // gives 3:10, and 3:05 stays.
  const own = groupText(Math.ceil(aim / FIVE_MINUTES) * FIVE_MINUTES)
  const isSlow = groups.length > 0 && groups[0]! > aim
  const first = fits
    ? `跟 ${groupText(fits)} 的。`
    : groups.length
      ? `${groups.length > 1 ? '都不跟' : '不跟'}，太${isSlow ? '慢' : '快'}了，跟 ${own} 的。`
      : `跟 ${own} 的，没有这一档，就跟慢一点的那只。`
  return [
    first,
    `${race.name}你的目标是 ${formatClockDuration(aim)}。他跑快了就让他走，看自己的表；过了三分之二还有劲，再离开他。`,
  ]
}

// ---- Easy runs ----

function easyPaceTold(glance: Glance): string[] | null {
  const { easyPace } = meFigures(glance)
  const pace = paceIn(glance.question)
  if (!easyPace || !pace) return null
  // Fewer seconds mean faster, so the left end of the range is the quick one. Against 5:30–6:00, a
  // pace of 3:30 is 120 seconds too fast.
  const [fast = 0, slow = 0] = easyPace.split('–').map(secondsPerKm)
  if (pace < fast)
    return [
      `快了，你的轻松跑在 ${easyPace}，每公里放慢 ${fast - pace} 秒以上。`,
      '慢跑日跑快了，强度课就没腿了。能整句说话才算轻松。',
    ]
  return pace > slow
    ? [`可以，比你的轻松跑 ${easyPace} 还慢一点，恢复正好。`, '慢跑没有太慢这回事，腿轻的日子自己会快起来。']
    : [`正好，你的轻松跑就在 ${easyPace}。`, '上坡、天热、没睡好的时候，再慢也算对。']
}

// ---- What is carried along ----

const LONG_KM = 16
/**
 * Needs two digits, so a single-digit distance is not read and the planned long run is used
 * instead.
 */
const NAMED_KM = /(\d\d)\s*(?:公里|k)/i
/** Minutes: up to so many nobody needs a gel, and one eaten in the last ones comes too late. */
const WITHOUT_GELS = 90
const LAST_GEL = 20
const BETWEEN_GELS = 35
const MINUTES_FOR_A_BOTTLE = 70

function suppliesTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const { easyPace } = meFigures(glance)
  if (!easyPace) return null
  const due = ahead(glance).find(({ session }) => session.isRun && !session.isRace && session.km >= LONG_KM)
  const named = Number(NAMED_KM.exec(question)?.[1] ?? 0)
  const km = named || due?.session.km
  if (!km) return null
  // Rounded to ten minutes: 32 kilometres at 330 seconds are 176 minutes and count as 180.
  const minutes = Math.round((km * secondsPerKm(easyPace)) / 600) * 10
  const what =
    due && Math.abs(due.session.km - km) < 1
      ? `${dayText(due.day, today)}的${inWords(due.session)}`
      : `${km} 公里`
  const time = formatClockDuration(minutes * 60).replace(/:00$/, '')
  if (minutes < WITHOUT_GELS) return [`带一瓶水就够，${what}大约跑 ${minutes} 分钟，用不上胶。`]
  // 180 minutes give (180 - 20) / 35, rounded down to 4 gels, and 180 / 70 rounded to 3 bottles.
  const gels = Math.floor((minutes - LAST_GEL) / BETWEEN_GELS)
  return [
    `带 ${gels} 支胶、${Math.round(minutes / MINUTES_FOR_A_BOTTLE)} 小瓶水，${what}大约要跑 ${time}。`,
    `第 30 分钟吃第一支，之后每 ${BETWEEN_GELS} 分钟一支，配两口清水。路上有店或者水龙头，水带一瓶就够。`,
  ]
}

// ---- What a run burns ----

const KILOGRAMS = /(\d{2,3})\s*(公斤|kg|斤)/i
/**
 * The lookahead keeps the k of 60kg from being read as a distance.
 */
const KILOMETRES = /(\d+(?:\.\d+)?)\s*(?:公里|k(?!g))/i
const MINUTES = /(\d+)\s*分钟|(半|[一两1-4])个?小时/
/** Of whom nothing is known */
const USUAL_KILOGRAMS = 60
const BEGINNERS_PACE = 450
const A_BOWL_OF_RICE = 230

function minutesNamed(question: string): number {
  const [, minutes, hours] = MINUTES.exec(question) ?? []
  return minutes ? Number(minutes) : hours === '半' ? 30 : numberIn(hours) * 60
}

function burnedTold(glance: Glance): string[] | null {
  const { question } = glance
  const [, amount, unit] = KILOGRAMS.exec(question) ?? []
  const known = buildFigures(glance)
  const own = 'weight' in known ? Number(known.weight) : USUAL_KILOGRAMS
  const kilograms = amount ? Number(amount) / (unit === '斤' ? 2 : 1) : own
  const { easyPace } = meFigures(glance)
  const pace = easyPace ? secondsPerKm(easyPace) : BEGINNERS_PACE
  // A named distance goes before a named time. 30 minutes at 450 seconds a kilometre make 4
  // kilometres, which at 60 kilograms come to 240.
  const km = Number(KILOMETRES.exec(question)?.[1] ?? 0) || (minutesNamed(question) * 60) / pace
  const burned = Math.round((kilograms * km) / 10) * 10
  // Catches both 0 and NaN, so no answer is made up where neither a distance nor a time can be
  // read.
  if (!burned) return null
  return [
    `大约 ${burned} 大卡，合 ${shortNumber(burned / A_BOWL_OF_RICE)} 碗米饭。`,
    '体重乘公里数，差不多就是它。跑快跑慢差不了多少，跑得久才多。',
  ]
}

/**
 * The entries written out here come after the spreads and so win over a neighbour's entry of the
 * same key.
 */
export const pacingTellers: Tellers = {
  ...zoneTellers,
  ...prospectTellers,
  ...untilRaceTellers,
  burned: burnedTold,
  'easy-pace-named': easyPaceTold,
  'run-supplies': suppliesTold,
  'race-beginning': beginningTold,
  'which-pacer': pacerTold,
}
