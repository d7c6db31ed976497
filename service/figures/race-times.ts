import { timeNamed } from './question.ts'
import { numberIn } from './words.ts'

/** Races and times in a question as runners write them: 半马 133, 10 公里 45 分, 破三 */

interface RaceTime {
  /** Null where only a time is named */
  km: number | null
  seconds: number | null
  /** It is the result of a race that was run. */
  isResult: boolean
  isHoped: boolean
}

const HALF = 21.0975
const MARATHON = 42.195
const SURELY_MARATHON = 2.5 * 3600

/** 前 10 公里 and 前半程 are parts of one. */
const RACES =
  /(?<![\d.前头后每第]|[前头后每第]\s|(?<!\d\d)[\d.]\s)(5|10|五|十)\s*公里(?!\s*(?:处|几分|过|(?:应)?该(?!跑)))|(?<![过前后上下])半马(?!几[点分]过|应该|处|点)|全马|马拉松|(?<!(?:半马|全马|马拉松|公里)\D{0,4})破\s*(?:[2-5](?![\d十:：])|[二三四五](?!十))/g
const kmOf = (name: string, km: string | undefined) =>
  km ? numberIn(km) : name.startsWith('半') ? HALF : MARATHON

/** 3 小时 9 分 配速多少 names a time before it. */
const PACE = /(?<!小时\s*\d?)\d\s*[:：分]\s*(半|\d\d)?\s*的?配速|配速\D{0,4}\d\s*[:：分]?\s*(半|\d\d)?/g
const UNITS = '公里|千米|米|斤|公斤|块|元|天|次|组|号|日|月|年|个|度|岁|周|点|秒|%'
/** 305 for 3:05 */
const HOURS = new RegExp(`(?<![\\d.:：月])([1-5])([0-5]\\d)(?![\\d.:：]|\\s*(${UNITS}))`)
/** 45, 42 分, 五十分 */
const MINUTES = new RegExp(`(?<![\\d.:：月])(\\d\\d)(?![\\d.:：]|\\s*(${UNITS}))`)
const MINUTES_SPELLED = /([二三四五六])十([一二三四五六七八九])?(?!公里|岁|天|号)/

/** 5 公里 1910: minutes and seconds, as nobody runs it in hours */
const MINUTES_AND_SECONDS = /((?:5|10)\s*公里\D{0,4})([1-5]\d)([0-5]\d)(?!\d|\s*(?:米|公里|年))/g

/** 1:22:30 */
const clockOf = (minutes: number, seconds: string) =>
  `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}:${seconds}`

const tensIn = (tens = '一', ones?: string) => numberIn(tens) * 10 + (ones ? numberIn(ones) : 0)
/** 3 小时 15 in 3 小时十五, 3 小时 8 in 3 小时零八, 1:22:30 in 1 小时 22 分半 */
const withMinutes = (text: string) =>
  text
    .replaceAll(MINUTES_AND_SECONDS, '$1$2分$3')
    .replaceAll(
      /([1-6一二两三四五六])\s*个半(?:小时|钟头)/g,
      (_, hours: string) => `${numberIn(hours)}小时30分`,
    )
    .replaceAll(/(?<=小时)([二三四五])?十([一二三四五六七八九])?/g, (_, tens?: string, ones?: string) =>
      String(tensIn(tens, ones)),
    )
    .replaceAll(
      /(?<=小时)(?:[零过又]([一二三四五六七八九])|([一二三四五六七八九])(?=分))/g,
      (_, ...ones: string[]) => String(numberIn(ones[0] ?? ones[1])),
    )
    .replaceAll(/(?<=小时)[零过](?=\d)/g, '')
    .replaceAll(
      /(?:([1-6一二两三四五六])\s*个?小时\s*(\d{1,2})|(?<!\d)(\d{2,3}))\s*分(?:(半(?![马程]))|(\d\d)秒?)(?!\d|公里)/g,
      (_, hours = '', more = '0', minutes = '0', half = '', seconds = '') =>
        clockOf(numberIn(hours) * 60 + Number(more) + Number(minutes), half ? '30' : seconds),
    )

/** 82 分 */
const OVER_AN_HOUR = /(?<!\d)([6-9]\d|1\d\d)\s*分(?!配)/

const LONGEST_IN_MINUTES = 10

/** 半马破 80, 半马 83 */
const MINUTES_OVER_AN_HOUR =
  /(?:[破进到]|^半马(?:目标|想跑|跑)?)\s*([6-9]\d)(?![\d.:：]|\s*(?:公里|斤|岁|天|次|米))/

function secondsIn(text: string, km: number | null): number | null {
  const ofHalf = km === HALF && MINUTES_OVER_AN_HOUR.exec(text)?.[1]
  if (ofHalf) return Number(ofHalf) * 60
  const named = timeNamed(text)
  if (named) return named
  const [, over] = OVER_AN_HOUR.exec(text) ?? []
  if (over) return Number(over) * 60
  if (km === null || km > LONGEST_IN_MINUTES) {
    const [, hours, minutes] = HOURS.exec(text) ?? []
    return hours ? Number(hours) * 3600 + Number(minutes) * 60 : null
  }
  const [, tens, ones] = MINUTES_SPELLED.exec(text) ?? []
  const minutes = tens ? tensIn(tens, ones) : Number(MINUTES.exec(text)?.[1])
  return minutes ? minutes * 60 : null
}

/** 想 at the end speaks of the next race: 半马跑 129 想全马进 310 */
const HOPES = /能|想(?!\s*$)|[破进]/
const RUN = /跑了|跑过|跑出|刚跑|成绩是|用了|上次|上个|上一?场|去年|以前|pb\D{0,3}\d/i

/** In the order in which they are named */
function raceTimesNamed(question: string): RaceTime[] {
  const text = withMinutes(question.replaceAll(PACE, ''))
  const names = [...text.matchAll(RACES)]
  if (!names.length)
    return [{ km: null, seconds: secondsIn(text, null), isResult: RUN.test(text), isHoped: HOPES.test(text) }]
  return names.map((name, place) => {
    const from = place ? name.index : 0
    const part = text.slice(from, names[place + 1]?.index)
    const km = kmOf(name[0], name[1])
    // 破三还差多少，现在 3 小时 08: what is hoped for stands first.
    const own = part.slice(name.index - from).replace(/^(破.*)(?:现在|目前)\D{0,4}\d.*/, '$1')
    const seconds =
      secondsIn(own.replace(/^(\d+|[五十])\s*公里/, ''), km) ??
      (place ? null : secondsIn(part.slice(0, name.index), km))
    return { km, seconds, isResult: RUN.test(part), isHoped: HOPES.test(part) }
  })
}

/** 3:10 in 把目标从 305 改成 3:10 */
const CHANGED = /.*(?:[改换降调变提][成到为]|下调到|上调到|进步到|提高到|提升到|练到)(.+)$/

/** 破三 after 上个半马跑了 1:33, and null where only a result is told */
export function hopeNamed(question: string): RaceTime | null {
  // 全马目标改成 330 感觉半马练得不错: what follows only says why.
  const [changed] = (CHANGED.exec(question)?.[1] ?? '').split(/(?<=\d)[\s，,。]+(?=[^\d\s小分个公时半])/)
  // 10 公里 41 分能进步到 38 吗: minutes, as they are of that distance
  const [name = ''] = changed && !changed.match(RACES) ? (question.match(RACES) ?? []) : []
  const [wanted] = changed ? raceTimesNamed(`${name}${changed}`).filter(({ seconds }) => seconds) : []
  if (wanted) return { ...wanted, km: wanted.km ?? raceTimesNamed(question)[0]!.km }
  const timed = raceTimesNamed(question).filter(({ seconds }) => seconds)
  const hope = timed.filter(({ isResult }) => !isResult).at(-1) ?? null
  return timed.length === 1 && resultNamed(question)?.over ? null : hope
}

interface Result {
  km: number
  seconds: number
  /** The distance for which the question asks what it is worth */
  over: number | null
  /** The time that is hoped for there */
  wanted?: number
}

/** A result, and the other distance for which the question asks what it is worth */
export function resultNamed(question: string): Result | null {
  const named = raceTimesNamed(question)
  // 第一次半马能跑进两小时吗，我十公里一小时: of two times one is hoped for.
  const timed = named.filter(({ km, seconds }) => km && seconds)
  const hope = timed.find(({ isHoped, isResult }) => isHoped && !isResult)
  const run = timed.find((one) => one !== hope)
  if (hope && run) return { km: run.km!, seconds: run.seconds!, over: hope.km, wanted: hope.seconds! }
  const { km, seconds } = named.find((one) => one.seconds) ?? {}
  // Nobody speaks of a half marathon in three hours without its name.
  const raced = km ?? (seconds && seconds > SURELY_MARATHON ? MARATHON : null)
  if (!raced || !seconds) return null
  const over = named.find((one) => one.km && one.km !== raced && !one.seconds)?.km ?? null
  return { km: raced, seconds, over }
}
