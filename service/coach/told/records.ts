/*
 * Takes a question already read into a FigureAsked and finds the function that answers it.
 * figuresTold is the way in: it has toldOf make the answer and adds a notice when the records
 * begin partway through the time asked about. toldOf first tries the special cases and moves a
 * mistaken date to where a run is found, then lets settled adjust the question, and at last looks
 * up the turn in TELLINGS or explains through nothingTold why there is nothing. Several steps
 * start over with a changed question, so each change has to undo the condition that led to it.
 */
import { daysBetween, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { lengthOf, type Period } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import { ALL_RUNS, DAYS_IN, MEANS_LAST, type FigureAsked, type Sport } from '../reading/figure-asked.ts'
import { alikeTold } from './alike.ts'
import { distanceText, KIND_NAMES, nameOf, ONE, runInWords, whenOf } from './amounts.ts'
import { companyTold, progressTold, reachTold, routeTold, shareTold } from './around.ts'
import { compareTold } from './beside.ts'
import { bestTold, fastestRepTold } from './bests.ts'
import { clockTold } from './clock.ts'
import { activitiesMeant, countTold, didTold, isOfUnits, sportsTold, sumTold, whatTold } from './counts.ts'
import { habitTold } from './habits.ts'
import { plusTold } from './plus.ts'
import { racesTold } from './races.ts'
import {
  fasterTold,
  firstTold,
  formerTold,
  heartOftenTold,
  heartReachedTold,
  lastTold,
  mostTold,
  whenTold,
} from './ranked.ts'
import { restTold, streakTold } from './rests.ts'
import { orWeekBefore, runsMeant, type Teller } from './runs.ts'
import { inItsTime } from './spans.ts'
import { setsTold, splitsTold } from './splits.ts'
import { trendTold } from './trend.ts'
import { eachTold, topTold } from './units.ts'
import { missingTold, undatedTold } from './unrecorded.ts'
import { judgedTold } from './usual.ts'
import { whyTold } from './why.ts'
import { ASKS_FOR_YEAR, bestYearTold } from './years.ts'

/** Figures from the records: of any time, any training, and whatever of it is asked for */

export { kmText } from './amounts.ts'

/**
 * Each string is a piece of the answer in order. The first matters most, since figuresTold and
 * toldOf join their additions to it.
 */
type Telling = (teller: Teller, asked: FigureAsked) => string[]

/**
 * A Record over all turns, so a new turn does not compile until it has an entry here. Many
 * questions are answered by toldOf before this table is reached.
 */
const TELLINGS: Record<FigureAsked['turn'], Telling> = {
  sum: sumTold,
  count: countTold,
  did: didTold,
  what: whatTold,
  rest: restTold,
  streak: streakTold,
  each: eachTold,
  top: topTold,
  compare: compareTold,
  most: mostTold,
  faster: fasterTold,
  former: formerTold,
  first: firstTold,
  last: lastTold,
  clock: clockTold,
  best: bestTold,
  race: racesTold,
  splits: splitsTold,
  why: whyTold,
  judge: judgedTold,
  progress: progressTold,
  route: routeTold,
  mates: companyTold,
  weather: (_, { text }) => missingTold(text),
  share: shareTold,
  reach: reachTold,
  sets: setsTold,
  when: whenTold,
  alike: alikeTold,
  trend: trendTold,
  plus: plusTold,
}
/** They say themselves what is missing. */
const WITHOUT_RUNS = new Set<FigureAsked['turn']>([
  'rest',
  'streak',
  'compare',
  'best',
  'race',
  'why',
  'judge',
  'progress',
  'mates',
  'weather',
  'reach',
  'alike',
  'trend',
  'plus',
])

/**
 * With more than one sport in the question these turns go to sportsTold and not to their entry in
 * TELLINGS.
 */
const OF_SPORTS = new Set<FigureAsked['turn']>(['sum', 'count', 'what', 'did'])

/** They know what to do with several times. */
const OF_SEVERAL = new Set<FigureAsked['turn']>([
  'sum',
  'compare',
  'faster',
  'top',
  'best',
  'why',
  'sets',
  'alike',
  'progress',
])

/**
 * Says why there is nothing, from the surest reason down: the time lies before the first record,
 * something else was done that day, the last run before it, or a run perhaps not synced yet.
 */
function nothingTold(teller: Teller, asked: FigureAsked): string[] {
  const { sport, kind, periods, km, isAtLeast, title } = asked
  const [first] = teller.activities
  const [period] = periods
  const { today } = teller.glance
  // Only when the time ended before the first activity; if it merely began before, reachOf adds
  // its notice to a real answer.
  if (first && period && period.to < dayOf(first))
    return [
      `${teller.name || '你'}的记录从${dayText(dayOf(first), today)}开始，${period.name}的我看不到。`,
      ...(teller.isOwn
        ? ['以前在别的 App 里跑的也能导进来，[做：在菜单的「设备管理」里导入历史记录]。']
        : []),
    ]
  const what = km
    ? `${distanceText(km)}${isAtLeast ? '以上' : ''}的跑步`
    : `${asked.heartOver ? `平均心率过${asked.heartOver}的` : ''}${title ?? (kind ? KIND_NAMES[kind] : ONE[sport])}的`
  // Looked up for a single day only, with ALL_RUNS in place of the conditions that found nothing,
  // so the answer can say what was done instead.
  const others = period && period.from === period.to ? activitiesMeant(teller, { ...ALL_RUNS, periods }) : []
  const instead = others.at(-1)
  const before = period && runsMeant(teller, ALL_RUNS, { from: '2000-01-01', to: period.from }).at(-1)
  // The advice to sync needs a time that reaches today, the runner's own records and a question
  // about runs without a place or hours; otherwise the first sentence stands alone.
  return [
    `${teller.name}${whenOf(asked)}没有${what}记录。`,
    ...(instead
      ? [
          `那天是${instead.entry.name}，${runInWords(instead, instead.entry.distanceKm ? 'RUN' : 'STRENGTH')}。`,
        ]
      : before && period.from === period.to
        ? [`在那以前最后一次跑是${nameOf(before, today)}，${runInWords(before)}。`]
        : period && period.to >= today && teller.isOwn && sport === 'RUN' && !asked.place && !asked.hours
          ? ['跑了没同步的话，打开手表的 App 传一次。']
          : []),
  ]
}

/** 练了多久 after a day of weights */
function otherSport(teller: Teller, asked: FigureAsked): Sport | null {
  const sports: Sport[] = ['STRENGTH', 'RIDE', 'SWIM']
  // The order of the list decides when several sports fit: strength before riding before swimming.
  // Null leaves the sport of the question as it was.
  return sports.find((sport) => runsMeant(teller, { ...asked, sport }).length) ?? null
}

const OF_AMOUNTS = new Set<FigureAsked['turn']>(['sum', 'count', 'each', 'did', 'rest', 'most'])
/** A tenth of a time without records is no false figure yet. */
const REACHES = 0.1

/** 去年 12 月, of which only two days were recorded */
function reachOf(teller: Teller, { turn, periods: [period] }: FigureAsked): string[] {
  const [first] = teller.activities
  const begun = first && dayOf(first)
  // Silent when the records cover the whole time, and when they begin after its end, where
  // nothingTold has its own words.
  if (!begun || !period || !OF_AMOUNTS.has(turn) || period.from >= begun || period.to < begun) return []
  // For a December of 31 days with records from the 30th, 29 / 31 is far over a tenth and is told.
  // Records from the 4th miss 3 / 31, just under it, and nothing is said.
  const missing = daysBetween(period.from, begun) / lengthOf(period)
  return missing > REACHES ? [`记录从${dayText(begun, teller.glance.today)}才开始，在那以前的我看不到。`] : []
}

export function figuresTold(teller: Teller, given: FigureAsked): string[] {
  const told = toldOf(teller, given)
  // Looks at the question as it was given, not as toldOf may have moved it, and only where it has
  // a single time.
  const [reach] = given.periods.length === 1 ? reachOf(teller, given) : []
  const [first = '', ...more] = told
  // The closing 。 is cut off so that the notice carries on the first sentence; the other sentences
  // stay as they are.
  return reach ? [`${first.replace(/。$/, '')}，${reach}`, ...more] : told
}

/** These ask for this very week. */
const OF_ITSELF = new Set<FigureAsked['turn']>(['did', 'rest', 'streak', 'compare', 'plus', 'reach'])

/** What its parts make of it, once the time is known */
function settled(teller: Teller, given: FigureAsked): FigureAsked {
  // Each rule that fits returns a changed question. Those that move the day or the week call
  // settled again, so that the later rules see the new time; the others change the turn, kind or
  // length and are done.
  const { turn, periods, unit, weekdays } = given
  // 昨天没跑，前天呢: the last one is what the question came to.
  const isOfLast = periods.length > 1 && !OF_SEVERAL.has(turn)
  // Of several times the last is kept unless the turn can deal with more than one.
  const asked = isOfLast ? { ...given, periods: periods.slice(-1) } : given
  // 周六呢 on a Saturday on which nobody has run yet
  const [day] = asked.periods
  // Holds only when the question names a weekday, that day is today, neither 今天 nor 这周 is said and
  // nothing was run yet. Moved back seven days the day is no longer today, which ends the
  // recursion.
  const isOfLastWeek =
    day?.of === 'day' &&
    day.from === teller.glance.today &&
    /周[一二三四五六日天]/.test(teller.glance.question) &&
    !/今[天晚早]|这周/.test(teller.glance.question) &&
    !runsMeant(teller, ALL_RUNS, day).length
  if (isOfLastWeek) {
    const from = shiftDateKey(day.from, -7)
    const before = { ...day, from, to: from, name: dayText(from, teller.glance.today) }
    return settled(teller, { ...asked, periods: [before] })
  }
  // On a Monday morning 这周 has nothing to tell yet.
  const week = day && !OF_ITSELF.has(turn) && asked.sport === 'RUN' ? orWeekBefore(day, [teller]) : day
  // Compared by identity: orWeekBefore must hand back the same object when it keeps the week, or
  // this would never come to rest.
  if (week !== day) return settled(teller, { ...asked, periods: [week!] })
  // 赛前一个月跑了多少: a month has no monthly mean.
  const [span] = asked.periods
  // A time counts as one unit up to a tenth over its usual length, so a slightly longer month is
  // still one.
  const isOne = span && (span.of === 'day' || (unit && lengthOf(span) <= 1.1 * DAYS_IN[unit]))
  if (turn === 'each' && isOne && !weekdays) return { ...asked, turn: 'sum' }
  // 长距离跑了几次 30 以上的: a marathon is as long.
  if (asked.kind === 'long' && asked.km && asked.isAtLeast) return { ...asked, kind: null }
  // 上次 3000 米测试, of whom only has trained over it
  if (turn === 'last' && asked.kind === 'race' && asked.km && !runsMeant(teller, asked).length)
    return { ...asked, turn: 'race' }
  // 上次跑 30 公里 may have been a marathon.
  const isFurther =
    turn === 'last' && asked.km !== null && asked.kind !== 'race' && !runsMeant(teller, asked).length
  // Reached when no run had the length asked for: 30 km becomes 30 km or more, and a marathon may
  // then be the answer.
  return isFurther ? { ...asked, isAtLeast: true } : asked
}

/** 间歇我最快一组跑了多少 is of all sessions. */
const isFastestSet = ({ turn, text, periods, isThis }: FigureAsked) =>
  turn === 'sets' &&
  /最快/.test(text) &&
  periods[0]?.of !== 'day' &&
  !isThis &&
  !/上次|最近|那[次天]|哪/.test(text)

/**
 * With a heart limit and no 平均 in the text, these turns count how often the peak reached it.
 */
const OFTEN = new Set<FigureAsked['turn']>(['count', 'did', 'last', 'reach'])

/** 昨天心率到过 180 没: of one run how high it went, of many their means */
const isOfPeak = ({ heartOver, periods, isThis, text }: FigureAsked) =>
  heartOver !== null &&
  (isThis || periods[0]?.of === 'day' || (!periods.length && MEANS_LAST.test(text))) &&
  !/平均|哪[次天场]|什么时候/.test(text)

/** 上周六 may have been a week earlier. */
const MISTAKEN_DAYS = [1, -1, 2, -2, -7]
/** They ask for that very day. */
const OF_THAT_DAY = new Set<FigureAsked['turn']>([
  'did',
  'count',
  'what',
  'rest',
  'clock',
  'compare',
  'faster',
])

/** 2 月 2 号那场马拉松, which was last year's */
function inOtherYear(teller: Teller, asked: FigureAsked): FigureAsked | null {
  const [time, ...others] = asked.periods
  const isMeant = asked.kind === 'race' && (time?.of === 'day' || time?.of === 'month') && !others.length
  // Whoever names the year, or a day beside today, means that one.
  if (!isMeant || !/\d ?(月|号|日)/.test(teller.glance.question) || /年/.test(teller.glance.question))
    return null
  // 跑了没 and 几次 ask about that very date and may truly be answered with none; and a race already
  // found there needs no other year.
  if (asked.turn === 'did' || asked.turn === 'count' || runsMeant(teller, asked).length) return null
  const { today } = teller.glance
  // One year back is tried first, then two, then three, and the first with a matching race wins.
  const found = [1, 2, 3]
    .map((by) => {
      // Only the year changes, month and day are kept as text: 2025-02-02 becomes 2024-02-02.
      const [from, to] = [time.from, time.to].map(
        (day) => `${Number(day.slice(0, 4)) - by}${day.slice(4)}`,
      ) as [string, string]
      return {
        ...time,
        from,
        to,
        name: time.of === 'day' ? dayText(from, today) : `${from.slice(0, 4)}年${time.name}`,
      }
    })
    .find((period) => runsMeant(teller, asked, period).length)
  // The new time is known to hold a race, so when toldOf starts over with it this function returns
  // null and the loop ends.
  return found ? { ...asked, periods: [found] } : null
}

/**
 * The lookbehind keeps 前半马 and 后半马, the halves of a marathon, from being read as the race 半马.
 */
const NAMES_RACE = /(?<![前后上下])半马|全马|马拉松|比赛/
/** 上周日的半马 may have been some Sundays earlier. */
const DAYS_AWAY = 31

/** The race that is nearest to the day on which none was run */
function raceNear(teller: Teller, asked: FigureAsked, day: Period): FigureAsked | null {
  // A question without a kind still counts if its text names a race; one that asks for another
  // kind is left to the rest of onOtherDay.
  const isMeant = asked.kind === 'race' || (!asked.kind && NAMES_RACE.test(asked.text))
  if (!isMeant || runsMeant(teller, asked).length) return null
  const awayOf = (run: { day: DateKey }) => Math.abs(daysBetween(day.from, run.day))
  const around = { from: shiftDateKey(day.from, -DAYS_AWAY), to: shiftDateKey(day.from, DAYS_AWAY) }
  // Nearest in either direction: a race three days after the day goes before one five days
  // earlier.
  const [race] = runsMeant(teller, { ...asked, kind: 'race' }, around).sort((a, b) => awayOf(a) - awayOf(b))
  if (!race) return null
  const period = { ...day, from: race.day, to: race.day, name: dayText(race.day, teller.glance.today) }
  return { ...asked, kind: 'race', periods: [period] }
}

/** 周六那个长距离, which was run on Sunday */
function onOtherDay(teller: Teller, asked: FigureAsked): FigureAsked | null {
  const [day, ...others] = asked.periods
  // Races get a wide search of their own first; the few shifted days below are for other kinds of
  // run.
  const race =
    day?.of === 'day' && !others.length && !OF_THAT_DAY.has(asked.turn) ? raceNear(teller, asked, day) : null
  if (race) return race
  const isMeant = asked.kind && asked.kind !== 'race' && day?.of === 'day' && !others.length
  if (!isMeant || OF_THAT_DAY.has(asked.turn) || runsMeant(teller, asked).length) return null
  const { today } = teller.glance
  // The order of MISTAKEN_DAYS is the order of preference. For Saturday 2024-06-15 it tries the
  // 16th, 14th, 17th, 13th and then the 8th, and stops at the first with a matching run.
  const found = MISTAKEN_DAYS.map((by) => shiftDateKey(day.from, by))
    .map((from) => ({ ...day, from, to: from, name: dayText(from, today) }))
    .find((period) => runsMeant(teller, asked, period).length)
  return found ? { ...asked, periods: [found] } : null
}

/** 这周为什么显示 0 公里, on a Monday */
function zeroTold(teller: Teller, { turn, text, periods: [period] }: FigureAsked): string[] | null {
  // The 0 has to stand alone: those in 10, 0.5 or 0:30 do not count as a question about nothing
  // being shown.
  const isOfZero = turn === 'why' && /(?<![\d.])0(?![\d.:])|没(有)?(数据|记录|显示)/.test(text)
  // Only a time that has not ended yet and has no run in it; for a past one the question goes on
  // to whyTold.
  const isOpen = period && period.to >= teller.glance.today && !runsMeant(teller, ALL_RUNS, period).length
  return isOfZero && isOpen
    ? [`${period.name}还没有跑步的记录，所以是 0。`, '跑了没同步的话，打开手表的 App 传一次。']
    : null
}

/**
 * The first step that has an answer ends it, so the order is part of the meaning: corrections of
 * the date come before settled, and the readings by wording come before the table of turns.
 */
function toldOf(teller: Teller, given: FigureAsked): string[] {
  const zero = zeroTold(teller, given)
  if (zero) return zero
  const former = inOtherYear(teller, given)
  if (former) return toldOf(teller, former)
  const other = onOtherDay(teller, given)
  if (other) {
    const [first, ...more] = toldOf(teller, other)
    // The runner named another day, so the answer has to show the real one. If no sentence has it
    // yet, the kind and the day are put in front.
    const isNamed = [first, ...more].some((text) => text!.includes(other.periods[0]!.name))
    if (isNamed) return [first!, ...more]
    return [`${KIND_NAMES[other.kind!]}是${other.periods[0]!.name}跑的。${first}`, ...more]
  }
  // Without any activity at all, looking further would only give a sentence about one missing
  // kind, so the runner is told how to get records in.
  if (teller.isOwn && !teller.activities.length)
    return [
      given.turn === 'sum' || given.turn === 'count'
        ? '你还没有跑步记录。'
        : '还没有，跑步记录里一次都没有。',
      '[做：在「设备管理」里绑上手表，或者在「运动录入」里记一次]，我就数得出来。',
    ]
  // Another sport is tried only where isMain is set and nothing matched as asked.
  const sport = given.isMain && !runsMeant(teller, given).length ? otherSport(teller, given) : null
  // 早上跑还是晚上跑 names both.
  const hours = given.turn === 'clock' ? null : given.hours
  // inItsTime works on the question before settled does, since settled tests and moves the periods
  // it is given.
  const asked = settled(teller, inItsTime(teller, { ...given, hours, sport: sport ?? given.sport }))
  const { turn } = asked
  // 结婚前一个月 is no month before today.
  const isUndated = teller.isOwn && asked.periods.every(({ name }) => name.startsWith('前'))
  // every is also true of an empty list, so a question without any time gets here too; undatedTold
  // decides by its text, and null lets it go on.
  const undated = isUndated ? undatedTold(asked.text) : null
  if (undated) return undated
  const known =
    habitTold(teller, asked) ?? (ASKS_FOR_YEAR.test(asked.text) ? bestYearTold(teller, asked) : null)
  if (known) return known
  // Has to be asked before heartOftenTold: did and last are in OFTEN as well, but about a single
  // run the answer is how high it went, not how many times.
  if (isOfPeak(asked)) return heartReachedTold(teller, asked)
  if (asked.heartOver && OFTEN.has(turn) && !/平均/.test(asked.text)) return heartOftenTold(teller, asked)
  if (isFastestSet(asked)) return fastestRepTold(teller, asked)
  if (asked.sports.length > 1 && OF_SPORTS.has(turn)) return sportsTold(teller, asked)
  // Keeps the tellings that take a run for granted from being called without one. what looks at
  // activities, while turns in WITHOUT_RUNS, questions of units and those with several times go
  // through unchecked and speak for themselves.
  const isKnown =
    turn === 'what'
      ? activitiesMeant(teller, asked).length > 0
      : WITHOUT_RUNS.has(turn) ||
        isOfUnits(asked) ||
        asked.periods.length > 1 ||
        runsMeant(teller, asked).length > 0
  return isKnown ? TELLINGS[turn](teller, asked) : nothingTold(teller, asked)
}
