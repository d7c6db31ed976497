import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { lengthOf, periodsIn, type Period } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'

/** Which time is meant after an answer: the one that it told of, or one beside it */

const timesIn = (told: string, today: DateKey): Period[] =>
  periodsIn(told.replaceAll(/(?<=\d) (?=\p{Script=Han})|(?<=\p{Script=Han}) (?=\d)/gu, ''), today).filter(
    ({ from }) => from <= today,
  )

/** The day or the time that the last answer was about */
export function timeTold(answer: string, today: DateKey): Period | undefined {
  const [first = '', ...rest] = answer.split('\n')
  // 前半程 4:09，后半程 4:17。说的是 12 月 13 日的环湖半马
  const run = /\d ?月|[昨今前]天|周[一二三四五六日]/.test(first)
    ? // 从 2023 年 12 月 4 日开始有记录 tells of that day alone.
      first.replace(/开始有记录.*|^.*以后(?=第一次)/, '')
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

/** 那年, 那周, 那会儿一周跑多少: the time around what was told */
export function timeAround(text: string, told: Period): Period {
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

export const days = (from: DateKey, to: DateKey, name: string): Period => ({ from, to, name, of: 'days' })

/** 周六呢 after 上周 is that week's. */
function inWeekOf(time: Period | undefined, day: Period, question: string): Period {
  const isOfWeek = time && time.from !== time.to && mondayOf(time.from) === mondayOf(time.to)
  if (!isOfWeek || day.of !== 'day' || !/^(那|那么)?周[一二三四五六日天]/.test(question)) return day
  const from = shiftDateKey(mondayOf(time.from), weekdayIndex(day.from))
  return { ...day, from, to: from, name: `${time.name}${weekdayName(from)}` }
}

/** 前面十天呢 after 最近十天: the same length before it */
function furtherBack(time: Period | undefined, named: Period): Period {
  const isAlike = time && lengthOf(named) === lengthOf(time) && Math.abs(daysBetween(named.to, time.to)) < 2
  if (!isAlike || !named.name.startsWith('前')) return named
  const to = shiftDateKey(time.from, -1)
  return { ...named, from: shiftDateKey(to, 1 - lengthOf(time)), to, name: `再${named.name}` }
}

const OF_YEAR = /^(20\d\d年|大?[今去前]年)的?(?=.)/
const SAME_TIME = /这个?时候|这会儿?/

/** 去年呢 after 国庆 or 9 月, 去年这时候呢 after 最近三个月: the same time of that year */
function inYearOf(time: Period | undefined, named: Period, today: DateKey): Period {
  const isSame = SAME_TIME.test(named.name)
  // 前年呢 after 去年的今天
  if (
    time?.of === 'day' &&
    named.of === 'year' &&
    time.from < today &&
    time.from.slice(4) === today.slice(4)
  ) {
    const day = named.from.slice(0, 4) + time.from.slice(4)
    return { from: day, to: day, name: dayText(day, today), of: 'day' }
  }
  if (!time || time.of === 'year' || time.of === 'day' || (named.of !== 'year' && !isSame)) return named
  const year = named.from.slice(0, 4)
  const own = time.name.replace(OF_YEAR, '')
  // 去年呢 after 今年到现在 doesn't last until now.
  const [again, ...others] = /^(到|以来|至今)/.test(own) ? [] : periodsIn(`${year}年${own}`, today)
  // 今年呢 after this year's 9 月 wants all of it.
  if (again?.from === time.from) return named
  if (again && !others.length && again.of === time.of) return { ...again, name: named.name + own }
  const years = Number(year) - Number(time.to.slice(0, 4))
  if (!years || lengthOf(time) > 300) return named
  const [from, to] = [time.from, time.to < today ? time.to : today].map(
    (day) => addMonths(day.slice(0, 7), 12 * years) + (day.endsWith('02-29') ? '-28' : day.slice(7)),
  ) as [DateKey, DateKey]
  return days(from, to, isSame ? named.name : `${named.name}同期`)
}

/** 30 天呢 after 过去 7 天, 第二周呢 after 12 月第一周 */
export const lengthAsBefore = (question: string, time: Period | undefined) =>
  /^第[一二三四]个?周/.test(question) && /月的?第.个?周$/.test(time?.name ?? '')
    ? question.replace(/^第[一二三四]个?周/, (week) => time!.name.replace(/第.个?周$/, week))
    : time?.of === 'days' && /^(最近|过去|近)/.test(time.name)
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

/** 2 号呢 after 10 月 1 号 */
function inMonthOf(time: Period | undefined, named: Period, question: string, today: DateKey): Period {
  const isBare = time?.of === 'day' && named.of === 'day' && /^(那|那么)?\d{1,2}[号日]/.test(question)
  const day = isBare ? time.from.slice(0, 8) + named.from.slice(8) : named.from
  return isBare && day <= today ? { ...named, from: day, to: day, name: dayText(day, today) } : named
}

/** The time that is meant beside the one that was talked of */
export function besideTime(
  time: Period | undefined,
  named: Period,
  question: string,
  today: DateKey,
): Period {
  const ofWeek = furtherBack(time, inWeekOf(time, named, question))
  const ofMonth = inMonthOf(time, ofWeek, question, today)
  return ofSameYear(time, inYearOf(time, ofMonth, today), today)
}
