import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { halvesOf } from '../../figures/runs.ts'
import { isRaceNamed } from '../../figures/which-run.ts'
import { dayText, paceText, tableOf } from '../../figures/words.ts'
import { ALL_RUNS, type FigureAsked } from '../reading/figure.ts'
import { runsMeant, type Teller } from './runs.ts'

/** What a race was, found by its year, its distance or its name */

function racesMeant(teller: Teller, asked: FigureAsked): Run[] {
  const races = runsMeant(teller, { ...asked, kind: 'race' })
  const named = races.filter((race) => isRaceNamed(race, asked.text))
  return named.length ? named : races
}

/** Seconds per kilometre that everybody feels */
const FADED = 4

export function halvesTold(race: Run): string[] {
  const { first, second } = halvesOf(race) ?? {}
  if (!first?.pace || !second?.pace) return []
  const lost = Math.round(second.pace - first.pace)
  const course =
    lost > FADED ? `后半程每公里慢了${lost}秒` : lost < -FADED ? `后半程每公里快了${-lost}秒` : '前后很匀'
  return [`前半程${paceText(first.pace)}，后半程${paceText(second.pace)}，${course}。`]
}

/** Beside the one before it over the same distance */
function formerTold(teller: Teller, race: Run): string[] {
  const km = race.entry.distanceKm ?? 0
  const isLike = ({ entry, day }: Run) => day < race.day && Math.abs((entry.distanceKm ?? 0) / km - 1) < 0.05
  const before = runsMeant(teller, { ...ALL_RUNS, kind: 'race' })
    .filter(isLike)
    .at(-1)
  const gain = (before?.entry.durationSeconds ?? 0) - (race.entry.durationSeconds ?? 0)
  if (!before) return ['在它以前没有同样距离的比赛可以比。']
  const { today } = teller.glance
  return [
    `${dayText(race.day, today)}的${race.entry.name}${formatClockDuration(race.entry.durationSeconds)}，前一场是${dayText(before.day, today)}的${before.entry.name}，${formatClockDuration(before.entry.durationSeconds)}。`,
    `${gain > 0 ? '快' : '慢'}了${formatClockDuration(Math.abs(gain))}。`,
  ]
}

const MOST = 8

export function racesTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const races = racesMeant(teller, asked)
  const [period] = asked.periods
  const [first] = runsMeant(teller, { ...asked, kind: null, km: null, periods: [] })
  if (!races.length) {
    if (first && period && period.to < first.day)
      return [
        `${teller.name || '你'}的记录从${dayText(first.day, today)}开始，${period.name}的我看不到。`,
        ...(teller.isOwn ? ['那时的成绩告诉我，或者[做：在菜单的「设备管理」里导入历史记录]。'] : []),
      ]
    return [`${teller.name}${period?.name ?? ''}没有这样的比赛记录。`]
  }
  const isOne =
    races.length === 1 ||
    (!asked.isAll && !asked.last && (!period || /上次|最近|上一?场|那[场个次]/.test(asked.text)))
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
  const race = /第一|首次|最早|开始/.test(asked.text) ? races[0]! : races.at(-1)!
  if (/比(?!赛)|相比/.test(asked.text)) return formerTold(teller, race)
  const { entry, day } = race
  return [
    `${teller.name}${dayText(day, today)}的${entry.name}跑了${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}${asked.measure === 'heart' && entry.heartRate ? `，心率${Math.round(entry.heartRate)}` : ''}。`,
    ...halvesTold(race),
  ]
}
