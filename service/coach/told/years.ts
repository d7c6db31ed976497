/*
 * Tells how somebody's running changed over the years: the fastest time of each, the month in
 * which two years differ most, and the year of the best form, the biggest gain or the biggest
 * loss. Efforts, kilometres or races are gathered by calendar year, put in order and compared. The
 * three exported tellers return null where the question isn't theirs or too few years are known,
 * so a caller has to be ready for that. Races over different distances are compared by worthOf
 * rather than by time.
 */
import { bestEffortDistanceLabel, gainText } from '../../../src/home/bests/efforts.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { effortsOver } from '../../runs/efforts.ts'
import { ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { distanceText, kmOf, kmText, secondsOf, total, worthOf } from './amounts.ts'
import { runsMeant, type Teller } from './runs.ts'

/** In which year somebody was at his best, or lost or gained most: by the best race of each */

const OF_CHANGE = /退步|掉|慢|下滑|下坡/
/**
 * Tried before OF_CHANGE when the direction is chosen, so a question with words of both kinds is
 * taken as one about gain.
 */
const OF_GAIN = /进步|提高|变快|涨/

const OF_EACH_YEAR = /每一?年|逐年|一年一年/

/** 10 公里近五年每年最快多少, 半马平均每年快几秒; null where it asks for no such thing */
export function bestsByYearTold(
  { name, activities, glance }: Teller,
  asked: FigureAsked,
  metres: number,
): string[] | null {
  if (!OF_EACH_YEAR.test(asked.text)) return null
  const [period] = asked.periods
  const best = new Map<string, number>()
  for (const { date, elapsedSeconds } of effortsOver(activities, metres)) {
    const year = date.slice(0, 4)
    // Just the start of the first period limits the years; its end isn't looked at. Four-digit
    // years compare rightly as strings.
    if (!period || year >= period.from.slice(0, 4))
      best.set(year, Math.min(best.get(year) ?? Infinity, elapsedSeconds))
  }
  const years = [...best].sort(([a], [b]) => a.localeCompare(b))
  const [first, last] = [years[0], years.at(-1)]
  // The first and the last are the same entry when there is one year, and a change needs two.
  if (!first || !last || first === last) return null
  const list = `${years.map(([year, seconds]) => `${year === glance.today.slice(0, 4) ? '今年' : `${year}年`}${formatClockDuration(seconds)}`).join('，')}。`
  const label = bestEffortDistanceLabel(metres)
  // The lookbehind tells 最快多少, which wants the list, from 快几秒, which wants the average gain.
  if (!/(?<!最)[快慢](了?多少|几|还是)|进步|退步/.test(asked.text))
    return [`${name}${label}每年最快：${list}`]
  // Seconds gained a year over the calendar span, counting years without a time: 3000 s in 2020
  // and 2880 s in 2023 give 120 / 3 = 40. Below zero he got slower.
  const gain = (first[1] - last[1]) / (Number(last[0]) - Number(first[0]))
  return [`${name}${label}平均每年${gain > 0 ? '快' : '慢'}${gainText(Math.round(Math.abs(gain)))}。`, list]
}

export const ASKS_FOR_YEAR =
  /(哪一?年|的一年|哪个年头).*(最好|最快|最强|巅峰|状态|退步|进步|掉|下滑|下坡|提高)|(最好|最快|最强|巅峰|退步|进步|掉|下滑|提高).*(哪一?年|那年|的一年)/

/** 主要多在哪个月 after two years: the month in which they differ most that way; null where it asks for no month */
export function monthBesideTold(teller: Teller, { text, periods }: FigureAsked): string[] | null {
  const [, at, by] = /([多少差])在哪一?个?月|哪一?个?月([多少差])[得了]最[多大]/.exec(text) ?? []
  const word = at ?? by
  // Sorted on a copy with the later year first, whichever was named first. Both have to be whole
  // years.
  const [late, early] = [...periods].sort((a, b) => b.from.localeCompare(a.from))
  if (!word || late?.of !== 'year' || early?.of !== 'year') return null
  const kmIn = (year: string, month: string) =>
    total(runsMeant(teller, ALL_RUNS, { from: `${year}-${month}-01`, to: `${year}-${month}-31` }), kmOf)
  // Turns the difference so that the largest is the one asked for: with 少, 80 km after 120 gives
  // -1 * -40 = 40.
  const sign = word === '少' ? -1 : 1
  // Months still to come are dropped. They fall off the end of the list, so place + 1 below
  // remains the number of the month.
  const [most] = Array.from({ length: 12 }, (_, place) => String(place + 1).padStart(2, '0'))
    .filter((month) => `${late.from.slice(0, 4)}-${month}` <= teller.glance.today.slice(0, 7))
    .map((month) => [late, early].map(({ from }) => kmIn(from.slice(0, 4), month)))
    .map(([km = 0, before = 0], place) => ({ month: place + 1, km, before, more: sign * (km - before) }))
    .sort((a, b) => b.more - a.more)
  return most && most.more > 0
    ? [
        `${most.month}月，${sign > 0 ? '多' : '少'}了${kmText(most.more)}。`,
        `${late.name}${kmText(most.km)}，${early.name}${kmText(most.before)}。`,
      ]
    : [`没有哪个月${sign > 0 ? '多' : '少'}了。`]
}

/** Null for 半马最好成绩哪年跑的, which asks for the best time and its day */
export function bestYearTold(teller: Teller, asked: FigureAsked): string[] | null {
  if (asked.km && !OF_CHANGE.test(asked.text) && !OF_GAIN.test(asked.text)) return null
  const best = new Map<string, Run>()
  for (const race of runsMeant(teller, { ...ALL_RUNS, kind: 'race', km: asked.km })) {
    const year = race.day.slice(0, 4)
    const known = best.get(year)
    if (!known || worthOf(race) > worthOf(known)) best.set(year, race)
  }
  // In order of years before the changes are reckoned, because each looks at the entry before it.
  // That is the last year with a race, not always the calendar year before, and the first gets 0.
  const years = [...best]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([year, race], place, all) => {
      const before = all[place - 1]?.[1]
      return { year, race, change: before ? worthOf(race) - worthOf(before) : 0 }
    })
  if (years.length < 2) return null
  const raceText = (race: Run) =>
    `${distanceText(Math.round(kmOf(race) * 10) / 10)}${formatClockDuration(secondsOf(race))}`
  const byChange = OF_GAIN.test(asked.text) ? 1 : OF_CHANGE.test(asked.text) ? -1 : 0
  // 从哪一年开始走下坡的
  if (/开始.*(下坡|下滑|退步)/.test(asked.text)) {
    const [peak] = [...years].sort((a, b) => worthOf(b.race) - worthOf(a.race))
    // The sort copies the list but not its entries, so indexOf still finds the peak in the order
    // of years. No entry after it means that the decline hasn't begun.
    const next = years[years.indexOf(peak!) + 1]
    return next
      ? [
          `${teller.name}${next.year}年开始，${peak!.year}年最好，${raceText(peak!.race)}，后面没再超过。`,
          `${next.year}年最好的一场是${raceText(next.race)}。`,
        ]
      : [`还没有，今年就是最好的一年，${raceText(peak!.race)}。`]
  }
  if (byChange) {
    // With byChange at -1 the deepest fall comes first: of changes 2, -3 and -1 it is -3.
    const [top] = [...years].sort((a, b) => byChange * (b.change - a.change))
    const before = years[years.indexOf(top!) - 1]
    // A top change that doesn't go the way asked is no answer, such as the smallest rise when a
    // fall was wanted.
    if (!before || byChange * top!.change <= 0)
      return [`${teller.name}没有哪一年${byChange > 0 ? '进步' : '退步'}。`]
    return [
      `${teller.name}${top!.year}年${byChange > 0 ? '进步' : '掉得'}最多，最好的一场从${raceText(before.race)}到${raceText(top!.race)}。`,
      '距离不一样的，按跑力折起来比。',
    ]
  }
  const [top, next] = [...years].sort((a, b) => worthOf(b.race) - worthOf(a.race))
  return [
    `${teller.name}${top!.year}年跑得最好，${raceText(top!.race)}。`,
    `其次是${next!.year}年，${raceText(next!.race)}。距离不一样的，按跑力折起来比。`,
  ]
}
