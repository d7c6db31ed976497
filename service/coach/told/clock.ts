/*
 * Answers at what time of day somebody runs. clockTold picks the runs and passes them by the
 * wording and measure to one of the tellers: a single run's start and end, pace or heart by part
 * of day, the usual hours, or morning against later. What is left, the earliest and latest start,
 * it tells itself. The runs have to be there: several steps take the first or last one unchecked.
 */
import { shiftDateKey, zonedTimeOfDay } from '../../../src/lib/time.ts'
import type { Run } from '../../figures/glance.ts'
import { dayText } from '../../figures/words.ts'
import { zoneOf } from '../../people.ts'
import type { FigureAsked } from '../reading/figure-asked.ts'
import { heartOf, measured, nameOf, paceOfAll } from './amounts.ts'
import { lastIfMeant, runsMeant, type Teller } from './runs.ts'

/** At what time of the day */

const EARLY = '早上'
const LATE = '下午和晚上'
/**
 * Compared as text, which needs hours of two digits: "09:30" is before "12", while "12:00" is
 * longer than "12" and so counts as late.
 */
const isEarly = ({ entry }: Run) => entry.clock < '12'

function oneTold({ glance, userId, name }: Teller, { text }: FigureAsked, run: Run): string[] {
  const zone = zoneOf(glance.world, userId)
  const clockAt = (moment: number) => zonedTimeOfDay(moment, zone).slice(0, 5)
  const { startedAt, durationSeconds } = run.entry
  // The start is in milliseconds and the duration in seconds. Without a duration the end equals
  // the start.
  const [start, end] = [clockAt(startedAt), clockAt(startedAt + (durationSeconds ?? 0) * 1000)]
  const what = `${name}${nameOf(run, glance.today)}`
  return [
    /完|结束/.test(text) ? `${what}${end}跑完，${start}开始的。` : `${what}是${start}开始的，${end}跑完。`,
  ]
}

/** 晚上跑的配速快点不 */
function effortTold({ measure, sport, text }: FigureAsked, runs: readonly Run[]): string[] {
  // Smaller sorts first, so pace puts the faster part in front. Heart is negated to put the higher
  // one there: -150 comes before -140.
  const valueOf = (own: readonly Run[]) => (measure === 'pace' ? paceOfAll(own) : -(heartOf(own) ?? 0))
  const parts = [
    { part: EARLY, own: runs.filter(isEarly) },
    { part: LATE, own: runs.filter((run) => !isEarly(run)) },
  ]
    .filter(({ own }) => own.length)
    .sort((a, b) => valueOf(a.own) - valueOf(b.own))
  // 哪个心率低 wants the other one first.
  const isOfLess = measure === 'pace' ? /慢/.test(text) : /低/.test(text)
  if (isOfLess) parts.reverse()
  const told = parts.map(({ part, own }) => `${part}${measured[measure](own, sport)}`)
  return [
    `${parts[0]!.part}${measure === 'pace' ? (isOfLess ? '慢' : '快') : isOfLess ? '低' : '高'}：${told.join('，')}。`,
    '里面快课慢课都有，只能粗看。',
  ]
}

/**
 * Read from the top, the first bound above the hour wins: 10 is 早上, 11 is 中午, 18 is 晚上. The bounds
 * have to rise, and 24 makes sure that hour 23 finds one.
 */
const PARTS: [until: number, name: string][] = [
  [11, '早上'],
  [13, '中午'],
  [18, '下午'],
  [24, '晚上'],
]

/** 我一般都几点出去跑 */
function hoursTold({ name }: Teller, runs: readonly Run[]): string[] {
  const hours = new Map<number, number>()
  for (const { entry } of runs) {
    const hour = Number(entry.clock.slice(0, 2))
    hours.set(hour, (hours.get(hour) ?? 0) + 1)
  }
  // The sort is stable, so of two hours with equal counts the one met first in the runs leads.
  const [most, next] = [...hours]
    .sort(([, a], [, b]) => b - a)
    .map(([hour, times]) => {
      const part = PARTS.find(([until]) => hour < until)![1]
      return `${part}${hour > 12 ? hour - 12 : hour}点多，${times}次`
    })
  return [`${name}多半是${most}。`, ...(next ? [`其次是${next}。`] : [])]
}

/** 早上跑得多还是晚上跑得多, 是不是都是晚上跑的 */
function partsTold({ name }: Teller, { text }: FigureAsked, runs: readonly Run[], more: string): string[] {
  const early = runs.filter(isEarly).length
  const late = runs.length - early
  const [all] = /(?<=都|全)是?在?(早上|晚上|晨跑|夜跑)/.exec(text) ?? []
  // A part named after 都 or 全 decides which is told first. Otherwise the larger one leads, and a
  // tie goes to the morning.
  const isOfLate = all ? /晚|夜/.test(all) : late > early
  const [first, second] = isOfLate ? [LATE, EARLY] : [EARLY, LATE]
  const [own, other] = isOfLate ? [late, early] : [early, late]
  const told = `${first}${own}次，${second}${other}次。`
  if (all) return [other ? `不全是，${told}` : `是，${own}次都是。`, more]
  // A gap under a twentieth of the runs is no difference: 52 against 48 is 4, below 5.
  return Math.abs(early - late) < runs.length / 20
    ? [`${name}差不多，${told}`, more]
    : [`${name}${first}多，${own}次，${second}${other}次。`, more]
}

export function clockTold(teller: Teller, asked: FigureAsked): string[] {
  const { text, measure, periods } = asked
  const { today } = teller.glance
  const runs = lastIfMeant(runsMeant(teller, asked), asked)
  if (runs.length === 1 || asked.isThis) return oneTold(teller, asked, runs.at(-1)!)
  // What somebody usually does is what they did of late.
  const ofYear = runs.filter(({ day }) => day > shiftDateKey(today, -365))
  const late = periods.length || !ofYear.length ? runs : ofYear
  if (measure === 'pace' || measure === 'heart') return effortTold(asked, late)
  // 几点 together with 最 asks for an edge, so it goes on to the earliest and latest below.
  if (/几点/.test(text) && !/最/.test(text)) return hoursTold(teller, late)

  const sorted = [...runs].sort((a, b) => a.entry.clock.localeCompare(b.entry.clock))
  const [first, last] = [sorted[0]!, sorted.at(-1)!]
  const [asksFirst, asksLast] = [/最早/.test(text), /最晚/.test(text)]
  const edges = `最早${first.entry.clock}，${dayText(first.day, today)}；最晚${last.entry.clock}，${dayText(last.day, today)}。`
  if (asksFirst && asksLast) return [edges]
  if (asksFirst || asksLast) {
    const { day, entry } = asksFirst ? first : last
    return text.startsWith('几点')
      ? [`${entry.clock}，那天是${dayText(day, today)}。`]
      : [`${teller.name}最${asksFirst ? '早' : '晚'}是${dayText(day, today)}，${entry.clock}出的门。`]
  }
  const early = late.filter(isEarly).length
  const ofLate = `最近一年${EARLY}${early}次，${LATE}${late.length - early}次。`
  // The parts are counted over all the runs meant. If some are older than a year, the last year's
  // split is added, otherwise the two edges.
  return partsTold(teller, asked, runs, late.length < runs.length ? ofLate : edges)
}
