import spellings from '../data/spellings.json'

/** One spelling for what runners type in many: dialect, slips, letters, numbers. */

const SPELLINGS = Object.entries(spellings).map(
  ([word, others]) => [new RegExp(others.join('|'), 'giu'), word] as const,
)

const DIGITS = '零一二三四五六七八九'
const PLACES: Record<string, number> = { 十: 10, 百: 100, 千: 1000 }
const UNITS = '公里|米|小时(?!半)|分钟|月(?!经)|号|年前|岁|组|斤|度|场|次(?=长|间|训|跑|比|力|骑)'
/** 周四四组 names Thursday and four sets. */
const COUNTED = new RegExp(`(?<!周)[零一二两三四五六七八九十百千]+(?=个?(?:${UNITS}))`, 'g')

/** 42 in 四十二, 105 in 一百零五, 150 in 一百五; what is no number stays. */
export function counted(text: string): string {
  // 破三一公里要跑多少, 两三公里
  if (/^[一两半]$|[一二两三四五六七八九]{2}/.test(text)) return text
  let sum = 0
  let digit = 0
  /** What a last digit counts */
  let unit = 1
  for (const sign of text.replaceAll('两', '二')) {
    const place = DIGITS.indexOf(sign)
    if (place >= 0) {
      if (!place) unit = 1
      digit = place
    } else {
      sum += (digit || 1) * PLACES[sign]!
      unit = PLACES[sign]! / 10
      digit = 0
    }
  }
  return String(sum + digit * unit)
}

const DAY = '[一二三四五六日天]'
/** 下周二和下周三 in 下周二和三, 周一周三周五 in 周一三五; 一周三天 and 每周四天 name no Sunday. */
const DAYS_OF_WEEK = new RegExp(
  String.raw`((?:上+|这|本|下+)一?个?)?(?<!(?<![周下上])一)周(?!(?<=每周)[二三四五六]天)(${DAY})((?:[和、,，到至跟与\s]*周?${DAY}(?![百千十公个点组次节堂乘×x*K米分小里起直样般定天人]))+)`,
  'g',
)
const eachDay = (_: string, week: string | undefined, first: string, others: string) =>
  `${week ?? ''}周${first}${others.replaceAll(new RegExp(`周?(${DAY})`, 'g'), `${week ?? ''}周$1`)}`

/** 长跑改周六 says where it goes, 改周六的课 which it is. */
const GOES_TO_DAY = /(?<=[改换挪移调])(?=(上|下|这)?个?(周[一二三四五六日天]|明天|后天|今天)(?!的|那|课))/g

/** 长距离下周末再跑 and 周四补 say where it goes too. */
const LATER = new RegExp(
  `((?:下+个?)?周${DAY.replace(']', '末]')}|明天|后天)(再(?=[跑练上](?!一|个))|补(?![给水充]))`,
  'g',
)

/** 加个 30 公里 */
const BEFORE_UNIT = /(?<=\d)\s+(?=公里|分|秒|组|米|小时|成|点)|(?<=[早晚]上|[上中下]午)\s+(?=\d+\s*点)/g

/** 挪到 2 号 */
const WITHIN_DATE = /(?<=\d)\s+(?=[号日月](?!\s*\d{3}))|(?<=[到在月])\s+(?=\d+\s*[号日月])/g

/** 九月一号 */
const FIRST_OF_MONTH = /(?<=[\d一二三四五六七八九十]月)一(?=[号日])/g

/** 二零二四年, 二五年; 一二年 and 二三年 count some years. */
const SPELLED_YEAR =
  /二[零〇][一二][零〇一二三四五六七八九]|(?<![零〇一二三四五六七八九十\d])(一[四五六七八九]|二[零〇一二四五六])(?=年(?!前|级|多|半))/g
const digits = (year: string) => [...year.replaceAll('〇', '零')].map((sign) => DIGITS.indexOf(sign)).join('')

/** 一月三次 is each month. */
const JANUARY = /元月|(?<!十)一月(?=份|跑过|[一二三四五六七八九十\d]{1,3}号)/g

/** 三四五 in 下周搬家，三四五都没戏 */
const BARE_DAYS =
  /(?<=下+个?周(?![一二三四五六日天末])[^，。]{0,8}[\s，,])[一二三四五六日]{2,5}(?=[都全也不没要有可能])/g

/** 加一个周四的游泳 speaks of Thursday, no week. */
const ONE_OF_DAY = /(?<=[加排来])一[个节次堂](?=(下+个?)?周[一二三四五六日天])/g
/** 周四飞成都，周六回 */
const RETURNS = /(周[一二三四五六日天]|\d号)回(?=[\s，,。]|$)/g

/** 1 月 26 到 28 号 */
const FIRST_OF_DATES = /(?<![\d.:：])([12]?\d|3[01])(?=\s*[到至~—-]\s*([12]?\d|3[01])[号日])/g

const MENDED = /^(.{2,}?)[\s，,]+(?:不对|(?:说|打)错了)[\s，,]+(?:应该)?是?(\S.*)$/u

/** 哪次跑得最爽 不对 最快: what is put right begins like what was wrong, and stands in its place. */
function asPutRight(text: string): string {
  const [, said = '', meant = ''] = MENDED.exec(text) ?? []
  const at = /^\d/.test(meant) ? said.search(/\d+(?=\D*$)/) : said.lastIndexOf(meant[0] ?? ' ')
  if (at <= 0) return text
  const isWhole = meant.length >= said.length - at
  return said.slice(0, at) + meant + (isWhole ? '' : said.slice(at + meant.length))
}

export function plain(question: string): string {
  let text = asPutRight(question)
    .replaceAll(/(?<=\d)\s*km?(?![a-z])/gi, '公里')
    .replaceAll(/(?<![一两二三四五六七八九十])千米/g, '公里')
  for (const [others, word] of SPELLINGS) text = text.replaceAll(others, word)
  text = text.replaceAll('明后天', '明天和后天').replaceAll('今明两天', '今天和明天')
  // Nor does 几个周一步没跑.
  text = text.replaceAll(/(?<=几|多少)个?周一步/g, '周一次')
  text = text.replaceAll(/(?<=周)一共/g, '总共').replaceAll(/来着(?=[？?]?$)/g, '')
  text = text
    .replaceAll(BEFORE_UNIT, '')
    .replaceAll(WITHIN_DATE, '')
    .replaceAll(LATER, (_, day: string, how: string) => `${how === '补' ? '补' : '挪'}到${day}`)
    .replaceAll(GOES_TO_DAY, '到')
    .replaceAll(JANUARY, '1月')
    .replaceAll(FIRST_OF_MONTH, '1')
    .replaceAll(SPELLED_YEAR, digits)
  return text
    .replaceAll(COUNTED, counted)
    .replaceAll(FIRST_OF_DATES, '$1号')
    .replaceAll(ONE_OF_DAY, '')
    .replaceAll(RETURNS, '$1回来')
    .replaceAll(BARE_DAYS, (days) => [...days].map((day) => `周${day}`).join(''))
    .replaceAll(DAYS_OF_WEEK, eachDay)
}
