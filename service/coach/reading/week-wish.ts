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
  /下班.{0,3}(晚|[七八九十]点)|[要得](?![跑练排是])|有(?!空|时间|没有)|除外|不行|不能|不可以|不了|没空|没时间|没法|没办法|有事|有课|夜班|值班|加班|上班(?!前)|出差|开会|应酬|聚餐|带娃|接送|送(小孩|孩子|娃)|跟(队|团|大家|他们)|团[课练训]|(?<!不)忙|别|不要|不想|不跑|不排|不练|不在|休息|歇|空着|空出/
const ALLOWS = /可以|能跑|有空|有时间|行|方便|换成|换到|改成|改到|挪到/
/** 别排周一, 除了周三 */
const REFUSED_NEXT = /(别|不要|不能|不想|不)(给我)?(排|放|安排|跑|练|在|是)?(在|到)?$|除了?$|避开$/

/** 周六改成周日 */
const REPLACED = /^(的|那天|那次)?[\s，,]*[改换挪移][成到为]?$/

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
    const said = after.replace(REFUSED_NEXT, '')
    const isReplaced = !isLast && REPLACED.test(after)
    // 周末吧，平时忙
    const isOther = !isLast && /[\s，,吧]/.test(after) && partOf(one[0]) !== partOf(found[place + 1]![0])
    if (!isLast && !isOther && !REFUSES.test(said) && !ALLOWS.test(said) && !REFUSED_NEXT.test(after))
      continue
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

/** Null where it says nothing of days; what was agreed on before holds unless it is taken back. */
export function weekTold(text: string, before: Week = { days: [], busy: [] }): Week | null {
  const named = readDays(text)
  const said = timesNamed(text)
  if (!named.length && !said) return null
  // 一周三次, and then 周末不行: three all the same
  const times = said || (named.every(({ isRefused }) => isRefused) && before.times) || 0
  const allowed = named.filter(({ isRefused }) => !isRefused).flatMap(({ days }) => days)
  const refused = named.filter(({ isRefused }) => isRefused).flatMap(({ days }) => days)
  const busy = [...before.busy.filter((day) => !allowed.includes(day)), ...refused]
  const isMore = refused.length > 0 || (allowed.length === 1 && !text.includes('只')) || /也|加|再/.test(text)
  const isKept = before.days.length > 0 && (isMore || !allowed.length)
  const known = isKept ? [...before.days, ...allowed] : allowed
  const days = WEEKDAYS.filter((day) => (!known.length || known.includes(day)) && !busy.includes(day))
  if (!times) return { days, busy }
  const order = text.includes('周末') ? SPREAD_AT_WEEKEND : SPREAD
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
/** 每次别超过半小时; how long somebody can run is something else. */
export function mostMinutes(text: string): number {
  const isMost = /超过|最多|以内|只有|只能|之内|每次|一次|每天|天天|太长|太久|控制在|就够/.test(text)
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

/** 帮我排下周的课, and no more than that */
export const wantsWeek = ({ question }: { question: string }): boolean => /一周|这周|下周/.test(question)
