/*
 * Turns a Chinese question about training into a set of parts by testing it against regular
 * expressions, without parsing a sentence. partsIn is the centre: it takes the periods out of the
 * text, runs small readers over what is left, and keeps the truthy answers. Tables pair a pattern
 * with a value and are read from the top, so their order is part of the rules. inReps then
 * corrects such a result where a short distance means repeats, and needs the text as well as the
 * parts. Apart from the constant tables nothing is shared, and a reader that finds nothing gives
 * null or undefined.
 */
import type { DateKey } from '../../../src/lib/time.ts'
import { withoutPeriods } from '../../figures/periods.ts'
import { paceNamed, timeNamed } from '../../figures/question.ts'
import { numberIn } from '../../figures/words.ts'
import type { FigureAsked, Kind, Measure, Sport, Unit } from './figure-asked.ts'
import { counted } from './plain.ts'

/** Which training a question names, and what of it: a sport, a kind, a distance, a limit, a time of the day */

const SPORTS: [RegExp, Sport][] = [
  [/骑(?!马)|单车/, 'RIDE'],
  [/游泳|(?<!旅)游[了过]/, 'SWIM'],
  [/力量|举铁|健身|撸铁|核心/, 'STRENGTH'],
  [/走路|散步|健走|徒步/, 'WALK'],
]
/**
 * The first row that matches wins. 越野赛 is a trail run because 越野 stands before the row that takes
 * 赛, and 强度 comes last so that 间歇强度 still means reps.
 */
const KINDS: [RegExp, Kind][] = [
  [/测了?(?=\d+公里|\d{4}米|半马)|(公里|米)测试/, 'race'],
  [/越野/, 'trail'],
  [
    /比赛|(?<!备)赛(?!段|道)|马拉松|跑马(?!路|甲|灯)|(?<!练|跑量|[前后上下])半马|全马|比了.{0,3}场|(多少|[几哪那这]|[上前近后]一)场|(?<![月周年量]\D{0,3})破[2-4二三四](?!分|\d{2,}公里)/,
    'race',
  ],
  [/间歇|重复跑|速度(课|训练)|\d+\s*个\s*\d{3,4}|那[几次堂]个?\s*[2-9]00(?!\d|公)/, 'reps'],
  [/[跑次个练中]长的(?!是)|长距离(?<!最长距离)|(?<!最)长跑|拉练/, 'long'],
  [/节奏跑|阈值跑/, 'tempo'],
  [/轻松跑|慢跑|恢复跑|有氧跑/, 'easy'],
  [/坡跑|上坡|爬坡(?!最)|跑坡/, 'hills'],
  [/强度/, 'hard'],
]
/**
 * Order settles overlaps: 爬坡最狠 must reach climb before heart sees 最狠, and 每公里 must reach pace
 * before km sees 公里. As 公里 also turns up in questions about something else, km stays last: 10公里用时
 * asks for time.
 */
const MEASURES: [RegExp, Measure][] = [
  [/爬升|爬了|海拔|累计上升|爬坡最[多大狠]|爬得最/, 'climb'],
  [/步频/, 'cadence'],
  [/多少步(?!行)|几步|步数/, 'steps'],
  [
    /心率|心跳|最高到|[冲飙]到(?!终点)|最(累|狠|猛|辛苦|费劲|吃力|轻松|省力)|累不累|累吗|更累|哪[次场个回]累|强度大/,
    'heart',
  ],
  [
    /配速|每公里|(?<!最)多[快慢]|速度|快不快|慢不慢|几分配|跑[得的]?(太|有点|比.{0,4})?[快慢](?![跑的])|算.{0,2}[快慢]|比[^赛]{0,4}[快慢](了|[好很]多|一?[点些]|多少)?/,
    'pace',
  ],
  [/多久(?!没)|多长时间|总时间|跑步时间|时长|多少(个)?(小时|分钟|时间)|几个?(小时|分钟)|用时/, 'time'],
  [/卡路里|热量|大卡|消耗|烧.{0,4}卡|多少卡/, 'energy'],
  [/公里|多远|跑量|里程/, 'km'],
]
const HOURS: [RegExp, readonly [number, number]][] = [
  [/早起|起早|一大早/, [0, 8]],
  [/早上|早晨|晨跑|清晨|上午/, [0, 11]],
  [/中午|午休/, [11, 14]],
  [/下午/, [13, 18]],
  [/晚上|夜跑|傍晚/, [17, 24]],
]
/**
 * The patterns in partsIn that look up a unit here capture 天, 周, 月 or 年; a character added to them
 * needs an entry too.
 */
export const UNITS: Record<string, Unit> = { 天: 'day', 次: 'day', 周: 'week', 月: 'month', 年: 'year' }

/** 晚上九点以后, 早上六点前 */
function hoursIn(text: string): readonly [number, number] | null {
  const part = find(HOURS, text) ?? null
  // The lazy-looking list of endings matters for the last character: 以前, 之前 and 前 all end in 前,
  // which is what picks the side below.
  const [, hour, side] =
    /(\d+|[一两二三四五六七八九十]{1,2})点(?:钟|半)?(以前|之前|前|以后|之后|后)/.exec(text) ?? []
  if (!hour) return part
  const named = Number(counted(hour)) || numberIn(hour)
  // Only parts of the day that start after 11 move the clock by twelve hours. 晚上九点以后 gives 9 + 12
  // = 21 and so [21, 24], while 中午 starts at 11 and leaves the hour as named.
  const clock = named < 12 && part && part[0] > 11 ? named + 12 : named
  // A named hour replaces the part of the day altogether: 下午3点以后 runs from 15 to 24, not to 18.
  return side!.endsWith('前') ? [0, clock] : [clock, 24]
}

/**
 * isLongWay compares with !== against this and MARATHON, so distanceIn has to return these very
 * constants. A rounded 21.1 would count as a long run.
 */
const HALF = 21.0975
const MARATHON = 42.195

/** Kilometres in 半马, 10公里, 5000米 and 破三 */
export function distanceIn(text: string): number | null {
  if (/(?<![前后上下])半马|21公里/.test(text)) return HALF
  if (/(?<!最后|第|那|哪)一公里/.test(text)) return 1
  // The lookbehind refuses a place within a run, such as 第10公里. It also refuses a digit or a point
  // in front, or else the pattern would start later and read 0公里 out of that same text.
  const [, km] =
    /(?<!第|每[周月年]?|后面?|(?<![以从目])前面?|头|\d|\.)(\d+(?:\.\d+)?)\s*公里(?!(?:以|之)?后)/.exec(
      text,
    ) ?? []
  if (km) return Number(km) === 42 ? MARATHON : Number(km)
  // 跑了 30 以上的
  const [, far] = /(?<![\d:：心率过])([1-9]\d)(?=以上|\+)/.exec(text) ?? []
  // A bare number counts as kilometres only beside 跑, 次 or 趟.
  if (far && /跑|次|趟/.test(text)) return Number(far)
  const [, metres] = /(\d{3,5})\s*米/.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  // Comes last, so a distance given in figures wins over the word. 破三 means a marathon, but 破三分 is
  // left out because it speaks of minutes.
  return /马拉松|全马|跑马(?!路|甲|灯)|破[三四](?!分)|破[34](?![\d:：分])/.test(text) ? MARATHON : null
}

/** 上次半马以后, 比赛到现在 */
export const SINCE_RACE =
  /(上次|上场|这次|那场|从)?(比完?赛|越野|(?<!备|开始备)半马|全马|马拉松|(越野|团体)?赛)(完了?)?(以来|之后|以后|过后|后(?![半程面]|\d+公里)|到现在|到今天)|(?:跑|比)完了?(?:比赛|半马|全马|马拉松|越野)(?=我?[就又]?(?:休息?|歇|停|恢复))|越野完了?(?![成赛])/

/**
 * Gives the value of the first matching row, or undefined. The patterns must stay without the g
 * flag, since test would then remember its position between questions.
 */
const find = <T>(table: readonly [RegExp, T][], text: string) =>
  table.find(([named]) => named.test(text))?.[1]

/** 破四分配速, 跑进 4 分配 */
function wholePaceIn(text: string): number | null {
  // An Arabic digit needs 配 after 分 or 分半 in the first pattern, while 破四分 is enough in Chinese
  // numerals. 破四分半 gives 4 * 60 + 30 = 270 seconds per kilometre.
  const [, minutes, half] =
    /[破进]过?了?([三四五六七]|[3-7](?=分半?配))分(半)?(?!钟)/.exec(text) ??
    /([3-7三四五六七])分(半)?(?:以内|内)的?(?:配速|配)/.exec(text) ??
    /配速.{0,3}[破进到]了?([3-7三四五六七])分(半)?/.exec(text) ??
    []
  return minutes ? numberIn(minutes) * 60 + (half ? 30 : 0) : null
}

/** 五分四 and 5 分 40 */
function nearIn(text: string): number | null {
  const [, minutes, rest] = /([3-9三四五六七八])分([半\d一二三四五]\d?)(?!钟)/.exec(text) ?? []
  // Words of a limit rule out a pace that is merely near; partsIn reads those through fasterThan.
  if (!minutes || /破|[跑进]进|以内|低于|快过/.test(text)) return null
  const digit = numberIn(rest)
  // A single digit below 6 stands for tens: 五分四 is 5 * 60 + 40 = 340 seconds. 5分8 cannot mean
  // eighty, so it stays 308.
  const seconds = rest === '半' ? 30 : digit < 6 && rest!.length === 1 ? digit * 10 : digit
  return numberIn(minutes) * 60 + seconds
}

/** 超过两个半小时, 90 分钟以上 */
function longerThanIn(text: string): number | null {
  // The lookahead lets 以上 at the end do the work of 超过 in front, so 90分钟以上 gives 5400 seconds.
  // 超过两个半小时 gives 7200 + 1800 = 9000.
  const [, hours, half, minutes] =
    /(?:超过|过了?|满|跑够|(?=.{2,9}以上))(?:(\d+|[一两二三四五六])个?(半)?小时|(\d{2,3})分钟)/.exec(text) ??
    []
  if (minutes) return Number(minutes) * 60
  return hours ? numberIn(hours) * 3600 + (half ? 1800 : 0) : null
}

const JUDGES =
  /([高低多少快慢大好])不\1|[那这]么[高低快慢]|算(是)?(不算)?[高低多少快慢大]|[高低多少快慢大]吗|(好像|感觉).{0,6}[高低多少快慢]了|正常(吗|不)|够吗|是不是.{0,4}[高低多少快慢大]了?/

/** 破 20 of 5 km, 破 130 of a half: minutes, or hours and minutes */
function limitIn(given: string): number | null {
  // 进过四十没
  const text = given
    .replace('一个半小时', '1小时30分钟')
    .replace(/(?<=[破进]过?了?)[一二三四五]?十[一二三四五六七八九]?(?![天公个次])/, counted)
  // The hour digit is optional and gives way when two digits are all there is: 破20 is 0 hours and
  // 20 minutes, 1200 seconds, whereas 破130 splits into 1 and 30, 5400 seconds. A following 公 or 天
  // shows that the number is no time.
  const [, hours, minutes] =
    /(?:[破进]过?了?|离)\s*([1-5]?)(?:小时|[:：])?(\d\d)(?![\d:：公百千]|天)/.exec(text) ?? []
  if (minutes) return Number(hours) * 3600 + Number(minutes) * 60
  // Without a word of limit a time in the text is no limit. 分 after a digit is spelled out as 分钟
  // for timeNamed, except before 配 or 半, where it may belong to a pace.
  return /破|以内|[进跑]到|跑进|进过/.test(text)
    ? timeNamed(text.replace(/(?<=\d)分(?!钟|半|配|\d)/, '分钟'))
    : null
}

/** 第二多, 第三长的; 第二公里 and 第二周 are no such order. */
export const RANK = /第([二三四五2-5])(?=[多少长短远近快慢高低大小好久狠]|名|的|呢|$)|其次/

function rankIn(text: string): number | null {
  const [whole, number] = RANK.exec(text) ?? []
  // 其次 matches without a captured number, hence the fallback to 2.
  return whole ? numberIn(number) || 2 : null
}

/**
 * Sets isOfSeason only together with a word from USUALLY; 哪个月 alone is not enough.
 */
const SEASON = /几月份?|哪一?个?月/
const USUALLY = /一般|通常|平时|往年|每年|历年|年年|往往|年里|这些年/

/** They are passed in a race, and nobody races over them. */
export const isMark = (km: number | null | undefined) => [15, 20, 25, 30, 35, 40].includes(km ?? 0)

/** 30 公里, but no half marathon */
const isLongWay = (km: number) => km >= 15 && km < 100 && km !== HALF && km !== MARATHON

/** 今年一共运动了多少小时 */
const ALL_SPORTS: Sport[] = ['RUN', 'RIDE', 'SWIM', 'STRENGTH']

/** 最近几次全马成绩 */
const SOME_RACES = /最近几[次场个].{0,2}(比赛|[半全]马|马拉松)/

const TAKES_TOGETHER = /加|[和跟、]|一共|总共|都算|算上|包括|包含|连|拢共/

/** 跑步力量都算上, 包括力量; null where it is one of them */
function sportsIn(text: string): Sport[] | null {
  const others = SPORTS.filter(([named]) => named.test(text)).map(([, sport]) => sport)
  // Several sports are summed only if a word joins them and nothing compares or chooses: 游泳和力量
  // passes, 游泳还是力量 gives null.
  if (!others.length || !TAKES_TOGETHER.test(text) || /比|哪|还是/.test(text)) return null
  const isWithRuns = /跑步/.test(text) || /(包括|包含|算上|加上|连).{0,2}(力量|骑|游|走)/.test(text)
  const all: Sport[] = isWithRuns ? ['RUN', ...others] : others
  // One sport alone is no sum and is left to the sport field. 包括力量 becomes RUN and STRENGTH.
  return all.length > 1 ? all : null
}

/** 去掉越野赛呢 is of all others. */
const WITHOUT_RACE = /(不算|除了|除去|去掉|不含|刨掉|扣掉)(那场)?(比赛|越野赛?)/

/** Only what the text names */
export function partsIn(text: string, today: DateKey): Partial<FigureAsked> {
  const rest = withoutPeriods(text, today)
  // 周跑量 fills only the first group, so the default carries it over to unit; 每周 fills the second
  // directly.
  const [, amounts, unit = amounts] =
    /([周月年])跑量|(?:哪一?|每一?|各|平均一?|一般一?|单|合?一|(?=.均))个?([天月年]|周(?!末|[一二三四五六日](?!般)))/.exec(
      rest,
    ) ?? []
  // 28 公里还是 30 公里来着 knows neither.
  const km = /公里还是\d/.test(rest) ? null : distanceIn(rest)
  // Used only when no unit was found above, as in 最多的那周.
  const [, topped] = /最.{1,3}那一?个?([周月年])/.exec(rest) ?? []
  // The fields are read independently, so sport may be set beside sports. Number of a missing
  // match is NaN, which lets || go on to the next wording of a heart rate. last reads the full
  // text, unlike the other fields, which use rest.
  const named: { [part in keyof FigureAsked]?: FigureAsked[part] | null | false } = {
    sport: find(SPORTS, rest),
    sports: /运动了|锻炼了/.test(rest) && !/跑/.test(rest) ? ALL_SPORTS : sportsIn(rest),
    // 越野赛后这三周 is of all runs since.
    kind: find(KINDS, rest.replace(SINCE_RACE, '').replace(WITHOUT_RACE, '')),
    km,
    // Whoever has run 30 km three times counts the marathon among them.
    isAtLeast:
      (km !== null &&
        isLongWay(km) &&
        /几次|多少次|几回|第一次|首次|[跑练]过|上一?[次回]|最[近后]一[次回]/.test(rest)) ||
      (km !== null && /(公里|\d\d|[半全]马(距离)?)(以上|\+|多的|往上)|超过\d|过\d+公里/.test(rest)),
    measure: find(MEASURES, rest),
    seconds: limitIn(rest),
    fasterThan: /破|[跑]?进|以内|低于|快过/.test(rest) ? (paceNamed(rest) ?? wholePaceIn(rest)) : null,
    heartOver:
      Number(/(?:心率|心跳).{0,4}(?:超过|高于|[过上到破])了?\s*(1\d\d|20\d)(?!\d)/.exec(rest)?.[1]) ||
      Number(/(?:心率|心跳).{0,4}?(1\d\d|20\d)(?:以上|往上)/.exec(rest)?.[1]) ||
      null,
    heartUnder:
      Number(/(?:心率|心跳).{0,4}?(1\d\d)(?!\d)(?:以下|以内)/.exec(rest)?.[1]) ||
      Number(/(?:心率|心跳).{0,4}?(?:低于|不到|不超过|没过)(1\d\d)(?!\d)/.exec(rest)?.[1]) ||
      null,
    longerThan: longerThanIn(rest),
    isWithoutRaces:
      WITHOUT_RACE.test(rest) ||
      /比赛(的)?(不算|除外)|(不要|非|除)比赛|训练(里|中|时|跑)|一次训练/.test(rest),
    near: /心率|心跳/.test(rest) ? nearIn(rest) : null,
    unit: unit ? UNITS[unit] : topped ? UNITS[topped] : null,
    isLeast:
      /最([短少慢低小懒差惨水]|拉[胯垮]|轻松|省力)|偷懒|[懒少差慢水]得?最|第[二三四五2-5][短少慢低小差]|没怎么[跑练]|(特别|异常|偏|太|很|格外)慢/.test(
        rest,
      ),
    rank: rankIn(rest),
    isOfSeason: SEASON.test(rest) && USUALLY.test(rest),
    isAll: /历年|历史成绩|历次|每[次场]|所有|都|全部|列|哪些|汇总/.test(rest),
    last:
      numberIn(/最近(\d+|[两三四五六七八九十])(?:次|场|个(?!月|周))/.exec(text)?.[1]) ||
      (SOME_RACES.test(text) ? 5 : null),
    isIndoor: /跑步机|室内/.test(rest),
    title: /法特莱克|变速|渐进|冲刺跑|亚索/.exec(rest)?.[0],
    hours: hoursIn(rest),
    place:
      /操场|田径场|体育场|绿道|环湖|公园|北山|[两四]桥|北岸|城南|滨江|沿江|江边|青江/.exec(rest)?.[0] ??
      /(?<!\p{Script=Han})(?!我)\p{Script=Han}{2}(?=那边|那条路)/u.exec(rest)?.[0],
    isSinceRace: SINCE_RACE.test(rest),
    isJudged: JUDGES.test(rest),
  }
  // Drops null, undefined, false, 0 and NaN, so a flag is either true or absent.
  return Object.fromEntries(Object.entries(named).filter(([, value]) => value))
}

/** 间歇还是长的 asks which of them. */
export const knowsNoKind = (text: string) =>
  KINDS.filter(([named]) => named.test(text)).length > 1 && /还是/.test(text)

/** 那几个 1000 米每个多少秒: nobody goes out to run one kilometre. */
export function inReps(parts: Partial<FigureAsked>, text: string): Partial<FigureAsked> {
  const isShort = parts.km !== undefined && parts.km !== null && parts.km < 3
  // 间歇 or 组 decides before the words for a best are looked at. km becomes an explicit null here,
  // unlike the absent key partsIn leaves.
  if (isShort && /间歇|[一每几]组/.test(text)) return { ...parts, km: null, kind: 'reps' }
  // 最快1000米 asks for a record and keeps its distance, but 1000米每个多少秒 goes on to become reps.
  if (!isShort || /最[快好]|PB|纪录|破|[跑进]进/.test(text) || !/[2-9]00|000/.test(text)) return parts
  return { ...parts, km: null, kind: 'reps' }
}
