/*
 * Tells whether somebody's running is going up or down over years, months or weeks. The question
 * decides the span, and the runs are cut into consecutive parts of that length, oldest first, up
 * to today or the end of the period asked about. Parts that are too short or lie before the
 * records began are dropped. What remains is either counted as an unbroken row of rises or falls,
 * or split into an earlier and a later half whose averages are compared.
 */
import { clamp, sumOf } from '../../../src/lib/checks.ts'
import { addMonths, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import type { Run } from '../../figures/glance.ts'
import { lengthOf } from '../../figures/periods.ts'
import { dayOf } from '../../runs/activity.ts'
import { DAYS_IN, type FigureAsked } from '../reading/figure-asked.ts'
import { kmOf, kmText, total } from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'

/** 越跑越少, 一年比一年多: years, months or weeks, one after the other */

type Span = 'year' | 'month' | 'week'

/**
 * All that differs between the three spans, so that trendTold can work without asking which one it
 * has.
 */
const SPANS: Record<
  Span,
  {
    /** How many, where nobody says it */
    count: number
    name: string
    /** So much more or less is a way up or down; from month to month it goes further by itself. */
    felt: number
    /**
     * First day of the span that lies back spans before the one with day in it. It has to work for
     * -1 too, which trendTold uses to find where the following span starts.
     */
    startOf: (day: DateKey, back: number) => DateKey
    /** 2024 年 */
    nameOf: (from: DateKey) => string
  }
> = {
  year: {
    count: 5,
    name: '年',
    felt: 0.05,
    startOf: (day, back) => `${Number(day.slice(0, 4)) - back}-01-01`,
    nameOf: (from) => `${from.slice(0, 4)}年`,
  },
  month: {
    count: 6,
    name: '个月',
    felt: 0.1,
    startOf: (day, back) => `${addMonths(day.slice(0, 7), -back)}-01`,
    nameOf: (from) => `${Number(from.slice(5, 7))}月`,
  },
  week: {
    count: 8,
    name: '周',
    felt: 0.12,
    startOf: (day, back) => shiftDateKey(mondayOf(day), -7 * back),
    nameOf: (from) => `${Number(from.slice(5, 7))}月${Number(from.slice(8))}日那周`,
  },
}

/**
 * Wording goes before length: a fixed phrase or a unit decides first, then 连续几年 and its like, from
 * which only the unit is taken and not the number. Last comes the length of the period, with half
 * a year assumed if there is none, which gives months. A period of 90 days gives months too, and
 * one of 42 gives weeks.
 */
function spanMeant({ unit, periods: [period], text }: FigureAsked): Span {
  if (/一年(比|不如)一年/.test(text) || unit === 'year') return 'year'
  if (/一周比一周/.test(text) || unit === 'week') return 'week'
  // 连续几年涨了
  const [, named] = /连[续着]?了?(?:[几两三四五\d]|多少)个?([周月年])/.exec(text) ?? []
  if (named) return named === '年' ? 'year' : named === '月' ? 'month' : 'week'
  const days = period ? lengthOf(period) : 182
  if (days > 1.5 * DAYS_IN.year) return 'year'
  return days > 2 * DAYS_IN.month ? 'month' : 'week'
}

/**
 * Tested apart from MORE, as a question may match both: 多少 does, and is then treated as having no
 * direction.
 */
const FEWER = /少|降|掉|懒|下|低|不如/
const MORE = /多|涨|升|上|高|勤/

/**
 * Takes course as a sign: below 0 down, above 0 up, 0 level. A question with one direction gets a
 * yes or a no first; with both or neither it just hears the way things go. Asked about 少 while
 * course is 1, the answer is 没有，在往上走.
 */
const verdict = (course: number, text: string): string => {
  const [isOfFewer, isOfMore] = [FEWER.test(text), MORE.test(text)]
  const way = course < 0 ? '在往下走' : '在往上走'
  if (isOfFewer === isOfMore) return course ? way : '差不多，没涨也没降'
  if (!course) return '没有，差不多'
  return course < 0 === isOfFewer ? `是，${way}` : `没有，${way}`
}

interface Part {
  name: string
  value: number
}

/** 跑量连续几年涨了: as often as each was more than the one before it, up to now */
function inRowTold(
  { name }: Teller,
  { text }: FigureAsked,
  parts: readonly Part[],
  unit: string,
  isOpen: boolean,
): string[] {
  // Falls are counted only if the question speaks of nothing but less; in all other cases it is
  // rises.
  const sign = FEWER.test(text) && !MORE.test(text) ? -1 : 1
  const word = sign > 0 ? '涨' : '降'
  // What isn't over yet counts once it is more already.
  const [last, before] = parts.slice(-2).reverse() as [Part, Part]
  // A part still running is left out when falls are counted, since a low amount so far proves
  // nothing. For rises it counts as soon as it has passed the one before.
  const isSoFar = isOpen && (sign < 0 || last.value <= before.value)
  const back = [...(isSoFar ? parts.slice(0, -1) : parts)].reverse()
  // Going back from the newest, the first place without a change in the wanted direction is also
  // the length of the row. Amounts of 1000, 900, 1100, 1200 read backwards give +100, +200, then
  // -100 at place 2: two rises in a row. An equal amount ends it as well. The oldest is compared
  // with itself, so a place is always found.
  const broken = back.findIndex(({ value }, place) => sign * (value - (back[place + 1]?.value ?? value)) <= 0)
  const all = `${parts.map((one) => `${one.name}${Math.round(one.value)}`).join('，')}公里。`
  return [
    broken
      ? `${name}连着${broken}${unit}${word}了。`
      : `${name}没有连着${word}，${back[0]!.name}就没${word}。`,
    all,
  ]
}

/** The later half beside the earlier; the one that isn't over yet counts as far as it has come. */
export function trendTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const [period] = asked.periods
  const span = spanMeant(asked)
  const { count: usual, name, felt, startOf, nameOf } = SPANS[span]
  const end = period && period.to < today ? period.to : today
  // Vague names, such as those with 几 or 阵, don't fix how many parts there are; the usual count of
  // the span is used then.
  const isCounted = period && !/几|阵|段|最近$/.test(period.name)
  // A period of 84 days told in weeks gives 12 parts. Under 3 there would be little to compare,
  // and over 12 the list gets long.
  const count = isCounted ? clamp(Math.round(lengthOf(period) / DAYS_IN[span]), 3, 12) : usual
  const [first] = teller.activities
  // Lets records start a little late: a first run on 20 January still leaves that year in, as a
  // tenth of a year reaches back before 1 January. It takes the first activity to be the oldest.
  const begun = first ? shiftDateKey(dayOf(first), -DAYS_IN[span] / 10) : today
  const isOfTimes = /次数|几次|勤/.test(asked.text)
  // 我是不是越来越能跑长的了: the longest of each
  const isOfLength = /越.*[长远]/.test(asked.text)
  const amountIn = (runs: readonly Run[]) =>
    isOfTimes ? runs.length : isOfLength ? Math.max(0, ...runs.map(kmOf)) : total(runs, kmOf)

  const parts = Array.from({ length: count }, (_, place) => {
    // Place 0 is the oldest part. For the last place the next start lies after end, so that part
    // is cut off at end; the others run to the day before the next one starts.
    const from = startOf(end, count - 1 - place)
    const next = startOf(end, count - 2 - place)
    const to = next > end ? end : shiftDateKey(next, -1)
    // A distance in the question is dropped so that it doesn't narrow the runs. For the longest
    // run the kind goes too, so that a long run of another kind isn't missed.
    const runs = runsMeant(teller, { ...asked, km: null, kind: isOfLength ? null : asked.kind }, { from, to })
    return { from, days: lengthOf({ from, to }), value: amountIn(runs) }
  })
    // What has only just begun, or wasn't recorded from its beginning, is no measure.
    .filter(({ from, days }) => from >= begun && days > DAYS_IN[span] / 4)
  // Both ways on need two parts. With one, half would be 0 and there would be no earlier part to
  // compare with.
  if (parts.length < 2) return [`${teller.name}记录还短，看不出是多了还是少了。`]

  if (/连[续着]/.test(asked.text))
    return inRowTold(
      teller,
      asked,
      parts.map(({ from, value }) => ({ name: nameOf(from), value })),
      name,
      end === today && parts.at(-1)!.days < DAYS_IN[span],
    )

  // With an odd number the earlier half gets the extra part: of five, the last two are set beside
  // the first three.
  const half = Math.floor(parts.length / 2)
  // Amounts are brought to a full span by their days, so 60 km in half a month weigh like 120 in a
  // whole one. The longest run doesn't grow evenly with the days, so there it is a plain mean.
  const meanOf = (some: typeof parts) =>
    isOfLength
      ? sumOf(some.map(({ value }) => value)) / some.length
      : (DAYS_IN[span] * sumOf(some.map(({ value }) => value))) / sumOf(some.map(({ days }) => days))
  const [before, now] = [meanOf(parts.slice(0, -half)), meanOf(parts.slice(-half))]
  // From 150 to 170 km a month is 0.13, over the 0.1 for months and so a way up; 160 would be
  // level. After an earlier half of nothing this is Infinity, told as up. If both are nothing it
  // is NaN, which verdict treats like 0.
  const change = now / before - 1
  const textOf = (value: number) => (isOfTimes ? `${Math.round(value)}次` : kmText(Math.round(value)))
  const mean = isOfLength ? `每${name}最长的一次平均` : `平均一${name}`
  const told =
    half > 1
      ? `近${half}${name}${mean}${textOf(now)}，之前${textOf(before)}`
      : `近一${name}${textOf(now)}，之前${mean}${textOf(before)}`
  const last = parts.at(-1)!
  // The three days of slack keep a short month that is complete from being called unfinished.
  const isOpen = last.days < DAYS_IN[span] - 3 && end === today
  return [
    `${teller.name}${verdict(Math.abs(change) < felt ? 0 : Math.sign(change), asked.text)}：${told}。`,
    `${parts.map(({ from, value }) => `${nameOf(from)}${Math.round(value)}`).join('，')}${isOfTimes ? '次' : '公里'}${isOpen ? `，${nameOf(last.from)}还没过完` : ''}。`,
  ]
}
