import { distanceTarget, group, step, timeTarget, zoneIntensity } from '../../src/editing/run/task-nodes.ts'
import { freeTarget } from '../../src/editing/tree/values.ts'
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { lengthOf, periodsIn } from '../figures/periods.ts'
import type { DraftedSession } from './draft.ts'

/**
 * Finds the sessions in a training plan that a runner has pasted. Only a session that is understood as a whole gets
 * amounts, and none gets a pace: all others stay in the runner's own words.
 */

// ---- Sessions ----

const RUN = '(?:慢跑|轻松跑|有氧跑|恢复跑|节奏跑|跑步|长距离|LSD|E跑?)?'
const STEADY = new RegExp(`^${RUN}\\s*(\\d+(?:\\.\\d+)?)\\s*(?:(公里|千米|km?)|分钟)\\s*${RUN}$`, 'i')
const REPEATS = /^(?:间歇)?\s*(\d+)\s*[×x*]\s*(\d+)\s*[米m]$/i
const REST = /^(?:完全)?休息?日?$|^跑休$|^rest$/i

/** The sport that is named first: 慢跑 8 公里 + 核心 is a run. */
const SPORT =
  /跑|间歇|公里|km|(?<SWIM>泳)|(?<RIDE>骑|单车)|(?<STRENGTH>力量|核心|深蹲)|(?<OTHER>瑜伽|拉伸|徒步|椭圆)/i
const sportOf = (words: string): string =>
  Object.entries(SPORT.exec(words)?.groups ?? {}).find(([, named]) => named)?.[0] ?? 'RUN'

function workoutOf(words: string, openStep: string): TrainTaskNode {
  const anyPace = zoneIntensity(null)
  const [, times, metres] = REPEATS.exec(words) ?? []
  if (times) {
    const steps = [step('训练', distanceTarget(Number(metres)), anyPace), step('恢复', freeTarget(), anyPace)]
    return group('间歇训练', 1, [group('主训练', Number(times), steps)])
  }
  const [, amount, isDistance] = STEADY.exec(words) ?? []
  if (!amount) return step(openStep, freeTarget(), anyPace)
  const target = isDistance ? distanceTarget(Number(amount), 'KM') : timeTarget(Number(amount) * 60)
  return step('持续跑', target, anyPace)
}

/** 6×800m 配速3'50 of 6×800m 配速3'50 间歇90秒: up to 16 characters */
const nameOf = (words: string): string =>
  /^.{0,15}[^\s+](?=[\s，,；;。+（(]|$)/.exec(words)?.[0] ?? words.slice(0, 16)

function detailsOf(words: string): TrainSetDetails {
  const name = nameOf(words)
  const activityType = sportOf(words)
  // In strength training, the name of a step is that of an exercise.
  const openStep = /STRENGTH|OTHER/.test(activityType) ? '' : name
  return {
    setType: 'SINGLE',
    activityType,
    name,
    description: name === words ? null : words,
    trainTask: workoutOf(words, openStep),
  }
}

// ---- Days ----

const WEEK = '(?:周|週|星期|礼拜)'
const WEEKDAY = '[一二三四五六日天]'
const DAYS = [
  // 下周二, 周二四, 周一到周五; but only the 周二 of 周二三组
  `[本这下]*个?${WEEK}${WEEKDAY}(?:[、/和到至~—-]*${WEEK}?${WEEKDAY}(?![组个次点十百千公]))*`,
  // 1/12, 1月12日; but not 1/12-1/18, which is a heading
  '(?<!\\d[日号]?\\s*[-~—到至]\\s*)\\d{1,2}[/月]\\d{1,2}(?!\\d|[日号]?\\s*[-~—到至]\\s*\\d+[/月])[日号]?',
  '\\d{4}-\\d\\d-\\d\\d|[今明]天|大?后天',
].join('|')
const LINE_START = '(?:^|[\\n；;])[^\\p{L}\\p{N}]*(?:\\d+[.、/)）]\\s*)?'
/** Begins a line, or comes later in a line that begins with a day: 周一（1/12）休息，周二 慢跑. */
const DAY = new RegExp(
  `(?<=${LINE_START}(?:(?:${DAYS})(?:[^\\p{L}\\p{N}]*|[^\\n]*[\\s，,。|]))?)(${DAYS})`,
  'u',
)

/** 1月12日 for 1/12, 周二周四 for 星期二四 */
const plainDays = (text: string): string =>
  text
    .replaceAll(new RegExp(WEEK, 'g'), '周')
    .replaceAll(/(\d+)[/月](\d+)[日号]?/g, '$1月$2日')
    .replaceAll(new RegExp(`(?<=周.*)(?<![周\\d])${WEEKDAY}`, 'g'), '周$&')

/** On one line, without the marks around it, and without what follows on another day or in another week */
const trimmed = (words: string): string =>
  words
    .replace(/\n[^\p{L}\n]*(第.{1,3}周|周末|\p{L}{1,3}周\s*(\n|$))[^]*/u, '')
    .replace(/\n[^\p{L}\n]*$/u, '')
    .replaceAll(/[|\s]+/g, ' ')
    .replaceAll(/^[^\p{L}\p{N}（(]+|[^\p{L}\p{N}'"’”)）%]+$/gu, '')

export function pastedSessions(question: string, today: DateKey): DraftedSession[] {
  const [, asked = '', text = ''] = /^([^：:]*)[：:]([^]+)/.exec(question) ?? []
  const [heading = '', ...parts] = `${text}\n`.split(DAY)
  const week = periodsIn(plainDays(asked + heading), today, 'future').find(
    ({ of, to }) => /week|days/.test(of) && to > today,
  )
  /** Weekdays go on from here, so that a whole week can be pasted on any day. */
  let from = week?.from ?? today
  const datesOf = (day: string): DateKey[] => {
    const named = (since: DateKey) => periodsIn(plainDays(day), since, 'future')
    const since = named(today)[0]?.isAnyWeek ? named(from)[0]!.from : today
    return named(since).flatMap((period) => datesFrom(period.from, lengthOf(period)))
  }

  const sessions: DraftedSession[] = []
  let days: string[] = []
  for (let at = 0; at < parts.length; at += 2) {
    days.push(parts[at]!)
    const words = trimmed(parts[at + 1]!)
    // In 1/12 周一 慢跑, the next day has the same words.
    if (!words && !parts[at + 1]!.includes('\n')) continue
    const dated = days.filter((day) => /\d/.test(day))
    const chosen = dated.length ? dated : days
    // A table with a column for each day isn't read.
    if (chosen.length > 1 && /^\s*\n/.test(parts[at + 1]!)) return []
    // A date that is already over would be next year's.
    const dates = chosen.flatMap(datesOf).filter((date) => date >= today && date < shiftDateKey(today, 300))
    from = dates[0] ?? from
    if (words && !REST.test(words))
      sessions.push(...dates.map((date) => ({ date, details: detailsOf(words) })))
    days = []
  }
  return sessions.sort((a, b) => a.date.localeCompare(b.date))
}
