import { gainText } from '../../../src/home/bests/efforts.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { isRace, isRaceNamed } from '../../figures/which-run.ts'
import { dayText, numberIn, paceText, tableOf } from '../../figures/words.ts'
import { ALL_RUNS, MEANS_LAST, type FigureAsked } from '../reading/figure-asked.ts'
import { distanceText, highestHeart, worthOf } from './amounts.ts'
import { bestTold } from './bests.ts'
import { runsMeant, type Teller } from './runs.ts'
import { halvesTold } from './splits.ts'

/** What a race was, found by its year, its distance or its name */

function racesMeant(teller: Teller, asked: FigureAsked): Run[] {
  // 75 km through the hills is a race by its length, whatever it is called.
  const isTrail = asked.kind === 'trail'
  const races = runsMeant(teller, { ...asked, isThis: false, kind: isTrail ? 'trail' : 'race' }).filter(
    (run) => !isTrail || isRace(run) || /赛|\d/.test(run.entry.name),
  )
  const named = races.filter((race) => isRaceNamed(race, asked.text))
  return named.length ? named : races
}

const isSameDistance = (one: number | null, other: number) => Math.abs((one ?? 0) / other - 1) < 0.05

/** 比 PB 差多少 */
function besideBestTold(teller: Teller, race: Run, text: string): string[] {
  const secondsOf = ({ entry }: Run) => entry.durationSeconds ?? Infinity
  const best = runsMeant(teller, { ...ALL_RUNS, kind: 'race' })
    .filter(({ entry }) => isSameDistance(entry.distanceKm, race.entry.distanceKm ?? 0))
    .reduce((top, one) => (secondsOf(one) < secondsOf(top) ? one : top), race)
  if (best === race) return [`这场就是最好的，${formatClockDuration(secondsOf(race))}。`]
  const { today } = teller.glance
  return [
    `${/最好.*比.*快/.test(text) ? '快' : '慢'}了${gainText(secondsOf(race) - secondsOf(best))}，最好的是${dayText(best.day, today)}的${best.entry.name}，${formatClockDuration(secondsOf(best))}。`,
  ]
}

/** Beside the one before it over the same distance */
function formerTold(teller: Teller, race: Run): string[] {
  const km = race.entry.distanceKm ?? 0
  const isLike = ({ entry, day }: Run) => day < race.day && isSameDistance(entry.distanceKm, km)
  const before = runsMeant(teller, { ...ALL_RUNS, kind: isRace(race) ? 'race' : null })
    .filter(isLike)
    .at(-1)
  const gain = (before?.entry.durationSeconds ?? 0) - (race.entry.durationSeconds ?? 0)
  if (!before) return ['在它以前没有同样距离的比赛可以比。']
  const { today } = teller.glance
  return [
    `${gain > 0 ? '快' : '慢'}了${gainText(Math.abs(gain))}：${dayText(race.day, today)}的${race.entry.name}${formatClockDuration(race.entry.durationSeconds)}，前一场是${dayText(before.day, today)}的${before.entry.name}，${formatClockDuration(before.entry.durationSeconds)}。`,
  ]
}

const MOST = 8

const lengthOf = ({ entry }: Run) => entry.distanceKm ?? 0

/** The one that the question singles out */
function raceOf(races: readonly Run[], { text, isLeast }: FigureAsked): { race: Run; word: string } {
  const most = (valueOf: (race: Run) => number) =>
    races.reduce((top, one) => (valueOf(one) > valueOf(top) ? one : top))
  if (MEANS_LAST.test(text) && !/最(?![近后])/.test(text)) return { race: races.at(-1)!, word: '' }
  if (/最[长远]/.test(text)) return { race: most(lengthOf), word: '最长的是' }
  if (/最[快好]|哪[场次].*快/.test(text)) return { race: most(worthOf), word: '最好的是' }
  if (/心率.*最高|最高.*心率/.test(text) && !MEANS_LAST.test(text))
    return { race: most(({ entry }) => entry.heartRate ?? 0), word: '心率最高的是' }
  if (isLeast && !/最短/.test(text)) return { race: most((race) => -worthOf(race)), word: '最慢的是' }
  const [, number] = /第([二三四五六七八九2-9])[次场个]/.exec(text) ?? []
  const nth = number ? races[numberIn(number) - 1] : undefined
  return { race: nth ?? (/第一|首次|最早|开始/.test(text) ? races[0]! : races.at(-1)!), word: '' }
}

export function racesTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const races = racesMeant(teller, asked)
  const [period] = asked.periods
  const [first] = runsMeant(teller, { ...asked, kind: null, km: null, periods: [] })
  // Of that year it may be none, and another race is no answer.
  const ever =
    period && runsMeant(teller, { ...ALL_RUNS, kind: 'race' }).filter((race) => isRaceNamed(race, asked.text))
  const missed = ever?.at(-1)
  if (missed && !races.some((race) => isRaceNamed(race, asked.text)))
    return [
      `${teller.name}${period?.name}没有${missed.entry.name}的记录。`,
      `最近一次是${dayText(missed.day, today)}，${formatClockDuration(missed.entry.durationSeconds)}。`,
    ]
  if (!races.length) {
    if (first && period && period.to < first.day)
      return [
        `${teller.name || '你'}的记录从${dayText(first.day, today)}开始，${period.name}的我看不到。`,
        ...(teller.isOwn ? ['那时的成绩告诉我，或者[做：在菜单的「设备管理」里导入历史记录]。'] : []),
      ]
    const trained = asked.km ? bestTold(teller, { ...asked, turn: 'best', seconds: null }) : []
    // 我最好的半马多少: it may have been run in training, or within a longer race.
    if (/最[好快]/.test(asked.text) && trained[0] && !trained[0].includes('没有')) return trained
    return [
      `${teller.name}${period?.name ?? ''}没有${asked.km ? distanceText(asked.km) : '这样'}的比赛记录。`,
      ...trained.slice(0, 1).filter((text) => !text.includes('没有')),
    ]
  }
  // 最好的三次
  const [, many] = /(?:最[好快]的?|前)(\d|[两三四五])(?:[次场个名]|是|$)/.exec(asked.text) ?? []
  if (many && races.length > 1) {
    const best = [...races].sort((a, b) => worthOf(b) - worthOf(a)).slice(0, numberIn(many))
    return [
      `${teller.name}最好的${best.length}场是${best.map(({ entry }) => formatClockDuration(entry.durationSeconds)).join('、')}。`,
      `${best.map(({ day, entry }) => `${dayText(day, today)}的${entry.name}`).join('，')}。`,
    ]
  }
  const isOne =
    races.length === 1 ||
    asked.isLeast ||
    (!asked.isAll &&
      !asked.last &&
      (!period ||
        /上一?[次场]|最近|最后一?[场次]|那[场个次]|最[快好慢差惨长远]|哪[场次].*快|第一/.test(asked.text)))
  if (!isOne)
    return [
      asked.last
        ? `最近${Math.min(asked.last, races.length)}场的成绩在这儿。`
        : `${teller.name}${period?.name ?? ''}一共${races.length}场，成绩在这儿。`,
      tableOf(
        ['哪天', '比赛', '成绩'],
        races
          .slice(-(asked.last ?? MOST))
          .map(({ day, entry }) => [
            dayText(day, today),
            entry.name,
            formatClockDuration(entry.durationSeconds),
          ]),
      ),
    ]
  const { race, word } = raceOf(races, asked)
  if (/比(?!赛).*(pb|最好|纪录|巅峰)/i.test(asked.text)) return besideBestTold(teller, race, asked.text)
  if (/比(?!赛)|相比/.test(asked.text)) return formerTold(teller, race)
  const { entry, day } = race
  if (asked.measure === 'heart' && /最高|到多/.test(asked.text))
    return [
      `${teller.name}${dayText(day, today)}的${entry.name}心率最高到${highestHeart(race)}，平均${Math.round(entry.heartRate ?? 0)}。`,
    ]
  // 去年越野赛爬升多少
  if (asked.measure === 'climb' && entry.elevationMeters)
    return [
      `${teller.name}${dayText(day, today)}的${entry.name}爬升${Math.round(entry.elevationMeters)}米。`,
      `那场跑了${formatClockDuration(entry.durationSeconds)}。`,
    ]
  // 成绩多少 after the race itself
  if (/^(那|是|的)*成绩(多少|呢|怎么样|几分)?$/.test(asked.text.trim()))
    return [
      `跑了${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}。`,
      ...halvesTold(race),
    ]
  if (/几天|多久了|多少天/.test(asked.text))
    return [
      `${teller.name}${daysBetween(day, today)}天了，上次比赛是${dayText(day, today)}的${entry.name}。`,
      `那场跑了${formatClockDuration(entry.durationSeconds)}。`,
    ]
  return [
    `${teller.name}${word}${dayText(day, today)}的${entry.name}${word ? '，' : ''}跑了${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}${asked.measure === 'heart' && entry.heartRate ? `，心率${Math.round(entry.heartRate)}` : ''}。`,
    ...halvesTold(race),
  ]
}
