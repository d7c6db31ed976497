/*
 * Answers questions about fastest times: over a distance, under a time limit, by rank, by year or
 * by repetition. Control enters at bestTold, which tries one reading of the question after another
 * and returns the lines of the first that fits; helpers that return null hand the question on.
 * fastestRepTold is a separate entry for interval sessions. Times come either from effortsOver,
 * read from the activities, or from bestEffortsOf, whose bests can also stem from the profile and
 * then may lack a date. Counts and first or latest mentions take the efforts in the order
 * effortsOver gives them, so they depend on that being oldest first.
 */
import { bestEffortDistanceLabel, gainText } from '../../../src/home/bests/efforts.ts'
import type { BestEffort, DistanceEfforts } from '../../../src/lib/api/schedule.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { vdotFromEffort } from '../../../src/training/ability/vdot.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { isRace, repsOf } from '../../figures/which-run.ts'
import { dayText, paceText, shortNumber, tableOf } from '../../figures/words.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf } from '../../runs/activity.ts'
import { EFFORT_DISTANCES, effortsOver } from '../../runs/efforts.ts'
import { ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { runOf, type Run } from '../../figures/glance.ts'
import { kmText, rankText } from './amounts.ts'
import { runsMeant, within, type Teller } from './runs.ts'
import { bestsByYearTold } from './years.ts'

/** The fastest over a distance, and who has ever been under a time */

const distanceFor = (km: number | null) =>
  km ? EFFORT_DISTANCES.find((metres) => Math.abs(metres / (km * 1000) - 1) < 0.02) : undefined

/** 5 公里, 10 公里和半马 */
const distancesIn = (text: string) =>
  [...text.matchAll(/(?<![前后上下])半马|全马|\d+公里/g)].flatMap(
    ([name]) => distanceFor(distanceIn(name)) ?? [],
  )

/**
 * Undefined for a result without a date, which callers must handle before comparing days or
 * looking up the run.
 */
const dayOfEffort = ({ date }: BestEffort) => date?.slice(0, 10)
const whenRun = (effort: BestEffort, { glance }: Teller) => {
  const day = dayOfEffort(effort)
  // 哪年的 wants the year, of this one too.
  const year = /哪一?年/.test(glance.question) && day?.startsWith(glance.today.slice(0, 4)) ? '今年' : ''
  return day ? `${year}${dayText(day, glance.today)}` : '训练档案里记的'
}

/** 2023 年 5 月 21 日的环湖半程马拉松 */
const whereRun = (effort: BestEffort, teller: Teller) =>
  `${whenRun(effort, teller)}${effort.name && dayOfEffort(effort) ? `的${effort.name}` : ''}`

/** 破三 is a marathon's, 40 minutes are a 10 km race's. */
const DISTANCES_BY_TIME: [least: number, metres: number][] = [
  [2.2 * 3600, 42_195],
  [64 * 60, 21_097],
  [27 * 60, 10_000],
  [13 * 60, 5000],
  [0, 3000],
]

function under(teller: Teller, asked: FigureAsked, seconds: number): string[] {
  const { periods, km, text } = asked
  // A named distance wins; otherwise the time itself picks one, from the longest down. Three hours
  // are 10,800 s, above 7,920, so the marathon; 90 minutes are 5,400 s, above 3,840, so the half.
  // The last row starts at 0, so a positive time finds a row and the assertion holds.
  const metres = distanceFor(km) ?? DISTANCES_BY_TIME.find(([least]) => seconds >= least)![1]
  const [period] = periods
  const label = bestEffortDistanceLabel(metres)
  const efforts = effortsOver(teller.activities, metres).filter(
    (effort) => !period || within(period)({ day: effort.date.slice(0, 10) }),
  )
  // Strictly below the limit: a marathon of exactly 3:00:00 has not broken three hours.
  const done = efforts.filter(({ elapsedSeconds }) => elapsedSeconds < seconds)
  const time = formatClockDuration(seconds)
  const when = `${teller.name}${period?.name ?? ''}`
  if (!done.length) {
    const best = [...efforts].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]
    // No effort was under the limit, so the best one is at or above it and this gap can't be
    // negative.
    if (best && /差/.test(text))
      return [
        `差${gainText(best.elapsedSeconds - seconds)}，最快是${formatClockDuration(best.elapsedSeconds)}。`,
      ]
    return [
      best
        ? `${when}${label}还没进过${time}，最快${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, teller)}。`
        : `${when}没有${label}的记录。`,
    ]
  }
  // 我哪几年破过三
  if (/哪[几些]一?年/.test(text)) {
    // A year with several such efforts is named once, in the order of the efforts, while the count
    // after it is of efforts and not of years.
    const years = [...new Set(done.map(({ date }) => date.slice(0, 4)))]
    return [`${teller.name}${years.join('、')}年，一共${done.length}次。`]
  }
  // From here on done has at least one entry, because the empty case has returned above. That is
  // what makes the assertions on its first and last entry hold.
  if (/[几多少]+[次个场回]/.test(text))
    return [
      `${when}${label}进${time}一共${done.length}次。`,
      `第一次是${whenRun(done[0]!, teller)}，最近一次${whenRun(done.at(-1)!, teller)}。`,
    ]
  // 破三最快多少
  if (/最[快好]/.test(text)) {
    const best = [...done].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)[0]!
    return [`${when}${label}最快${formatClockDuration(best.elapsedSeconds)}，${whereRun(best, teller)}。`]
  }
  const isLast = /上一?[次回]|最近|最后/.test(text)
  // Without a word for the latest one, the answer is the first time the limit was broken.
  const one = done.at(isLast ? -1 : 0)!
  return [
    `${/没|吗/.test(text) ? '进过，' : ''}${when}${isLast ? '最近一' : '第一'}次${label}进${time}是${whenRun(one, teller)}，${formatClockDuration(one.elapsedSeconds)}。`,
    ...(done.length > 1 ? [`一共进过${done.length}次。`] : []),
  ]
}

/**
 * The distances used when the question names none, and the only ones weighed against each other.
 * They are matched exactly against distanceM, so they must be the same whole metres.
 */
const COUNTED = [5000, 10_000, 21_097, 42_195]

/** 今年PB了几次: each time that a distance was run faster than ever before */
function timesTold(teller: Teller, { periods: [period], km }: FigureAsked): string[] {
  const own = distanceFor(km)
  const found = (own ? [own] : COUNTED).map((metres) => {
    // The best so far runs through all efforts of the distance, also those outside the period, so
    // a year's count is measured against what was run before it.
    let best = Infinity
    const faster = effortsOver(teller.activities, metres).filter(({ elapsedSeconds, date }) => {
      const isBest = elapsedSeconds < best
      // Has to be read before best is overwritten on the next line, or the first effort would
      // never be recognised as such.
      const isFirst = best === Infinity
      if (isBest) best = elapsedSeconds
      // The first effort sets the mark but breaks none, and an equal time doesn't count. Efforts
      // of 25:00, 24:30, 24:45 and 24:10 give two improvements, 24:30 and 24:10.
      return isBest && !isFirst && (!period || within(period)({ day: date.slice(0, 10) }))
    })
    // Each counted effort is faster than the one before it, so the last of them is also the
    // fastest within the period.
    return { label: bestEffortDistanceLabel(metres), times: faster.length, last: faster.at(-1) }
  })
  const broken = found.filter(({ times }) => times)
  const sum = broken.reduce((all, { times }) => all + times, 0)
  const when = `${teller.name}${period?.name ?? '有记录以来'}`
  return sum
    ? [
        `${when}刷新了${sum}次PB。`,
        `${broken.map(({ label, times, last }) => `${label}${times}次，到${formatClockDuration(last!.elapsedSeconds)}`).join('；')}。训练里跑出来的也算。`,
      ]
    : [`${when}没有刷新过PB。`]
}

/** 75 公里 is nobody's usual distance: the fastest whole run of that length */
function ofDistanceTold(teller: Teller, asked: FigureAsked): string[] {
  // A run without a pace counts as infinitely slow and sorts behind those that have one.
  const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm ?? Infinity
  const [best, next] = runsMeant(teller, asked).sort((a, b) => paceOf(a) - paceOf(b))
  const { today } = teller.glance
  const heart = asked.heartUnder ? `心率${asked.heartUnder}以下的` : ''
  const when = `${teller.name}${asked.periods[0]?.name ?? ''}${heart}`
  if (!best) return [`${when}没有${kmText(asked.km!)}的记录。`]
  const told = ({ entry, day }: Run) =>
    `${formatClockDuration(entry.durationSeconds)}，平均${paceText(entry.paceSecondsPerKm)}，${dayText(day, today)}`
  return [`${when}${kmText(asked.km!)}最快${told(best)}。`, ...(next ? [`第二快是${told(next)}。`] : [])]
}

/** 上一次PB是什么时候: over any of the usual distances */
function lastBestTold(teller: Teller, asked: FigureAsked): string[] {
  // Takes the standing best of each distance, then orders these by date. The answer is therefore
  // the newest of at most four bests, not the latest improvement in a longer chain at one
  // distance.
  const bests = COUNTED.flatMap((metres) => {
    const [best] = effortsOver(teller.activities, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
    return best ?? []
  }).sort((a, b) => b.date.localeCompare(a.date))
  const [last, next] = bests
  const told = (one: (typeof bests)[number]) =>
    `${whenRun(one, teller)}，${bestEffortDistanceLabel(one.distanceM)}${formatClockDuration(one.elapsedSeconds)}`
  // The text has to be replaced when nothing was found: with the same wording and no distance,
  // bestTold would choose this branch again and the two would call each other without end.
  return last
    ? [`${teller.name}最近一次PB是${told(last)}。`, ...(next ? [`再往前是${told(next)}。`] : [])]
    : bestTold(teller, { ...asked, text: '' })
}

/** 今年的半马成绩是这十年第几好: that year's best among those of all years */
function yearRankTold(teller: Teller, { periods, km, text }: FigureAsked): string[] | null {
  const metres = distanceFor(km)
  const year = periods.find(({ of }) => of === 'year')?.from.slice(0, 4)
  if (!metres || !year || !/第几|排(名|第|老)/.test(text)) return null
  // Holds the fastest time of each year. With 1:50 in one year, 1:45 in the next and 1:47 in the
  // third, the sorted order is 1:45, 1:47, 1:50, and the third year has index 1, told as second.
  const best = new Map<string, number>()
  for (const { date, elapsedSeconds } of effortsOver(teller.activities, metres)) {
    const own = date.slice(0, 4)
    best.set(own, Math.min(best.get(own) ?? Infinity, elapsedSeconds))
  }
  const sorted = [...best].sort(([, a], [, b]) => a - b)
  const place = sorted.findIndex(([own]) => own === year)
  // A year without an effort over this distance isn't in the map, and null lets bestTold look for
  // another answer.
  return place < 0
    ? null
    : [
        `第${place + 1}，${year}年${bestEffortDistanceLabel(metres)}最快${formatClockDuration(sorted[place]![1])}。`,
        `跑过的${sorted.length}年里，最好的是${sorted[0]![0]}年，${formatClockDuration(sorted[0]![1])}。`,
      ]
}

/** 我哪个距离最有潜力: the one that is worth least beside the others */
function weakestTold(bests: readonly BestEffort[]): string[] | null {
  const worths = bests
    .filter(({ distanceM }) => COUNTED.includes(distanceM))
    .map(({ distanceM, elapsedSeconds }) => ({
      name: bestEffortDistanceLabel(distanceM),
      vdot: vdotFromEffort(distanceM, elapsedSeconds) ?? 0,
    }))
    .sort((a, b) => a.vdot - b.vdot)
  // With a single distance both names point at the same object, so the identity check below turns
  // the answer into null instead of comparing a distance with itself.
  const [least, most] = [worths[0], worths.at(-1)]
  return least && most && least !== most
    ? [
        `${least.name}，按跑力折才${least.vdot.toFixed(1)}，最好的${most.name}有${most.vdot.toFixed(1)}。`,
        '差得越多，练起来涨得越快。',
      ]
    : null
}

/** In which of two years it was faster */
function ofTimesTold(teller: Teller, { periods, km, text }: FigureAsked): string[] {
  // The assertion relies on bestTold, which comes here only when the distance is a known one.
  const efforts = effortsOver(teller.activities, distanceFor(km)!)
  // Periods without an effort drop out, and the rest are sorted fastest first. So first is the
  // faster one whatever the order in the question, and the differences below are never negative.
  const bests = periods
    .flatMap((period) => {
      const own = efforts.filter(({ date }) => within(period)({ day: date.slice(0, 10) }))
      return own.length
        ? { name: period.name, seconds: Math.min(...own.map((one) => one.elapsedSeconds)) }
        : []
    })
    .sort((a, b) => a.seconds - b.seconds)
  const [first, second] = bests
  if (!first || !second) {
    // With one period left, the one that is missing is found by its differing name; with none
    // left, first is undefined and the plain refusal is told.
    const missing = periods.find(({ name }) => name !== first?.name)
    return [
      first && missing
        ? `${missing.name}没有记录，比不了；${first.name}最快${formatClockDuration(first.seconds)}。`
        : '都没有跑过，比不了。',
    ]
  }
  if (/差/.test(text)) return [`差${gainText(second.seconds - first.seconds)}，${first.name}的快。`]
  return [
    `${first.name}快${gainText(second.seconds - first.seconds)}：${formatClockDuration(first.seconds)}，${second.name}${formatClockDuration(second.seconds)}。`,
  ]
}

/**
 * Finds the whole run behind a best, which carries a day but no link to its activity that is used
 * here. ALL_RUNS keeps the filters of the question out of the search, and among several runs of
 * that day the longest is taken.
 */
function runOfBest(teller: Teller, best: BestEffort): Run | undefined {
  const day = dayOfEffort(best)
  const runs = day ? runsMeant(teller, ALL_RUNS, { from: day, to: day }) : []
  return runs.sort((a, b) => (b.entry.distanceKm ?? 0) - (a.entry.distanceKm ?? 0))[0]
}

/** A race is measured a little longer than its distance, and its result is that of the whole. */
const MEASURED_LONGER = 1.02
function wholeRaceTold(teller: Teller, best: BestEffort): string[] {
  const { distanceKm, durationSeconds } = runOfBest(teller, best)?.entry ?? {}
  // For a half marathon the limit is 21,097 m times 1.02, about 21,519 m. A run of 21.4 km is
  // still told as the race itself, one of 22 km is not, since the best was then only a part of a
  // longer run.
  if (!distanceKm || !durationSeconds || distanceKm * 1000 > best.distanceM * MEASURED_LONGER) return []
  // Only a total slower than the best adds anything to what was already said.
  return durationSeconds > best.elapsedSeconds
    ? [`那场从头到尾 ${shortNumber(distanceKm)} 公里，用了 ${formatClockDuration(durationSeconds)}。`]
    : []
}

/** 第二快的半马 */
function rankedTold(
  teller: Teller,
  { rank, periods, text }: FigureAsked,
  efforts: readonly BestEffort[],
): string[] {
  const sorted = [...efforts].sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
  // The rank counts from 1. A rank beyond the number of efforts gives undefined, which leads to
  // the last answer below.
  const [best, one] = [sorted[0], sorted[rank - 1]]
  const when = `${teller.name}${periods[0]?.name ?? ''}`
  // 差几秒 after the second best
  if (best && one && /^[那还]?[差慢]/.test(text))
    return [
      `差${gainText(one.elapsedSeconds - best.elapsedSeconds)}：${formatClockDuration(best.elapsedSeconds)}和${formatClockDuration(one.elapsedSeconds)}。`,
    ]
  return one
    ? [
        `${when}${rankText('最快', rank)}的${bestEffortDistanceLabel(one.distanceM)}是${formatClockDuration(one.elapsedSeconds)}，${whereRun(one, teller)}。`,
      ]
    : [`${when}一共只有${efforts.length}次，排不到第${rank}。`]
}

/**
 * A share of the asked length: for 1000 m, repetitions between 950 and 1050 m count.
 */
const NEAR_LENGTH = 0.05

/** 1000 米间歇我最快一组跑了多少: of all sessions, not only the last */
export function fastestRepTold(teller: Teller, asked: FigureAsked): string[] {
  // Takes round lengths such as 400, 1200 or 3000, and the digit guards keep it from finding 500
  // inside 1500. Without a match metres is undefined and repetitions of every length compete.
  const [, metres] = /(?<!\d)([1-9]00|[1-5]000|1[26]00|2500)(?!\d)米?/.exec(asked.text) ?? []
  const all = runsMeant(teller, { ...asked, kind: 'reps', km: null }).flatMap((run) =>
    repsOf(run)
      .filter(({ distanceM }) => !metres || Math.abs(distanceM / Number(metres) - 1) < NEAR_LENGTH)
      .map((rep) => ({ run, rep })),
  )
  // Sorted by pace and not by duration, as a shorter repetition would otherwise win merely by
  // being short.
  const [best] = all.sort((a, b) => a.rep.paceSecPerKm! - b.rep.paceSecPerKm!)
  return best
    ? [
        `${teller.name}${metres ? `${metres}米` : ''}最快一组${formatClock(best.rep.durationS)}，${dayText(best.run.day, teller.glance.today)}的${best.run.entry.name}。`,
        `配速${paceText(best.rep.paceSecPerKm)}。`,
      ]
    : [`${teller.name}没有${metres ? `${metres}米` : ''}分组的记录。`]
}

/** 现在比今年最好的时候差多少: the last three months beside the best, distance by distance */
function nowBesideBest(distances: readonly DistanceEfforts[]): string[] | null {
  // A distance is compared only if it has both an overall and a recent effort. With none, null is
  // returned below and bestTold goes on.
  const known = distances.flatMap(({ distanceM, best, recent }) =>
    best && recent && COUNTED.includes(distanceM)
      ? { name: bestEffortDistanceLabel(distanceM), best: best.elapsedSeconds, now: recent.elapsedSeconds }
      : [],
  )
  const behind = known.filter(({ best, now }) => now > best)
  const level = known.filter(({ best, now }) => now <= best)
  const told = behind.map(
    ({ name, best, now }) =>
      `${name}慢${gainText(now - best)}（现在${formatClockDuration(now)}，最好${formatClockDuration(best)}）`,
  )
  if (!known.length) return null
  // Where no distance is level, all known ones are behind, and as known isn't empty, told has a
  // first entry.
  return level.length
    ? [
        `不差，${level.map(({ name }) => name).join('、')}的最好成绩就是最近三个月跑的。`,
        ...(told.length ? [`只有${told.join('，')}。`] : []),
      ]
    : [`${told[0]}。`, ...(told.length > 1 ? [`${told.slice(1).join('，')}。`] : [])]
}

const FORMER_BEST =
  /(pb|最好(成绩)?|纪录)(之前|以前|前面|前一|的?上一|再往前)|(之前|原来|前一个|上一个)的?(那个)?(pb|最好|纪录)/i

/** 半马 PB 之前那个成绩: what it broke */
function formerBestTold(teller: Teller, best: BestEffort): string[] | null {
  // Without a date there is no telling what came before, so the filter lets nothing through and
  // the result is null. Efforts of the same day are left out too.
  const day = dayOfEffort(best)
  const [before] = effortsOver(teller.activities, best.distanceM)
    .filter(({ date }) => day !== undefined && date.slice(0, 10) < day)
    .sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
  if (!before) return null
  const gain = `快了${gainText(before.elapsedSeconds - best.elapsedSeconds)}`
  const now = formatClockDuration(best.elapsedSeconds)
  const told = `之前最好是${formatClockDuration(before.elapsedSeconds)}，${whereRun(before, teller)}。`
  // Asked for the amount, the gain comes first; otherwise the former best leads. Both orders carry
  // the same facts.
  return /快了?多少|[差提]/.test(teller.glance.question)
    ? [`${gain}，现在是${now}。`, told]
    : [told, `后来${gain}，到${now}。`]
}

/** 半马比全马配速快多少, in the order in which they are named */
function pacesTold(bests: readonly BestEffort[], named: readonly number[], text: string): string[] {
  // The bests arrive in their own order, so they are sorted back into that of the question. The
  // caller makes sure there are exactly two, both of them in named.
  const [one, other] = [...bests]
    .sort((a, b) => named.indexOf(a.distanceM) - named.indexOf(b.distanceM))
    .map(({ distanceM, elapsedSeconds }) => ({
      name: bestEffortDistanceLabel(distanceM),
      pace: (1000 * elapsedSeconds) / distanceM,
    })) as [{ name: string; pace: number }, { name: string; pace: number }]
  // Positive when the first-named distance has the quicker pace. A half in 1:45:00 is 298.6 s per
  // km and a marathon in 3:45:00 is 319.9, so the half is told as 21 seconds faster.
  const gain = Math.round(other.pace - one.pace)
  // 全马跟半马哪个跑得好: by what each is worth
  if (/好|强|水平/.test(text)) {
    const worths = bests.map((best) => ({
      name: bestEffortDistanceLabel(best.distanceM),
      vdot: vdotFromEffort(best.distanceM, best.elapsedSeconds) ?? 0,
    }))
    const [better, worse] = worths.sort((a, b) => b.vdot - a.vdot) as [(typeof worths)[0], (typeof worths)[0]]
    return [
      `${better.name}跑得更好，按跑力折是${better.vdot.toFixed(1)}，${worse.name}${worse.vdot.toFixed(1)}。`,
      '差一两点很平常，短的练得多，短的就好。',
    ]
  }
  return [
    `${one.name}每公里${gain > 0 ? '快' : '慢'}${Math.abs(gain)}秒：${one.name}${paceText(one.pace)}，${other.name}${paceText(other.pace)}。`,
    '都是按最好成绩算的。',
  ]
}

/** Whole years of somebody's life */
const yearsBetween = (birth: string, day: string) =>
  Number(day.slice(0, 4)) - Number(birth.slice(0, 4)) - (day.slice(5) < birth.slice(5) ? 1 : 0)

/**
 * The order of the branches decides the answer, as many questions fit more than one pattern.
 * Special wordings come first, the single best of a distance later, and the table of all distances
 * last. A new branch placed too early would take questions away from those below it.
 */
export function bestTold(teller: Teller, asked: FigureAsked): string[] {
  const { glance, userId, activities } = teller
  const [period] = asked.periods
  // 心率 150 以下跑 10 公里最快多少: whole runs, whose hearts are known
  if (asked.km && (asked.heartUnder || (asked.isWithoutRaces && !distanceFor(asked.km))))
    return ofDistanceTold(teller, { ...asked, kind: null })
  if (asked.seconds) return under(teller, asked, asked.seconds)
  // Undefined when no usual distance lies within 2 percent of the asked one. Asked for 21 km,
  // 21,097 m is only 0.5 percent off and would fit.
  const distance = distanceFor(asked.km)
  const byYear = distance ? bestsByYearTold(teller, asked, distance) : null
  if (byYear) return byYear
  // The period and the wish to leave out races are applied to the activities before any best is
  // looked for, so a slower time can be the best of this selection.
  const chosen = activities
    .filter((activity) => !period || within(period)({ day: dayOf(activity) }))
    .filter((activity) => !asked.isWithoutRaces || !isRace(runOf(activity)))
  const known = bestEffortsOf(glance.world, userId, glance.today, chosen)
  // Results from the profile never passed through the two filters above, so they are kept only
  // when neither a period nor the exclusion of races was asked for.
  const bests = known.distances.flatMap(({ best, distanceM }) =>
    best && ((!period && !asked.isWithoutRaces) || best.source !== 'PROFILE') ? { ...best, distanceM } : [],
  )
  const when = `${teller.name}${period?.name ?? ''}`
  const singled =
    yearRankTold(teller, asked) ??
    (/潜力|短板|最弱|弱项|更?该练/.test(asked.text) ? weakestTold(bests) : null)
  if (singled) return singled
  // Only without a distance: the last best over a named one is answered further down by that
  // distance's own best.
  if (/上一?[次回个]|最近一?次|最后一次/.test(asked.text) && !asked.km) return lastBestTold(teller, asked)
  if (asked.periods.length > 1 && distanceFor(asked.km)) return ofTimesTold(teller, asked)
  if (/[几多少]+[次回]|PB了?(没|吗|[几多]少?个)/i.test(asked.text)) return timesTold(teller, asked)
  const named = distancesIn(asked.text)
  const several = bests.filter(({ distanceM }) => named.some((metres) => metres === distanceM))
  // Two distances with a word of comparison are set against each other; two or more without one
  // are simply listed below.
  if (several.length === 2 && /[快慢差]|哪个.*[好强]/.test(asked.text))
    return pacesTold(several, named, asked.text)
  if (several.length > 1)
    return [
      `${when}${several.map((one) => `${bestEffortDistanceLabel(one.distanceM)}${formatClockDuration(one.elapsedSeconds)}`).join('，')}。`,
      `分别是${several.map((one) => whenRun(one, teller)).join('、')}跑的。`,
    ]
  const metres = distanceFor(asked.km)
  const isOfNow = /现在|目前|这阵/.test(asked.text) && /比|差|慢/.test(asked.text)
  // False when the question isn't about now, null when nothing can be compared; both fall through.
  // Without a distance in the question all of them are looked at.
  const besideBest =
    isOfNow && nowBesideBest(known.distances.filter(({ distanceM }) => !metres || distanceM === metres))
  if (besideBest) return besideBest
  // Ranks within chosen, so the second fastest of a year is counted among that year's efforts.
  if (metres && asked.rank > 1) return rankedTold(teller, asked, effortsOver(chosen, metres))
  // Stays undefined when metres is, so a best found here always belongs to the asked distance.
  const best = bests.find(({ distanceM }) => distanceM === metres)
  const former = best && FORMER_BEST.test(asked.text) ? formerBestTold(teller, best) : null
  if (former) return former
  // 全马 PB 那天心率多少
  const run = best && asked.measure === 'heart' ? runOfBest(teller, best) : undefined
  // The heart rate is the average of the whole run, while the time told beside it is that of the
  // best effort. Without a recorded heart rate the question gets the ordinary answer below.
  if (best && run?.entry.heartRate)
    return [
      `${when}${bestEffortDistanceLabel(best.distanceM)}最快那次平均心率${Math.round(run.entry.heartRate)}。`,
      `跑了${formatClockDuration(best.elapsedSeconds)}，${whenRun(best, teller)}。`,
    ]
  const day = best && dayOfEffort(best)
  const birth = /[几少]岁|多大/.test(asked.text) && profileOf(glance.world, userId).birthDate?.slice(0, 10)
  // Needs a dated best and a known birth date. The age is one year less when the month and day of
  // the race come before those of the birthday.
  if (day && birth)
    return [
      `${yearsBetween(birth, day)}岁，${whereRun(best, teller)}，${formatClockDuration(best.elapsedSeconds)}。`,
    ]
  if (best)
    return [
      `${when}${bestEffortDistanceLabel(best.distanceM)}最快${formatClockDuration(best.elapsedSeconds)}，${asked.measure === 'pace' ? `平均${paceText((best.elapsedSeconds * 1000) / best.distanceM)}，` : ''}${whereRun(best, teller)}。`,
      ...wholeRaceTold(teller, best),
    ]
  if (asked.km && !metres) return ofDistanceTold(teller, asked)
  // The distance is a usual one but bests has no entry for it, so the efforts themselves are
  // searched before saying that there is no record.
  if (metres) {
    const [fastest] = effortsOver(chosen, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
    const label = bestEffortDistanceLabel(metres)
    return fastest
      ? [
          `${when}最快的${label}是${formatClockDuration(fastest.elapsedSeconds)}，${whenRun(fastest, teller)}。`,
        ]
      : [`${when}没有${label}的记录。`]
  }
  // No distance was named if the code gets here, since both cases with one have returned above.
  if (!bests.length)
    return ['还没有成绩，先跑一次，我替你记着。', '[做：热身后全力跑 3 公里]，平路，不热的天。']
  return [
    `${when}各个距离的最好成绩在这儿。`,
    tableOf(
      ['距离', '成绩', '哪天'],
      bests.map((one) => [
        bestEffortDistanceLabel(one.distanceM),
        formatClockDuration(one.elapsedSeconds),
        whenRun(one, teller),
      ]),
    ),
  ]
}
