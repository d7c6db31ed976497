/*
 * Reads training out of a chat message and drafts records of it for the runner to confirm. Runs,
 * rides and the like are cut into parts, each with a day, a distance and a time, while strength
 * work is first rewritten into one fixed word order and then read exercise by exercise.
 * Corrections such as 不对 split both kinds of message, and what follows them changes what was told
 * before. The texts about amounts and notes come from the same reading as the drafts, so a change
 * there shows in both. Ask tellsExercises before proposeStrength, which needs at least one
 * exercise.
 */
import { randomUUID } from 'node:crypto'
import type { LoggedExercise, StrengthSet } from '../../src/lib/api/strength.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { dayOf } from '../runs/activity.ts'
import { round } from '../numbers.ts'
import { dayText, numberIn } from '../figures/words.ts'
import { thresholdToday } from '../figures/ability.ts'
import { activitiesOf, type Glance } from '../figures/glance.ts'
import { clockNamed, daysNamed, timeNamed, withoutDays } from '../figures/question.ts'

/** What the coach writes down of training that no device recorded. The runner looks at it before it is a record. */

const dayTold = ({ question, today }: Glance) =>
  question
    .split(MENDS)
    .flatMap((part) => daysNamed(part, today, 'past').find((day) => day <= today) ?? [])
    .at(-1) ?? today

// ---- Runs, rides, swims ----

type Sport = [asked: RegExp, type: string, label: string]
/**
 * The first match wins, so the order decides: 跑步机 has to stand before the catch-all at the end,
 * and somebody who 走 on a 跑步机 gets a walk.
 */
const SPORTS: Sport[] = [
  [/骑/, 'RIDE', '骑行'],
  [/游/, 'SWIM', '游泳'],
  [/走|徒步|散步|遛弯|爬.{0,3}山/, 'WALK', '快走'],
  [/跑步机/, 'RUN', '跑步机'],
  // 跑了 5 公里，拉伸 10 分钟 stays a run.
  ...['瑜伽', '普拉提', '拉伸', '椭圆机', '羽毛球', '篮球', '乒乓球', '网球'].map((name): Sport => [
    new RegExp(`^(?!.*跑).*${name}`),
    'OTHER',
    name,
  ]),
  [/./, 'RUN', '跑步'],
]
/** An easy run as a share of the threshold's speed */
const EASY = 0.8

/** Each with its day, in the order in which they are told */
interface Told {
  /**
   * Carried over from the part before where this one names no day, and today at the start
   */
  date: DateKey
  /**
   * Sport, start time and note are read from this later.
   */
  words: string
  km: number | null
  seconds: number | null
}

/** 40 分钟，不对，是 50 分钟 */
export const MENDS =
  /不是[^是]{1,8}[，,\s]*是|不对|[说记写打]错了?|(?:时间|距离|日期|公里数?)(?:也|又|还)*(?:错了|不对)|(?<=重量|组数|[个次]数)错了|更正|其实是|应该是|(?:时间|距离|日期)(?=是|改|\d)|改成|(?<=\S)\s+是(?=[\d.一二三四五六七八九十]+\s*$)/

const KILOMETRES = /(\d+(?:\.\d+)?)\s*(?:公里|千米|km)/i
/** On the track, whose length is known */
const ROUNDS = /(?:操场|田径场|体育场|跑道).*?(\d+|[一两二三四五六七八九十]+)\s*圈/
/**
 * Twelve rounds come to 4.8 km.
 */
const ROUND_KM = 0.4

/** 1500 米, 一千五 */
/** 两公里, 三公里半 */
const KILOMETRES_TOLD = /([一两二三四五六七八九十]+)公里(半)?/
/**
 * 一千五 is 1 + 5/10, so 1.5 km. 三千步 and 三千卡 are no distance.
 */
const METRES = /(\d{3,5})\s*米|(?:跑|走|游)了?([一两二三四五六七八九])千([一二三四五六七八九])?(?!步|卡)/

/** 5 公里 28 分, but not 5 分配速 */
function secondsIn(text: string): number | null {
  // With the spaces gone, 5 公里 28 分 gives 28 and so 1680 seconds. It counts where timeNamed finds
  // nothing, and needs two digits, so that 5 分 stays out.
  const [, minutes] = /(?<![\d.:])(\d{2,3})分(?![\d半钟]|的?配)/.exec(text.replaceAll(/\s/g, '')) ?? []
  // 一小时 20 公里 is no hour and twenty minutes.
  return timeNamed(text.replace(KILOMETRES, '，')) ?? (minutes ? Number(minutes) * 60 : null)
}

/**
 * Digits with a unit come first, then written numbers, rounds and metres; the first that is found
 * is taken. 三公里半 gives 3 + 0.5.
 */
function kilometresIn(text: string): number | null {
  const [, km] = KILOMETRES.exec(text) ?? []
  if (km) return Number(km)
  const [, told, half] = KILOMETRES_TOLD.exec(text) ?? []
  if (told) return Number(countIn(told)) + (half ? 0.5 : 0)
  const [, rounds] = ROUNDS.exec(text) ?? []
  if (rounds) return round(numberIn(rounds) * ROUND_KM, 1)
  const [, metres, thousands, hundreds] = METRES.exec(text) ?? []
  if (metres) return Number(metres) / 1000
  return thousands ? numberIn(thousands) + (hundreds ? numberIn(hundreds) / 10 : 0) : null
}

/**
 * Compares ratios, not differences, since minutes and kilometres differ in size. After 8 公里 42 分钟,
 * 50 is nearer to 42, but 10 is nearer to 8. The numbers must be above zero.
 */
const isNearer = (value: number, one: number, other: number) =>
  Math.abs(Math.log(value / one)) < Math.abs(Math.log(value / other))

/** What has neither a day nor a sport of its own belongs to what was told before it: 昨天跑了 8 公里，42 分钟 */
function activitiesTold({ question: told, today }: Glance): Told[] {
  // MENDS must keep its groups non-capturing, or split would put the captured text among the
  // corrections.
  const [question = '', ...mends] = told.split(MENDS)
  const parts: string[] = []
  for (const part of question.split(
    /[，,、；;。\n]|\s*还有(?=[周昨前今骑跑游走])|\s+(?=周|星期|礼拜|[昨前今]天|[昨今]晚|今早)/,
  )) {
    const isAnother = daysNamed(part, today, 'past').length > 0 || /跑|骑|游|走/.test(part)
    // The first part is kept whatever it says, so there is at least one, and the last activity
    // below exists.
    if (isAnother || !parts.length) parts.push(part)
    else parts.push(`${parts.pop()} ${part}`)
  }
  const dayIn = (text: string) => daysNamed(text, today, 'past').find((day) => day <= today)
  // Moves on with the parts, which therefore have to be read in order: in 昨天跑了 5 公里，骑了 20 公里 the
  // ride is yesterday's too.
  let date = today
  const activities = parts.map((words): Told => {
    date = dayIn(words) ?? date
    return { date, words, km: kilometresIn(words), seconds: secondsIn(words) }
  })
  // What is mended is what was told last.
  const last = activities.at(-1)!
  // Later corrections overwrite earlier ones. What a correction doesn't name stays as it was.
  for (const mended of mends) {
    // Matches a correction that is nothing but a number, perhaps after 是.
    const [, told] = /^\s*是?\s*([\d.]+|[一二三四五六七八九十]+)\s*$/.exec(mended) ?? []
    const bare = told && (Number(told) || Number(countIn(told)))
    // 是 50, of what was told alone, else of what it is nearer to
    const isTime = bare && last.seconds && (!last.km || isNearer(bare, last.seconds / 60, last.km))
    // After 8 公里 42 分钟, 50 becomes 3000 seconds and 10 becomes the distance. Where no time was
    // told, the number is taken as kilometres.
    if (isTime) last.seconds = bare * 60
    else if (bare) last.km = bare
    last.date = dayIn(mended) ?? last.date
    last.km = kilometresIn(mended) ?? last.km
    last.seconds = secondsIn(mended) ?? last.seconds
    // 其实是骑车 changes the sport. Start time and note are then read from the correction as well.
    if (/跑|骑|游|走/.test(mended)) last.words = mended
  }
  // Parts without an amount, or with zero, are dropped, so whoever gets one of these can count on
  // a distance or a time.
  return activities.filter(({ km, seconds }) => km || seconds)
}

export const tellsAmount = (glance: Glance) => activitiesTold(glance).length > 0

const AROUND =
  /哎呀?|哦|噢|呃|嗯|大概|大约|差不多|左右|估计|一共|总共|好像|应该是?|[用花跑骑游走]了?|[有是吧啊呢的\s，,。]/g
/** 大概 50 分钟, without a word for what was done */
export const amountAlone = (text: string): string => text.replaceAll(AROUND, '')
const ONLY_AMOUNT =
  /^(\d+(\.\d+)?|[一二两三四五六七八九十]+|半)个?半?(公里|千米|km|米|分钟?|小时|钟头)(半|\d{1,2}分?(钟|\d{1,2}秒?)?|多)?$/i
/**
 * 跑了大概 50 分钟 shrinks to 50分钟 and matches. 深蹲 50 分钟 keeps its 深蹲 and doesn't.
 */
export const isOnlyAmount = ({ question }: Pick<Glance, 'question'>): boolean =>
  ONLY_AMOUNT.test(amountAlone(question))

function amountOf({ km, seconds }: Told): string {
  if (!km) return `${Math.round(seconds! / 60)} 分钟`
  return seconds ? `${km} 公里用时 ${formatClockDuration(seconds)}` : `${km} 公里`
}
/** 不对，是前天跑的: the day is what he has to hear again. */
const isOtherDay = ({ question, today }: Glance) =>
  daysNamed(question.split(MENDS).slice(1).at(-1) ?? '', today, 'past').length > 0
/** 8 公里、40 分钟 */
export const amountsTold = (glance: Glance): string | null =>
  activitiesTold(glance)
    .map((told) => (isOtherDay(glance) ? `${dayText(told.date, glance.today)}，` : '') + amountOf(told))
    .join('、') || null

/** What a record by hand has no place for stands in its note. */
const NOTED: [told: RegExp, note: (value: string) => string][] = [
  [/心率\D{0,5}(\d{2,3})(?!\d)/, (beats) => `心率 ${beats}`],
  [/(\d{2,4})\s*(?:大卡|千卡|卡|kcal)/i, (energy) => `消耗 ${energy} 大卡`],
  [/爬升\D{0,4}(\d{1,4})/, (metres) => `爬升 ${metres} 米`],
]
/**
 * Kinds that aren't mentioned leave no gap, and the result is null instead of an empty text when
 * there are none.
 */
const noteIn = (text: string): string | null =>
  NOTED.flatMap(([told, note]) => {
    const [, value] = told.exec(text) ?? []
    return value ? note(value) : []
  }).join('，') || null
/** 心率 120 */
export const noteTold = (glance: Glance): string | null =>
  activitiesTold(glance)
    .flatMap(({ words }) => noteIn(words) ?? [])
    .join('，') || null

/**
 * The start time is cut out of the timestamp, 08:30 from 2027-01-07T08:30. A length of zero counts
 * as unknown.
 */
const recordsOn = (glance: Glance, date: DateKey) =>
  activitiesOf(glance)
    .filter((activity) => dayOf(activity) === date)
    .map(({ item: { trainResult, summary } }) => ({
      id: trainResult.id,
      startTime: trainResult.date.slice(11, 16),
      activityType: trainResult.activityType,
      distanceKm: summary?.distance ?? null,
      durationSeconds: parseDurationSeconds(summary?.exerciseTime) || null,
      source: trainResult.entrySource ?? null,
    }))

function draftActivity(glance: Glance, { date, words, km, seconds }: Told) {
  const [, activityType, label] = SPORTS.find(([asked]) => asked.test(words))!
  const threshold = thresholdToday(glance)
  // The threshold is in seconds per kilometre. With 300, a run of 40 minutes is guessed at 2400 ×
  // 0.8 / 300 = 6.4 km. Other sports, and runners without a threshold, get no guess.
  const guessed = !km && seconds && activityType === 'RUN' && threshold ? (seconds * EASY) / threshold : null
  const sameDayRecords = recordsOn(glance, date)
  // 8 km and 8.3 km of the same sport are alike, 8 and 8.5 aren't. A missing distance counts as 0,
  // and the guessed one isn't compared.
  const isAlike = ({ distanceKm, activityType: sport }: (typeof sameDayRecords)[number]) =>
    normalizeSportType(sport) === activityType && Math.abs((distanceKm ?? 0) - (km ?? 0)) < 0.5
  return {
    draftId: randomUUID(),
    date,
    startTime: clockNamed(words),
    activityType,
    label,
    distanceKm: km ?? (guessed && round(guessed, 1)),
    durationSeconds: seconds,
    distanceEstimated: guessed !== null,
    note: noteIn(words),
    countsTowardLoad: activityType === 'RUN',
    sameDayRecords,
    looksDuplicate: sameDayRecords.some(isAlike),
  }
}

export const proposeActivity = (glance: Glance) => ({
  status: 'draft',
  items: activitiesTold(glance).map((told) => draftActivity(glance, told)),
})

// ---- Strength, set by set ----

const EMPTY_SET: StrengthSet = {
  weightKg: null,
  reps: null,
  rpe: null,
  durationSec: null,
  restSec: null,
  distanceM: null,
  rounds: null,
}

/**
 * Taken out before name and sets are looked for, as the name must stand right before the number of
 * sets: 卧推 60 公斤 4 组 would otherwise be an exercise called 公斤.
 */
const WEIGHT = /\d+(\.\d+)?\s*(公斤|千克|kg|斤)/i
/** 八个, 十二次 */
const COUNT =
  /[一两二三四五六七八九]?十[一二三四五六七八九]?(?=[个次下秒])|[一两二三四五六七八九](?=[个次下秒])/g

/**
 * 三十五 is 3 × 10 + 5, and 十二, with nothing before 十, counts as one ten and two. The result is text
 * because it also serves as a replacement in partsOf.
 */
function countIn(text: string): string {
  const [tens, ones] = text.split('十') as [string, string?]
  return String(ones === undefined ? numberIn(tens) : (numberIn(tens) || 1) * 10 + numberIn(ones))
}

/** 深蹲 4 组 8 次 60 公斤 */
function exerciseIn(text: string): LoggedExercise[] {
  const [, words = '', sets] =
    /([\p{Script=Han}a-z]+)\s*(\d+)\s*(?:组|[x×*])/iu.exec(text.replace(WEIGHT, '')) ?? []
  // 今天做了深蹲 leaves 深蹲.
  const name = words.replace(/^.*?(做了|练了|练的是|还有|再加|力量[：:]?)/, '')
  const numberBefore = (unit: string) =>
    Number(new RegExp(String.raw`(\d+(?:\.\d+)?)\s*(?:${unit})`, 'i').exec(text)?.[1]) || null
  // Two 斤 make a kilogram, so 120 斤 is 60.
  const jin = numberBefore('斤')
  // 平板支撑 3 组 1 分钟 holds for 60 seconds a set. Beside a count of repetitions, minutes aren't the
  // length of a set.
  const minutes = /[次下个]/.test(text) ? null : numberBefore('分钟')
  const set = {
    ...EMPTY_SET,
    weightKg: numberBefore('公斤|千克|kg') ?? (jin && jin / 2),
    reps: numberBefore('次|下|个') ?? (Number(/\d\s*[x×*]\s*(\d+)/i.exec(text)?.[1]) || null),
    durationSec: numberBefore('秒') ?? (minutes && minutes * 60),
  }
  // A weight alone isn't enough: without repetitions or a duration, the part is no exercise.
  if (!name || !sets || !(set.reps ?? set.durationSec)) return []
  return [
    {
      exerciseId: null,
      name,
      nameZh: null,
      target: null,
      bodyPart: null,
      equipment: null,
      sets: Array.from({ length: Math.min(Number(sets), 12) }, () => ({ ...set })),
    },
  ]
}
/** 帮我把昨晚的卧推记一下: 一下 is no repetition there. */
const ASKS_TO_WRITE =
  /(?:帮我|给我|麻烦|请)(?:把|将)?的?|把的?|[记录写加补登](?:[一1]下|上|下来?|录)?(?=[\s，,。]|$)/g
/**
 * The order matters. Written numbers become digits first, because the later patterns look for
 * digits; then the sets are moved before the repetitions, where exerciseIn expects them; the text
 * is split last. 俯卧撑 100 个分 4 组 becomes 4 组 25 个.
 */
const partsOf = (question: string) =>
  withoutDays(question)
    .replaceAll(ASKS_TO_WRITE, '')
    .replaceAll(COUNT, countIn)
    .replaceAll(/(?<=[个次下])[一1]组/g, '')
    .replaceAll(/[一两二三四五六七八九十]+(?=组)/g, countIn)
    // 三组深蹲每组15个
    .replaceAll(/(\d+)组(\p{Script=Han}{2,5}?)每组/gu, '$2 $1组 ')
    .replaceAll(
      /(\d+)([个次下])\s*分成?\s*(\d+)\s*组/g,
      (_, all: string, unit: string, sets: string) =>
        ` ${sets}组 ${Math.round(Number(all) / Number(sets))}${unit}`,
    )
    .replaceAll(/(\d+\s*(?:[个次下秒]|分钟))\s*(?:[x×*]|做了|一共|共)?\s*(\d+\s*组)/g, ' $2 $1')
    .split(/[，,、；;。\n]|还有|再加|然后|(?<=[组个次下秒钟斤])\s+(?=\p{Script=Han})/u)

/** 重量不对 是 45, 组数错了 应该 5 组: in place of the last one that was told */
function mended(question: string): string {
  const [first = '', ...mends] = question.split(MENDS)
  return mends.reduce((text, mend) => {
    const [, number, unit] = /(\d+(?:\.\d+)?)\s*(公斤|kg|斤|组|个|次|下)?/i.exec(mend) ?? []
    // Without a unit, the word before the correction tells what is meant, and a weight is assumed
    // if none does.
    const kind = unit ?? (/组数?\s*$/.test(first) ? '组' : /[个次]数\s*$/.test(first) ? '个' : '公斤')
    const all = number ? [...text.matchAll(new RegExp(String.raw`\d+(?:\.\d+)?\s*${kind}`, 'gi'))] : []
    // 深蹲重量错了 is of that one, and not of the last.
    const [, named = ''] = /[，,\s](\p{Script=Han}+?)的?(?:重量|组数|[个次]数)?\s*$/u.exec(first) ?? []
    const from = named ? text.indexOf(named) : -1
    // The complaint itself holds the name too, so it has to occur once more before that. Then the
    // first fitting number after the exercise is replaced.
    const isNamed = from >= 0 && from < text.lastIndexOf(named)
    const old = isNamed ? all.find(({ index }) => index > from) : all.at(-1)
    // With nothing to replace, the number is added at the end, as a weight that wasn't told
    // before.
    if (!old) return number ? `${text} ${number}${kind}` : text
    return text.slice(0, old.index) + number + kind + text.slice(old.index + old[0].length)
  }, first)
}
const exercisesTold = (question: string) => partsOf(mended(question)).flatMap(exerciseIn)
export const tellsExercises = ({ question }: Glance) => exercisesTold(question).length > 0

const USUAL_MINUTES = 40
const USUAL_EFFORT = 6

export function proposeStrength(glance: Glance) {
  const { question } = glance
  const date = dayTold(glance)
  const exercises = exercisesTold(question)
  // Minutes within an exercise belong to its sets. In 平板支撑 3 组 1 分钟，一共 50 分钟 the session therefore
  // lasts 50 minutes.
  const others = partsOf(question).filter((part) => !exerciseIn(part).length)
  const durationMin = Number(/(\d+)\s*分钟/.exec(others.join())?.[1]) || USUAL_MINUTES
  const session = {
    date,
    startTime: null,
    title: `力量：${exercises[0]!.name}等 ${exercises.length} 项`,
    kind: 'STRENGTH',
    durationMin,
    rpe: USUAL_EFFORT,
    note: null,
    exercises,
  }
  if (exercises.length === 1) session.title = exercises[0]!.name
  return {
    status: 'draft',
    items: [
      {
        draftId: randomUUID(),
        date,
        activityType: 'STRENGTH',
        label: '力量',
        durationSeconds: durationMin * 60,
        strengthSession: session,
      },
    ],
  }
}
