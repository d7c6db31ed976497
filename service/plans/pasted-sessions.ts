import { distanceTarget, group, step, timeTarget, zoneIntensity } from '../../src/editing/run/task-nodes.ts'
import { freeTarget } from '../../src/editing/tree/values.ts'
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, WEEK_LENGTH, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { periodsIn } from '../figures/periods.ts'
import type { DraftedSession } from './draft.ts'

/**
 * Finds the sessions in a training plan that a runner has pasted. Only a session that is understood as a whole gets
 * amounts, and none gets a pace: all others stay in the runner's own words.
 */

// ---- Sessions ----

const RUN = '(?:慢跑|轻松跑|有氧跑|恢复跑|节奏跑|跑步|长距离|LSD|E跑?)?'
const STEADY = new RegExp(`^${RUN}\\s*(\\d+(?:\\.\\d+)?)\\s*(?:(公里|千米|km?)|分钟)\\s*${RUN}$`, 'i')
const REPEATS = /^(?:间歇)?\s*(\d+)\s*[×x*]\s*(\d+)\s*[米m]$/i
/** 休息日，早睡; but neither 休息或慢跑 5 公里 nor 跑休，力量 40 分钟 */
const REST =
  /^[^\p{L}\d]*(?:$|(?:(?:完全|全|轮|跑)?休跑?|[不停][跑练训]|rest|off|开始)(?!.*(?<![不别停])(?:[跑练骑泳走]|力量|核心|瑜伽|拉伸)))/iu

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

const { raw } = String
const regex = (...parts: string[]) => new RegExp(parts.join(''), 'iu')

const WEEKDAY = '(?:周|週|星期|礼拜)(?:一(?![共起直样般定些])|[二三四五六日天])'
const TO = '[到至~～—–-]'
/** What is planned for a day begins with a mark, a number or one of these words. */
const PLAN = raw`(?=[^\p{L}]|[a-z休歇跑骑游慢长早晚每各都]|[上下]午|轻松|有氧|恢复|节奏|间歇|力量|核心|$)`
/** 四 in 周二四, 周二/四 and 周二～四; but not 一 in 周六一起跑 */
const SHORT = raw`[、/和]?${TO}?(?!一早)[一二三四五六日天](?=[、/]?[一二三四五六日天]*${PLAN})`
/** 下周二, 周二 周四, 周一～周五, 明早 */
const DAYS = raw`(?:(?!每周[一二两三四五六七到至～~-]{1,4}[次练天节])[每本这下]*个?${WEEKDAY}(?:[^\p{L}\d（(]*[和到至]?${WEEKDAY}|${SHORT})*|[今明](?:天|[早晚](?![降发]))|大?后天)`
/** 1/12, 1月12日, 2026-01-12, 12号; but neither 8.5 公里 nor 9号场地 */
const DATE = raw`(?:(?:20\d\d[年./-])?(?:1[0-2]|0?[1-9])[月./-][0-3]?\d(?!\d|\s*[公千k米小分])[日号]?|[0-3]?\d[日号]${PLAN})`

/** After bullets and numbers: 周二, 1/13（二）, 1月13日（周二）, 周二 1.13 */
const LINE = regex(
  raw`^[^\p{L}\d（(]*(?:\d+[.、)）](?!\d)\s*)?(?:(?<date>${DATE})(?:[（(].[)）])?(?:[^\p{L}\d]*(?=${DAYS}))?)?(?<days>${DAYS})?`,
  raw`(?<words>[\s|]*(?<late>[（(]?${DATE}[)）]?)?[^]*)`,
)
/** Later in a line, a day counts after a mark: 周一休息，周二慢跑; but not if it is only mentioned: 慢跑，周二没休息好就停. */
const LATER_DAY = regex(
  raw`(?<=\p{L}.*[^\p{L}\d（(])(?<!(?:注意|提醒|备注|PS).*|(?:\d[日号]|${WEEKDAY})[^\p{L}\d]*)(?!${DAYS}[^\p{L}\d]*$)`,
  raw`(?=(?:${DATE}[（(])?${DAYS}(?![没不如若的因之见]|提前|前(?![\d半])|请假|选做|我(?![跑练骑])|比(?!赛)|改[周到]|有事))`,
  raw`|(?<=^\P{L}*\d[月日号].*[\s，,、。])(?=(?:\d+月)?\d+[日号])|(?<=^\P{L}*\d/\d.*[，,、。]\s*)(?=\d+/\d)`,
)
/** 慢跑 8 公里 周二, 长距离（周日）; but not 报名截止 周五 */
const DAY_LAST = regex(
  raw`^(?=.*(?:\d|跑|间歇|距离|力量|[骑游]))([^周]*(?!周)\p{L}[^周]*?)[\s（(]+(${DAYS})[)）]?(?=\s*$)`,
)
/** A table with a column for each day */
const COLUMNS = regex(raw`${WEEKDAY}(?:[\s|]+${WEEKDAY}[ \t|]*(?:合计.*)?(?:\n|$)|/${WEEKDAY}\s*\n.*/)`)
/** Anything above the plan may name its week; below a session only a heading does: 第二周, 下周计划：, 减量周, W2. */
const WEEK_NAMED = /第.{1,3}周|[本这下]个?(?:周|星期|礼拜)|周末|W(?:eek)?\s*\d/iu
const HEADING =
  /^\P{L}*(?:周末[^]*|(?:\p{L}{0,4}\s*第.{1,3}周|[本这下]+个?(?:周|星期|礼拜)|\p{L}+周|W(?:eek)?\s*\d)[训练计划课表安排\P{L}]*(?:[（(][^]*)?$)/iu
/** The first day of 下周计划 1.12-1.18, 1/12-1/18, 1月12-18日 and 2月3日起 */
const RANGE = regex(
  raw`\d+[月日号]\d*(?=日?\s*(?:${TO}\s*\d|起|开始))|(?<!\d)\d+/\d+(?=\s*${TO}\s*\d+/)|(?<=[周划表排训][^\p{L}\d]*|^[^\p{L}\d]*(?=\P{L}*$))\d+\.\d+(?=\s*${TO}\s*\d+\.)`,
)

/** In January, 12/29 was last year's: a pasted plan may have begun up to five months ago. */
function dateOf(text: string, today: DateKey): DateKey {
  const [date, month, year] = (text.match(/\d+/g) ?? []).map(Number).reverse()
  const named = `${year ? `${year}年` : ''}${month ? `${month}月` : ''}${date}号`
  return periodsIn(named, shiftDateKey(today, month ? -150 : -7), 'future')[0]?.from ?? ''
}

/** On a Sunday, 本周 is the week that begins the next day. */
const mondayIn = (text: string, today: DateKey): DateKey | undefined =>
  periodsIn(text.replaceAll(/星期|礼拜/g, '周'), today, 'future')
    .filter(({ of, to }) => of === 'week' && to > today)
    .at(-1)?.from

/** Each weekday follows the one before it, and the first isn't before `from`. */
function datesOf(days: string, today: DateKey, from: DateKey): DateKey[] {
  if (!regex(WEEKDAY).test(days)) return [periodsIn(days, today)[0]!.from]
  const weeks = /^[本这下]+/.exec(days)?.[0].replaceAll(/[本这]/g, '').length
  let last = weeks === undefined ? from : shiftDateKey(mondayOf(today), WEEK_LENGTH * weeks)
  return [...days.matchAll(new RegExp(`(${TO}?)(?:周|週|星期|礼拜)?([一二三四五六日天])`, 'gu'))].flatMap(
    ([, to, day]) => {
      const ahead =
        ('一二三四五六日'.indexOf(day!.replace('天', '日')) - weekdayIndex(last) + WEEK_LENGTH) % WEEK_LENGTH
      const dates = datesFrom(shiftDateKey(last, to ? 1 : ahead), to ? ahead : 1)
      last = shiftDateKey(last, ahead)
      return dates
    },
  )
}

/** On one line, without the marks around it */
const trimmed = (words: string): string =>
  words.replaceAll(/[|\s]+/g, ' ').replaceAll(/^[^\p{L}\p{N}（(]+|[^\p{L}\p{N}'"’”)）%]+$/gu, '')

export function pastedSessions(question: string, today: DateKey): DraftedSession[] {
  const [, asked = '', text = ''] = /^([^：:]*)[：:]([^]+)/.exec(question) ?? []
  if (COLUMNS.test(text)) return []
  const plans: { dates: DateKey[]; words: string }[] = [{ dates: [], words: '' }]
  /** Weekdays go on from here, so that a whole week can be pasted on any day. */
  let from = mondayIn(asked, today) ?? today
  for (const line of text.split(/(?<=[\n；;])/).flatMap((one) => one.split(LATER_DAY))) {
    const { date, days, late = '', words = '' } = LINE.exec(line.replace(DAY_LAST, '$2 $1'))!.groups!
    const weekdays = days ? datesOf(days, today, from) : []
    const written = dateOf(date ?? late, today)
    // 周二 3/4 强度跑 isn't on 4 March, and neither 1.5 nor 5-6 begins a line as a date.
    const isDate = Boolean(
      written &&
      (date
        ? days || /[月/日号]|^20/.test(date)
        : days && weekdayIndex(written) === weekdayIndex(weekdays[0]!)),
    )
    const isFirst = plans.every(({ dates }) => !dates.length)
    // 集合：周六 6:20 only mentions a day, unless a label precedes the first day, too, at the end of `plans[0]`.
    const isMentioned = /\n.+$/.test(plans.at(-1)!.words) && !/.$/.test(plans[0]!.words) && !SPORT.test(line)
    // Below a session in January, 4.20-4.30 is a pace.
    const start = dateOf(RANGE.exec(line)?.[0] ?? '', today)
    const isNear = start > from && start <= shiftDateKey(from, 3 * WEEK_LENGTH)
    const range = isFirst || isNear ? start : ''
    if (!days && (range || (!date && (isFirst ? WEEK_NAMED : HEADING).test(line)))) {
      const week = range || (mondayIn(line, today) ?? '')
      if (range || (isFirst ? week : week > from)) from = week
      else if (!isFirst && /第|W/i.test(line)) from = shiftDateKey(mondayOf(from), WEEK_LENGTH)
      plans.push({ dates: [], words: '' })
    } else if ((days || isDate) && !isMentioned) {
      // 1/13、1/15 慢跑 is on both days; 明天，周五，慢跑 is on one.
      const wordless = /^[)）]?[、，,] *$/.test(plans.at(-1)!.words) ? plans.pop()!.dates : []
      const dates = [...new Set([...wordless, ...(isDate ? [written] : weekdays)])]
      plans.push({ dates, words: isDate && !date ? words.replace(late, '') : words })
      // A race above the plan is on a weekend, and 2/3 may be a fraction.
      if (!isDate || weekdayIndex(written) < (days ? 5 : 1)) from = dates[0]!
    } else plans.at(isFirst ? 0 : -1)!.words += line
  }
  return plans
    .filter(({ words }) => !REST.test(words))
    .flatMap(({ dates, words }) => dates.map((date) => ({ date, details: detailsOf(trimmed(words)) })))
    .filter(({ date }) => date >= today)
    .sort((a, b) => a.date.localeCompare(b.date))
}
