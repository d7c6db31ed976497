import { mondayOf, shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { lengthOf, periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { plain } from './plain.ts'
import {
  AFTER,
  ALL_RUNS,
  MEANS_LAST,
  BEFORE,
  distanceIn,
  figureIn,
  isKnownWording,
  isLikely,
  isStatement,
  partsIn,
  RANK,
  askedNext,
  turnsMeant,
  wordsLeft,
  type FigureAsked,
  type Turn,
} from './figure.ts'
import { BACK_THEN, besideIt, OPENING } from './follow-up.ts'

/** A figure that goes on from another: what was asked stays, but for the parts that the new words name. */

/** They tell of one run or one time, and what follows is about that one. */
const OF_ONE = new Set<Turn>([
  'most',
  'last',
  'first',
  'best',
  'race',
  'faster',
  'former',
  'top',
  'did',
  'what',
  'when',
  'streak',
  'splits',
])
/** Of one run: what it was like */
const OF_RUN = new Set<Turn>([
  'sum',
  'splits',
  'route',
  'clock',
  'weather',
  'mates',
  'what',
  'when',
  'judge',
  'race',
  'why',
])

/** With another time it is that time's figure that is wanted. */
const PASSING = new Set<Turn>(['compare', 'reach', 'why', 'when'])

const timesIn = (told: string, today: DateKey): Period[] =>
  periodsIn(told.replaceAll(/(?<=\d) (?=\p{Script=Han})|(?<=\p{Script=Han}) (?=\d)/gu, ''), today).filter(
    ({ from }) => from <= today,
  )

/** The day or the time that the last answer was about */
function timeTold(answer: string, today: DateKey): Period | undefined {
  const [first = '', ...rest] = answer.split('\n')
  // 前半程 4:09，后半程 4:17。说的是 12 月 13 日的环湖半马
  const run = /\d ?月|[昨今前]天|周[一二三四五六日]/.test(first)
    ? first
    : (rest.find((one) => one.startsWith('说的是')) ?? first)
  const told = timesIn(run, today)
  return told.find(({ of }) => of === 'day') ?? told[0]
}

/** The days that it tells of, in the first line that names any of these */
export function daysTold(answer: string, today: DateKey, isMeant: (day: DateKey) => boolean): DateKey[] {
  for (const line of answer.split('\n')) {
    const days = timesIn(line, today).flatMap(({ from, of }) => (of === 'day' && isMeant(from) ? from : []))
    if (days.length) return days
  }
  return []
}

/** 那上周呢, 心率呢, 碳板呢: it can't stand alone. */
export const isOnlyPart = (text: string, today: DateKey): boolean =>
  !wordsLeft(withoutPeriods(text.replace(OPENING, ''), today)) ||
  isKnownWording(withoutPeriods(text.replace(OPENING, ''), today)) ||
  /^.{1,5}呢[？?]*$/.test(text.replace(OPENING, ''))

/** 不是 我问的是 19 号 */
const CORRECTS = /^(不是|不对|错了)[，,\s]*(?=我[问说]的)|我[问说]的是?/g

export interface FigureBefore {
  asked: FigureAsked
  /** What was asked before one run of it was singled out */
  whole: FigureAsked
  /** The time that was talked of before this one */
  former: Period | null
  /** What was answered to it */
  answer: string
}

/** What the new words say, and what stood before them */
interface Talk {
  /** Without its times */
  text: string
  /** What it wants done, where it says so */
  turn: Turn | null
  /** Nothing but that, a time or a measure */
  isBare: boolean
  parts: Partial<FigureAsked>
  periods: Period[]
  /** The figure that it goes on from; for another time the whole, not the one run singled out of it */
  before: FigureAsked
  whole: FigureAsked
  /** The time that was talked of last, and the one before that */
  time: Period | undefined
  former: Period | null
  /** The day or the time that the answer named */
  told: Period | undefined
  today: DateKey
}

const EVER: Period = { from: '2000-01-01', to: '2999-12-31', name: 'PB', of: 'days' }
const days = (from: DateKey, to: DateKey, name: string): Period => ({ from, to, name, of: 'days' })

/** 再上一场呢, 再前一次, 前面那趟呢: not the day or the week before, but the run */
const isOfOneBefore = (text: string) =>
  /^(再往?[上前]面?那?|前面?那?)一?[场次回个趟](?!周|月)|^再?往前(?!.*[天周月年])|^上一[场次个](呢|$)/.test(
    text,
  ) && !/比|快|慢|[高低多少]/.test(text)

/** 再上一场呢, 之后歇了几天: on one side of what was told */
function besideTold({ text, turn, parts, whole, told, today }: Talk): FigureAsked | null {
  if (!told) return null
  const after = [days(shiftDateKey(told.to, 1), today, AFTER)]
  if (turn === 'rest' && /后|完/.test(text)) return { ...ALL_RUNS, turn, periods: after, text }
  // 那次之后还跑过半马没
  if (turn && told.to < today && /^([那这][次场回天]?(以|之)?后|(以|之)后|后来)(?!呢|$)/.test(text))
    return { ...ALL_RUNS, sport: whole.sport, ...parts, turn, periods: after, text }
  if (!isOfOneBefore(text)) return null
  const periods = [days('2000-01-01', shiftDateKey(told.from, -1), BEFORE)]
  const isRace = whole.kind === 'race' || whole.turn === 'race'
  return { ...whole, ...parts, turn: isRace ? 'race' : 'last', periods, text: '上一次' }
}

const HAS_ORDER = new Set<Turn>(['top', 'most', 'best', 'race', 'faster'])

/** 第二多呢: the next of the same order */
function nextInOrder({ parts, periods, before, whole }: Talk): FigureAsked | null {
  const asked = HAS_ORDER.has(before.turn) ? before : whole
  if (!parts.rank || periods.length || !HAS_ORDER.has(asked.turn)) return null
  const turn = asked.turn === 'race' && asked.km ? 'best' : asked.turn
  return { ...asked, turn, rank: parts.rank, text: asked.text.replace(RANK, '最') }
}

/** 哪个多, 加起来, 比这周多多少, 快了没: two times, or two runs, beside one another */
function bothMeant(talk: Talk): FigureAsked | null {
  const { text, turn, parts, periods, before, whole, time, former, told } = talk
  // 比第一公里快不 after the last kilometre
  if (before.turn === 'splits' && !periods.length && /比第.{1,2}公里/.test(text))
    return { ...before, text: `${before.text} ${text}` }
  // 差几秒 after the bests of two years
  if (before.turn === 'best' && before.periods.length === 2 && !periods.length && text.startsWith('差'))
    return { ...before, text }
  // 掉速了没 of a session's repetitions
  if (before.turn === 'sets' && !periods.length && /掉|崩|垮/.test(text)) return { ...before, text }
  // 比 11 月的远吗 after the longest run of December
  if (before.turn === 'most' && time && periods.length === 1 && /比(?!赛)/.test(text))
    return { ...before, turn: 'compare', periods: [time, ...periods], text: `${text} ${before.text}` }
  // 那算上今天 after two days together
  if (before.periods.length > 1 && before.turn === 'sum' && periods.length === 1 && /算上|加上/.test(text))
    return { ...before, periods: [...before.periods, ...periods], text: '加起来' }
  // 是不是练少了 after two weeks beside one another: the later one
  if (before.turn === 'compare' && turn === 'judge' && before.periods.length === 2 && !periods.length) {
    const [later] = [...before.periods].sort((a, b) => b.from.localeCompare(a.from))
    return { ...before, ...parts, turn, periods: [later!], text }
  }
  // 什么时候 after the longest time without a run
  if (before.turn === 'rest' && (turn === 'when' || /从?哪天(开始|起)/.test(text)))
    return { ...before, text: `什么时候 ${before.text}` }
  // 为啥断的
  if (before.turn === 'rest' && turn === 'why' && told) return { ...before, periods: [told], text }
  // 晚上跑的快点不 after when one runs
  if (before.turn === 'clock' && !periods.length && (parts.measure === 'pace' || parts.measure === 'heart'))
    return { ...before, ...parts, text }
  // 这两天加起来, the two that were just talked of
  if (
    former &&
    time &&
    former.of === time.of &&
    /[这两2]+[天周月年次].*(加|合|总|一共)/.test(`${periods[0]?.name ?? ''}${text}`)
  )
    return { ...before, turn: 'sum', isMain: false, periods: [former, time], text: '加起来' }
  const both =
    periods.length === 1 && time
      ? [time, ...periods]
      : !periods.length && former && time
        ? [former, time]
        : null
  if (both && !periods.length && /加起来|合计|总共|一共/.test(text))
    return { ...before, turn: 'sum', periods: both, text }
  // 2022 怎么那么少 after each year's kilometres is of that year alone.
  const isOfLike = both?.[0] !== undefined && both[0].of === periods[0]?.of
  if (turn === 'why' && both && periods.length)
    return { ...before, turn, periods: isOfLike ? both : periods, text }
  if (turn === 'why' && before.turn === 'top' && told) return { ...before, turn, periods: [told], text }
  // 少了几次 after two months' counts
  if (before.turn === 'count' && former && time && !periods.length && /^[多少]了?[跑练]?了?几/.test(text))
    return { ...before, turn: 'compare', periods: [former, time], text }
  // 那还差多少 after how often round the earth
  if (!periods.length && (turn === 'compare' || turn === 'reach') && /地球|赤道|月球/.test(before.text))
    return { ...before, turn: 'reach', text: `${text} ${before.text}` }
  // 快多少 after two seasons beside one another
  if (before.turn === 'compare' && !periods.length && /^[快慢多少高低]了?多少/.test(text))
    return { ...before, text }
  // 百分之几 after how much more
  if (before.turn === 'compare' && !periods.length && /百分|几成/.test(text))
    return { ...before, text: `${text} ${before.text}` }
  // 多几次 after kilometres
  if (before.turn === 'compare' && turn === 'count' && !periods.length) return { ...before, text }
  // 比 9 号那次 800 稳吗: two sessions of repetitions
  if (before.turn === 'sets' && periods.length === 1 && /比|[跟和与]/.test(text))
    return { ...before, periods: [...before.periods, ...periods], text }
  // 比上次快吗 after one of them
  if (before.turn === 'sets' && turn === 'former' && told) return { ...before, periods: [told], text }
  // 差多少 after 还没进过 40 分钟, 第一个是哪年 after 几个破三
  if (before.turn === 'best' && before.seconds && !periods.length && !parts.km && turn && OF_LIMIT.has(turn))
    return { ...before, text }
  // 差多少 to a round number
  if (before.turn === 'reach' && !periods.length && (turn === 'compare' || turn === 'reach'))
    return { ...before, text: `${text} ${before.text}` }
  // 跟前一年那场比呢 after a race's splits
  if (
    before.kind === 'race' &&
    told?.of === 'day' &&
    /那[场次]|上一?[场次]|前一?[场次]/.test(text) &&
    /比(?!赛)/.test(text)
  )
    return { ...whole, turn: 'race', periods: [told], km: whole.km, text: `比${text}` }
  // 好在哪 of two runs
  if (before.turn === 'faster' && !periods.length && /^[好快强赢]在?哪/.test(text))
    return { ...before, text: '心率' }
  // 差几分钟 of two runs
  if (before.turn === 'faster' && !periods.length && (turn === 'faster' || turn === 'compare'))
    return { ...before, text: `${text} ${before.text}` }
  // 快了没 after two months' paces
  if (both && !periods.length && turn === 'progress' && before.measure !== 'km')
    return { ...before, turn: 'compare', periods: both, text }
  // 差了多少 after two years' kilometres
  if (both && !periods.length && turn === 'faster' && before.measure === 'km' && AMOUNTS.has(before.turn))
    return { ...before, turn: 'compare', periods: both, text }
  const isCompared =
    turn !== 'judge' && (turn === 'compare' || turn === 'former' || /^[跟和与比]|比(?!赛)|相比/.test(text))
  // 哪年快 after two years' races
  if (before.turn === 'race' && both && !periods.length && (turn === 'faster' || turn === 'compare'))
    return { ...before, turn: 'faster', periods: both, text: `${text} ${before.text}` }
  // 比 PB 差多少 after a race
  if (
    (before.kind === 'race' || before.turn === 'race') &&
    told?.of === 'day' &&
    /pb|最好成绩|个人纪录/i.test(text)
  )
    return { ...whole, turn: 'race', periods: [told], text: `比${text}` }
  if (before.turn === 'race' && (turn === 'compare' || turn === 'former'))
    return { ...before, periods: time ? [time] : [], text: `比${text}` }
  // 比去年最好的快多少 after a best of all times
  const [other] = periods
  if (before.turn === 'best' && before.km && other && /比(?!赛)|差/.test(text))
    return { ...before, turn: 'best', periods: [time ?? EVER, other], text }
  if (before.turn === 'best' && (turn === 'faster' || turn === 'compare'))
    return both && !periods.length
      ? { ...before, periods: both, text }
      : { ...before, turn: 'progress', periods: [], text }
  if (turn === 'former' && told?.of === 'day')
    return {
      ...whole,
      ...parts,
      turn,
      measure: parts.measure ?? before.measure,
      periods: [told],
      isAll: false,
      last: null,
      text,
    }
  // 差多少 of two years' races
  if (isCompared && both && (before.kind === 'race' || before.kind === 'trail') && before.turn !== 'count')
    return { ...before, turn: 'faster', periods: both, text: `${text} ${before.text}` }
  return isCompared && both ? { ...before, ...parts, turn: 'compare', periods: both, text } : null
}

/** 那年, 那周, 那会儿一周跑多少: the time around what was told */
function timeAround(text: string, told: Period): Period {
  const year = told.from.slice(0, 4)
  if (text.includes('那年'))
    return { from: `${year}-01-01`, to: `${year}-12-31`, name: `${year}年`, of: 'year' }
  if (told.of !== 'day') return told
  const monday = mondayOf(told.from)
  if (/那一?个?周(?!末)/.test(text))
    return { from: monday, to: shiftDateKey(monday, 6), name: '那一周', of: 'week' }
  return /那(个月|阵|段|会|时候)|一周|一个月|每[周月天]/.test(text)
    ? days(shiftDateKey(told.from, -27), told.from, `${told.name}以前的四周`)
    : told
}

/** 当时配速多少, 哪天, 心率呢: of the one that was just told */
function ofThatOne({ text, turn, parts, periods, before, whole, time, told }: Talk): FigureAsked | null {
  // 哪些 after a number of bests asks for all of them.
  const isOfAllTold = turn === 'what' && (before.kind === 'race' || before.turn === 'best')
  if (!told || periods.length || isOfAllTold) return null
  // 跑步几年了 is about all of them.
  const isOfAll = before.turn === 'first' && !before.kind && !before.km && !/第一次|首次/.test(before.text)
  const isOfOne =
    (OF_ONE.has(before.turn) && !isOfAll) ||
    before.isThis ||
    before.isMain ||
    (!time && MEANS_LAST.test(before.text))
  const isOther = parts.km || parts.sport || parts.kind
  // 最慢那一公里多少
  const isOfPart = before.turn === 'splits' && /公里|半程?|后面|前面|开头/.test(text)
  if (isOfOne && (isOfPart || /[那哪]一?公里/.test(text)))
    return { ...ALL_RUNS, turn: 'splits', periods: [told], isMain: true, text }
  // 跑了几次 after the month with the most
  const isOfTop = before.turn === 'top' && told.of !== 'day' && (turn === 'count' || turn === 'rest')
  const isSame = isOfOne && !isOther && (turn ? OF_RUN.has(turn) || isOfTop : parts.measure)
  if (!isSame && !BACK_THEN.test(text) && (turn === 'last' || !/那[场次天趟]|^那一?个?[周月年]/.test(text)))
    return null
  const period = turn === 'when' ? told : timeAround(text, told)
  return {
    ...ALL_RUNS,
    sport: before.sport,
    // 最快那场多少 after 去年跑了几场全马
    ...(turn === 'race' && period.of !== 'day' && { km: before.km }),
    ...parts,
    turn: turn ?? 'sum',
    measure: parts.measure ?? (turn === 'judge' || turn === 'when' ? before.measure : 'km'),
    periods: [period],
    isMain: period.of === 'day',
    // 正常吗 after the highest that the heart ever went
    text: turn === 'judge' && whole.turn === 'most' ? `${text} ${whole.text}` : text,
  }
}

/** 降了多少 after 膝盖疼以后跑量降了没 is of the same days, which only those words name. */
const SPAN =
  /(膝盖?|腿|脚|伤|疼|停跑|停练|备赛|比赛|半马|全马|马拉松|赛|入坑|刚开始).{0,5}(以来|[以之]后|后|[以之]前|前|到现在|那会儿?|这段)/
const withSpan = (text: string, before: FigureAsked): string => {
  const [span = ''] = before.periods.length || SPAN.test(text) ? [] : (SPAN.exec(before.text) ?? [])
  return span ? `${span}${text}` : text
}

/** Of a time, and of no single run */
const AMOUNTS = new Set<Turn>(['sum', 'count', 'each', 'compare', 'top'])

const OF_LIMIT = new Set<Turn>(['first', 'last', 'when', 'compare', 'faster', 'count', 'race'])

const KEEPS_MEASURE = new Set<Turn>(['judge', 'compare', 'why', 'each'])

/** 10 公里呢 after 5 公里 PB 多少 asks no more for 5 km. */
const keptOf = (text: string, { km }: Partial<FigureAsked>) =>
  km ? text.replaceAll(/(?<![前后上下])半马|全马|马拉松|\d+(\.\d+)?公里|\d{3,5}米/g, '') : text

/** The same, but for the parts that are named */
function changed({ text, turn, isBare, parts, periods, before, time, today }: Talk): FigureAsked {
  // 现在呢 after the first marathon
  if (isBare && text.startsWith('现在') && (before.kind === 'race' || before.turn === 'race'))
    return { ...before, ...parts, turn: 'race', periods: [], isLeast: false, text: '最近一次' }
  if (isBare && text.startsWith('现在') && before.turn === 'first' && before.km)
    return { ...before, ...parts, turn: 'last', periods: [], text: '最近一次多少' }
  if (isBare && text.startsWith('现在'))
    return { ...before, ...parts, periods: [days(shiftDateKey(today, -27), today, '最近四周')], text }
  // 哪些 after a number of races or bests
  if (turn === 'what' && (before.kind === 'race' || before.turn === 'best'))
    return { ...before, turn: before.turn === 'best' ? 'best' : 'race', isAll: true, text }
  // 平均配速呢 after the last five long runs
  if (
    before.turn === 'what' &&
    !periods.length &&
    parts.measure &&
    parts.measure !== 'km' &&
    (!turn || turn === 'sum' || turn === 'each')
  )
    return { ...before, ...parts, turn: 'each', isAll: false, last: before.last, text }
  // 哪次最长 of the last ten
  if (before.turn === 'what' && (turn === 'most' || /哪.{0,2}最/.test(text)) && !periods.length)
    return { ...before, ...parts, turn: 'most', isAll: false, text }
  // 哪年少 after each year's kilometres
  if (before.turn === 'each' && before.unit && /哪.{0,2}[年月周]/.test(text))
    return { ...before, ...parts, turn: 'top', isLeast: /少|低/.test(text), isAll: false, text }
  // 分别多少公里 after how often
  if (before.turn === 'count' && /分别|各/.test(text)) return { ...before, turn: 'what', text }
  // 最慢呢 of a session's repetitions
  if (before.turn === 'sets' && /最[快慢]/.test(text)) return { ...before, text: `${text} ${before.text}` }
  // 上个月到了没: the same round number
  if (turn === 'reach' && before.turn === 'reach' && periods.length)
    return { ...before, periods, text: `${text} ${before.text}` }

  // 上次是哪天 after a day without a run, and 平时呢, leave the time.
  const isOfDay = !time || time.from === time.to
  const isOfAnyTime =
    (isOfDay && (turn === 'last' || turn === 'first')) ||
    (turn === 'each' && /正常|平时|平常|一般/.test(text))
  // 10 公里呢 after some day's run is no run of that day.
  const isOfDistance = parts.km && !turn && (before.isMain || before.turn === 'sum')
  // 受伤之前一个月大概多少 names its own time.
  const isFree = periods.length > 0 || SPAN.test(text) || isOfAnyTime || (isOfDistance && before.isMain)
  // 平均一年呢 after all that was ever run
  const isOfEver = turn === 'each' && !periods.length && !before.periods.length && before.turn === 'sum'
  const own =
    turn ?? (isOfDistance ? 'best' : periods.length && PASSING.has(before.turn) ? 'sum' : before.turn)
  return {
    ...before,
    // 那半马呢 after a best over 10 km is a best, too, and no longer over 10 km.
    ...(((parts.kind && parts.kind !== before.kind) || parts.sport) && {
      km: null,
      kind: null,
      sport: ALL_RUNS.sport,
    }),
    ...(turn && { isAll: false, isLeast: false, last: null, seconds: null }),
    ...parts,
    // 上周一共呢 after what a run burnt
    measure:
      parts.measure ??
      (turn &&
      !KEEPS_MEASURE.has(turn) &&
      !(turn === 'sum' && text.endsWith('呢')) &&
      !(turn === 'most' && /最[高低]/.test(text))
        ? 'km'
        : before.measure),
    turn: own,
    periods: isFree ? periods : before.periods,
    isMain: before.isMain && !isFree && !parts.km && !parts.kind && !parts.sport,
    isThis: false,
    isJudged: parts.isJudged ?? false,
    // 飘了多少 after 最近一次长跑
    text:
      !isBare && turn === before.turn && !isFree && MEANS_LAST.test(before.text)
        ? `${text} 最近一次`
        : isOfEver
          ? `有记录以来${text}`
          : isBare && !/平均/.test(text)
            ? `${text} ${keptOf(before.text, parts)}`
            : text,
  }
}

/** 周六呢 after 上周 is that week's. */
function inWeekOf(time: Period | undefined, day: Period, question: string): Period {
  const isOfWeek = time && time.from !== time.to && mondayOf(time.from) === mondayOf(time.to)
  if (!isOfWeek || day.of !== 'day' || !/^(那|那么)?周[一二三四五六日天]/.test(question)) return day
  const from = shiftDateKey(mondayOf(time.from), weekdayIndex(day.from))
  return { ...day, from, to: from, name: `${time.name}${weekdayName(from)}` }
}

/** 前面十天呢 after 最近十天: the same length before it */
function furtherBack(time: Period | undefined, named: Period): Period {
  if (!time || named.from !== time.from || named.to !== time.to || !named.name.startsWith('前')) return named
  const to = shiftDateKey(time.from, -1)
  return { ...named, from: shiftDateKey(to, 1 - lengthOf(time)), to, name: `再${named.name}` }
}

/** 今年呢 after 去年这会儿 is this month. */
function asFar(time: Period | undefined, named: Period): Period {
  if (named.of !== 'year' || time?.of !== 'month' || !/这个?时候|这会儿?|年这个?月/.test(time.name))
    return named
  const from = named.from.slice(0, 4) + time.from.slice(4)
  return { from, to: named.from.slice(0, 4) + time.to.slice(4), name: `${named.name}这会儿`, of: 'month' }
}

/** 30 天呢 after 过去 7 天 */
const lengthAsBefore = (question: string, time: Period | undefined) =>
  time?.of === 'days' && /^(最近|过去|近)/.test(time.name)
    ? question.replace(/^(\d+|[一两二三四五六七八九十半]{1,2})个?(天|周|月|年)(?=呢|$)/, '最近$&')
    : question

/** 6 月呢 after 2024 年 5 月 */
function ofSameYear(time: Period | undefined, named: Period, today: DateKey): Period {
  if (time?.of !== 'month' || named.of !== 'month' || !/^\d+月份?$/.test(named.name)) return named
  const year = time.from.slice(0, 4)
  const from = year + named.from.slice(4)
  if (!/\d{4}年|[去前]年/.test(time.name) || from > today) return named
  return { from, to: year + named.to.slice(4), name: `${year}年${named.name}`, of: 'month' }
}

/** They ask for others than the one run that was singled out. */
const OF_MANY = new Set<Turn>(['last', 'first', 'most', 'each', 'count', 'top'])

const ONE_RESULT = new Set<Turn>(['best', 'race', 'most', 'first'])
const OTHER_GOAL =
  /^(\d{2,}|[一两二三四五六七八九]?[千百万][一二三四五六七八九]?)(公里)?(呢|[够行]吗|有戏[吗没])?[？?]*$/

/** Of what is meant by a few words beside a time or a distance */
const UNSURE = 0.4

/** Null where it asks for something else */
export function figureGoingOn(
  given: string,
  { asked: last, whole, former, answer }: FigureBefore,
  today: DateKey,
): FigureAsked | null {
  const [time] = last.periods
  const said = lengthAsBefore(askedNext(given.replaceAll(CORRECTS, ''), today).replace(OPENING, ''), time)
  const question =
    isOfOneBefore(said) || /[赛马伤疼停][之以]?前/.test(said) ? said : besideIt(said, time, today)
  const found = figureIn(question, today)
  if (!found) return null
  const read = {
    ...found,
    periods: found.periods.map((one) =>
      ofSameYear(time, asFar(time, furtherBack(time, inWeekOf(time, one, question))), today),
    ),
  }
  const text = withoutPeriods(question, today)
  const isBare = !wordsLeft(text)
  // 为啥 after a best race: no week explains that.
  if (
    ONE_RESULT.has(last.turn) &&
    !last.isLeast &&
    !read.periods.length &&
    /^[那这]?(是|又)?为什么|怎么会/.test(text)
  )
    return null
  // 按这个配速全马多少 is a sum.
  if (/[按照]这个(配速|速度)/.test(text)) return null
  // 那年受过伤没 is no question of runs.
  if (/受过?伤|伤过/.test(text) && !/[跑练]/.test(text) && !SPAN.test(text)) return null
  // 越跑越慢了吗 after a session's repetitions
  if (last.turn === 'sets' && !read.periods.length && /越跑越/.test(text)) return { ...last, text }
  // 那三千呢 after 够两千了吗
  if (last.turn === 'reach' && !read.periods.length && OTHER_GOAL.test(text)) return { ...last, text }
  const meant = turnsMeant(text.replace(BACK_THEN, ''))
  const likeliest = meant.find(({ of }) => isLikely(of, text)) ?? meant[0]
  const isOfNone = likeliest!.of === 'none' || isStatement(question, today)
  if (!isBare && !isOfOneBefore(text) && isOfNone) return null
  // 最近那次配速多少 after how often
  const isLast =
    /^最[近后]一?[个次场回]/.test(text) || (likeliest!.of === 'sum' && /最[近后]|上一?次/.test(text))
  const isOfWhole = /^那一?个?[周月年](呢|$)/.test(text)
  const told = timeTold(answer, today) ?? (last.isMain ? time : undefined)
  // 心率最高多少 after one day's run
  const isPeak = likeliest!.of === 'most' && /心率|心跳/.test(text) && told?.of === 'day'
  // 有没有超过 20 公里的
  const isOfLong = likeliest!.of === 'compare' && /(超过|过了?)\d+公里|\d+公里以上/.test(text)
  // 几次 after 有没有跑过 40 公里
  const isOfTimes = last.turn === 'did' && /(几|多少)[次回趟]/.test(text)
  const isOfSets = likeliest!.of === 'each' && /多少秒/.test(text)
  const named = partsIn(question, today)
  // 那天跑步了没 after a ride
  const parts = last.sport !== 'RUN' && /跑步/.test(text) ? { ...named, sport: 'RUN' as const } : named
  // 只算下半年呢: what is hardly any wish of its own leaves the wish as it was.
  const isPassing = likeliest!.likelihood < UNSURE && (read.periods.length > 0 || parts.km !== undefined)
  const isOfTwo = read.periods.length > 1 && !isBare
  const isWhere = /^都?是?在?哪里(跑的)?$/.test(text)
  const turn = isPassing
    ? null
    : isOfLong
      ? 'did'
      : isOfSets
        ? 'sets'
        : isOfTimes
          ? 'count'
          : isOfWhole || isPeak
            ? 'sum'
            : isWhere
              ? 'route'
              : isOfTwo
                ? found.turn
                : isBare
                  ? null
                  : isLast
                    ? 'last'
                    : (likeliest!.of as Turn)
  const isOfMany = read.periods.length > 0 || (turn !== null && OF_MANY.has(turn))
  const talk: Talk = {
    text,
    turn,
    isBare: isBare || isPassing,
    parts,
    periods: read.periods,
    before: last.isMain && isOfMany ? whole : last,
    whole,
    time,
    former,
    told,
    today,
  }
  const next = nextInOrder(talk) ?? besideTold(talk) ?? bothMeant(talk) ?? ofThatOne(talk) ?? changed(talk)
  // 休了几天 after 跑了几天
  if (next.turn === 'rest' && last.turn === 'count' && /跑/.test(last.text) && !/练/.test(text))
    return { ...next, text: `没跑 ${next.text}` }
  return next.periods.length ? next : { ...next, text: withSpan(next.text, last) }
}

/** 半马 1:28:53 in what was told of a best time or a race, to which 算什么水平 may belong */
export function resultTold(answer: string): string | null {
  const [first = ''] = plain(answer).split('\n')
  const [clock = ''] = /\d:\d\d:\d\d|\d\d:\d\d/.exec(first) ?? []
  // What follows the time is where it was run.
  const km = distanceIn(first.split(clock || '\n')[0]!)
  const name = km === null ? null : km > 42 && km < 43 ? '全马' : km > 21 && km < 22 ? '半马' : `${km}公里`
  return clock && name ? `${name} ${clock}` : null
}
