import { parseDurationSeconds } from '../../../src/lib/durations.ts'
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { lengthOf, periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { askedNext, isStatement, wordsLeft } from './asking.ts'
import { AFTER, ALL_RUNS, BEFORE, DAYS_IN, MEANS_LAST, type FigureAsked, type Turn } from './figure-asked.ts'
import { distanceIn, partsIn, RANK } from './figure-parts.ts'
import { besideTime, days, lengthAsBefore, timeAround, timeTold } from './figure-times.ts'
import { isKnownWording, isLikely, OF_WEEKS, turnsMeant } from './figure-wording.ts'
import { figureIn } from './figure.ts'
import { AMOUNTS, bothMeant, type Talk } from './figures-beside.ts'
import { BACK_THEN, besideIt, OPENING } from './follow-up.ts'
import { plain } from './plain.ts'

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
const PASSING = new Set<Turn>(['compare', 'reach', 'why', 'when', 'trend', 'plus'])

/** 那上周呢, 心率呢, 碳板呢: it can't stand alone. */
export const isOnlyPart = (text: string, today: DateKey): boolean =>
  !wordsLeft(withoutPeriods(text.replace(OPENING, ''), today)) ||
  isKnownWording(withoutPeriods(text.replace(OPENING, ''), today)) ||
  /^.{1,5}呢[？?]*$/.test(text.replace(OPENING, ''))

/** 不是 我问的是 19 号 */
const CORRECTS = /^(不是|不对|错了)[，,\s]*(?=我[问说]的)|我[问说]的是?/g

interface FigureBefore {
  asked: FigureAsked
  /** What was asked before one run of it was singled out */
  whole: FigureAsked
  /** The time that was talked of before this one */
  former: Period | null
  /** What was answered to it */
  answer: string
}

/** 再上一场呢, 再前一次, 前面那趟呢: not the day or the week before, but the run */
const isOfOneBefore = (text: string) =>
  /^(上上|再往?[上前]面?那?|前面?那?)一?[场次回个趟](?!周|月)|^再?往前(?!.*[天周月年])|^上一[场次个](呢|$)/.test(
    text,
  ) && !/比|快|慢|[高低多少]/.test(text)

/** 再上一场呢, 之后歇了几天: on one side of what was told */
function besideTold({ text, turn, parts, whole, told, today }: Talk): FigureAsked | null {
  if (!told) return null
  const after = [days(shiftDateKey(told.to, 1), today, AFTER)]
  const isAfter = /后|完|^(后来)?(恢复|歇|休息)了/.test(text) && told.of === 'day'
  if ((turn === 'rest' || /歇|恢复/.test(text)) && (isAfter || /后|完/.test(text)))
    return { ...ALL_RUNS, turn: 'rest', periods: after, text }
  // 那次之后还跑过半马没
  if (
    turn &&
    told.to < today &&
    /^([那这][次场回天]?(以|之)?后|(以|之)后|后来)(?!呢|半|程|段|面|几|\d|$)/.test(text)
  )
    return {
      ...ALL_RUNS,
      sport: whole.sport,
      // 那之后最好多少 is still of the marathon.
      ...((turn === 'best' || turn === 'race') && { km: whole.km }),
      // So is 之后还跑过吗 of as long a run.
      ...((turn === 'did' || turn === 'count' || turn === 'last') && {
        km: whole.km,
        kind: whole.kind,
        isAtLeast: whole.isAtLeast || (whole.km !== null && !parts.km),
      }),
      ...parts,
      turn,
      periods: after,
      text,
    }
  // 那之前呢 after one run is the run before it.
  const isBefore = told.of === 'day' && /^(在?那|它)?(之前|以前|前面)(那一?[次场趟])?呢?$/.test(text)
  if (!isOfOneBefore(text) && !isBefore) return null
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

const KEEPS_MEASURE_OF_ONE = new Set<Turn | null>(['judge', 'when', 'most'])

/** 当时配速多少, 哪天, 心率呢: of the one that was just told */
function ofThatOne({ text, turn, parts, periods, before, whole, time, told }: Talk): FigureAsked | null {
  // 哪些 after a number of bests asks for all of them.
  const isOfAllTold = turn === 'what' && (before.kind === 'race' || before.turn === 'best')
  // Nor is 不算比赛呢 of the race that was told.
  if (
    !told ||
    periods.length ||
    isOfAllTold ||
    parts.isWithoutRaces ||
    (turn === 'most' && /最[长远]/.test(text) && !BACK_THEN.test(text))
  )
    return null
  // 跑步几年了 is about all of them.
  const isOfAll = before.turn === 'first' && !before.kind && !before.km && !/第一次|首次/.test(before.text)
  const isOfOne =
    (OF_ONE.has(before.turn) && !isOfAll) ||
    before.isThis ||
    // 哪天 after the fastest repetition of the year
    (before.turn === 'sets' && /最快/.test(before.text)) ||
    (told.of === 'day' && /那一?[次场趟回]/.test(before.text)) ||
    before.isMain ||
    (!time && MEANS_LAST.test(before.text))
  // 最差的呢 after the best of this year's races
  const isOtherEnd =
    told.of === 'day' &&
    /^(最[快慢好差]的?(那[场次个])?(是?哪一?[场次个])?|哪一?[场次个]最[快慢好差])呢?$/.test(text)
  const isOther = isOtherEnd || parts.km || parts.sport || (parts.kind && parts.kind !== before.kind)
  // 最慢那一公里多少
  const isOfPart = before.turn === 'splits' && /公里|半程?|后面|前面|开头/.test(text)
  if (isOfOne && (isOfPart || /[那哪]一?公里/.test(text)))
    return { ...ALL_RUNS, turn: 'splits', periods: [told], isMain: true, text }
  // 跑了几次 after the month with the most
  const isOfTop = before.turn === 'top' && told.of !== 'day' && (turn === 'count' || turn === 'rest')
  const isSame = isOfOne && !isOther && (turn ? OF_RUN.has(turn) || isOfTop : parts.measure)
  if (!isSame && !BACK_THEN.test(text) && (turn === 'last' || !/那[场次天趟]|^那一?个?[周月年]/.test(text)))
    return null
  // 那时候心率多少 after a best time is of that race, 那时候一周跑多少 of those weeks.
  const isOfEffort = parts.measure === 'heart' || parts.measure === 'pace' || parts.measure === 'cadence'
  const isThen = isOfOne && isOfEffort && /^(当时|那时候?|那会儿?)/.test(text)
  const period = turn === 'when' || isThen ? told : timeAround(text, told)
  // 那会儿练得多吗 is of those weeks, and no longer of the one run.
  if (turn === 'judge' && period !== told && BACK_THEN.test(text))
    return { ...ALL_RUNS, periods: [period], isJudged: true, text }
  return {
    ...ALL_RUNS,
    sport: before.sport,
    // 最快那场多少 after 去年跑了几场全马
    ...(turn === 'race' && period.of !== 'day' && { km: before.km }),
    ...parts,
    // 那年全马多少
    turn: (turn === 'sum' || !turn) && parts.km && period.of !== 'day' ? 'race' : (turn ?? 'sum'),
    measure:
      parts.measure ?? (KEEPS_MEASURE_OF_ONE.has(turn) || /^是?多少米?$/.test(text) ? before.measure : 'km'),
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

const KEEPS_MEASURE = new Set<Turn>(['judge', 'compare', 'why', 'each'])

/** 10 公里呢 after 5 公里 PB 多少 asks no more for 5 km. */
const keptOf = (text: string, { km }: Partial<FigureAsked>) =>
  km ? text.replaceAll(/(?<![前后上下])半马|全马|马拉松|\d+(\.\d+)?公里|\d{3,5}米/g, '') : text

const TWO_DISTANCES = /(公里|[半全]马).*[和跟与、 ].*(公里|[半全]马)/

/** The same, but for the parts that are named */
function changed({ text, turn, isBare, parts: all, periods, before, time, today }: Talk): FigureAsked {
  // 不算比赛呢 asks for no races.
  const parts = all.isWithoutRaces ? { ...all, kind: null } : all
  // 平均每周呢 after how many races: nobody has some each week.
  if (before.kind === 'race' && parts.unit && parts.unit !== 'year' && /平均|每/.test(text) && !parts.kind)
    return { ...before, kind: null, km: null, isAll: false, ...parts, turn: 'each', text }
  // 周末呢 after 一般几点跑
  const [named] = periods
  const isUsual = before.turn === 'clock' || before.turn === 'each'
  if (isUsual && isBare && !before.periods.length && /^(周末|工作日|平日)呢?$/.test(named?.name ?? text))
    return { ...before, periods: [], weekdays: named?.name === '周末' ? [5, 6] : [0, 1, 2, 3, 4] }
  // 现在呢 after the first marathon
  if (isBare && text.startsWith('现在') && (before.kind === 'race' || before.turn === 'race'))
    return { ...before, ...parts, turn: 'race', periods: [], isLeast: false, text: '最近一次' }
  if (isBare && text.startsWith('现在') && before.turn === 'first' && before.km)
    return { ...before, ...parts, turn: 'last', periods: [], text: '最近一次多少' }
  if (isBare && text.startsWith('现在'))
    return { ...before, ...parts, periods: [days(shiftDateKey(today, -27), today, '最近四周')], text }
  // 比赛的时候呢 after the heart rate of late
  const isOfLate = before.turn === 'sum' || before.turn === 'each' || before.turn === 'judge'
  const isOfEffort = before.measure === 'heart' || before.measure === 'cadence'
  if (isOfLate && isOfEffort && /^比赛(的?时候?|时|里|中|那天)?呢?$/.test(text))
    return { ...before, turn: 'last', kind: 'race', periods: [], text: '最近一次比赛' }
  // 5 公里呢 after 今年比去年慢了吗
  if (isBare && before.turn === 'compare' && parts.km && !before.km)
    return { ...before, ...parts, turn: 'progress', text: keptOf(before.text, parts) }
  // 平均多少 after how many marathons
  if (before.kind === 'race' && before.km && /^平均(成绩|用时)?是?多少$/.test(text))
    return { ...before, turn: 'each', measure: 'time', unit: null, isAll: false, text: '平均每次多久' }
  // 哪个最慢 after a number of races
  const isOfRaces =
    turn === 'top' ||
    turn === 'most' ||
    (turn === 'best' && (before.turn === 'count' || before.last !== null))
  if (before.kind === 'race' && isOfRaces && /最[快慢好差]/.test(text))
    return { ...before, ...parts, turn: 'race', isAll: false, text }
  // 以前最长呢 after how many days on end
  if (before.turn === 'streak' && turn === 'most' && !parts.measure)
    return { ...before, periods, text: `最长${before.text}` }
  // 具体哪几天 after 有没有哪天跑过两次
  if (turn === 'what' && /两[次趟回]/.test(before.text)) return { ...before, text: `${text} ${before.text}` }
  // 都是哪天 after the bests over two distances, which only those words name
  if (turn === 'what' && before.turn === 'best' && TWO_DISTANCES.test(before.text)) return before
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
  // 配速呢 after how many long runs last month
  if (isBare && before.turn === 'count' && parts.measure && parts.measure !== 'km')
    return { ...before, ...parts, turn: before.kind === 'reps' ? 'sets' : 'sum', isAll: false, text }
  // 哪次最长 of the last ten
  if (
    (before.turn === 'what' || before.last) &&
    (turn === 'most' || /哪.{0,2}最/.test(text)) &&
    !periods.length
  )
    return { ...before, ...parts, turn: 'most', isAll: false, text }
  // 哪年少 after each year's kilometres
  if (before.turn === 'each' && before.unit && /哪.{0,2}[年月周]/.test(text))
    return { ...before, ...parts, turn: 'top', isLeast: /少|低/.test(text), isAll: false, text }
  // 分别多少公里 after how often
  if (before.turn === 'count' && /分别|各|^都/.test(text))
    return { ...before, turn: before.kind === 'race' ? 'race' : 'what', isAll: true, text }
  // 最慢呢 of a session's repetitions
  if (before.turn === 'sets' && /最[快慢]/.test(text)) return { ...before, text: `${text} ${before.text}` }
  // 上个月到了没: the same round number
  if (turn === 'reach' && before.turn === 'reach' && periods.length)
    return { ...before, periods, text: `${text} ${before.text}` }

  // 上次是哪天 after a day without a run, and 平时呢, leave the time.
  const isOfDay = !time || time.from === time.to
  const isOfAnyTime =
    (isOfDay && (turn === 'last' || turn === 'first' || turn === 'progress')) ||
    (turn === 'each' && /正常|平时|平常|一般/.test(text)) ||
    // 哪年最多 after 去年呢
    (turn === 'top' && parts.unit && (!time || lengthOf(time) < 1.5 * DAYS_IN[parts.unit]))
  // 10 公里呢 after some day's run is no run of that day.
  const isOfDistance = parts.km && !turn && (before.isMain || before.turn === 'sum')
  // 受伤之前一个月大概多少 names its own time.
  const isFree = periods.length > 0 || SPAN.test(text) || isOfAnyTime || (isOfDistance && before.isMain)
  // 平时呢 after 周末一般跑多远
  if (turn === 'each' && before.weekdays?.length === 2 && /^(平时|平日|工作日)呢?$/.test(text))
    return { ...before, weekdays: [0, 1, 2, 3, 4], text: `工作日${before.text}` }
  // 平均多长 after how often a week
  if (turn === 'each' && before.unit && !parts.unit && /多[长远]$/.test(text))
    return { ...before, ...parts, unit: null, text: '平均每次多少公里' }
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
      weekdays: null,
      sport: ALL_RUNS.sport,
    }),
    ...(turn && {
      isAll: false,
      isLeast: false,
      last: turn === before.turn ? before.last : null,
      seconds: null,
    }),
    ...parts,
    // 上周一共呢 after what a run burnt
    measure:
      parts.measure ??
      // 之前一周跑多少 after 停跑多久了 counts no hours.
      (turn &&
      (before.turn === 'rest' || !KEEPS_MEASURE.has(turn)) &&
      !(turn === 'sum' && text.endsWith('呢')) &&
      !(turn === 'most' && /最[高低多大]/.test(text)) &&
      !(turn === 'top' && before.measure === 'climb')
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

/** They ask for others than the one run that was singled out. */
const OF_MANY = new Set<Turn>(['last', 'first', 'most', 'each', 'count', 'top', 'progress'])

const ONE_RESULT = new Set<Turn>(['best', 'race', 'most', 'first'])
const OTHER_GOAL =
  /^(\d{2,}|[一两二三四五六七八九]?[千百万][一二三四五六七八九]?)(公里)?(呢|[够行]吗|有戏[吗没])?[？?]*$/

/** Of what is meant by a few words beside a time or a distance */
const UNSURE = 0.4

const OF_AMOUNTS = new Set<Turn>([...AMOUNTS, 'reach', 'plus', 'judge'])

/** 加上明天 16 公里呢, and then 会不会涨太猛: what is still to come is added to the time that was told. */
function withAhead(given: string, last: FigureAsked, today: DateKey): FigureAsked | null {
  const isAhead = periodsIn(given, today, 'future').some(({ from }) => from > today)
  const isAdded = isAhead && /加|算上|连上|跑完|一共|总共/.test(given) && !/加[一两]?[个节堂次场]/.test(given)
  if (!isAdded && !(last.turn === 'plus' && /[太猛]|多吗|多不多|过量/.test(given))) return null
  const isOfTime = !last.periods.length || last.periods.some(({ to }) => to >= today)
  if (!OF_AMOUNTS.has(last.turn) || last.sport !== 'RUN' || !isOfTime) return null
  return { ...last, turn: 'plus', text: isAdded ? given : `${last.text} ${given}` }
}

const BEFORE_HURT = /[伤疼](之|以)?前(面|的|最后)?那?([\d一两三四半几]+个?)?[周月天].*(多少|几)/

/** Null where it asks for something else */
export function figureGoingOn(
  given: string,
  { asked: last, whole, former, answer }: FigureBefore,
  today: DateKey,
): FigureAsked | null {
  const [time] = last.periods
  const more = withAhead(given, last, today)
  if (more) return more
  const said = lengthAsBefore(
    askedNext(given.replaceAll(CORRECTS, '').replace(/^再上一?(?=个?[周月年])/, '再前一'), today).replace(
      OPENING,
      '',
    ),
    time,
  )
  const question =
    isOfOneBefore(said) || /[赛马伤疼停][之以]?前/.test(said) ? said : besideIt(said, time, today)
  const found = figureIn(question, today)
  if (!found) return null
  const read = {
    ...found,
    periods: found.periods.map((one) => besideTime(time, one, question, today)),
  }
  const text = withoutPeriods(question, today)
  // 受伤前一周多少 names a time of its own.
  if (BEFORE_HURT.test(said) && found.periods.length) return found
  const isBare = !wordsLeft(text)
  // 为啥 after a best race: no week explains that.
  if (
    ONE_RESULT.has(last.turn) &&
    !last.isLeast &&
    !read.periods.length &&
    /^[那这]?(是|又)?为什么|怎么会/.test(text)
  )
    return null
  // 跟别人比呢 is of nobody's own figures.
  if (/别人|人家|同龄|大家|普通人|体重|身高|多重/.test(text)) return null
  // 按这个配速全马多少 is a sum.
  if (/[按照]这个(配速|速度)/.test(text)) return null
  // 能加到 18 公里吗 wants advice.
  if (/能.{0,3}[加拉提涨]到/.test(text)) return null
  // So does 加多少 after 这周还能加吗.
  if (/^(那|我|该|能|可以|一次|每次|每周|最多)*[加涨]多少(合适|好)?$/.test(text)) return null
  // 那年受过伤没 is no question of runs.
  if (/受过?伤|伤过/.test(text) && !/[跑练]/.test(text) && !SPAN.test(text)) return null
  // 快多少 after the last race beside the one before it
  const isOfTwoRuns = last.turn === 'former' || last.turn === 'faster'
  if (isOfTwoRuns && !read.periods.length && /^[快慢差]了?多少$/.test(text)) return last
  // 越跑越慢了吗 after a session's repetitions
  if (last.turn === 'sets' && !read.periods.length && /越跑越|越来越/.test(text))
    return { ...last, text: `${text} ${last.text}` }
  // 今年几个月破了 after 上个月破 200 了吗
  const [goal] = last.turn === 'reach' ? (/\d{2,3}(?!\d)/.exec(last.text) ?? []) : []
  if (goal && /(几|多少)个?[周月].{0,3}[破过到够超]/.test(text))
    return { ...ALL_RUNS, turn: 'count', km: Number(goal), periods: read.periods, text: `${goal} ${text}` }
  // 80 呢, 最近一次是哪周 after 哪几周超过 70
  const isOfWeeks = last.turn === 'count' && OF_WEEKS.test(last.text)
  if (isOfWeeks && OTHER_GOAL.test(text))
    return { ...last, km: null, text: last.text.replace(/\d{2,3}(?!.*\d)/, /\d+/.exec(text)?.[0] ?? '$&') }
  if (isOfWeeks && /(最近|最后|上)一?次.{0,3}哪一?周/.test(text))
    return { ...last, text: `${text} 一周跑量${last.text}` }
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
  // 最快那次配速多少 after how often
  const isFastest =
    likeliest!.of === 'best' && last.turn === 'count' && /最[快慢]的?[那一]一?[次趟回]/.test(text)
  const isOfSets = likeliest!.of === 'each' && /多少秒/.test(text)
  const named = partsIn(question, today)
  // 那天跑步了没 after a ride
  const parts = last.sport !== 'RUN' && /跑步/.test(text) ? { ...named, sport: 'RUN' as const } : named
  // 只算下半年呢: what is hardly any wish of its own leaves the wish as it was.
  const isPassing = likeliest!.likelihood < UNSURE && (read.periods.length > 0 || parts.km !== undefined)
  const isOfTwo = read.periods.length > 1 && !isBare
  const isWhere = /^都?是?在?哪里(跑的)?$/.test(text)
  // 离现在几周了 after a race
  const isSinceThen = /^[离距到]+(现在|今天).*[几多]/.test(text) && last.turn === 'race'
  // 最长连续呢 after how many days
  const isInRow = likeliest!.of === 'most' && /连[续着]/.test(text)
  const special: readonly [is: boolean, turn: Turn | null][] = [
    [parts.isWithoutRaces === true, null],
    [isSinceThen, 'race'],
    [isInRow, 'streak'],
    [isPassing, null],
    [isOfLong, 'did'],
    [isOfSets, 'sets'],
    [isOfTimes, 'count'],
    [isFastest, 'most'],
    [isOfWhole || isPeak, 'sum'],
    [isWhere, 'route'],
    [isOfTwo, found.turn],
    [isBare, null],
    [isLast, 'last'],
  ]
  const [, turn] = special.find(([is]) => is) ?? [true, likeliest!.of as Turn]
  // 包括力量吗
  if (parts.sports && AMOUNTS.includes(last.turn))
    return { ...last, ...parts, sport: last.sport, kind: null, turn: 'sum', text }
  // 是不是一直在掉 after the results of some years
  if (turn === 'trend' && last.km && (last.turn === 'best' || last.turn === 'race'))
    return { ...last, turn: 'progress', periods: [], text }
  // 一年比一年多吗 names its own times.
  if (turn === 'trend') return { ...ALL_RUNS, ...parts, turn, periods: read.periods, text }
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
  const wasOfRuns = (last.turn === 'count' && /跑/.test(last.text)) || last.turn === 'top'
  if (next.turn === 'rest' && wasOfRuns && !/练/.test(text)) return { ...next, text: `没跑 ${next.text}` }
  return next.periods.length ? next : { ...next, text: withSpan(next.text, last) }
}

const CLOCK = /\d:\d\d:\d\d|\d\d:\d\d/

/** 半马 1:28:53 in what was told of a best time or a race, to which 算什么水平 may belong */
export function resultTold(answer: string): { km: number; seconds: number } | null {
  const lines = plain(answer).split('\n')
  // 最近没有 5 公里的比赛记录，最快 19:16
  const first =
    lines.slice(0, 3).find((line, place) => CLOCK.test(line) && (!place || /最快/.test(line))) ?? ''
  const [clock = ''] = CLOCK.exec(first) ?? []
  // What follows the time is where it was run.
  const km = distanceIn(first.split(clock || '\n')[0]!) ?? distanceIn(first)
  const seconds = parseDurationSeconds(clock.length > 5 ? clock : `0:${clock}`)
  return clock && km && seconds ? { km, seconds } : null
}
