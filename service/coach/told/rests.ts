/*
 * Answers questions about days without training and about running streaks, in Chinese sentences.
 * One entry point gathers the training days, packs them with the question and tries a chain of
 * small tellers in order; each returns null when the wording or the period is not its own, and the
 * first answer wins. The other entry point counts consecutive days, or weeks when the question
 * speaks of them. Dates are day keys compared as strings, and the gap arithmetic relies on the
 * days coming oldest first.
 */
import { daysBetween, mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { dayText, numberIn } from '../../figures/words.ts'
import { dayOf } from '../../runs/activity.ts'
import { AFTER, ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { KIND_NAMES, whenOf } from './amounts.ts'
import { runsMeant, within, type Teller } from './runs.ts'
import { injuryWithin } from './why.ts'

/** Days without a run, and days in a row */

interface Rests {
  teller: Teller
  asked: FigureAsked
  today: DateKey
  /** 跑 or 练: of runs alone, or of all training */
  did: '跑' | '练'
  /** On which something was done, oldest first */
  days: readonly DateKey[]
  /** Days since the last one */
  since: number
}

type Telling = (rests: Rests) => string[] | null

// ---- What is asked of them ----

/** 为啥断的 */
const whyTold: Telling = ({ teller, asked: { periods, text } }) => {
  const [then] = periods
  if (!then || !/为[什啥]|原因|怎么回事/.test(text)) return null
  const hurt = teller.isOwn ? injuryWithin(teller, then) : undefined
  return [
    hurt
      ? `那几天你记着${hurt.bodySite.split(' · ')[0]}的伤。`
      : '看不出来，那几天没有记伤病，为什么停你比记录清楚。',
  ]
}

/**
 * Takes the gap between neighbouring days: training on the 3rd and the 7th is 4 days apart, so 3
 * were free, starting on the 4th. Two activities on one day give -1, which never beats the initial
 * 0. Among equal rests the earliest stays.
 */
function longestRest(days: readonly DateKey[]): [length: number, from: DateKey] {
  let [most, from] = [0, days[0] ?? '']
  for (let place = 1; place < days.length; place++) {
    const length = daysBetween(days[place - 1]!, days[place]!) - 1
    if (length > most) [most, from] = [length, shiftDateKey(days[place - 1]!, 1)]
  }
  return [most, from]
}

/** 最长停过几天, 停过没有 */
const longestTold: Telling = ({ teller, asked, today, did, days }) => {
  const { text, periods } = asked
  const isWhether = /[停断歇]过/.test(text)
  if (!isWhether && !/最[长久多]/.test(text)) return null
  const [period] = periods
  // Only rests between two training days of the period count, not the free days at its edges.
  const [length, from] = longestRest(period ? days.filter((day) => within(period)({ day })) : days)
  const until = shiftDateKey(from, length - 1)
  const told = `${dayText(from, today)}到${dayText(until, today)}。`
  if (!length) return [`${teller.name}${whenOf(asked)}没有歇过，天天都${did}了。`]
  if (text.startsWith('什么时候')) return [told]
  // 停过 is only confirmed from seven days up; a shorter rest is told without a yes.
  return [
    `${isWhether && length > 6 ? '停过，' : ''}${teller.name}${whenOf(asked)}最长停过${length}天，${told}`,
  ]
}

/** 赛后歇了几天 */
const afterTold: Telling = ({ teller, asked: { periods }, today, days }) => {
  const [after] = periods
  if (after?.name !== AFTER) return null
  const next = days.find((day) => day >= after.from)
  // The period's first day counts as free unless something was done on it: from the 10th with the
  // next training on the 13th makes 3 days. With no training since, the count stops at today.
  const length = daysBetween(after.from, next ?? today)
  return [
    length
      ? `${teller.name}歇了${length}天${next ? `，${dayText(next, today)}又练了` : '，到今天'}。`
      : '第二天就练了，没有歇。',
  ]
}

const HOW_LONG = /[停歇休息跑练]+了?(有)?[几多少]+天了|停了(有)?(几|多少)天|停跑多久|[几多少]+天没[跑练]/
const SAYS_HOW_LONG = /([\d一两二三四五六七])天没[跑练]/
/**
 * Used for two limits: past it a pause earns advice on coming back, and a spell without rest earns
 * advice to take a day off.
 */
const LONG = 7

/** 停跑几天了, 我两天没跑了吧 */
const nowTold: Telling = ({ teller: { name }, asked: { periods, text }, today, did, days, since }) => {
  const last = days.at(-1)
  // A question that names a period is about that period, not about the pause going on now, so it
  // is left to the later tellers.
  if (periods.length || !last || !(HOW_LONG.test(text) || SAYS_HOW_LONG.test(text))) return null
  const day = dayText(last, today)
  if (since < 2) return [`${name}${SAYS_HOW_LONG.test(text) ? '没有' : '没停'}，${day}刚${did}过。`]
  return [
    `${name}${since}天${SAYS_HOW_LONG.test(text) ? `没${did}` : ''}了，上一次${did}是${day}。`,
    ...(since > LONG ? ['回来头几次减半，先慢跑。'] : []),
  ]
}

/** 上次歇是哪天; 上次歇这么久: as long as this time, and not this time */
const lastTold: Telling = ({ teller, asked: { text }, today, days: all, since }) => {
  if (!/上一?[次回]|最近一次/.test(text)) return null
  const isAsLong = /这么[久长]/.test(text)
  const [, count, unit] = /(\d+|[一两二三四五六七])个?(天|周)/.exec(text) ?? []
  // 两周 becomes 14 days; a question without a number ends at a minimum of 1 below.
  const named = numberIn(count) * (unit === '周' ? 7 : 1)
  // A last training day 6 days ago leaves 5 full free days before today, so an earlier rest must
  // have at least 5 to be as long.
  const least = isAsLong ? Math.max(2, since - 1) : named || 1
  // Today isn't over yet.
  const days = [...new Set(isAsLong ? all : [...all, today])]
  // Walks back from the newest gap, so the first one long enough is the latest. Appending today
  // closes the present pause so that it can be found; 这么久 leaves today out, because the present
  // pause is the yardstick there.
  for (let place = days.length - 1; place > 0; place--) {
    const length = daysBetween(days[place - 1]!, days[place]!) - 1
    const from = shiftDateKey(days[place - 1]!, 1)
    if (length >= least)
      return [`${teller.name}上次歇是${dayText(from, today)}${length > 1 ? `起，歇了${length}天` : ''}。`]
  }
  return null
}

/** 这个月有没有连着歇两天 */
const inRowTold: Telling = ({ asked: { text, periods }, today, days }) => {
  const [, count] =
    /(?:连[着续]|一连)(?:歇|休息?|没跑|没练)(?:过|了)?([\d两三四五六七])天/.exec(text) ??
    /(?:歇|休息?|没跑|没练|停)(?:了|过)*(?:超过|满)([\d两三四五六七])天/.exec(text) ??
    []
  // 上一次连着歇三天是什么时候
  if (!count || /上一?[次回]|最近一次/.test(text)) return null
  const [period] = periods
  const own = period ? days.filter((day) => within(period)({ day })) : days
  // Today is added as a closing mark when the period reaches it, so that a rest still going on is
  // measured too. It isn't counted as a free day itself.
  const [length, from] = longestRest([...own, ...(!period || period.to >= today ? [today] : [])])
  return length >= numberIn(count)
    ? [`有，最长歇了${length}天，从${dayText(from, today)}起。`]
    : [`没有，${period?.name ?? ''}最长只连着歇过${length}天。`]
}

/** 我是不是好久没休息了 */
const longSinceTold: Telling = ({ today, did, days, asked: { text, periods } }) => {
  if (periods.length || !/(好久|很久|多久|太久|[几多少]+天)没.{0,2}(歇|休息)/.test(text)) return null
  let last = today
  const ran = new Set(days)
  // Starts at yesterday, as today may still bring training. With training on the 7th, 8th and 9th
  // and today the 10th, it stops at the 6th: 4 days ago, with 3 days in a row since.
  do last = shiftDateKey(last, -1)
  while (ran.has(last))
  const since = daysBetween(last, today)
  return [
    `${since > LONG ? '是' : '没有'}，上次歇是${dayText(last, today)}，${since > 1 ? `${since}天前` : '昨天'}。`,
    ...(since > LONG ? [`连着${did}了${since - 1}天，[做：今明两天歇一天]。`] : []),
  ]
}

const LATE = 28
const MOST_LISTED = 10

/** 这个月歇了几天 */
const freeTold: Telling = ({ teller: { name }, asked, today, did, days: all }) => {
  // Without a period it takes 28 days, today included, hence 1 - LATE.
  const [period = { from: shiftDateKey(today, 1 - LATE), to: today, name: '最近四周' }] = asked.periods
  const to = period.to < today ? period.to : today
  const days = new Set(all.filter((day) => day >= period.from && day <= to))
  // Both ends belong to the period, so one is added to the difference. Today is not called free
  // while it lasts, unless the period begins today.
  const free = Array.from({ length: daysBetween(period.from, to) + 1 }, (_, place) =>
    shiftDateKey(period.from, place),
  ).filter((day) => !days.has(day) && (day < today || period.from === today))
  if (!free.length) return [`${name}${period.name}一天都没歇，${days.size}天都${did}了。`]
  const isStillOpen = to === today && period.from < today && !days.has(today)
  const list = free.map((day) => dayText(day, today)).join('、')
  return [
    `${name}${period.name}${free.length}天没有${did}，${did}了${days.size}天。`,
    ...(free.length <= MOST_LISTED ? [`没${did}的是${list}。${isStillOpen ? `今天还没${did}。` : ''}`] : []),
  ]
}

export function restTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const isOfRuns = /跑/.test(asked.text)
  // The asked period is not applied here; the tellers that need it cut the days themselves.
  const days = isOfRuns ? runsMeant(teller, ALL_RUNS).map(({ day }) => day) : teller.activities.map(dayOf)
  const last = days.at(-1)
  const rests: Rests = {
    teller,
    asked,
    today,
    did: isOfRuns ? '跑' : '练',
    days,
    since: last ? daysBetween(last, today) : 0,
  }
  // The order decides between tellers whose patterns overlap. freeTold asks nothing of the wording
  // and never returns null, so it has to stay last.
  return (
    whyTold(rests) ??
    inRowTold(rests) ??
    longSinceTold(rests) ??
    longestTold(rests) ??
    afterTold(rests) ??
    nowTold(rests) ??
    lastTold(rests) ??
    freeTold(rests)!
  )
}

// ---- Days in a row ----

/** 连续几周没断过了 */
function weeksTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { kind, km, isAtLeast } = asked
  const weeks = new Set(
    runsMeant(teller, { ...ALL_RUNS, kind, km, isAtLeast, periods: asked.periods }).map(({ day }) =>
      mondayOf(day),
    ),
  )
  // A week that has no run yet doesn't break the streak; counting then begins with the week
  // before.
  const last = weeks.has(mondayOf(today)) ? mondayOf(today) : shiftDateKey(mondayOf(today), -7)
  let count = 0
  while (weeks.has(shiftDateKey(last, -7 * count))) count++
  // The first week of the streak: with a count of 3 this is 14 days before the last Monday.
  const from = shiftDateKey(last, 7 - 7 * count)
  return count
    ? [
        `${teller.name}连着${count}周每周都${kind ? `有${KIND_NAMES[kind]}` : '跑了'}，从${dayText(from, today)}那周算起。`,
      ]
    : ['上周和这周都没有跑步的记录，断着呢。']
}

export function streakTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  if (/周/.test(asked.text) && !/天|最长|最多/.test(asked.text)) return weeksTold(teller, asked)
  // The set drops second runs of a day and keeps the order, which the loop below needs to
  // recognise the following day.
  const days = new Set(runsMeant(teller, { ...ALL_RUNS, periods: asked.periods }).map(({ day }) => day))
  let [best, end, length, before] = [0, '', 0, '']
  for (const day of days) {
    length = before && shiftDateKey(before, 1) === day ? length + 1 : 1
    if (length > best) [best, end] = [length, day]
    before = day
  }
  const longest = `最长连着跑了${best}天，到${dayText(end, today)}为止。`
  if (/最[长久多]|有没有|过/.test(asked.text))
    return [/有没有|吗/.test(asked.text) && best > 6 ? `有，${longest}` : longest]
  // As with weeks, a streak that reached yesterday still stands while today has no run.
  const last = days.has(today) ? today : shiftDateKey(today, -1)
  let current = 0
  while (days.has(shiftDateKey(last, -current))) current++
  return current
    ? [
        `到${dayText(last, today)}连着跑了${current}天。`,
        ...(current > 6 ? ['[做：这两天歇一天]，腿长在歇的时候。'] : [longest]),
      ]
    : ['现在没有连着跑，昨天和今天都没有记录。', longest]
}
