/*
 * Answers questions in Chinese about sleep, HRV, resting heart rate and the stamina score.
 * nightTold is the way in for the nights: it first sends off questions about races and weekends,
 * then completes a short follow-up from what was said before, and lets oneTold answer for the
 * measures asked about. oneTold is a ladder of cases that returns at the first fit, so the order
 * of its checks decides the answer. Nights are stored under the date of their morning, which is
 * why dates move by one day when a night is named. staminaTold stands apart and reads daily
 * scores.
 */
import { meanOf } from '../../../src/lib/checks.ts'
import { shiftDateKey, weekdayIndex, type DateKey } from '../../../src/lib/time.ts'
import { METRICS, metricOf } from '../../body/recovery.ts'
import { staminaScores } from '../../body/stamina.ts'
import { DEVICE_PROVIDER_NAMES } from '../../../src/lib/account/vendors.ts'
import { activitiesOfDays, runOf, type Glance } from '../../figures/glance.ts'
import { isRace, lastRace } from '../../figures/which-run.ts'
import { isRun } from '../../runs/activity.ts'
import { askingIn } from '../reading/asking.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dayText, numberIn, shortNumber } from '../../figures/words.ts'

/** What the watch measured while the runner slept, on any night of the last weeks, and how fresh that left him */

const vendorNames: Record<string, string | undefined> = DEVICE_PROVIDER_NAMES
/**
 * The table is looked up in lower case; an unknown or absent provider is simply called the watch.
 */
const vendorName = (provider: string | null | undefined) =>
  vendorNames[provider?.toLowerCase() ?? ''] ?? '手表'

const hoursText = (hours: number) => {
  // Rounded to whole minutes before splitting, so 7.995 hours become 480 minutes and read as 8小时,
  // not 7 hours and 60 minutes.
  const minutes = Math.round(hours * 60)
  return `${Math.floor(minutes / 60)}小时${minutes % 60 ? `${minutes % 60}分` : ''}`
}

/**
 * Words that ask for a verdict rather than a number. The \1 catches the doubled form, as in 高不高.
 * Stamina questions are tested with it too.
 */
const JUDGES =
  /[高低多少]了|比平[时常].{0,3}[多少高低]|算.{0,3}[高低多少]|[高低多少够]吗|([高低多少够])不\1|正常[吗不]|偏[高低]/

/**
 * How one measure is worded. The key has to exist in METRICS and in SAME, since both are looked up
 * by it without a check.
 */
interface Told {
  key: string
  name: string
  valueText: (value: number) => string
  levels: readonly [below: string, above: string]
}
/**
 * Sleep has to stay last: aroundRaceTold takes the last entry when no measure is named. 心率变异
 * belongs to HRV, so the heart rate pattern steps aside for it.
 */
const TOLD: (Told & { asked: RegExp })[] = [
  {
    key: 'hrv',
    asked: /hrv|心率变异|变异性/i,
    name: 'HRV ',
    valueText: (value) => `${Math.round(value)}`,
    levels: ['偏低', '偏高'],
  },
  {
    key: 'resting-heart-rate',
    asked: /静息|安静心率|晨脉|基础心率|心率(?!变异)|心跳/,
    name: '静息心率',
    valueText: (value) => `${Math.round(value)}`,
    levels: ['偏低', '偏高'],
  },
  { key: 'sleep', asked: /睡|觉/, name: '睡了', valueText: hoursText, levels: ['偏少', '比平时多'] },
]

/** The night before today, of 周三 the one that follows it; by its morning */
function morningsNamed({ question, today }: Glance): { from: DateKey; to: DateKey; name: string } {
  // Where several periods are named, the last one counts.
  const period = periodsIn(question, today).at(-1)
  // On a Monday it is still the last seven nights.
  if (period?.of === 'week' && period.from === today)
    return { from: shiftDateKey(today, -6), to: today, name: '最近一周' }
  // No period, or one that begins today or later, means the night that has just ended.
  if (!period || period.from >= today) return { from: today, to: today, name: '昨晚' }
  // A span keeps its own dates as mornings; the shift by a day below is for a single day.
  if (period.from !== period.to) return { from: period.from, to: period.to, name: period.name }
  // Wednesday's night is found under Thursday. When yesterday is named, the morning is today and
  // the night is called 昨晚.
  const morning = shiftDateKey(period.from, 1)
  return {
    from: morning,
    to: morning,
    name: morning === today ? '昨晚' : `${dayText(period.from, today)}那晚`,
  }
}

/** 静息心率最近高了没, hrv 低不低 */
const CHANGES =
  /进步|[高低升降涨掉少多]了[没吗点些几多]|变化|有没有.{0,3}[升降涨掉变高低]|是不是.{0,5}[高低升降涨掉多少]|[升降涨掉]了[多几]|越来越|(?<!算)[高低]吗|([高低])不\1/
/**
 * Nights in the recent part, and also the least that the part before it must have.
 */
const LATE = 7
/** Beats, milliseconds or hours that are no change */
const SAME: Record<string, number> = { 'resting-heart-rate': 1, hrv: 3, sleep: 0.3 }

/** The last week beside the weeks before it; null where there are too few nights */
function changeTold(
  question: string,
  all: readonly { value: number }[],
  { key, name, valueText }: Told,
): string[] | null {
  // Both parts need 7 nights, so at least 14 in date order: with 13 the earlier part has 6 and no
  // change is told. Of 28 nights, 21 form the earlier part.
  const [before, late] = [all.slice(0, -LATE), all.slice(-LATE)].map((nights) =>
    nights.length < LATE ? null : meanOf(nights.map(({ value }) => value)),
  )
  if (!before || !late) return null
  const gain = late - before
  const word = `${key === 'sleep' ? (gain > 0 ? '多' : '少') : gain > 0 ? '高' : '低'}了一点`
  // The direction the runner asked about, picked up to be echoed in the answer; without one it is
  // 变, which gives 没变.
  const [asked = '变'] = /[高低升降涨掉少多](?=了|吗|不)/.exec(question) ?? []
  // The bound itself counts as a change: HRV moving by exactly 3 is no longer the same.
  const isSame = Math.abs(gain) < SAME[key]!
  // True when the measure went against the question. Asked 高了没 with 48 now and 52 before, the gain
  // is -4 and the answer starts 没高，还低了一点.
  const isOther = gain > 0 ? /[低降掉少]/.test(asked) : /[高升涨多]/.test(asked)
  const verdict = isSame
    ? `${/([高低])不\1|[高低]吗/.test(question) ? '不' : '没'}${asked}`
    : isOther
      ? `没${asked}，还${word}`
      : word
  // 这两年有没有变化: as far back as there are nights
  const reach = /年|月/.test(question) ? `只看得到最近${Math.round(all.length / LATE)}周：` : ''
  // Asked about months or years, it says first how far back the nights go: 28 nights are 4 weeks.
  return [`${reach}${verdict}，最近一周平均${name}${valueText(late)}，再往前${valueText(before)}。`]
}

/** Of the nights that have come so far */
export function latestNight({ world, userId }: Glance, key: string) {
  // Nights default to an empty list, so a runner without any gets undefined here and callers must
  // allow for it.
  const { metric, nights = [] } = metricOf(
    world,
    userId,
    METRICS.find((one) => one.key === key)!,
  )
  const last = nights.at(-1)
  return last && { ...last, low: metric.low, high: metric.high }
}

/**
 * By the time the checks for missing records are passed, there is at least one night, and the
 * later steps lean on that when they take the last one without a test.
 */
function oneTold(glance: Glance, { key, name, valueText, levels }: Told): string[] {
  const { world, userId, question, today } = glance
  const kind = METRICS.find((one) => one.key === key)!
  const { metric, nights = [] } = metricOf(world, userId, kind)
  const { low, high, latest, latestDate } = metric
  // A latest value without a list of nights is treated as a list of one, so that it can still be
  // told.
  const all = nights.length || !latest ? nights : [{ date: latestDate!, value: latest }]
  // 怎么停在 17 号了
  if (metric.state === 'STALE' && latest)
    return [
      `${vendorName(metric.provider)}要重新授权，${kind.label}停在${dayText(latestDate!, today)}，那时${name}${valueText(latest)}。`,
      '[做：在「设备管理」里重新授权]，中间几晚多半会补上来。',
    ]
  // Must come before the general case of no nights, which gives other advice: here the health data
  // has to be ticked, there the watch has to be worn and synced.
  if (!all.length && metric.state === 'MISSING_FROM_SOURCE')
    return [
      `${kind.label}没有记录，绑手表时没勾选睡眠和心率。`,
      '[做：在「设备管理」里重新授权，把健康数据勾上]，以后每晚都会传过来。',
    ]
  if (!all.length)
    return [
      `${kind.label}没有记录，手表还没把夜里的数据传过来。`,
      '[做：戴着表睡，早上跟手机同步一次]，我就看得到。',
    ]
  // Stays empty unless both bounds are known, and the answers below leave the sentence out when it
  // is empty.
  const usual =
    low && high ? `你平常在${shortNumber(low)}到${shortNumber(high)}${key === 'sleep' ? '小时' : ''}之间` : ''
  // 今早醒来心跳 54 正常不
  const told =
    key === 'resting-heart-rate' && Number(/(?<!\d)([3-9]\d)(?!\d|分|小时|公里|岁)/.exec(question)?.[1])
  // A number the runner gives is judged itself, in place of the recorded nights. With a usual
  // range of 46 to 52, 54 is 2 above it and reads as 偏高.
  if (told && low && high) {
    const level =
      told > high
        ? `偏高，比平时高${Math.round(told - high)}下以上`
        : told < low
          ? '偏低，多半是歇好了'
          : '正常'
    // Advice to rest comes from 5 beats above the range for whole numbers: with 52 as the upper
    // bound, 57 gets it and 56 doesn't.
    return [`${level}，${usual}。`, ...(told - high > 4 ? ['今天只慢跑或者歇着，明早再看一眼。'] : [])]
  }
  const named = morningsNamed(glance)
  // A named night keeps the question away from the weekly trend, even if its wording sounds like a
  // change.
  const isOfNight = /昨[晚夜天]|今[早天]|前[晚天]|周[一二三四五六日]/.test(question)
  const change =
    !isOfNight && CHANGES.test(question) && changeTold(question, all, { key, name, valueText, levels })
  // With too few nights changeTold gives null, and the question goes on to the plainer answers
  // below.
  if (change) return [...change, ...(usual ? [`${usual}。`] : [])]
  const isMean = /平均|一般|(?<!比)平[时常]|通常/.test(question)
  // 正常吗, where last night hasn't come yet: of the one that was told instead
  const last = all.at(-1)!
  // Applies when a verdict is wanted on last night but the newest record is older; that record is
  // then judged and named by its own evening.
  const isLate = named.name === '昨晚' && last.date < today && JUDGES.test(question)
  const meant = isLate
    ? { from: last.date, to: last.date, name: `${dayText(shiftDateKey(last.date, -1), today)}那晚` }
    : isMean && named.from === named.to
      ? { from: all[0]!.date, to: today, name: '最近四周' }
      : named
  // Both ends are included. From here on own is the nights meant, while all keeps everything on
  // record.
  const own = all.filter(({ date }) => date >= meant.from && date <= meant.to)
  if (/最[少差低高多好]/.test(question)) {
    // One night has no extremes, so the search widens to all nights on record.
    const from = own.length > 1 ? own : all
    // Sorted as a copy, because the list may be the very one metricOf handed out, and its date
    // order is relied on elsewhere.
    const sorted = [...from].sort((a, b) => a.value - b.value)
    const found = /最[少差低]/.test(question) ? sorted[0]! : sorted.at(-1)!
    return [
      `${dayText(shiftDateKey(found.date, -1), today)}那晚，${name}${valueText(found.value)}。`,
      ...(usual ? [`${usual}。`] : []),
    ]
  }
  // 这周有没有哪天睡够八小时
  const [, hours] = /睡[够满到过]了?(\d|[六七八九十])个?(?:小时|钟头)/.exec(question) ?? []
  // Needs more than one night, since it answers how many reached the hours; reaching them exactly
  // counts. The hours may be a digit or a Chinese numeral.
  if (key === 'sleep' && hours && own.length > 1) {
    const enough = own.filter((night) => night.value >= numberIn(hours))
    return [
      enough.length
        ? `有，${meant.name}${enough.length}晚睡够${numberIn(hours)}小时。`
        : `没有，${meant.name}最多一晚${valueText(Math.max(...own.map((night) => night.value)))}。`,
    ]
  }
  // Rather than ending at a gap, the answer adds the newest night there is, named by its evening,
  // one day before its date.
  if (!own.length)
    return [
      `${meant.name}的${kind.label}没有记录。`,
      `最近的一晚是${dayText(shiftDateKey(all.at(-1)!.date, -1), today)}，${name}${valueText(all.at(-1)!.value)}。`,
    ]
  // 比上个月呢: the last week beside that time
  const late = all.slice(-LATE)
  // The period must lie wholly in the past. 比平 and 比赛 are kept out, as they don't compare two
  // times.
  if (own.length > 1 && /比(?![平赛])/.test(question) && named.to < today) {
    const [now, before] = [late, own].map((some) => meanOf(some.map(({ value }) => value))!) as [
      number,
      number,
    ]
    // The same bounds as for a trend: for sleep, a difference below 0.3 hours is called 差不多.
    const isSame = Math.abs(now - before) < SAME[key]!
    return [
      `${isSame ? '差不多' : `${key === 'sleep' ? (now > before ? '多' : '少') : now > before ? '高' : '低'}了一点`}：最近一周${name}${valueText(now)}，${named.name}${valueText(before)}。`,
    ]
  }
  if (own.length > 1) {
    // Several nights are answered by their mean, and the least and the most follow so that a bad
    // night isn't hidden in it.
    const mean = meanOf(own.map(({ value }) => value))!
    // 最近睡得够不够
    const enough = key === 'sleep' && low && /够/.test(question) ? (mean >= low ? '够，' : '不够，') : ''
    return [
      `${enough}${meant.name}平均${name}${valueText(mean)}。`,
      `最少${valueText(Math.min(...own.map(({ value }) => value)))}，最多${valueText(Math.max(...own.map(({ value }) => value)))}。`,
    ]
  }
  // Exactly one night is left here, as none and several have both returned above.
  const { value } = own[0]!
  // 比前天晚上好吗: the last night beside that one
  if (/比(?![平赛])/.test(question) && last.date > own[0]!.date) {
    // Positive when the newest night is the higher one, so 多 or 高 describes the newest, not the
    // night that was asked about.
    const gain = last.value - value
    const [more, less] = key === 'sleep' ? ['睡得久', '睡得少'] : ['高一点', '低一点']
    const verdict = Math.abs(gain) < SAME[key]! ? '差不多' : gain > 0 ? more : less
    return [
      `${verdict}：${dayText(shiftDateKey(last.date, -1), today)}那晚${name}${valueText(last.value)}，${named.name}${valueText(value)}。`,
      ...(usual ? [`${usual}。`] : []),
    ]
  }
  // Score and bedtime aren't in the records, so both of these cases say so and give the duration
  // instead.
  if (key === 'sleep' && /评分|得分|打分|[几多]少?分(?!钟)/.test(question))
    return [`评分没有传过来，只有时长：${meant.name}睡了${valueText(value)}。`]
  if (key === 'sleep' && /几点/.test(question))
    return [`几点睡的没有传过来，只有时长：${meant.name}睡了${valueText(value)}。`]
  // Starts with a comma to follow a value directly; the verdict below cuts that off with slice(1).
  // A value on a bound is normal, and without both bounds it is empty.
  const level =
    !low || !high ? '' : value < low ? `，${levels[0]}` : value > high ? `，${levels[1]}` : '，正常'
  // Enough means not below the usual range, so a night above it also gets 够.
  if (key === 'sleep' && /够/.test(question) && level)
    return [`${value < low! ? '不够' : '够'}，${meant.name}${name}${valueText(value)}，${usual}。`]
  // 算低吗 wants that first.
  if (JUDGES.test(question) && level)
    return [
      `${level.slice(1)}，${meant.name}${name}${valueText(value)}${usual && `，${usual}`}。`,
      ...(value < low! && key !== 'resting-heart-rate' ? ['一晚说明不了什么，连着两三晚才算数。'] : []),
    ]
  // The plain answer, for a question that fitted none of the cases above.
  return [`${meant.name}${name}${valueText(value)}${level}。`, ...(usual ? [`${usual}。`] : [])]
}

/** Beats a minute at rest, and what they are called up to there */
const RESTING: [upTo: number, verdict: string][] = [
  [40, '偏低，练得久的人才这样；头晕、没劲就去看医生'],
  [60, '不高，跑步的人这样很平常'],
  [81, '正常，多数人坐着在 60 到 80'],
  [101, '偏快一点，还在正常范围里'],
  [Infinity, '高了，坐着老过 100，去看医生'],
]

/** 静息心率 72 高吗: beside what is usual for the runner, else for everybody */
export function restingNamedTold(glance: Glance): string[] | null {
  // Takes 30 to 149, unless a unit such as minutes, kilometres or years follows. Without a match
  // the number is NaN, which ends in null below.
  const beats = Number(/(?<!\d)([3-9]\d|1[0-4]\d)(?!\d|分|小时|公里|岁|斤)/.exec(glance.question)?.[1])
  if (!beats) return null
  const { low, high } = latestNight(glance, 'resting-heart-rate') ?? {}
  const usual = low && high ? `你平常在${shortNumber(low)}到${shortNumber(high)}之间` : ''
  // 47 49 来回跳正常不
  if (/[跳变波]动?|忽高忽低/.test(glance.question.replace('心跳', '')))
    return ['正常，上下差三五下很平常。', ...(usual ? [`${usual}。`] : [])]
  // The first row whose bound is above the number wins: 72 falls under 81, and 60 does too, as
  // bounds are exclusive. The Infinity row makes sure that one is found.
  const [, verdict] = RESTING.find(([upTo]) => beats < upTo)!
  // The runner's own range goes before the general table once the number is more than 4 above it:
  // with 52 at the top, 57 is high for this runner though the table calls it 不高.
  return usual && beats > high! + 4
    ? [`对你偏高，${usual}。`, '今天只慢跑或者歇着，明早再看一眼。']
    : [`${verdict}。`, usual ? `${usual}。` : '跟自己平时比才算数：早上醒来没下床时量，高出 8 下就跑轻一点。']
}

/** 比赛前一晚我都睡几个小时 */
function beforeRacesTold({ world, userId, today, ...glance }: Glance): string[] {
  const { nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  const races = activitiesOfDays({ world, userId, today, ...glance }, 28)
    .filter(isRun)
    .map(runOf)
    .filter(isRace)
  // The night stored under the race's own date is the one before it. Races without such a night
  // are left out.
  const told = races.flatMap(({ day, entry }) => {
    const night = nights.find(({ date }) => date === day)
    return night ? `${entry.name}前一晚睡了${hoursText(night.value)}` : []
  })
  return told.length
    ? [`${told.join('，')}。`, '睡眠只看得到最近四周，更早的比赛翻不到。']
    : ['睡眠只看得到最近四周，这四周里没有比赛。']
}

/** 周末睡得比平时多吗: Friday's and Saturday's nights beside the others */
function weekendTold({ world, userId }: Glance): string[] {
  const { nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  // A night stands on its morning.
  const isWeekend = ({ date }: { date: DateKey }) => weekdayIndex(date) > 4
  // Splits the nights in two by the same test, so that none counts on both sides.
  const [free, other] = [nights.filter(isWeekend), nights.filter((night) => !isWeekend(night))].map((some) =>
    meanOf(some.map(({ value }) => value)),
  )
  if (!free || !other) return ['睡眠的记录还不够，比不出来。', '[做：每晚戴着表睡]，过两周再问我。']
  // In hours, and turned into minutes for the answer: 0.75 reads as 45分钟. Below 0.3, which is 18
  // minutes, it is 差不多.
  const gain = free - other
  return [
    `${Math.abs(gain) < SAME.sleep! ? '差不多' : gain > 0 ? `多，多${Math.round(60 * gain)}分钟` : `不多，还少${Math.round(-60 * gain)}分钟`}：周末${hoursText(free)}，平时${hoursText(other)}。`,
  ]
}

const WEEK = 7

/** The week on one side of the last race, beside what is usual */
function aroundRaceTold(
  { world, userId, question, today }: Glance,
  race: DateKey,
  isBefore: boolean,
): string[] {
  const one = TOLD.find(({ asked }) => asked.test(question)) ?? TOLD.at(-1)!
  const kind = METRICS.find(({ key }) => key === one.key)!
  const { nights = [] } = metricOf(world, userId, kind)
  // Seven mornings on either side. For a race on the 20th, before runs from the 14th to the 20th
  // and so takes in the last night ahead of it; after runs from the 21st to the 27th.
  const [from, to] = isBefore
    ? [shiftDateKey(race, 1 - WEEK), race]
    : [shiftDateKey(race, 1), shiftDateKey(race, WEEK)]
  const own = nights.filter(({ date }) => date >= from && date <= to)
  const name = `${dayText(race, today)}比赛${isBefore ? '前' : '后'}那一周`
  if (!own.length) return [`${name}的${kind.label}没有记录，只看得到最近四周。`]
  // Usual is the mean of all nights on record, those of the race week included. Neither list is
  // empty here, as own was checked and is part of nights.
  const [mean, usual] = [own, nights].map((some) => meanOf(some.map(({ value }) => value))!) as [
    number,
    number,
  ]
  const beside =
    Math.abs(mean - usual) < SAME[one.key]! ? '跟平时差不多' : mean > usual ? '比平时多' : '比平时少'
  const verdict = one.key === 'sleep' ? beside : beside.replace('多', '高').replace('少', '低')
  return [`${verdict}，${name}平均${one.name}${one.valueText(mean)}，这四周平均${one.valueText(usual)}。`]
}

/** Sleep, HRV and resting heart rate, as many as are asked for */
export function nightTold(whole: Glance): string[] {
  if (/(赛|马|半马)(那天|当天)?的?(之|以)?(前|头)(一|天)?.{0,2}[晚夜]/.test(whole.question))
    return beforeRacesTold(whole)
  if (/周末/.test(whole.question) && /平时|平日|工作日|比/.test(whole.question)) return weekendTold(whole)
  // 我比完赛那几天睡得怎样, 比越野前那阵呢
  const [, side] =
    /(?:赛|越野|半马|全马|马拉松)[完了之以]*(完|后|前)的?(?:那|这)?(?:几天|阵子?|一?段|一?周)/.exec(
      whole.question,
    ) ?? []
  const isAfter = /比完赛的?[那这]?(几天|阵|一?段|一?周)/.test(whole.question)
  // Without a race to be found, the question goes on as an ordinary one about nights.
  const around = side || isAfter ? lastRace(whole) : undefined
  if (around) return aroundRaceTold(whole, around.day, side === '前')
  // 半马比赛那天我睡了多久
  const race = /(赛|半马|全马|马拉松)(那|当)[天晚]/.test(whole.question) ? lastRace(whole) : undefined
  // The race day is written in front of the question, because the later steps take their days from
  // its text.
  const given = race ? { ...whole, question: `${race.day}${whole.question}` } : whole
  // 昨晚没睡好，心率高了没 asks for the heart, 高了几下 for what was told last.
  const own = askingIn(given.question.replace(/(再|更)?前一[晚夜]/, '前天晚上'), given.today).replace(
    /没睡好|睡得?[很太]?[差晚少]|睡[觉着](时|的时候)?的?(?=心率|心跳)/,
    '',
  )
  // 几个小时 after the shortest night is of that one.
  const [night = ''] = periodsIn(own, given.today).length
    ? []
    : (/^[^，。]{2,12}?(?=那晚)/.exec(given.said ?? '') ?? [])
  // The measure told last is carried over, so that a bare follow-up still has something to be
  // about.
  const [measure = ''] = /睡了|HRV|静息心率/.exec(given.said ?? '') ?? []
  const before = measure && `${night.replaceAll(' ', '')}${measure}`
  // After 周三那晚睡了 and so on, a bare 正常吗 becomes 正常吗周三睡了. A question that names its own measure is
  // left as it is.
  const question = TOLD.some(({ asked }) => asked.test(own)) ? own : `${own}${before}`
  const glance = { ...given, question }
  // Sorted by where they stand in the question, so the answers come in the order they were asked.
  const asked = TOLD.filter((one) => one.asked.test(question)).sort(
    (a, b) => question.search(a.asked) - question.search(b.asked),
  )
  const wanted = asked.length ? asked : TOLD.filter(({ key }) => key === 'sleep')
  const all = wanted.map((one) => oneTold(glance, one))
  // Several measures get the first sentence of their answer, one line apiece; a single one keeps
  // its whole answer.
  return all.length > 1 ? all.map(([first]) => first!) : all[0]!
}

// ---- Stamina ----

const FRESH = 70
const TIRED = 40

export function staminaTold({ world, userId, today, question }: Glance): string[] {
  // Periods that begin after today have no score yet and are dropped.
  const named = periodsIn(question, today).filter(({ from }) => from <= today)
  const from = named[0]?.from ?? today
  // A period still running is cut off at today; the score told is that of its last day.
  const to = named[0] && named[0].to < today ? named[0].to : today
  // At least two days are fetched, because the answer also sets the score beside the day before.
  const scores = staminaScores(world, userId, { from: from < to ? from : shiftDateKey(to, -1), to, today })
  const now = scores.find(({ date }) => date === to)
  const before = scores.find(({ date }) => date === shiftDateKey(to, -1))
  if (!now?.score) return ['体力分还算不出来，练满几周才有。', '[做：戴着表跑，练完同步]，分数会自己出来。']
  const { score } = now
  // 去年这时候体力好还是现在好
  const current =
    to < today && /比(?!赛)|还是|现在/.test(question)
      ? staminaScores(world, userId, { from: shiftDateKey(today, -1), to: today, today }).at(-1)?.score
      : null
  // The past day is set beside today's score, and a gap under 3 points is a tie: 62 now against 60
  // then is 差不多.
  if (current)
    return [
      `${Math.abs(current - score) < 3 ? '差不多' : current > score ? '现在好' : `${dayText(to, today)}好`}：现在${current}，${dayText(to, today)}${score}。`,
      '体力一天一个样，跟前一天练得狠不狠有关，别当成水平。',
    ]
  const when = dayText(to, today)
  const meaning = score >= FRESH ? '算新鲜' : score < TIRED ? '偏低，轻松点' : '中等'
  // What follows the full-width colon in the summary; without a summary or colon there is none,
  // and the reasons are left out.
  const ledger = now.ledgerSummary?.split('：')[1]
  if (ledger && /为什么|为啥|怎么(这么|才|只|掉|降|低|高)|咋/.test(question))
    return [`是这么来的：${ledger}。`, `${when}是${score}，${meaning}。`]
  // A verdict comes first here and the score after it, the other way round from the plain answer
  // at the end.
  if (JUDGES.test(question) || /还行|可以吗/.test(question))
    return [
      `${score >= FRESH ? '不低，算新鲜' : score < TIRED ? '偏低，轻松点' : '中等，不高也不低'}，${when}是${score}。`,
      '七十以上适合上强度，四十以下只慢跑或者歇。',
    ]
  return [
    `${when}体力${score}，${meaning}${before ? `，${dayText(before.date, today)}是${before.score}` : ''}。`,
    ...(ledger ? [`变动是这么来的：${ledger}。`] : []),
  ]
}
