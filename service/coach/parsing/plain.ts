import spellings from './spellings.json'

/** Gives one spelling to what runners type in many ways: dialect, typing errors, Latin letters, numbers. */

const SPELLINGS = Object.entries(spellings).map(
  ([word, others]) => [new RegExp(others.join('|'), 'giu'), word] as const,
)

const DIGITS = '零一二三四五六七八九'
const PLACES: Record<string, number> = { 十: 10, 百: 100, 千: 1000 }
const UNITS =
  '公里|米|小时(?!半)|分(?=配|半|\\d)|分钟|月(?!经)|号|年前|岁|组|斤|度|场|次(?=长|间|训|跑|比|力|骑)'
/** 周四四组 is four sets on a Thursday: a number right after 周 is a day. */
const COUNTED = new RegExp(`(?<!周)[零一二两三四五六七八九十百千]+(?=个?(?:${UNITS}))`, 'g')

/** 42 for 四十二, 105 for 一百零五; a single 一, 两 or 半 stays. */
function counted(text: string): string {
  if (/^[一两半]$/.test(text)) return text
  let sum = 0
  let digit = 0
  for (const sign of text.replaceAll('两', '二')) {
    const place = DIGITS.indexOf(sign)
    if (place >= 0) digit = place
    else {
      sum += (digit || 1) * PLACES[sign]!
      digit = 0
    }
  }
  return String(sum + digit)
}

const DAY = '[一二三四五六日天]'
/** 下周二和下周三 for 下周二和三, 周一周三周五 for 周一三五. 天 alone is no day: 一周三天 */
const DAYS_OF_WEEK = new RegExp(
  String.raw`((?:上+|这|本|下+)一?个?)?周(${DAY})((?:[和、,，到至跟与\s]*(?:周天|周?[一二三四五六日])(?![百千十公个点组次节堂乘×x*K米分小里起直样般定天人]))+)`,
  'g',
)
const eachDay = (_: string, week: string | undefined, first: string, others: string) =>
  `${week ?? ''}周${first}${others.replaceAll(new RegExp(`周?(${DAY})`, 'g'), `${week ?? ''}周$1`)}`

/** 长跑改周六 names the new day, 改周六的课 the session that changes. */
const GOES_TO_DAY = /(?<=[改换挪移调])(?=(上|下|这)?个?(周[一二三四五六日天]|明天|后天|今天)(?!的|那|课))/g

/** 长距离下周末再跑 and 周四补 name the new day, too. */
const LATER = new RegExp(
  `((?:下+个?)?周${DAY.replace(']', '末]')}|明天|后天)(?:再(?=[跑练上](?!一|个))|补(?![给水充]))`,
  'g',
)

/** 跑得怎么样 for 跑的怎么样 */
const HOW = /(?<=[跑练喘睡])的(?=怎么样|[最太]?(?:[快慢累少]|多(?![少久远长]))|不行|好)/g

export function normalizeQuestion(question: string): string {
  let text = question
    .replaceAll(/(?<=\d)\s*km?(?![a-z])/gi, '公里')
    .replaceAll(/(?<![一两二三四五六七八九十])千米/g, '公里')
  for (const [others, word] of SPELLINGS) text = text.replaceAll(others, word)
  text = text.replaceAll(HOW, '得').replaceAll('明后天', '明天和后天').replaceAll('今明两天', '今天和明天')
  text = text.replaceAll(LATER, '挪到$1').replaceAll(GOES_TO_DAY, '到').replaceAll('一月份', '1月份')
  return text.replaceAll(COUNTED, counted).replaceAll(DAYS_OF_WEEK, eachDay)
}
