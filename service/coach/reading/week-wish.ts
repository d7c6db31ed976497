import type { FormAnswerEntry } from '../../../src/lib/api/coach.ts'
import { numberIn } from '../../figures/words.ts'
import { minutesNamed } from '../resized.ts'

/** On which days of a week somebody can run, how often and how long, as they type it */

export const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun']
const NAMES = '一二三四五六日'
const WORKDAYS = WEEKDAYS.slice(0, 5)
const WEEKEND = WEEKDAYS.slice(5)

const placeOf = (name: string) => NAMES.indexOf(name === '天' ? '日' : name)

const DAYS =
  /(?<!(?<!周)一)周([一二三四五六日天])(?![天次](?!气))(?:[到至~-]周?([一二三四五六日天]))?|周末|工作日|平时|每天|天天|其[他它余]|别的|剩下/g
const partOf = (text: string) => (/^周[^末]/.test(text) ? 'day' : text)
const isRest = (text: string) => /^(其|别|剩)/.test(text)

function daysNamed([text, first, last]: RegExpExecArray): string[] {
  if (first) return WEEKDAYS.slice(placeOf(first), placeOf(last ?? first) + 1)
  if (text.endsWith('天')) return WEEKDAYS
  return text === '周末' ? WEEKEND : WORKDAYS
}

/** 周一要上夜班: said after the days */
const REFUSES =
  /下班.{0,3}(晚|[七八九十]点)|[要得](?![跑练排是])|有(?!空|时间|没有)|除外|(?<!行)不行|不能|(?<!可)不可以|不了|没空|没时间|没法|没办法|有事|有课|夜班|值班|加班|上班(?!前)|出差|开会|应酬|聚餐|带娃|陪|接送|送(小孩|孩子|娃)|跟(队|团|大家|他们)|团[课练训]|(?<!不)忙|别|不要|不想|不跑|不排|不练|不在|休息|歇|空着|空出/
const ALLOWS = /可以|能跑|有空|有时间|行|方便|换成|换到|改成|改到|挪到/
/** 别排周一, 除了周三 */
const REFUSED_NEXT = /(别|不要|不能|不想|不)(给我)?(排|放|安排|跑|练|在|是)?(在|到)?$|除了?$|避开$/

/** 周六改成周日 */
const REPLACED = /^(的|那天|那[次堂节个])?课?[\s，,]*[改换挪移放调推排提延][成到为在]?$/

interface Named {
  days: string[]
  isRefused: boolean
}

/** 从周一排起 says when it begins. */
const BEGINS = /从?下?周[一二三四五六日天](开始|起|排起|算起)/g

/** 一三五, 二四六 */
const BARE = /(?<![周\d一二三四五六日])[一二三四五六日]{2,5}(?=$|[\s，,。有能都早晚跑吧行])/g
export const withWeekdays = (text: string): string =>
  text.replaceAll(BARE, (days) => [...days].map((day) => `周${day}`).join(''))

/** 别的不动 names no further days. */
const REST_STAYS =
  /(其[他它余]|别的|剩下)(的|两天|几天|日子|时间)*(都|就|先|也)*(不用?[动变改换]|别[动改换]|照[旧常]|保持|留着|一样)了?/g
/** 周五跟周六换一下 */
const CHANGED_PLACES = /(周[一二三四五六日天])[跟和与]?(周[一二三四五六日天])(换|对调|调)(一?下|个位置?)?/g
/** 周五往后挪一天 */
const BY_A_DAY =
  /(周[一二三四五六日天])([^周]{0,8}?)((?:往|向)?[前后][挪推移延顺]|提前|推迟|延后|顺延)(?:一天|1天)/g

const beside = (day: string, isBefore: boolean) =>
  `周${NAMES[(placeOf(day.slice(1)) + (isBefore ? 6 : 1)) % 7]}`

/** Where a session goes from the one day to the other, as 周五换到周六 */
const withGoals = (text: string): string =>
  text
    .replaceAll(REST_STAYS, '')
    .replaceAll(CHANGED_PLACES, '$1换到$2')
    .replaceAll(BY_A_DAY, (_, day: string, _why, way: string) => `${day}换到${beside(day, /前/.test(way))}`)

function readDays(said: string): Named[] {
  const text = withWeekdays(said.replaceAll(BEGINS, ''))
  const named: (Named & { isOfRest: boolean })[] = []
  const found = [...text.matchAll(DAYS)] as RegExpExecArray[]
  let group: string[] = []
  let isOfRest = false
  let before = text.slice(0, found[0]?.index)
  for (const [place, one] of found.entries()) {
    const after = text.slice(one.index + one[0].length, found[place + 1]?.index)
    isOfRest ||= isRest(one[0])
    group.push(...(isRest(one[0]) ? [] : daysNamed(one)))
    const isLast = place === found.length - 1
    // 周末不跑 refuses that, 周一行 别排周二 the next one.
    const said = isLast ? after : after.replace(REFUSED_NEXT, '')
    const isReplaced = !isLast && REPLACED.test(after)
    // 周末吧，平时忙
    const isOther = !isLast && /[\s，,吧]/.test(after) && partOf(one[0]) !== partOf(found[place + 1]![0])
    const isOne = !isReplaced && !REFUSES.test(said) && !ALLOWS.test(said) && !REFUSED_NEXT.test(after)
    if (!isLast && !isOther && isOne) continue
    named.push({
      days: group,
      isOfRest,
      isRefused: isReplaced || REFUSED_NEXT.test(before) || REFUSES.test(said),
    })
    group = []
    isOfRest = false
    before = after
  }
  const told = named.flatMap((one) => one.days)
  return named.map(({ days, isRefused, isOfRest: isOther }) => ({
    days: isOther ? WEEKDAYS.filter((day) => !told.includes(day)) : days,
    isRefused,
  }))
}

/** So many days of a week, with easy ones between them; who has time at the weekend begins there. */
const SPREAD = ['sun', 'wed', 'fri', 'tue', 'sat', 'mon', 'thu']
const SPREAD_AT_WEEKEND = ['sun', 'sat', 'wed', 'tue', 'fri', 'mon', 'thu']

function timesNamed(text: string): number {
  const [, times] =
    /(?<![第上下这每跑了])([\d一两二三四五六七])(?:天|次|个晚上|个早上)(?!后|前|课)/.exec(text) ?? []
  const [, ofWeek] =
    /(?:一周|每周|周)[^\d一两二三四五六七]{0,6}([\d一两二三四五六七])(?:天|次|个晚上|个早上)/.exec(text) ?? []
  const told = ofWeek ?? (times === '一' ? undefined : times)
  return told ? numberIn(told) : 0
}

interface Week {
  /** On which somebody can run */
  days: readonly string[]
  /** On which they said that they can't */
  busy: readonly string[]
  /** How often they want to run */
  times?: number
}

/** How many days lie between one and the nearest of the others, round the week */
const gap = (day: string, others: readonly string[]) =>
  Math.min(
    ...others.map((other) => {
      const apart = Math.abs(WEEKDAYS.indexOf(day) - WEEKDAYS.indexOf(other))
      return Math.min(apart, 7 - apart)
    }),
  )

const INSTEAD = /^(那么?|还是|要不|换)/
/** Null where it says nothing of days; what was agreed on before holds unless it is taken back. */
export function weekTold(said: string, before: Week = { days: [], busy: [] }): Week | null {
  // 周三只有半小时 says how long, and leaves the days as they are.
  const text = withGoals(
    said.replaceAll(/周[一二三四五六日天](?=只有?.{0,4}(小时|分钟))|(?<=周末)[两二]天/g, ''),
  )
  const named = readDays(text)
  // 再加一次, of as many as were agreed on
  const isOneMore = /[加多]跑?一[次天](?!.*周[一二三四五六日天].*周)/.test(text) && before.days.length > 0
  const often = timesNamed(text) || (isOneMore ? (before.times ?? before.days.length) + 1 : 0)
  if (!named.length && !often) return null
  // 一周三次, and then 周末不行: three all the same
  const allowed = named.filter(({ isRefused }) => !isRefused).flatMap(({ days }) => days)
  // 那就周五, once Saturday is out
  const isInstead = before.busy.length > 0 && INSTEAD.test(text) && allowed.length < (before.times ?? 0)
  const isSame = isInstead || named.every(({ isRefused }) => isRefused)
  const times = often || (isSame && before.times) || 0
  const refused = named.filter(({ isRefused }) => isRefused).flatMap(({ days }) => days)
  const busy = [...before.busy.filter((day) => !allowed.includes(day) && !refused.includes(day)), ...refused]
  const isMore = refused.length > 0 || (allowed.length === 1 && !text.includes('只')) || /也|加|再/.test(text)
  const isKept = before.days.length > 0 && (isMore || !allowed.length)
  const known = isKept ? [...before.days, ...allowed] : allowed
  const days = WEEKDAYS.filter((day) => (!known.length || known.includes(day)) && !busy.includes(day))
  // 周一不行 周六行吗, of a week without a Monday: as many days as before
  const [other, another] = allowed
  const isOther =
    other !== undefined && !another && refused.length > 0 && isKept && !before.days.includes(other)
  if (!times && isOther && !before.days.some((day) => refused.includes(day)) && !/也|加|再/.test(text)) {
    const nearest = before.days.reduce((one, next) => (gap(next, [other]) <= gap(one, [other]) ? next : one))
    return { days: days.filter((day) => day !== nearest), busy }
  }
  if (!times) return { days, busy }
  const usual = text.includes('周末') ? SPREAD_AT_WEEKEND : SPREAD
  const order = isInstead ? [...new Set([...allowed, ...usual])] : usual
  // 一周三天，周末时间多 leaves the third one open.
  const isOpen = times > days.length && !text.includes('只')
  const chosen = order.filter((day) => days.includes(day)).slice(0, times)
  const open = isOpen ? order.filter((day) => !busy.includes(day) && !days.includes(day)) : []
  while (chosen.length < times && open.length) {
    const next = open.reduce((one, other) => (gap(other, chosen) > gap(one, chosen) ? other : one))
    chosen.push(...open.splice(open.indexOf(next), 1))
  }
  return { days: chosen, busy, times }
}

export const daysTold = (text: string) => weekTold(text)?.days ?? null

/** 周一、周三: the days of a week that somebody doesn't have */
export function daysSpared(text: string): string {
  const days = daysTold(text) ?? WEEKDAYS
  return days.length > 3
    ? WEEKDAYS.flatMap((day, place) => (days.includes(day) ? [] : `周${NAMES[place]}`)).join('、')
    : ''
}

const ABLE =
  /(能|可以|会)(连着|一口气|一直|连续)?跑(个|到|了)?(\d+分钟|半个?小时|一刻钟|[一两]个?小时)|一口气|连着|连续/
/** 30 分钟太长了，20 行不 */
const TOO_LONG = /太[长久多]了?[^\d天次]{0,8}(\d{2})(?!\d|公里|号|点)/
/** 每次别超过半小时; how long somebody can run is something else. */
export function mostMinutes(text: string): number {
  const [, instead] = TOO_LONG.exec(text) ?? []
  if (instead) return Number(instead)
  const isMost =
    /超过|最多|以内|只有|只能|之内|每次|一次|每天|天天|太长|太久|控制在|就够|[减改缩砍]到|[改换]成|^(那|就)?\d+分钟(吧|行吗|就[行好])?$/.test(
      text,
    )
  return isMost && !ABLE.test(text) ? minutesNamed(text) : 0
}

/** How long somebody can run without a break: 能跑十分钟左右 */
export function minutesAble(text: string): number {
  return ABLE.test(text) ? minutesNamed(text) : 0
}

export const entry = (questionId: string, given: Partial<FormAnswerEntry>): FormAnswerEntry => ({
  questionId,
  optionIds: null,
  other: null,
  value: null,
  text: null,
  ...given,
})

/** 一周跑五次，给我排四周 */
const SEVERAL_WEEKS = /(?<!周)([两三四五六八十]|\d)个?(周(?![一二三四五六日天])|星期|月)/
/** 帮我排下周的课, and no more than that */
export const wantsWeek = ({ question }: { question: string }): boolean =>
  /一周|这周|下周/.test(question) && !SEVERAL_WEEKS.test(question)
