/*
 * Answers questions that want a number with one or two short Chinese sentences, the figure coming
 * first. Every teller takes the glance, picks numbers and words out of the question by regular
 * expression, and sets them beside the runner's records, plan or forecast. Where the needed number
 * is missing, tellers return null instead of a guess. An open injury changes the amount or the
 * closing advice in many of them. They keep no state between calls and are reached through the map
 * at the end, by key.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { forecastOver, meFigures } from '../../figures/ability.ts'
import { bodySituations, buildFigures, openInjuries } from '../../figures/body.ts'
import { runsOfDays, type Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { ahead, isHard, leftKm, wholeAhead } from '../../figures/plan.ts'
import { raceNamed } from '../../figures/question.ts'
import { dayText, shortNumber } from '../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { stopInWords } from '../own-day.ts'
import { isTooSore, painTold } from '../reading/body.ts'
import { distanceText, kmOf, kmText, total } from './amounts.ts'
import { siteOf } from './hopes.ts'
import { ownRecords } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** Where a number is wanted, and no advice: 给个数, 占几成, 快几分钟 */

const FULL_KM = 42.195

// ---- How much is left of it for whoever is hurt ----

const OF_WEEK = /(这|本|整|一)个?(周|星期|礼拜)(?![一二三四五六日天])|总共|一共|周跑量|加起来/

/** Half of a session, in half kilometres and never more than that */
const halfOf = (km: number) => Math.max(1, Math.floor(km) / 2)

/** 3 in 3公里还是5公里, where no more than that is left */
function chosenOf(question: string, most: number): number | null {
  // Without a match the fallback is an empty array, so both numbers come out undefined and the
  // result is null.
  const [, ...told] = /(\d+(?:\.\d+)?)(?:公里)?(?:还是|或者?|、)(\d+(?:\.\d+)?)(?:公里)?/.exec(question) ?? []
  const [least, more] = told.map(Number).sort((one, other) => one - other)
  // For 3 and 5 a limit of 4 gives 3, and a limit of 5 gives 5. A zero counts as no choice, and
  // the caller then falls back to its own half.
  return least && more ? (more <= most ? more : least) : null
}

/** 膝盖疼 这周 75 砍到多少, 明天 3 公里还是 5 公里, 给个数 */
function halvedTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // A stopped runner is answered before any amount is worked out, so no kilometres are offered to
  // him.
  if (bodySituations.stopped(glance)) return [stopInWords(glance)]
  const [hurt] = openInjuries(glance)
  // An open injury on record goes before the complaint of the moment. Without either there is
  // nothing to halve for, and the answer is null.
  const site = hurt ? siteOf(hurt) : glance.complaint?.site
  if (!site) return null
  // A score given in the question outranks the one kept with the complaint.
  if (isTooSore(painTold(question) ?? glance.complaint?.score))
    return [`0 公里，${site}疼过 3 分就先不跑。`, '换成骑车或者走路，第二天早上再看几分。']
  // What is asked last counts: 这周 75, and then 那明天呢
  const days = periodsIn(question, today, 'future').filter(({ of, from }) => of === 'day' && from >= today)
  const day = days.at(-1)
  // 下周计划多少 膝盖这样该多少
  const week = periodsIn(question, today, 'future').find(({ of, from }) => of === 'week' && from > today)
  // A coming week is only looked at when no day was named, since a day is the narrower wish.
  if (week && !day) {
    const km = sumOf(
      wholeAhead(glance)
        .filter(({ day: on, session }) => session.isRun && on >= week.from && on <= week.to)
        .map(({ session }) => session.km),
    )
    // A week with nothing planned falls through to the cases below. 75 planned kilometres become
    // 37, as the half is rounded down.
    if (km)
      return [
        `${week.name} ${Math.floor(km / 2)} 公里封顶，原来排的${kmText(km)}减一半。`,
        `${site}连着几天不疼了，再往上加一成。`,
      ]
  }
  // Only the words after the last named day decide. In 这周 75，那明天呢 the week stands before the day,
  // so the answer is for tomorrow; with no day named the whole question is searched.
  const isOfWeek = OF_WEEK.test(question.slice(day?.end ?? 0)) || (!day && OF_WEEK.test(question))
  if (isOfWeek) {
    const ran = sumOf(
      ownRecords(glance)
        .activities.filter((one) => isRun(one) && dayOf(one) >= mondayOf(today))
        .map(kilometresOf),
    )
    const planned = leftKm(glance)
    const usual = total(runsOfDays(glance, 28), kmOf) / 4
    // What was already run this week stays whole, and only the rest is halved: 30 run and 45 still
    // planned give floor(30 + 22.5) = 52. Without a plan the rest is the usual week less what was
    // run, held at zero for someone already past it.
    const most = Math.floor(ran + (planned || Math.max(0, usual - ran)) / 2)
    if (!most) return null
    return [
      `这周 ${most} 公里封顶，${planned ? `原来排的${kmText(ran + planned)}` : '平时的量'}减一半。`,
      `都慢慢跑，快的不上；${site}疼过 3 分，那天就停。`,
    ]
  }
  // Races are passed over. With a day named only a run on that very day will do, otherwise the
  // first one found ahead.
  const due = ahead(glance).find(
    ({ day: on, session }) => session.isRun && !session.isRace && (!day || on === day.from),
  )
  if (!due) return null
  // Whole kilometres are halved, so 9.7 gives 4.5, and the result is at least 1. It is also the
  // limit for a choice given in the question.
  const half = halfOf(due.session.km)
  const km = chosenOf(question, half) ?? half
  return [
    `${shortNumber(km)} 公里，${dayText(due.day, today)}原来的${kmText(due.session.km)}最多跑一半。`,
    `慢慢跑，${site}疼过 3 分就停。`,
  ]
}

// ---- Shares and peaks of the plan ----

const LONG_KM = 16

/** 本周计划里长距离占几成, 课表里强度占多少 */
function plannedShareTold(glance: Glance): string[] | null {
  const { question, today } = glance
  if (!/长(距离|跑|的)|强度|快的|间歇|轻松|慢跑|恢复/.test(question)) return null
  const named = periodsIn(question, today, 'future').find(({ of, to }) => of !== 'day' && to >= today)
  // Without a named week or longer span the count ends on this week's Sunday.
  const end = named?.to ?? shiftDateKey(mondayOf(today), 6)
  // The last condition matters when a named span began before today: its past days are left out of
  // the share.
  const dues = wholeAhead(glance).filter(
    ({ day, session }) =>
      session.isRun && !session.isRace && day <= end && day >= (named?.from ?? today) && day >= today,
  )
  const whole = sumOf(dues.map(({ session }) => session.km))
  // Leaves before the division below when no run is planned in that span.
  if (!whole) return null
  const isOfLong = /长(距离|跑|的)/.test(question)
  const isOfEasy = !isOfLong && /轻松|慢跑|恢复/.test(question)
  // Long runs are told by distance alone. For the others the comparison flips with the question:
  // asked for easy ones it keeps sessions that are not hard, otherwise those that are.
  const some = dues.filter(({ session }) => (isOfLong ? session.km >= LONG_KM : isHard(session) !== isOfEasy))
  const km = sumOf(some.map(({ session }) => session.km))
  const name = isOfLong ? '长距离' : isOfEasy ? '轻松跑' : '强度课'
  const [hurt] = openInjuries(glance)
  return [
    `${Math.round((100 * km) / whole)}%，${named?.name ?? '这周'}排了${kmText(whole)}，${name}${some.length}堂${km ? ` ${kmText(km)}` : ''}。`,
    ...(hurt ? [`${siteOf(hurt)}没好以前，都先慢跑一半。`] : []),
  ]
}

/** Kilometres of the week that had most */
function mostInWeek(days: readonly { day: DateKey; km: number }[]): number {
  const weeks = new Map<DateKey, number>()
  for (const { day, km } of days) weeks.set(mondayOf(day), (weeks.get(mondayOf(day)) ?? 0) + km)
  // The leading 0 makes an empty list give 0, where Math.max alone would give -Infinity. The
  // caller takes 0 as nothing to compare.
  return Math.max(0, ...weeks.values())
}

/** More than a tenth above anything that was ever run */
const TOO_MUCH = 1.1

/** 峰值那周是不是太高, 比我以前最多的一周多多少 */
function peakTold(glance: Glance): string[] | null {
  const planned = mostInWeek(
    wholeAhead(glance)
      .filter(({ session }) => session.isRun && !session.isRace)
      .map(({ day, session }) => ({ day, km: session.km })),
  )
  // Races count in what was run, though they are left out of the planned peak above.
  const ran = mostInWeek(
    ownRecords(glance)
      .activities.filter(isRun)
      .map((one) => ({ day: dayOf(one), km: kilometresOf(one) })),
  )
  if (!planned || !ran) return null
  const more = planned - ran
  const beside = `那周${kmText(planned)}，你跑过最多的一周${kmText(ran)}`
  // With a best week of 80 km, a planned 85 is still fine and 90 is a bit high.
  const verdict = planned > TOO_MUCH * ran ? '高了点' : '不算太高'
  const [hurt] = openInjuries(glance)
  return [
    /多多少|差多少|比.*多/.test(glance.question)
      ? `${more > 0 ? '多' : '少'}${kmText(Math.abs(more))}：${beside}。`
      : `${verdict}，${beside}。`,
    hurt ? `前提是${siteOf(hurt)}先好，没好就照一半跑。` : '腿沉了就减两成，少一点不影响比赛。',
  ]
}

// ---- What a race would come to ----

/** 每公里快 5 秒，全马快多少 */
function secondsAddUpTold({ question }: Glance): string[] | null {
  const told = [...question.matchAll(/(\d+)秒/g)].at(-1)
  // A named race decides first, then a distance in the question, then the full marathon. 公里
  // followed by 快 or 慢 is passed over, because there the number belongs to the pace and not to the
  // distance.
  const km = raceNamed(question) ?? Number(/(\d+(?:\.\d+)?)公里(?!快|慢)/.exec(question)?.[1] ?? FULL_KM)
  // A missing number becomes NaN and ends in null, as does 0. Five seconds over 42.195 km come to
  // 211 seconds.
  const each = Number(told?.[1])
  if (!each) return null
  const word = /慢|掉/.test(question) ? '慢' : '快'
  return [
    `${word}${formatClockDuration(Math.round(each * km))}，${distanceText(km)}每公里${word}${each}秒的话。`,
    word === '快' ? '前几公里别抢，后面四分之一再快。' : '前面守住了，后面才不掉。',
  ]
}

/** Ten kilometres a week more or less change a marathon by about a hundredth. */
const EACH_TEN = 0.01

/** 如果每周只跑 50，全马能跑多少; 比 75 慢几分钟 */
function withVolumeTold(glance: Glance): string[] | null {
  const { question } = glance
  const km = raceNamed(question) ?? FULL_KM
  const now = forecastOver(glance, km)
  const weekly = total(runsOfDays(glance, 56), kmOf) / 8
  // Clock times, minutes, seconds, ages and percentages are kept out by the lookarounds, and the
  // range of 20 to 160 drops what is no likely weekly distance.
  const amounts = [...question.matchAll(/(?<![\d:.])(\d{2,3})(?![\d:]|分|秒|岁|%)/g)]
    .map(([, told]) => Number(told))
    .filter((told) => told >= 20 && told <= 160)
  // With one amount in the question, the other side is the runner's own weekly average of the last
  // 56 days.
  const [wanted, other = weekly] = amounts
  if (!now || !weekly || !wanted) return null
  // Positive means the wanted volume is slower. For a forecast of 12600 seconds, 50 km against 75
  // gives 12600 × 0.01 × 25 / 10 = 315 seconds, told as 5 minutes.
  const slower = (now * EACH_TEN * (other - wanted)) / 10
  const minutes = Math.max(1, Math.round(Math.abs(slower) / 60))
  const word = slower > 0 ? '慢' : '快'
  const [hurt] = openInjuries(glance)
  // The new finishing time always starts from the runner's own average, which the forecast belongs
  // to, and is rounded to whole minutes. It is told only when a single amount was asked about.
  const whole = Math.round((now * (1 + (EACH_TEN * (weekly - wanted)) / 10)) / 60) * 60
  return [
    amounts.length > 1
      ? `${word}${minutes}到${minutes + 2}分钟，一周 ${wanted} 公里跟 ${other} 公里比。`
      : `${formatClockDuration(whole)}上下，比一周${kmText(Math.round(weekly))}${word}${minutes}分钟左右。`,
    hurt ? `说的是${siteOf(hurt)}好了以后；长跑留着，掉得更少。` : '这是粗算，长跑留着，掉得更少。',
  ]
}

// ---- Sessions and shoes ----

const OLDER = 45

/** 具体几组, after how often to run fast */
function hardSetsTold(glance: Glance): string[] | null {
  if (bodySituations.stopped(glance)) return [stopInWords(glance)]
  const [hurt] = openInjuries(glance)
  // An unknown age fails the comparison and gets 5 sets.
  const sets = Number(buildFigures(glance).age) >= OLDER ? 4 : 5
  const { intervalPace } = meFigures(glance)
  const session = `${sets}组 1000 米，中间慢跑两三分钟`
  return hurt
    ? [`先 0 组，${siteOf(hurt)}没好不上快的。`, `不疼了从 3 组 1000 米开始，慢慢加到${sets}组。`]
    : [`${session}。`, intervalPace ? `每组 ${intervalPace}，最后一组不掉就对了。` : '最后一组不掉就对了。']
}

/** One pair lasts about so long. */
const PAIR_KM = 700

/** 我一年跑 3700 该换几双 */
function pairsTold(glance: Glance): string[] | null {
  // Takes a yearly distance such as 3700, but no length in metres, price or calendar year.
  const [, named] = /(?<!\d)(\d{3,4})(?!\d|米|元|块|年)/.exec(glance.question) ?? []
  // 十年跑坏几双鞋
  if (
    /(十|\d+)年(?!.{0,2}换)|一共|总共|有记录/.test(glance.question) &&
    !/一年|每年|今年/.test(glance.question)
  ) {
    const ran = sumOf(ownRecords(glance).activities.filter(isRun).map(kilometresOf))
    // Records of no more than one pair's distance fall through to the yearly estimate.
    if (ran > PAIR_KM)
      return [
        `${Math.round(ran / PAIR_KM)}双上下，按记录里的${kmText(ran)}、一双 700 公里算。`,
        '实际穿坏几双，要看你多久换一次。',
      ]
  }
  // The distance in the question wins over the last 365 days; 3700 km make about 5 pairs.
  const km = Number(named) || total(runsOfDays(glance, 365), kmOf)
  if (km < PAIR_KM / 2) return ['一年一双就够，跑到五百到八百公里再换。']
  return [
    `${Math.max(1, Math.round(km / PAIR_KM))}双上下，按一年${kmText(km)}、一双 700 公里算。`,
    '中底发硬、有压纹就换，不用等到那个数。',
  ]
}

const WEEKS_IN_YEAR = 52
const WEEKS_IN_MONTH = 4.35
/**
 * A goal from this many kilometres up is read as a year's, a smaller one as a month's: 3000 gives
 * 58 a week, 300 gives 69.
 */
const MONTHS_GOAL = 500

/** 明年目标 3000 公里 每周多少 */
function goalByWeekTold(glance: Glance): string[] | null {
  const [, told] = /(?<!\d)([1-9]\d{2,3})(?!\d|年|米)/.exec(glance.question) ?? []
  const goal = Number(told)
  if (!goal) return null
  const isYear = goal >= MONTHS_GOAL
  const weekly = goal / (isYear ? WEEKS_IN_YEAR : WEEKS_IN_MONTH)
  // 364 days are exactly 52 weeks, so the average is made of whole weeks.
  const usual = total(runsOfDays(glance, 364), kmOf) / WEEKS_IN_YEAR
  // With no runs in that year this divides by zero, which does no harm because the verdict is only
  // told when there is a usual week.
  const more = Math.round(100 * (weekly / usual - 1))
  const [hurt] = openInjuries(glance)
  const verdict = more > 20 ? '多了点，一年加一成更稳' : '够得着'
  return [
    `每周${kmText(Math.round(weekly))}，一${isYear ? '年' : '个月'}${goal}公里。`,
    ...(usual
      ? [
          `${verdict}：你这一年平均一周${kmText(Math.round(usual))}。${hurt ? `${siteOf(hurt)}没好先别追这个数。` : ''}`,
        ]
      : []),
  ]
}

/** So many metres up cost about as much as a kilometre on the flat. */
const CLIMB_OF_KM = 100

/** 爬升 1939 折合平路多少公里 */
function climbAsFlatTold({ question }: Glance): string[] | null {
  // Just one of the two groups matches, depending on whether the number follows or precedes the
  // word. Dropping the empty one leaves the number in second place.
  const [, told] = /爬升?\D{0,4}(\d{3,5})|(\d{3,5})米?爬升/.exec(question)?.filter(Boolean) ?? []
  return told
    ? [
        `大约多 ${Math.round(Number(told) / CLIMB_OF_KM)} 公里平路，100 米爬升顶 1 公里。`,
        '下坡多的，腿还要再累一点。',
      ]
    : null
}

/** Beats from the threshold, and how long that heart rate can be held */
const HELD: [over: number, time: string][] = [
  [8, '十来分钟'],
  [3, '半小时上下'],
  [-4, '一小时上下'],
  [-10, '两个多小时'],
]

/** 心率 170 能撑多久 */
function heartHeldTold(glance: Glance): string[] | null {
  const beats = Number(/(?<!\d)(1\d\d|20\d)(?!\d)/.exec(glance.question)?.[1])
  const threshold = Number(meFigures(glance).thresholdHr)
  if (!beats || !threshold) return null
  // The first row that fits wins, so HELD must stay sorted from the highest offset down. At a
  // threshold of 165, a rate of 170 is 5 over, misses 8 and takes the row of 3. More than 10 below
  // the threshold gets the fallback.
  const [, time] = HELD.find(([over]) => beats - threshold >= over) ?? [0, '三小时往上']
  return [`${time}，你的阈值心率是${threshold}。`, '天热、没睡好，同样的心率撑得更短。']
}

export const numberTellers: Tellers = {
  halved: halvedTold,
  'planned-share': plannedShareTold,
  'peak-beside': peakTold,
  'seconds-add-up': secondsAddUpTold,
  'with-volume': withVolumeTold,
  'hard-sets': hardSetsTold,
  pairs: pairsTold,
  'goal-by-week': goalByWeekTold,
  'climb-as-flat': climbAsFlatTold,
  'heart-held': heartHeldTold,
}
