/*
 * Answers two groups of questions: which days ahead are free, and how the days behind went against
 * the plan. For rest, sessions ahead are narrowed to the part of the day that is meant, and a day
 * is free when none of them falls on it. For what is behind, a period is chosen first, then its
 * sessions are split into those missed and those made up later, and the wording is built from
 * these counts. As in the answers about amounts, null leaves the question to others.
 */
import { sumOf } from '../../../../src/lib/checks.ts'
import { type DateKey, daysBetween, mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { weekdayName } from '../../../../src/training/format.ts'
import { type Glance, runOf, runsOfDays } from '../../../figures/glance.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import { type Due, behind, isInMorning, isOfTeam, madeUpOn } from '../../../figures/plan.ts'
import { dayText } from '../../../figures/words.ts'
import { type Activity, dayOf, isRun, kilometresOf } from '../../../runs/activity.ts'
import { kmText } from '../records.ts'
import { ownRecords } from '../runs.ts'
import { besideFree, dueInWords, dueOfDay, nextLine } from './in-words.ts'
import { KINDS } from './kinds.ts'
import { ahead, duesMeant, hasPlan } from './meant.ts'
import { eachWeek, nextDays, read, spanMeant } from './times.ts'

/** Days of rest, and what is behind */

const WEEKDAYS_OF_REST = 3

/** 长跑前一天, 间歇第二天 */
export function dayBeside(glance: Glance): Period | undefined {
  // Only 前一天 and 头天 are captured, so before also tells the direction. The text in front of the
  // marker names the session: for 长跑前一天 it is 长跑, and a long run on Sunday gives Saturday.
  const [, before] = /(前一天|头天)|第二天|后一天/.exec(glance.question) ?? []
  const isAsked = before ?? /第二天|后一天/.test(glance.question)
  const [named = ''] = glance.question.split(/前一天|头天|第二天|后一天/)
  const due = isAsked ? duesMeant({ ...glance, question: named })[0] : undefined
  if (!due) return undefined
  const day = shiftDateKey(due.day, before ? -1 : 1)
  return { from: day, to: day, name: dayText(day, glance.today), of: 'day' }
}

/** 哪天晚上没课 leaves the mornings out. */
export const EVENING = /晚上|晚饭|傍晚|下班|夜里|火锅|吃饭|聚餐|电影/
const MORNING = /早上|上午|睡懒觉|早饭|早茶/

export function restTold(glance: Glance): string[] | null {
  if (!hasPlan(glance)) return null
  const { today, question } = glance
  const { periods } = read(glance)
  // 周日跑完，周一能歇吗
  const isAfter = /完/.test(question) && periods.every(({ of }) => of === 'day')
  const named = dayBeside(glance) ?? periods.at(isAfter ? -1 : 0)
  const period = named ?? spanMeant(glance) ?? eachWeek(glance)
  const isOfEvening = EVENING.test(question)
  const isOfMorning = !isOfEvening && MORNING.test(question)
  // An evening question ignores morning sessions. A morning question keeps those in the morning
  // and the team's, whatever their hour. Everything below that asks whether a day is busy depends
  // on this choice.
  const dues = ahead(glance).filter((due) =>
    isOfEvening ? !isInMorning(due) : !isOfMorning || isInMorning(due) || isOfTeam(due),
  )
  const busy = (day: DateKey) => dues.filter((due) => due.day === day)
  const part = isOfEvening ? '晚上' : isOfMorning ? '早上' : ''
  // 周三四五晚上哪天有空
  const days = periods.filter(({ of }) => of === 'day')
  if (days.length > 1 && question.includes('哪')) {
    const open = days.filter(({ from }) => !busy(from).length).map(({ from }) => dayText(from, today))
    return [
      open.length ? `${open.join('、')}${part}有空。` : `那几天${part}都有课。`,
      ...freeLine(glance, dues),
    ]
  }
  if (period?.of === 'day') {
    const there = busy(period.from)
    // The part of the day is cut from the name before it is added again, so 周三晚上 doesn't end in 晚上
    // twice.
    const name = period.name.replace(/[晚早]上?$/, '') + part
    // Taken from all that lies ahead, because dues has already lost the morning sessions when the
    // evening is asked about.
    const early = ahead(glance).filter((due) => due.day === period.from && isInMorning(due))
    const asksSession = /有.{0,4}(课|训练|安排)/.test(question)
    if (there.length)
      return [
        `${asksSession ? '有，' : ''}${name}有课，${there.map(dueInWords).join('，还有')}。`,
        ...freeLine(glance, dues),
      ]
    // Reached only if nothing stands in the morning, so whatever is found on that day comes later,
    // and he can sleep in.
    const later = isOfMorning ? ahead(glance).filter((due) => due.day === period.from) : []
    if (later.length) return [`${name}能睡，${later.map(dueInWords).join('，还有')}排在晚一点。`]
    return early.length && isOfEvening
      ? [`${name}有空，${early.map(dueInWords).join('，还有')}排在早上。`]
      : [
          /[休歇].{0,5}[吗吧不没嘛]/.test(question) ? `是，${name}没有课，歇着。` : `${name}没有课，空着的。`,
          ...besideFree(glance, period.from),
        ]
  }
  if (!named && /下一?[个次回]|最近|轮到|几号|什么时候|啥时候/.test(question)) {
    // Looks from tomorrow up to 27 days ahead; if every one of these days is taken there is no
    // answer.
    const next = daysFrom(shiftDateKey(today, 1), shiftDateKey(today, 27)).find((day) => !busy(day).length)
    return next ? [`下一个休息日是${dayText(next, today)}。`, ...nextLine(glance)] : null
  }
  const meant = period ?? nextDays(glance)
  const { from, to, name } = meant
  // 周末两天都要跑吗, asked on the Saturday
  const first = named && !runsOfDays(glance, 1).length ? today : shiftDateKey(today, 1)
  const free = daysFrom(from > first ? from : first, to).filter((day) => !busy(day).length)
  const isDaily = /天天|每天|[两三]天都/.test(question)
  if (!free.length)
    return [
      `${isDaily ? '是，' : ''}${name}每天${part}都有课。`,
      ...freeLine(glance, dues),
      '想早点歇，[做：说一声是哪天]，我把那天的课拿掉。',
    ]
  const names = free.map((day) => (meant.of === 'week' ? weekdayName(day) : dayText(day, today)))
  const asksRow = /连着|连续|挨着|两天.{0,2}[休歇]/.test(question)
  // One pair of neighbouring free days is enough: Monday, Tuesday and Friday count as a row,
  // Monday and Wednesday don't.
  const isRow = free.some((day) => free.includes(shiftDateKey(day, 1)))
  const word = isDaily ? '不是，' : asksRow ? (isRow ? '有，' : '没有，') : ''
  // 我每周哪天休息
  const when = period && !named && period === eachWeek(glance) ? '每周' : name
  return [
    `${word}${when}${/几天/.test(question) ? `歇${free.length}天，` : ''}${asksRow && !isRow ? '只有' : ''}${names.join('、')}${part}没课。`,
    `别的日子${part}都有课。`,
  ]
}

/**
 * Both ends are included, so the 10th to the 12th gives three days. An end before the start gives
 * an empty list.
 */
const daysFrom = (from: DateKey, to: DateKey): DateKey[] =>
  Array.from({ length: Math.max(0, daysBetween(from, to) + 1) }, (_, days) => shiftDateKey(from, days))

/**
 * Works on the sessions handed in, so after an evening question a day with only a morning run
 * counts as free. Only the first free day within the next 13 is told.
 */
function freeLine(glance: Glance, dues: readonly Due[]): string[] {
  const busy = new Set(dues.map(({ day }) => day))
  const free = daysFrom(shiftDateKey(glance.today, 1), shiftDateKey(glance.today, 13)).filter(
    (day) => !busy.has(day),
  )
  return free.length
    ? [`最近空着的${EVENING.test(glance.question) ? '晚上' : ''}是${dayText(free[0]!, glance.today)}。`]
    : []
}

/** The days behind of which it speaks: this week's, on its first days the last one's */
function daysBehind({ question, today }: Glance): Period {
  const named = periodsIn(question, today, 'past').find(({ from }) => from < today)
  const monday = mondayOf(today)
  if (named) return { ...named, from: named.from }
  // On Monday and Tuesday too little of this week is over, so last week is judged instead. From
  // Wednesday on it is this week up to yesterday.
  return daysBetween(monday, today) < 2
    ? { from: shiftDateKey(monday, -7), to: shiftDateKey(monday, -1), name: '上周', of: 'week' }
    : { from: monday, to: shiftDateKey(today, -1), name: '这周', of: 'week' }
}

interface Behind {
  dues: Due[]
  /**
   * Sessions made up on another day are not in here, though their outcome still says missed.
   */
  missed: Due[]
  /** 另外 1 堂后来补上了：周二的有氧跑 8 公里（周四） */
  madeUp: string[]
}

function whatCame(glance: Glance, { from, to }: Period): Behind {
  const dues = behind(glance, from, to)
  const open = dues.filter(({ session }) => session.outcome === 'missed')
  const later = open.map((due) => ({ due, day: madeUpOn(glance, due) }))
  // Returning an empty list drops a session from the result, so each missed one lands either here
  // or in missed, never in both.
  const madeUp = later.flatMap(({ due, day }) =>
    day ? `${dueOfDay(due, glance)}（${dayText(day, glance.today)}）` : [],
  )
  return {
    dues,
    missed: later.flatMap(({ due, day }) => (day ? [] : due)),
    madeUp: madeUp.length ? [`另外${madeUp.length}堂后来补上了：${madeUp.join('、')}。`] : [],
  }
}

/** 这周我是不是一次都没跑, of somebody without a plan */
/** Of one day without its drive home, as he tells it of that run */
const kmRun = (runs: readonly Activity[], { from, to }: Period) =>
  sumOf(runs.map((one) => (from === to ? (runOf(one).entry.distanceKm ?? 0) : kilometresOf(one))))

function runsTold(glance: Glance, period: Period): string[] | null {
  const { from, to, name } = period
  const { activities } = ownRecords(glance)
  // No activities at all gives no answer; activities outside the period lead to the plain
  // statement that he didn't run in it.
  if (!activities.length) return null
  const runs = activities.filter((one) => isRun(one) && dayOf(one) >= from && dayOf(one) <= to)
  return [
    runs.length ? `${name}跑了${runs.length}次，${kmText(kmRun(runs, period))}。` : `对，${name}一次都没跑。`,
    hasPlan(glance) ? `${name}没有排课，谈不上漏。` : '你没有课表，谈不上漏。',
  ]
}

export function missedTold(glance: Glance): string[] | null {
  const period = daysBehind(glance)
  const { dues, missed, madeUp } = whatCame(glance, period)
  if (!dues.length)
    return hasPlan(glance)
      ? [`没有漏，${period.name}${period.of === 'day' ? '本来就没有课' : '到现在还没排过课'}。`]
      : runsTold(glance, period)
  const kind = KINDS.find(([asked]) => asked.test(glance.question))
  const ofKind = kind ? dues.filter(kind[1]) : []
  // If he asks about one kind and none of it was missed, that is the answer, even when sessions of
  // other kinds were.
  if (ofKind.length && !ofKind.some((due) => missed.includes(due)))
    return [`跑了，${ofKind.map((due) => dueOfDay(due, glance)).join('、')}都记着。`, '没有漏，照着往下跑。']
  if (!missed.length)
    return [
      `没有漏，${period.name}到现在${dues.length}堂都练了。`,
      ...madeUp.map((line) => line.replace(/^另外/, '有')),
    ]
  const list = missed.map((due) => dueOfDay(due, glance)).join('、')
  return [
    `${period.name}漏了${missed.length}堂：${list}。`,
    ...madeUp,
    '不用补，接着跑下一堂。',
    ...nextLine(glance, shiftDateKey(glance.today, -1)),
  ]
}

/** In per cent: what is missing from more was the way home. */
const WHOLE = 80
/**
 * A completion of 79 is cut short, 80 is whole; null or 0 is never called short. Missed ones are
 * left out so that they aren't subtracted twice in onPlanTold.
 */
const isCutShort = ({ session: { outcome, completion } }: Due) =>
  outcome !== 'missed' && completion !== null && completion > 0 && completion < WHOLE

/** Less of a difference is none. */
const ALIKE = 0.03

/** 上个月计划跑多少: null where anything still to come may be meant */
export function wasPlannedTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const [period] = periodsIn(question, today, 'past')
  // A period that reaches today, or words that could also mean something ahead, are turned away,
  // since the plan for them isn't all behind yet.
  if (!period || period.to >= today || periodsIn(question, today, 'future').some(({ to }) => to >= today))
    return null
  const { dues } = whatCame(glance, period)
  // With 0 km planned the comparison is skipped, as it divides by this sum. Against 200 planned,
  // 205 run is 2.5% off and called about the same; 210 is 5% off and told as 10 km more.
  const km = sumOf(dues.map(({ session }) => session.km))
  if (!dues.length) return [`${period.name}没有排课。`]
  const ran = runsTold(glance, period)?.[0]
  const did = kmRun(
    ownRecords(glance).activities.filter(
      (one) => isRun(one) && dayOf(one) >= period.from && dayOf(one) <= period.to,
    ),
    period,
  )
  // 比计划多吗
  if (km && /比/.test(question))
    return [
      `${Math.abs(did / km - 1) < ALIKE ? '差不多' : did > km ? `多了${kmText(did - km)}` : `少了${kmText(km - did)}`}：计划${kmText(km)}，跑了${kmText(did)}。`,
    ]
  return [`${period.name}排了${dues.length}堂课${km ? `，${kmText(km)}` : ''}。`, ...(ran ? [ran] : [])]
}

export function onPlanTold(glance: Glance): string[] | null {
  const period = daysBehind(glance)
  const { dues, missed } = whatCame(glance, period)
  if (!dues.length) return runsTold(glance, period)
  const cut = dues.filter(isCutShort)
  // A session made up later is in neither of the two groups taken off, so it counts as done.
  const done = dues.length - missed.length - cut.length
  const asksAll = /都|全|完(成)?了?[吗没不]/.test(glance.question)
  const soFar = period.to >= shiftDateKey(glance.today, -1) ? '到现在' : ''
  if (!missed.length && !cut.length)
    return [
      `${asksAll ? '都练了' : '跟上了'}，${period.name}${soFar}${asksAll ? `一共${dues.length}堂` : `${dues.length}堂都练了`}。`,
      ...nextLine(glance),
    ]
  // At most three missed sessions are named, while the count in the sentence takes in all of them.
  const list = missed.slice(0, WEEKDAYS_OF_REST).map((due) => dueOfDay(due, glance))
  // Below 60% is behind: 5 of 9 is under 5.4 and counts as such, 6 of 10 just doesn't.
  const isBehind = done < dues.length * 0.6
  return [
    `${asksAll ? '没全练完' : isBehind ? '落下了一些' : '大体跟上了'}，${period.name}${soFar}${dues.length}堂练完${done}堂。`,
    ...cut.map((due) => `${dueOfDay(due, glance)}只练了${Math.round(due.session.completion!)}%。`),
    ...(list.length ? [`没练的是${list.join('、')}。`] : []),
    '不用补，接着跑下一堂。',
  ]
}
