/*
 * Answers questions about past races. Two kinds of comparison are tried first: the time between
 * two races, and the latest race beside that of a past period. After that the races meant are
 * gathered; an empty list gets an explanation, several may get a table, and otherwise one race is
 * singled out and described by what was asked of it. Much of this takes the last item of a list as
 * the latest, so the runs must come oldest first.
 */
import { gainText } from '../../../src/home/bests/efforts.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { Run } from '../../figures/glance.ts'
import { isHilly, isRace, isRaceNamed } from '../../figures/which-run.ts'
import { dayText, numberIn, paceText, tableOf } from '../../figures/words.ts'
import { ALL_RUNS, MEANS_LAST, type FigureAsked } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { distanceText, highestHeart, nameOf, worthOf } from './amounts.ts'
import { bestTold } from './bests.ts'
import { spanText } from './ranked.ts'
import { runsMeant, type Teller } from './runs.ts'
import { halvesTold } from './splits.ts'

/** What a race was, found by its year, its distance or its name */

function racesMeant(teller: Teller, asked: FigureAsked): Run[] {
  // 75 km through the hills is a race by its length, whatever it is called.
  const isTrail = asked.kind === 'trail'
  const races = runsMeant(teller, { ...asked, isThis: false, kind: isTrail ? 'trail' : 'race' }).filter(
    (run) => !isTrail || isRace(run) || /赛|\d/.test(run.entry.name),
  )
  // A name only narrows the list. If no race bears it, all of them are returned, so a caller that
  // needs the named one has to check again, as racesTold does.
  const named = races.filter((race) => isRaceNamed(race, asked.text))
  return named.length ? named : races
}

/**
 * Within five per cent: 21.3 km matches 21.1, while 10.6 does not match 10. A missing distance on
 * either side matches nothing.
 */
const isSameDistance = (one: number | null, other: number) => Math.abs((one ?? 0) / other - 1) < 0.05

/** 比 PB 差多少 */
function besideBestTold(teller: Teller, race: Run, text: string): string[] {
  // A run without a time counts as endlessly slow, so it cannot replace a timed one as the best.
  const secondsOf = ({ entry }: Run) => entry.durationSeconds ?? Infinity
  // The search starts from the race itself and changes only for a strictly faster one. An equal
  // time therefore leaves the race as best, which the identity check below depends on.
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
  // Strictly earlier days only, so the race is never set beside itself.
  const isLike = ({ entry, day }: Run) => day < race.day && isSameDistance(entry.distanceKm, km)
  // A trail run can be taken for a race by its name alone; it is then compared with runs of every
  // kind.
  const before = runsMeant(teller, { ...ALL_RUNS, kind: isRace(race) ? 'race' : null })
    .filter(isLike)
    .at(-1)
  // Earlier time minus this one, so above zero is faster: 5400 before and 5280 now is a gain of
  // 120 seconds.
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
function raceOf(races: readonly Run[], { text, isLeast, rank }: FigureAsked): { race: Run; word: string } {
  // Needs at least one race, since the reduce has no starting value; racesTold returns before this
  // on an empty list. On a tie the earlier race stays.
  const most = (valueOf: (race: Run) => number) =>
    races.reduce((top, one) => (valueOf(one) > valueOf(top) ? one : top))
  // 上上次比赛
  if (/上上一?[次场回个]/.test(text) && races.length > 1) return { race: races.at(-2)!, word: '' }
  // 最近 and 最后 still mean the last race, but any other 最 asks for a comparison and goes on to the
  // rules below.
  if (MEANS_LAST.test(text) && !/最(?![近后])/.test(text)) return { race: races.at(-1)!, word: '' }
  if (/最[长远]/.test(text)) return { race: most(lengthOf), word: '最长的是' }
  // 半马第二快是哪场
  const ranked =
    rank > 1 && /第.[快好]/.test(text) ? [...races].sort((a, b) => worthOf(b) - worthOf(a))[rank - 1] : null
  // Rank 2 takes the second of the sorted copy. With fewer races than the rank there is nothing
  // there, and the later rules decide.
  if (ranked) return { race: ranked, word: `第${'一二三四五'[rank - 1]}快的是` }
  if (/最[快好]|哪[场次].*快/.test(text)) return { race: most(worthOf), word: '最好的是' }
  // With words for the last race, the highest heart rate within that race is meant, not the race
  // that had the highest.
  if (/心率.*最高|最高.*心率/.test(text) && !MEANS_LAST.test(text))
    return { race: most(({ entry }) => entry.heartRate ?? 0), word: '心率最高的是' }
  // A day in the hills is slow, and no bad race.
  const level = races.filter((race) => !isHilly(race))
  // If every race was hilly there is nothing fair to compare, and this rule is passed over.
  if (/最[差惨]|拉胯|崩/.test(text) && level.length)
    return {
      race: level.reduce((worst, one) => (worthOf(one) < worthOf(worst) ? one : worst)),
      word: '最差的是',
    }
  if (isLeast && !/最短/.test(text)) return { race: most((race) => -worthOf(race)), word: '最慢的是' }
  const [, number] = /第([二三四五六七八九2-9])[次场个]/.exec(text) ?? []
  // Counted from the oldest, so 第三场 is index 2. A number beyond the list gives undefined and ends
  // at the first or the latest race.
  const nth = number ? races[numberIn(number) - 1] : undefined
  return { race: nth ?? (/第一|首次|最早|开始/.test(text) ? races[0]! : races.at(-1)!), word: '' }
}

/** 从全马到这次半马隔了多久, 两场比赛隔了几天 */
function apartTold(teller: Teller, { text }: FigureAsked): string[] | null {
  if (!/隔了?(多久|[几多少]+个?[天周月])/.test(text)) return null
  const races = runsMeant(teller, { ...ALL_RUNS, kind: 'race' })
  // 半马 after 前, 后, 上 or 下 is not taken as a distance. Repeated names collapse into one, which then
  // counts as no pair.
  const lengths = [...new Set(text.match(/(?<![前后上下])半马|全马|\d+公里/g))].map(distanceIn)
  // With several distances, the latest race of each is taken, and one that was never raced drops
  // out. Otherwise the last two races are meant.
  const meant =
    lengths.length > 1
      ? lengths.flatMap(
          (km) => races.filter(({ entry }) => isSameDistance(entry.distanceKm, km!)).at(-1) ?? [],
        )
      : races.slice(-2)
  // The question may name the later race first, so the pair is put in order of days before the
  // span is told.
  const [first, second] = meant.sort((a, b) => a.day.localeCompare(b.day))
  if (!first || !second) return null
  const { today } = teller.glance
  return [`隔了${spanText(first.day, second.day)}：${nameOf(first, today)}，${nameOf(second, today)}。`]
}

/** 越野赛爬升比去年多吗, 成绩比去年差了多少: the last of them beside that time's */
function besideThenTold(teller: Teller, asked: FigureAsked): string[] | null {
  const { today } = teller.glance
  const [period, ...others] = asked.periods
  // Needs exactly one period, already over, and a 比 that is not part of 比赛.
  if (!period || others.length || period.to >= today || !/比(?!赛)/.test(asked.text)) return null
  const [now, then] = [racesMeant(teller, { ...asked, periods: [] }).at(-1), racesMeant(teller, asked).at(-1)]
  // The latest race must lie after the period, or it would be compared with itself or with a race
  // of the same time.
  if (!now || !then || now.day <= period.to) return null
  const [up, before] = [now, then].map(({ entry }) => Math.round(entry.elevationMeters ?? 0)) as [
    number,
    number,
  ]
  const gain = (then.entry.durationSeconds ?? 0) - (now.entry.durationSeconds ?? 0)
  // Times in the hills are compared only over a like distance; otherwise the question is left to
  // the climb or to the rest of racesTold.
  if (
    asked.kind === 'trail' &&
    asked.measure !== 'climb' &&
    isSameDistance(now.entry.distanceKm, then.entry.distanceKm ?? 0)
  )
    return [
      `${gain > 0 ? '快' : '慢'}了${gainText(Math.abs(gain))}：${nameOf(now, today)}${formatClockDuration(now.entry.durationSeconds)}，${nameOf(then, today)}${formatClockDuration(then.entry.durationSeconds)}。`,
    ]
  // A climb of zero, which also stands for a missing one, gives no comparison.
  if (asked.measure !== 'climb' || !up || !before) return null
  return [
    `${up === before ? '一样' : `${up > before ? '多' : '少'}了${Math.abs(up - before)}米`}：${nameOf(now, today)}爬升${up}米，${nameOf(then, today)}${before}米。`,
  ]
}

export function racesTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const apart = apartTold(teller, asked) ?? besideThenTold(teller, asked)
  if (apart) return apart
  // 哪次最好 after the last three
  const isOfLast = asked.last !== null && /哪一?[次场个]|最[好快差慢]/.test(asked.text)
  // For 最近三场哪次最好 only the last three are kept, and the best is then sought among them.
  const races = racesMeant(teller, asked).slice(isOfLast ? -asked.last! : 0)
  const [period] = asked.periods
  // The first run of any kind and any time, which shows where the records begin.
  const [first] = runsMeant(teller, { ...asked, kind: null, km: null, periods: [] })
  // Of that year it may be none, and another race is no answer.
  const ever =
    period && runsMeant(teller, { ...ALL_RUNS, kind: 'race' }).filter((race) => isRaceNamed(race, asked.text))
  // The latest race of that name in any year, looked up only when a period was asked about.
  const missed = ever?.at(-1)
  if (missed && !races.some((race) => isRaceNamed(race, asked.text)))
    return [
      `${teller.name}${period?.name}没有${missed.entry.name}的记录。`,
      `最近一次是${dayText(missed.day, today)}，${formatClockDuration(missed.entry.durationSeconds)}。`,
    ]
  // Past this block there is at least one race, which raceOf depends on.
  if (!races.length) {
    // A period that ended before the first record is told as out of sight, not as a time without
    // races.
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
  // Fewer races than asked for are simply all listed, and the sentence counts those found: 最好的三次
  // with two races speaks of two.
  if (many && races.length > 1) {
    const best = [...races].sort((a, b) => worthOf(b) - worthOf(a)).slice(0, numberIn(many))
    return [
      `${teller.name}最好的${best.length}场是${best.map(({ entry }) => formatClockDuration(entry.durationSeconds)).join('、')}。`,
      `${best.map(({ day, entry }) => `${dayText(day, today)}的${entry.name}`).join('，')}。`,
    ]
  }
  // One race is described when the list or the question points to one. Without a period that is
  // the usual case, unless all or the last few were asked for.
  const isOne =
    races.length === 1 ||
    asked.isLeast ||
    isOfLast ||
    // 去年冬季马拉松平均心率多少
    (asked.measure === 'heart' && !asked.isAll && !asked.last) ||
    (!asked.isAll &&
      !asked.last &&
      (!period ||
        /上一?[次场]|最近|最后一?[场次]|那[场个次]|最[快好慢差惨长远高]|哪[场次].*快|第一/.test(asked.text)))
  // The sentence counts all the races, while the table keeps the latest eight unless a number was
  // given: of twelve, eight are shown.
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
  // Has to come before the plain comparison, whose pattern would also match a question about the
  // best and answer with the race before.
  if (/比(?!赛).*(pb|最好|纪录|巅峰)/i.test(asked.text)) return besideBestTold(teller, race, asked.text)
  if (/比(?!赛)|相比/.test(asked.text)) return formerTold(teller, race)
  const { entry, day } = race
  if (asked.measure === 'heart' && /最高|到多/.test(asked.text))
    return [
      `${teller.name}${dayText(day, today)}的${entry.name}心率最高到${highestHeart(race)}，平均${Math.round(entry.heartRate ?? 0)}。`,
    ]
  // 上次全马后半程慢了多少
  const [halves] = /后半程?.{0,4}[慢快掉]了?(多少|几)/.test(asked.text) ? halvesTold(race) : []
  if (halves) {
    // Takes the first sentence from halvesTold apart at its commas to put the change first. It
    // counts on three parts in that order, so a new wording there must be matched here.
    const [early, late, change] = halves.replace('。', '').split('，')
    return [`${change}：${early}，${late}。`, `说的是${teller.name}${dayText(day, today)}的${entry.name}。`]
  }
  // 上次半马平均心率多少
  if (asked.measure === 'heart' && entry.heartRate && /多少|几/.test(asked.text))
    return [
      `${teller.name}${dayText(day, today)}的${entry.name}平均心率${Math.round(entry.heartRate)}，最高到${highestHeart(race)}。`,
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
  // Whole weeks, with 多 for days left over: 17 days are 2周多, 14 are 2周.
  const ago = daysBetween(day, today)
  if (/几天|多久了|多少天|几周|多少周/.test(asked.text))
    return [
      `${teller.name}${/周/.test(asked.text) ? `${Math.floor(ago / 7)}周${ago % 7 ? '多' : ''}` : `${ago}天`}了，上次比赛是${dayText(day, today)}的${entry.name}。`,
      `那场跑了${formatClockDuration(entry.durationSeconds)}。`,
    ]
  return [
    `${teller.name}${word}${dayText(day, today)}的${entry.name}${word ? '，' : ''}跑了${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}${asked.measure === 'heart' && entry.heartRate ? `，心率${Math.round(entry.heartRate)}` : ''}。`,
    ...halvesTold(race),
  ]
}
