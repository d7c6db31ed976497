/*
 * Turns a question about another runner's training into a few Chinese sentences, the verdict first
 * and the figures or advice after it. The tellers wrapped in `ofTraining` receive that runner's
 * records and sum them over periods; `best`, `goal` and the injury branches look up best times or
 * open injuries themselves. `figures` is the general entrance and hands a question on to the
 * narrower tellers, which also hand on to each other, as `tooMuch` does to `muchOrLittle` and
 * `goal` to `best`. Comparisons take the stretch just before a period as the usual amount. A null
 * result, as from `reachTold` or `theirGoal`, means the question can't be answered here and leaves
 * the reply to the caller.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { bodySituations, injuryFigures } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { timeNamed } from '../../figures/question.ts'
import { dayText, numberIn } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { sightOf } from '../../sight/sight.ts'
import { ALL_RUNS } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { figureAsked } from '../reading/figure.ts'
import { openInjuries, siteOf } from './mate-body.ts'
import { nextOfTeam } from './next-of-team.ts'
import { figuresTold, kmText } from './records.ts'
import { ownRecords, type Teller } from './runs.ts'
import {
  amountIn,
  ASK_THEM,
  bestOf,
  FASTEST,
  fourWeeksBefore,
  lastWeeks,
  likelyOver,
  metresAsked,
  ofTraining,
  recordsOf,
  thisWeek,
  timeAsked,
} from './seen.ts'
import { matesNamed, nameless, type Mate } from './who.ts'

/** How much and how fast a teammate or friend runs, and what that is enough for */

/** 韩雪 asks for no snow. */
const withoutNames = (glance: Glance) => nameless(glance).replaceAll('某人', '')

/**
 * How long somebody has been running is a question about their first run, so it is caught before
 * `figureAsked` gets to read the words as an ordinary figure.
 */
const ofRuns = ofTraining((glance, _, records) => {
  const { today } = glance
  const question = withoutNames(glance)
  if (/(练|跑|跑步)了?(多久|几年|多少年)了|哪年开始/.test(question))
    return figuresTold(records, { ...ALL_RUNS, turn: 'first', text: question })
  const asked = figureAsked(question, today) ?? { ...ALL_RUNS, text: question }
  // A comparison keeps the periods that `figureAsked` paired up; other questions take theirs from
  // `timeAsked`.
  const periods = asked.turn === 'compare' ? asked.periods : timeAsked(glance)
  const isSum = ['sum', 'count', 'did'].includes(asked.turn)
  // A sum, a count or a yes-or-no without a time is taken as this week. Other turns keep the empty
  // list, so that no limit is put on them here.
  return figuresTold(records, { ...asked, periods: periods.length || !isSum ? periods : [thisWeek(glance)] })
})

/**
 * 跑得多不多 matches as well, through the 不 in the closing class, while a plain 跑得多 without any
 * question word doesn't.
 */
const ASKS_IF_MUCH = /[跑练]得?(多|少|勤)不?\1?[吗么嘛不]/

/** 最近跑得多吗: beside what they usually do */
const muchOrLittle = ofTraining((glance, { name }, records) => {
  // A named week is used as it is. Any other time, or none, becomes the last four weeks, because
  // the thresholds below are meant for whole weeks.
  const [asked] = timeAsked(glance)
  const period = asked?.of === 'week' ? asked : lastWeeks(glance, 4, '最近四周')
  const { km, runs } = amountIn(records, period)
  const weeks = asked?.of === 'week' ? 1 : 4
  // The 28 days end on the day before the period begins, so no run counts both as now and as
  // usual.
  const before = { from: shiftDateKey(period.from, -28), to: shiftDateKey(period.from, -1) }
  // Scaled to the length of the period: 100 km in the 28 days before gives 25 km to hold against
  // one week, but 100 km against four.
  const usually = (amountIn(records, before).km / 4) * weeks
  // The same ratio is used both ways. With 100 km as usual, more than 115 counts as more, less
  // than about 87 as less, and what lies between as the same.
  const beside = km > usually * MORE ? '比平时多' : km * MORE < usually ? '比平时少' : '跟平时差不多'
  const facts = `${name}${period.name}跑了${runs}次，${kmText(km)}`
  const before4 = `再往前四周平均一周${kmText(usually / weeks)}`
  // 是不是跑少了 compares; 跑得多吗 asks how much it is for a runner.
  if (COMPARES.test(glance.question)) return [`${beside}，${facts}。`, `${before4}。`]
  // The rows must run from high to low, since the first that fits wins, and the row with 0 must
  // stay, since the `!` relies on a match. 130 km over four weeks is 32.5 a week and gives 不算少.
  const [, much] = MUCH_IN_A_WEEK.find(([least]) => km / weeks >= least)!
  return [`${much}，${facts}。`, `${beside}，${before4}。`]
})
/**
 * The last part, [多少]了, is what catches 跑少了 and 跑多了.
 */
const COMPARES = /平时|以前|之前|比|[多少]了/
/** Kilometres in a week, and what that is among those who run for themselves */
const MUCH_IN_A_WEEK = [
  [55, '多'],
  [30, '不算少'],
  [0, '不多'],
] as const
/** This much more is a difference. */
const MORE = 1.15

/** Of several, one after the other */
function ofEach(glance: Glance, mates: readonly Mate[]): string[] {
  // One period serves everybody named, so that the amounts can be held against each other.
  const period = timeAsked(glance)[0] ?? thisWeek(glance)
  const told = mates.map((mate) => {
    // Checked for each mate on their own: one who hides their training gets a sentence saying so,
    // and isn't told as somebody who ran nothing.
    if (sightOf(glance.world, glance.userId, mate.userId).training === 'NONE')
      return `${mate.name}没把训练给你看`
    const { runs, km } = amountIn(recordsOf(glance, mate), period)
    return runs ? `${mate.name}跑了${runs}次，${kmText(km)}` : `${mate.name}一次没跑`
  })
  return [`${period.name}${told.join('；')}。`]
}

/**
 * The order of the checks matters. Several names come first, then 跑得多吗, then best times, and what
 * is left goes to the last run or to the general figures.
 */
export const figures = (glance: Glance, mate: Mate): string[] => {
  const mates = matesNamed(glance)
  // Copied before it is turned round, because `reverse` works in place and would reorder the array
  // that `matesNamed` handed out.
  if (mates.length > 1) return ofEach(glance, [...mates].reverse())
  if (ASKS_IF_MUCH.test(glance.question)) return muchOrLittle(glance, mate)
  // The names are taken out before the words are read, or a character in a name could pass for
  // part of the question.
  const turn = figureAsked(withoutNames(glance), glance.today)?.turn
  // 老周的10公里多少 asks for a time.
  const asksTime =
    metresAsked(glance.question) &&
    (ASKS_WHEN.test(glance.question) || /(公里|半马|全马|马拉松|k)(多少|几分)/i.test(glance.question))
  if (turn === 'best' || asksTime) return best(glance, mate)
  return (turn === 'last' || turn === 'rest' ? lastTime : ofRuns)(glance, mate)
}

/** What they have done lately: which sessions, and how much */
export const trained = ofTraining((glance, _, records) =>
  figuresTold(records, { ...ALL_RUNS, turn: 'what', periods: [lastWeeks(glance, 4, '最近四周')], text: '' }),
)

/**
 * Serves both as the window and as the divisor of the weekly averages. The sentences spell out 八周,
 * so they have to change along with it.
 */
export const USUAL_WEEKS = 8

export const usual = ofTraining((glance, { name }, records) => {
  // 高明平时几点出门跑
  if (/几点|早上还是晚上|什么时候/.test(glance.question))
    return figuresTold(records, {
      ...ALL_RUNS,
      turn: 'clock',
      periods: [lastWeeks(glance, USUAL_WEEKS, '最近八周')],
      text: withoutNames(glance),
    })
  // The period gets no name because the sentences below don't print it.
  const { runs, km } = amountIn(records, lastWeeks(glance, USUAL_WEEKS, ''))
  // At least one run a week is told once there is any: 3 runs in eight weeks would round to 0 and
  // is told as 1次.
  return runs
    ? [
        `${name}一周大概跑${kmText(km / USUAL_WEEKS)}，${Math.max(1, Math.round(runs / USUAL_WEEKS))}次。`,
        '按最近八周算的。',
      ]
    : [`${name}最近八周没有看得到的跑步。`]
})

export const lastTime = ofTraining((glance, { name }, records) => {
  const { today } = glance
  const asked = figureAsked(withoutNames(glance), today)
  // A kind of run or a distance in the question needs a search through the records, which
  // `figuresTold` does. The plain last run is told below.
  if (asked?.kind || asked?.km) return figuresTold(records, asked)
  const { activities } = records
  // Taking the last element relies on the activities being ordered from oldest to newest.
  const last = activities.filter(isRun).at(-1)
  if (!last) return [`${name}没有看得到的跑步。`, ASK_THEM]
  // A run today or yesterday gets no remark. Three days ago adds 3天没跑了, and from the eighth day on
  // the hint at a watch that hasn't synced comes too.
  const days = daysBetween(dayOf(last), today)
  return [
    `${name}上次跑是${dayText(dayOf(last), today)}，${kmText(kilometresOf(last))}${days > 1 ? `，${days}天没跑了` : ''}。`,
    ...(days > 7 ? ['也可能只是表没同步，[做：发个消息问一句]。'] : []),
  ]
})

const MARATHON = 42_195
const ASKS_WHEN = /(什么|啥)时候|哪[年天场]|几月/

/** 周遥全马什么时候跑的; null where it stands nowhere */
function bestWhen({ world, today }: Glance, { userId, name }: Mate, metres: number): string[] | null {
  const best = bestEffortsOf(world, userId, today).distances.find(
    ({ distanceM }) => distanceM === metres,
  )?.best
  // A best without a date of its own falls back to `profileDate`, which is printed as it stands.
  // With neither there is no day to tell, and the result is null.
  const day = best?.date ? dayText(best.date.slice(0, 10), today) : best?.profileDate
  return best && day
    ? [`${day}，${name}${bestEffortDistanceLabel(metres)}${formatClockDuration(best.elapsedSeconds)}。`]
    : null
}

export function best(glance: Glance, mate: Mate): string[] {
  const { world, userId, question } = glance
  // Has to stay ahead of everything else here, since each later branch may give away a time.
  if (!sightOf(world, userId, mate.userId).bestEfforts)
    return [`${mate.name}没把成绩给你看，我也看不到。`, ASK_THEM]
  const metres = metresAsked(question)
  // 苏小北半马去年最快多少
  // 周遥全马多少 我春天能追上吗 names the time of something else.
  const ofThem = glance.question.split(/[\s，,。？?]+/).filter((part) => !part.includes('我'))
  // Parts that speak of 我 are left out before a time is looked for. If that leaves nothing, the
  // whole question is read after all.
  const isOfTime = timeAsked({ ...glance, question: ofThem.join(' ') || question }).length > 0
  // The stored bests aren't split by period, so a best within a named time is worked out from the
  // runs.
  if (metres && isOfTime) return ofRuns(glance, mate)
  const all = FASTEST.flatMap((one) => {
    const seconds = bestOf(glance, mate.userId, one)
    return seconds ? [`${bestEffortDistanceLabel(one)} ${formatClockDuration(seconds)}`] : []
  })
  const seconds = metres && bestOf(glance, mate.userId, metres)
  // Where `bestWhen` finds no day this is null, and the answer falls through to the plain best
  // time below.
  const when = seconds && ASKS_WHEN.test(question) && bestWhen(glance, mate, metres)
  if (when) return when
  // 全马破三了没
  const [, hours] = /破([三四五3-5])(?!\d)/.exec(question) ?? []
  // Strictly less: exactly 3:00:00 is 10800 seconds, which is not below 3 × 3600, so it is told as
  // 还没有.
  if (seconds && hours && metres === MARATHON)
    return [
      `${seconds < numberIn(hours) * 3600 ? '破了' : '还没有'}，${mate.name}${bestEffortDistanceLabel(metres)}最快${formatClockDuration(seconds)}。`,
    ]
  if (seconds) return [`${mate.name}${bestEffortDistanceLabel(metres)}最快${formatClockDuration(seconds)}。`]
  // A missing distance is said outright, and the times that do exist are offered instead.
  if (metres)
    return [
      `${mate.name}没有${bestEffortDistanceLabel(metres)}的成绩。`,
      ...(all.length ? [`有的是：${all.join('，')}。`] : []),
    ]
  return all.length ? [`${mate.name}的最好成绩：${all.join('，')}。`] : [`${mate.name}还没有看得到的成绩。`]
}

/** A best time younger than this shows that somebody has become faster. */
const FRESH_DAYS = 60

/** Whether they have become faster, or only run more */
export const progress = ofTraining((glance, mate, records) => {
  const { world, userId, today } = glance
  // If the best times are hidden the list stays empty, and the answer rests on the amounts alone.
  const known = sightOf(world, userId, mate.userId).bestEfforts
    ? bestEffortsOf(world, mate.userId, today).distances.flatMap(({ distanceM, best: one }) =>
        one?.date && FASTEST.includes(distanceM) ? { ...one, day: one.date.slice(0, 10) } : [],
      )
    : []
  // Day 60 still counts. Of several fresh bests the longest distance is told, so a half marathon
  // goes before a 5 km.
  const fresh = known
    .filter(({ day }) => daysBetween(day, today) <= FRESH_DAYS)
    .sort((one, other) => other.distanceM - one.distanceM)[0]
  const now = amountIn(records, lastWeeks(glance, 4, '')).km
  const before = amountIn(records, fourWeeksBefore(glance)).km
  const amounts = `最近四周${kmText(now)}，前四周${kmText(before)}。`
  if (fresh)
    return [
      `涨了，${mate.name}${bestEffortDistanceLabel(fresh.distanceM)}的最好成绩${formatClockDuration(fresh.elapsedSeconds)}，是${dayText(fresh.day, today)}刚跑的。`,
      amounts,
    ]
  // 45 km after 40 counts as a rise, 43 doesn't. After four weeks without a run, any distance
  // does.
  return now > before * 1.1
    ? [`跑量涨了，成绩还没有新的：${amounts}`, '快没快，等下一场比赛或者一次 3 公里计时。']
    : [`看不出来，${mate.name}两个月里没有新的最好成绩。`, amounts]
})

/** Less than this is hardly running, and no measure for the next week. */
const LITTLE_KM = 10
/** More than this above the usual is too fast a rise. */
const STEEP = 1.3

/** Whether the week was too much */
export const tooMuch = ofTraining((glance, mate, records) => {
  // 最近跑得多吗 asks for no verdict on a week that has just begun.
  const asksMuch = ASKS_IF_MUCH.test(glance.question) && !/太|过/.test(glance.question)
  // Questions about too little go to the teller that compares both ways, because the verdict below
  // only looks for too much.
  if (asksMuch || /太少|偏少|不够|少了/.test(glance.question)) return muchOrLittle(glance, mate)
  const asked = timeAsked(glance).find(({ of }) => of === 'week')
  // On a Monday morning this week may hold no run yet. Judging it would mean judging 0 km, so the
  // last seven days stand in for it.
  const hasRun = asked !== undefined && amountIn(records, asked).runs > 0
  const week = hasRun ? asked : lastWeeks(glance, 1, '最近七天')
  const { km } = amountIn(records, week)
  const before = { from: shiftDateKey(week.from, -28), to: shiftDateKey(week.from, -1) }
  const usualKm = amountIn(records, before).km / 4
  const warns = /提醒|劝|说一声/.test(glance.question)
  const amounts = `${week.name}${kmText(km)}，前四周平均一周${kmText(usualKm)}。`
  // The first injury in the list is the one that counts; with none, `worst` is undefined and the
  // checks on it fall through.
  const [worst] = openInjuries(glance, mate) ?? []
  const site = worst && siteOf(worst)
  // Comes before the comparison, because with a stopped injury any distance is too much, however
  // small beside the usual.
  if (worst?.status === 'STOPPED' && km)
    return [`多了，${mate.name}的${site}还在停练，一公里都不该跑。`, amounts]
  // With 30 km as usual, anything above 39 is too much. With nothing run before, any distance is,
  // and the advice is then to halve it, since a usual below `LITTLE_KM` gives no sensible target.
  if (km > usualKm * STEEP)
    return [
      `${warns ? '要，' : ''}多了，${mate.name}${amounts}`,
      `[做：劝一句下周${usualKm < LITTLE_KM ? '先跑一半' : `回到${kmText(usualKm)}以内`}]。`,
    ]
  return worst
    ? [`不多，${mate.name}${amounts}`, `${site}还没好，就停在这个量，疼过 3 分再往下减。`]
    : [`不多，${mate.name}${amounts}`]
})

/** What somebody has run lately, they get half as far again if they take it slowly. */
const REACH = 1.5

/** Whether somebody gets to the end of the team's session, or of what is named; null where nothing says how long it is */
function reachTold(glance: Glance, { activities }: Teller, name: string): string[] | null {
  const { from } = lastWeeks(glance, USUAL_WEEKS, '')
  const recent = activities.filter((one) => isRun(one) && dayOf(one) >= from)
  // The 0 keeps `Math.max` from giving -Infinity when there was no run in the eight weeks; the
  // check for null below then catches it.
  const longest = Math.max(0, ...recent.map(kilometresOf))
  // 10k都要一个钟头 明天16k下得来吗: the last one is what is asked of.
  const named = glance.question.split(/[\s，,。]+/).flatMap((part) => distanceIn(part) ?? [])
  // What is named in the question goes before the length found in the description of the team's
  // next session.
  const asked = named.at(-1) ?? distanceIn(nextOfTeam(glance)?.session.details?.description ?? '')
  if (!longest || !asked) return null
  // Four fifths of the longest run, rounded down: after 21 km the advice is to stay within 16.
  if (/合适|比较好/.test(glance.question) && !named.length)
    return [`${kmText(Math.floor(longest * 0.8))}以内，${name}最近八周最长跑过${kmText(longest)}。`]
  const facts = `${name}最近八周最长跑过${kmText(longest)}，这次${kmText(asked)}`
  // A longest run of 12 km reaches up to 18. Beyond that, a race gets advice on building up to 70
  // percent of it, and a session gets advice on turning back.
  return asked <= longest * REACH
    ? [`跑得下来，${facts}。`, '[做：跟慢的那组出发]，后半程有劲再往前走。']
    : /报|半马|全马|马拉松|比赛/.test(glance.question)
      ? [`现在还够不着，${facts}。`, `先把长跑加到${kmText(asked * 0.7)}，一周最多加两公里，到了再报。`]
      : [`现在还够不着，${facts}。`, '[做：跑一半就折返]，出发前跟领队说好在哪里掉头。']
}

const reachOfFit = ofTraining(
  (glance, { name }, records) =>
    reachTold(glance, records, name) ?? [`说不准，${name}最近跑过多长，我看得太少。`, ASK_THEM],
)

/** Whoever is hurt isn't sent out on a long way, however far they ran before. */
export const reach = (glance: Glance, mate: Mate): string[] => {
  const [worst] = openInjuries(glance, mate) ?? []
  // Injuries are looked up first, so the distance is weighed only for somebody without an open
  // one.
  if (!worst) return reachOfFit(glance, mate)
  if (/报|半马|全马|马拉松|比赛/.test(glance.question))
    return [
      `现在说不准，${mate.name}的${siteOf(worst)}还没好。`,
      '赛前八周能连着慢跑两周不疼，就来得及；还疼着，就换一场。',
    ]
  return worst.status === 'STOPPED'
    ? [`先别跑，${mate.name}的${siteOf(worst)}还在停练。`, '想来就来热身、计时、吃早饭。']
    : [
        `最多慢跑 5 公里，${mate.name}的${siteOf(worst)}还没好。`,
        '[做：跑前让对方单腿跳十下]，疼就不跑，跑着疼起来就走回来。',
      ]
}
/**
 * The same question about the asking one: stopped, then injured, then the distance. The null of
 * `reachTold` is passed on.
 */
export const ownReach = (glance: Glance) => {
  const { site = '' } = injuryFigures(glance)
  if (bodySituations.stopped(glance)) return [`先不跑，${site}还在停练。`, '想见大家，就去计时、吃早饭。']
  return bodySituations.injured(glance)
    ? [`最多跟一小段慢跑，${site}还没好。`, '[做：5 公里以内就折返]，疼过 3 分就走回来。']
    : reachTold(glance, ownRecords(glance), '你')
}

/** A season's work makes somebody this much faster. */
const SEASON = 0.03

/** Twice as far takes so much more than twice as long. */
const FATIGUE = 1.06

/** 男朋友半马想破两小时 他现在10公里55分: of somebody who isn't in the app */
export function theirGoal({ question }: Glance): string[] | null {
  const [known, km, minutes] = /(3|5|10) ?(?:公里|k) ?(?:跑|是)?(\d\d) ?分?/i.exec(question) ?? []
  // The run already done is cut out, or its distance and its minutes could be taken for the goal.
  const rest = known ? question.replace(known, '') : ''
  const hoped = timeNamed(minutesCounted(rest))
  // Without a named distance, the hoped time decides which one is likely. The 0 only fills in
  // until the check below returns null for a missing time.
  const metres = metresAsked(rest) ?? likelyOver(hoped ?? 0)
  if (!known || !hoped) return null
  // The time grows with the distance to the power 1.06. 55 minutes over 10 km come to about 7280
  // seconds for a half marathon: over two hours, but within them once 3 percent is taken off, so
  // 差一点.
  const seconds = Number(minutes) * 60 * (metres / 1000 / Number(km)) ** FATIGUE
  const worth = `${km}公里${minutes}分，${bestEffortDistanceLabel(metres)}大约${formatClockDuration(Math.round(seconds))}。`
  const step = '长跑要跟得上：半马前跑过 16 公里，全马前跑过 28 公里，这个数才作准。'
  if (seconds <= hoped) return [`够得着，${worth}`, step]
  return seconds * (1 - SEASON) <= hoped ? [`差一点，${worth}`, step] : [`现在还早，${worth}`, step]
}

/**
 * The place of a character in this string is its value. 五十 gives 5 × 10, and 十五, with no character
 * before the ten, gives 10 + 5.
 */
const DIGITS = '零一二三四五六七八九'
/** 3小时五十: minutes without their unit stay words. */
const minutesCounted = (text: string) =>
  text.replace(/(?<=小时)([二三四五]?)十([一二三四五六七八九]?)/, (_, tens: string, ones: string) =>
    String((tens ? DIGITS.indexOf(tens) : 1) * 10 + (ones ? DIGITS.indexOf(ones) : 0)),
  )

/** Whether they are near what they hope for */
export const goal = (glance: Glance, mate: Mate): string[] => {
  const { question } = glance
  const hoped = timeNamed(minutesCounted(question))
  const metres = metresAsked(question) ?? likelyOver(hoped ?? 0)
  const seconds = bestOf(glance, mate.userId, metres)
  // Without a hoped time or a known best there is nothing to compare, so `best` tells what there
  // is, or that it is hidden.
  if (!hoped || !seconds) return best(glance, mate)
  const label = bestEffortDistanceLabel(metres)
  const facts = `${label}最好${formatClockDuration(seconds)}，要到${formatClockDuration(hoped)}`
  if (seconds <= hoped) return [`行，${mate.name}已经跑过了，${label}最好${formatClockDuration(seconds)}。`]
  // For a goal of 7200 seconds, a best of 7380 shrinks to about 7159 and is within reach; 7500
  // shrinks to 7275 and is not.
  return seconds * (1 - SEASON) <= hoped
    ? [`有戏，${mate.name}${facts}，一个赛季够得着。`, '[做：长距离里加一段比赛配速]，六周后再看。']
    : [`这个赛季还早，${mate.name}${facts}。`, '一个赛季能快百分之三左右，[做：先定中间的一站]。']
}
