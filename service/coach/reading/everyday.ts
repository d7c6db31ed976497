/*
 * Reads a runner's question by pattern, turns what it names into plain numbers (degrees, price,
 * weeks, kilometres, runs a week, air index), and then into yes-or-no situations by testing those
 * numbers against ranges. The situations are looked up by name: an answer lists the words it needs
 * in `when`, and they must be keys of the tables here. A reader that finds nothing gives null, and
 * a range test on null is false, so an unnamed figure fits no range. `wayFigures` and
 * `childFigures` hand the same readings on as values, and `answerMeasured` picks an answer for
 * very short questions.
 */
import { once, type Glance } from '../../figures/glance.ts'
import { maybeFigures } from '../../figures/may-i.ts'
import { usualFigures } from '../../figures/weeks.ts'
import type { Answer } from '../scripts.ts'
import { counted } from './plain.ts'

/** What a question names that decides its answer: how cold it is, what a thing may cost, how far by when */

const FIGURES = '\\d零一二两三四五六七八九十百千'
const NUMBER = `[${FIGURES}]+`
/**
 * Each digit's place is its value, which `about` relies on, so the order must stay.
 */
const DIGITS = '零一二三四五六七八九'

/** 7 in 七八, 15 in 十几, 200 in 两三百, 1000 in 一千多 */
function about(told: string, more = ''): number {
  // Of two neighbouring digits the lower, first one stays: 七八 becomes 七, 两三百 becomes 两百 and then
  // 二百. The pair goes first because its pattern still expects 两.
  const lower = told
    .replace(/([一二两三四五六七八九])[一二三四五六七八九](?=[十百千]|$)/, '$1')
    .replaceAll('两', '二')
  // A single Chinese digit is settled by its place; -1 sends all else on to `Number` or `counted`.
  const digit = DIGITS.indexOf(lower)
  const number = digit >= 0 ? digit : Number(/^\d+$/.test(lower) ? lower : counted(lower))
  return number + (more === '几' ? 5 : 0)
}

// ---- Cold and warm ----

const DEGREES = new RegExp(
  `(零下|负|(?<!\\d)-)?\\s*(${NUMBER})([几多来])?\\s*(?:度|℃|(?<=零下.{1,4})(?=$|[\\s，,。]))`,
)
const WARM_WINTERS =
  /深圳|广州|珠海|东莞|佛山|厦门|福州|泉州|南宁|海口|三亚|海南|香港|澳门|汕头|广东|西双版纳/
const COLD_WINTERS = /东北|哈尔滨|长春|沈阳|吉林|黑龙江|漠河|内蒙|呼和浩特|乌鲁木齐|新疆/
/**
 * The digit guards keep 11月 from being read as 1月.
 */
const WINTER = /冬|腊月|过年|春节|(?<!\d)(12|1|2)月(?!\d)/

/** Degrees, where the question names them or a season that stands for them */
const degrees = once(({ question }: Glance): number | null => {
  // `matchAll` throws without the g flag, hence the second RegExp. 零下十几度 gives 十 and 几, so 10 + 5,
  // and then -15 for the 零下.
  const named = [...question.matchAll(new RegExp(DEGREES, 'g'))].map(
    ([, below, told, more]) => about(told!, more) * (below ? -1 : 1),
  )
  // 早上 3 度中午 15 度，我上午跑
  if (named.length > 1 && /中午|下午|白天/.test(question))
    return (Math.min(...named) + Math.max(...named)) / 2
  // The length is tested and not the value, since 0 degrees is a reading, too.
  if (named.length) return named[0]!
  // Guesses start here, from the narrowest hint to the widest; -5 falls into `freezing` but not
  // into `tooCold`.
  if (/零下/.test(question)) return -5
  // A warm place settles it before any season is looked at: 15 in winter, and otherwise null.
  if (WARM_WINTERS.test(question)) return WINTER.test(question) ? 15 : null
  // -15 is just outside `tooCold`, whose upper end is excluded, so a cold region alone counts as
  // `freezing`.
  if (COLD_WINTERS.test(question) && WINTER.test(question)) return -15
  if (/夏|三伏|[78]月/.test(question)) return 30
  if (/北方|北京|天津|河北|山[东西]|陕西|西安|甘肃|大连/.test(question) && WINTER.test(question)) return -4
  return /秋天|春天|入秋|开春/.test(question) ? 14 : null
})

/**
 * The lower end belongs to the range and the upper doesn't, so 6 degrees is `cool` and no longer
 * `nearZero`. Some ranges overlap on purpose of their bounds: 36 is both `warm` and `tooHot`.
 */
const between = (from: number, to: number) => (glance: Glance) => {
  const told = degrees(glance)
  return told !== null && told >= from && told < to
}

// ---- Money ----

const PRICE =
  /(\d{3,5}|\d{2}(?=[块元])|[一二两三四五六七八九]*[百千][一二三四五六七八九百]*)(?!\d|\s*(?:公里|千米|米|斤|公斤|度|步))/

/**
 * A number followed by a unit of distance, weight, degrees or steps is no price, and two digits
 * count only before 块 or 元. 预算五百 gives 500, which is `under800`.
 */
const price = once(({ question }: Glance): number | null => {
  const [, told] = PRICE.exec(question) ?? []
  return told ? about(told) : null
})
const costs = (from: number, to: number) => (glance: Glance) => {
  const told = price(glance)
  return told !== null && told >= from && told < to
}

// ---- How far by when ----

/** Weeks from nothing, three runs a week */
const DISTANCES = [
  { km: 3, weeks: 5, pattern: /(?<![\d.])3\s*公里|三公里|3000米/ },
  { km: 5, weeks: 8, pattern: /(?<![\d.])5\s*公里|五公里|5000米|(?<!\d)5k/i },
  { km: 10, weeks: 18, pattern: /(?<![\d.])10\s*公里|十公里|10k|一万米|10000米/i },
  { km: 21, weeks: 32, pattern: /半马|半程|21公里/ },
  { km: 42, weeks: 60, pattern: /全马|全程|马拉松|首马|42公里/ },
]
const NAMES: Record<number, string> = { 21: '半马', 42: '全马' }
const WEEKS_OF_MONTH = 4.35
const LONGEST_IN_WEEKS = 9

/**
 * Up to 9 weeks are told as weeks. Beyond that months are rounded: 18 / 4.35 is 4.1, so 4 个月; 52
 * weeks make 12 and become 一年, and 60 make 14 and become 一年多.
 */
const inWords = (weeks: number) => {
  if (weeks <= LONGEST_IN_WEEKS) return `${weeks} 周`
  const months = Math.round(weeks / WEEKS_OF_MONTH)
  return months === 12 ? '一年' : months > 12 ? '一年多' : `${months} 个月`
}

/** 三个月后, but neither 一周三次 nor 跑了两周 */
const SPAN = new RegExp(
  `(?<![了刚才${FIGURES}]|刚跑|才跑)(${NUMBER})\\s*个?(月|周|年)(?!份|[\\d一二两三四五六七]+[次回天跑])`,
)

/**
 * Half years and months and a half have patterns of their own, as `SPAN` wants the unit right
 * after the number or 个. 两个半月 is 2.5 * 4.35, rounded to 11 weeks; 三个月 is 13.
 */
function weeksTold(question: string): number | null {
  if (/半年/.test(question)) return 26
  const [, whole] = /([一两二三四五1-5])个半月/.exec(question) ?? []
  if (whole) return Math.round((about(whole) + 0.5) * WEEKS_OF_MONTH)
  const [, told, unit] = SPAN.exec(question) ?? []
  if (!told) return null
  return Math.round(about(told) * (unit === '年' ? 52 : unit === '月' ? WEEKS_OF_MONTH : 1))
}

const LOSES = new RegExp(`(?:瘦|减|掉)[掉个去]?\\s*(${NUMBER})\\s*(公?斤|kg)`, 'i')
/** More than fat: 斤 a week */
const MOST_LOST = 1.6

/** 一个月瘦 20 斤, 半个月减 5 公斤 */
function losesTooFast({ question }: Glance): boolean {
  const [, told, unit] = LOSES.exec(question) ?? []
  // `weeksTold` has no reading for 半个月, so it is set to 2 weeks here.
  const weeks = /半个月/.test(question) ? 2 : weeksTold(question)
  // Kilograms count double, as one is two 斤. 一个月瘦 20 斤 is 20 over 4 weeks, so 5 a week and too
  // fast; without an amount or a time the result is false.
  return Boolean(told && weeks && (about(told) * (unit === '斤' ? 1 : 2)) / weeks > MOST_LOST)
}

/**
 * What the runner wants to reach, from where, the weeks this needs and the weeks given. From 10 公里
 * to 半马 it needs 32 - 18 = 14.
 */
const way = once((glance: Glance) => {
  const { question } = glance
  // The filter keeps the order of `DISTANCES`, not that of the question, so the last is the
  // farthest and the first the nearest. The table must stay sorted by distance.
  const named = DISTANCES.filter(({ pattern }) => pattern.test(question))
  const to = named.at(-1)
  if (!to) return null
  // The shorter distance counts as a start only if nothing says that it is still hard or was never
  // run; otherwise the way is counted from nothing.
  const from = named.length > 1 && !/没跑过|费劲|喘|跑不/.test(question) ? named[0]! : null
  const needed = to.weeks - (from?.weeks ?? 0)
  return { to, from, needed, given: weeksTold(question) }
})

export const wayFigures = (glance: Glance) => {
  const found = way(glance)
  if (!found) return {}
  const { to, from, needed, given } = found
  const named = ({ km }: { km: number }) => NAMES[km] ?? `${km} 公里`
  return {
    to: named(to),
    from: from ? named(from) : '零',
    needed: inWords(needed),
    given: given && inWords(given),
  }
}

// ---- Children ----

/** How far at most, up to which age */
const FARTHEST = [
  { age: 7, km: 1 },
  { age: 9, km: 2 },
  { age: 11, km: 3 },
  { age: 14, km: 5 },
  { age: 17, km: 10 },
]
const KM = new RegExp(`(${NUMBER})\\s*公里`)

/**
 * Holds for ages 3 to 17 only; for others it is null, as if no child were named. The first limit
 * that the age doesn't exceed is taken, so `FARTHEST` must rise by age: 8 岁 falls under 9 and may
 * run 2 km.
 */
const child = once(({ question }: Glance) => {
  const [, told] = new RegExp(`(${NUMBER})\\s*岁`).exec(question) ?? []
  const age = told ? about(told) : null
  const most = age !== null && age > 2 && FARTHEST.find((one) => age <= one.age)?.km
  if (!age || !most) return null
  const [, km] = KM.exec(question) ?? []
  return { age, most, km: km ? about(km) : null }
})
export const childFigures = (glance: Glance) => child(glance) ?? {}

// ---- How often, how bad ----

/** 一周三次太多了 两次行不 asks of two. */
const REFUSED = /^.*太[多少累密](了|啊)?[\s，,。]+(?=.*[次回天])/

/** Runs a week: 2 in 一周两次, 3 in 隔天 */
const timesAWeek = once(({ question: whole }: Glance): number | null => {
  // Without the refused part, 两次行不 is left, and the pattern below also takes a count at the very
  // start for this.
  const question = whole.replace(REFUSED, '')
  if (/天天|每天|一天[不喝]/.test(question)) return 7
  if (/隔[一1]?天|跑[一1]天?[歇休][一1]/.test(question)) return 3
  const [, told] =
    /(?:(?:周|个月).{0,6}?|^那?就?)([1-7一两二三四五六七])[一两二三四五六七]?(?:次|回|天|跑|练)/.exec(
      question,
    ) ?? []
  return told ? about(told) : null
})
/**
 * Both ends belong to the range, unlike in `between`, since these are whole counts: `oftener`
 * takes 5, 6 and 7.
 */
const times =
  (from: number, to = from) =>
  (glance: Glance) => {
    const told = timesAWeek(glance)
    return told !== null && told >= from && told <= to
  }

/** 180 in 空气质量180 and pm2.5 180 */
const airIndex = once(({ question }: Glance): number | null => {
  // The 2.5 of pm2.5 and the number of a mask are cut out first, so that 95 in N95 isn't taken for
  // the index.
  const told =
    /(\d{2,3}|[一二三四五]百[一二三四五六七八九]?十?|[二三四五六七八九]十[一二三四五六七八九]?)(?!\d|度|公里|点|号|分|月|岁)/.exec(
      question.replace(/2\.5|n?9[05]口罩|n9[05]/i, ''),
    )?.[1]
  if (told) return about(told)
  // Words count only where no number is named; 200 lands in `airBad`, and 120 for 轻度 in `airFair`.
  if (/[中重]度|严重|沙尘|扬沙|爆表/.test(question)) return 200
  return /轻度/.test(question) ? 120 : null
})
/**
 * Here the upper end belongs to the range and the lower doesn't: 100 is still `airFine`, and 150
 * still `airFair`.
 */
const air = (from: number, to: number) => (glance: Glance) => {
  const told = airIndex(glance)
  return told !== null && told > from && told <= to
}

/**
 * A number with 公里 goes before a bare one. Below 50 it is null, so 10 公里, the length of a run,
 * says nothing of a shoe's wear.
 */
const shoeKm = once(({ question }: Glance): number | null => {
  const [, told] = KM.exec(question) ?? /(\d{3,4}|[一二三四五六七八九]百多?)/.exec(question) ?? []
  const km = told ? about(told.replace('多', '')) : 0
  return km >= 50 ? km : null
})
const worn = (from: number, to: number) => (glance: Glance) => {
  const told = shoeKm(glance)
  return told !== null && told >= from && told < to
}

const MAY =
  /(能|可以|敢|适合|合适|允许).{0,14}[吗不么]|能不能|行不行|[行好成][吗不么]|好不好|安全[吗不么]|安不安全|还(要|去|出去)?(跑|练)(步)?[吗不]?[?？\s]*$/
/**
 * Words that make a question one of how, what or whether to skip; `asksMay` is false with any of
 * them, even if `MAY` matches.
 */
const OTHERWISE = /取消|歇|不去|不跑|不想|偷懒|会不会|什么|怎么|多久|多少|哪|几点|还是/

/** What a question measures: degrees, money, weeks, kilometres */
const measures = {
  /** 早上量的 150/95: still below what forbids to run */
  pressureRaised: ({ question }: Glance) =>
    /(?<!\d)1[45]\d\/[6-9]\d(?!\d)|(?<!\d)1[0-3]\d\/9\d(?!\d)|高压.{0,3}1[45]\d/.test(question) &&
    !/[跑练]完/.test(question),
  pressureLow: ({ question }: Glance) => /(?<!\d)[789]\d\/[3-6]\d(?!\d)/.test(question),
  /** 早上量了 165/100 */
  pressureHigh: ({ question }: Glance) =>
    /(?<!\d)(1[6-9]\d|2\d\d)\/\d|(?<!\d)1\d\d\/1[0-4]\d|高压.{0,3}(1[6-9]\d|2\d\d)/.test(question),
  namesAge: (glance: Glance) => child(glance) !== null,
  // The defaults are chosen so that a missing child or distance makes this false, and `fineForAge`
  // false as well: neither is the mere opposite of the other.
  tooFarForAge: (glance: Glance) => (child(glance)?.km ?? 0) > (child(glance)?.most ?? Infinity),
  oldEnoughForHalf: (glance: Glance) => (child(glance)?.age ?? 0) >= 16,
  fineForAge: (glance: Glance) => (child(glance)?.km ?? Infinity) <= (child(glance)?.most ?? 0),
  tooCold: between(-60, -15),
  freezing: between(-60, 0),
  nearZero: between(0, 6),
  cool: between(6, 10),
  mild: between(10, 20),
  warm: between(20, 60),
  tooHot: between(35, 60),
  veryWarm: between(30, 35),
  under250: costs(0, 250),
  under450: costs(250, 450),
  under800: costs(450, 800),
  from800: costs(800, 100_000),
  once: times(1),
  twice: times(2),
  thrice: times(3),
  fourTimes: times(4),
  oftener: times(5, 7),
  airFine: air(0, 100),
  airFair: air(100, 150),
  airBad: air(150, 1000),
  strongWind: ({ question }: Glance) => /([789七八九]|1\d|十[一12二]?)级|台风/.test(question),
  shoeFresh: worn(50, 500),
  shoeAgeing: worn(500, 800),
  shoeDone: worn(800, 5000),
  namesIce: ({ question }: Glance) => /结(了)?(薄)?冰|冰[面路]|有冰|薄冰|上冻|冻雨/.test(question),
  soleGone: ({ question }: Glance) => /(磨|穿|跑)(平|光|秃|穿)了|没纹了|露底/.test(question),
  fromFiveKm: ({ question }: Glance) => about(KM.exec(question)?.[1] ?? '0') >= 5,
}

export const everydaySituations = {
  ...measures,
  losesTooFast,
  // A tenth or so less than needed is let pass. For 半马 from nothing 32 * 0.85 is 27.2, so 27 weeks
  // are too soon and 28 are enough. Without a time neither this nor `soonEnough` holds.
  tooSoon: (glance: Glance) => {
    const { given, needed } = way(glance) ?? {}
    return Boolean(given && given < needed! * 0.85)
  },
  soonEnough: (glance: Glance) => {
    const { given, needed } = way(glance) ?? {}
    return Boolean(given && given >= needed! * 0.85)
  },
  ofHard: ({ question }: Glance) => /间歇|强度|速度|节奏|快的|400米|1000米/.test(question),
  ofKnee: ({ question }: Glance) => question.includes('膝'),
  kneeHurts: ({ question }: Glance) =>
    /膝.{0,6}疼|疼.{0,4}膝/.test(question) && !/怕|会不会|才不/.test(question),
  /** 春节回老家没法练 */
  cannotRun: ({ question }: Glance) => /没法|[练跑]不了|不能[跑练]/.test(question),
  drankLittle: ({ question }: Glance) =>
    /([一两12]|了)(小?杯|瓶|罐|听)(?!.{0,2}白酒)|喝了一?点/.test(question),
  /** 刚喝了两瓶 现在想去跑, not 今晚喝了 明早还跑吗 */
  wantsNow: ({ question }: Glance) => !/明|后天|第二天|隔天|早上|昨|前天|下午/.test(question),
  /** 还来得及上强度吗 */
  asksInTime: ({ question }: Glance) => /来得及|还能再?上/.test(question),
  ofBlood: ({ question }: Glance) => /血压|血糖|血脂|脂肪肝|三高|尿酸|糖尿|胆固醇/.test(question),
  /** 下周零下 8 度，户外还是跑步机 */
  inOrOut: ({ question }: Glance) =>
    /(户外|室外|外面?|路上).{0,4}还是.{0,4}(跑步机|室内|屋里|家里|健身房)|(跑步机|室内|屋里|家里|健身房).{0,5}还是.{0,4}(户外|室外|外|路上)/.test(
      question,
    ),
  wantsSlimmer: ({ question }: Glance) => /([想要再]|想要)瘦|减(肥|重|脂|点|[几\d])/.test(question),
  /** 走了三次 算失败吗 */
  fearsFailure: ({ question }: Glance) => /失败|丢人|偷懒|白[跑练]|没用|作弊|不行吗/.test(question),
  /** 中午就吃了个苹果 晚上能跑吗 */
  ateLongAgo: ({ question }: Glance) => /(中午|早上|早饭|午饭).*(晚上|傍晚|下班|夜里)/.test(question),
  ofApple: ({ question }: Glance) => /苹果|apple|iphone/i.test(question),
  // The farthest distance named is 5 km; a 3 km beside it doesn't matter.
  fiveAlone: (glance: Glance) => way(glance)?.to.km === 5,
  wearsUneven: ({ question }: Glance) => /[左右]脚|两只|(比|跟)[左右]|一只/.test(question),
  ofBall: ({ question }: Glance) => question.includes('球'),
  byHeat: ({ question }: Glance) => /晒|烘|吹风|暖气|烤/.test(question),
  /** 短袖行吗, 短裤冷不冷 */
  asksDaysAWeek: ({ question }: Glance) => /跑.{0,2}几[次天回](?!.{0,3}(快|间歇|强度|质量))/.test(question),
  asksShort: ({ question }: Glance) => /短袖|短裤|背心/.test(question),
  /** 能跑吗, 可以跑不, 还跑吗 */
  asksMay: ({ question }: Glance) => MAY.test(question) && !OTHERWISE.test(question),
  /** Old enough for a half marathon, and not for more */
  ofSixteen: ({ question }: Glance) => /1[67]岁|高[二三]/.test(question),
  /** 跑步管用不, but not 怎么跑最有用 */
  asksUse: ({ question }: Glance) =>
    /(管用|有用|有效|有效果|能瘦|能减肥)([吗不么]|没)/.test(question) && !/怎么|哪|还是|什么/.test(question),
  asksSafe: ({ question }: Glance) => /安全|危险/.test(question),
  /** 一定要买吗 */
  asksNeed: ({ question }: Glance) => /一定要|非得|非买|必要|需要|要不要|要买|要穿专/.test(question),
  asksHow: ({ question }: Glance) =>
    /怎么(?!回事|样|了)|如何|从哪|注意什么|什么(办法|法子|方法)|准备(什么|些)/.test(question),
  asksWhat: ({ question }: Glance) => /什么(?!时候)|哪/.test(question),
  /** 跑完多久能喝水 */
  asksSoon: ({ question }: Glance) => /多久(后|以后|之后)?(才)?(能|可以)|马上|立刻/.test(question),
  asksHowMuch: ({ question }: Glance) => /多久|多少|几(分钟|次|点|天|公里|小时|杯|瓶)/.test(question),
}

/** What hangs on the question alone holds for whomever it asks about. */
export const isOfQuestion = ({ when = [] }: Pick<Answer, 'when'>) =>
  when.length > 0 && when.every((word) => word in everydaySituations)

/** Has run as far of late */
export const farEnough = (glance: Glance) =>
  Number(usualFigures(glance).longKm ?? 0) >= (way(glance)?.to.km ?? Infinity)

/** {told.food-eve}: he has something to say of each thing that may be eaten then. */
const OF_A_THING = /^\{told\.((?:food|pastime)-\w+)\}$/
/** 那寿司呢, 牛排可以吧, but not 吃了面会胖吗 */
const ASKS_WHETHER = /^(?!.*(怎么|咋|什么|啥|多少|多久|几|会|胖|还是)).*(呢|[吗嘛么不吧]|行|可以)[？?]*$/

/**
 * Fits only an answer whose first line is nothing but such a placeholder, and only when
 * `maybeFigures` has a value under that name.
 */
function isOfThing({ say }: Answer, glance: Glance): boolean {
  const [, named = ''] = OF_A_THING.exec(say[0]!) ?? []
  const known: Record<string, string | null | undefined> = maybeFigures(glance)
  return Boolean(known[named]) && ASKS_WHETHER.test(glance.question)
}

/**
 * Only words from `measures` count, so an answer that also needs another situation is passed over.
 * The length check matters, as `every` is true of an empty list.
 */
const isMeasured = ({ when = [] }: Answer, glance: Glance) =>
  when.length > 0 && when.every((word) => word in measures && measures[word as keyof typeof measures](glance))

/**
 * In characters, and 12 itself still passes; longer questions get undefined.
 */
const LONGEST_MEASURE = 12

/** 预算五百, 零下五度呢, 那寿司呢, after what was said of shoes, clothes or the evening before a race */
export const answerMeasured = (glance: Glance, answers: readonly Answer[]): Answer | undefined =>
  glance.question.length > LONGEST_MEASURE
    ? undefined
    : answers.find((answer) => isMeasured(answer, glance) || isOfThing(answer, glance))
