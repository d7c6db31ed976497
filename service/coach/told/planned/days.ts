import { sumOf } from '../../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { plannedSession } from '../../../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../../../src/training/entries/plan-entries.ts'
import type { Glance } from '../../../figures/glance.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import { type Due, inWords } from '../../../figures/plan.ts'
import { dateText, dayText } from '../../../figures/words.ts'
import { diaryOf } from '../../../training/diary.ts'
import { isIll } from '../../reading/body.ts'
import { kmText } from '../records.ts'
import { countTold } from './amounts.ts'
import { dayBeside, restTold } from './behind.ts'
import {
  FAR_DAYS,
  type Meant,
  ahead,
  beside,
  dueInWords,
  duesMeant,
  hasPlan,
  isWithin,
  listOf,
  nextDays,
  read,
  stoppedTold,
} from './meant.ts'

/** What stands on days and in weeks */

/** 周二跑几公里: a name like 6 × 100 米 doesn't say it. */
function kmBeside({ question }: Glance, dues: readonly Due[]): string {
  const km = sumOf(dues.map(({ session }) => session.km))
  const isAsked =
    /公里|多远|多长|跑多少/.test(question) && !dues.some((due) => dueInWords(due).includes('公里'))
  return km && isAsked ? `，一共${kmText(km)}` : ''
}

function dayTold(glance: Glance, { from, name }: Period): string[] {
  const dues = ahead(glance).filter(({ day }) => day === from)
  return dues.length
    ? [`${name}是${dues.map(dueInWords).join('，还有')}${kmBeside(glance, dues)}。`, ...beside(glance, dues)]
    : [`${name}没有排课，歇着就好。`, '想动一动，慢跑半小时以内，或者做一次力量。']
}

function daysTold(glance: Glance, period: Period): string[] {
  const dues = ahead(glance).filter((due) => isWithin(due, period))
  if (!dues.length) return [`${period.name}没有排课。`, '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
  const km = sumOf(dues.map(({ session }) => session.km))
  return [
    `${period.name}排了${km ? `${kmText(km)}，` : ''}${dues.length}堂课。`,
    listOf(dues, glance),
    ...beside(glance, dues).slice(0, 1),
  ]
}

const MOST_LISTED = 10
/** Further off than he looks day by day */
function farTold({ world, userId, question, today }: Glance, named: Period): string[] {
  const isWeek = /那一?个?(周|星期|礼拜)(?![一二三四五六日天])/.test(question)
  const from = isWeek ? mondayOf(named.from) : named.from
  const period = isWeek ? { from, to: shiftDateKey(from, 6), name: `${named.name}那周` } : named
  const dues = diaryOf(world, userId)
    .trainSets.filter(({ date }) => date >= period.from && date <= period.to)
    .sort((one, other) => one.date.localeCompare(other.date))
    .map((plan) => ({ day: plan.date, session: plannedSession(planEntryFromSchedule(plan, today)) }))
  if (!dues.length) return [`${period.name}还没有排课。`, '到那时候再看，来得及。']
  const km = sumOf(dues.map(({ session }) => session.km))
  const list = dues.map((due) => `- ${dateText(due.day)}：${inWords(due.session)}`).join('\n')
  return [
    `${period.name}排了${km ? `${kmText(km)}，` : ''}${dues.length}堂课。`,
    ...(dues.length > MOST_LISTED ? [] : [list]),
    '离得还远，到时候会跟着你的身体改。',
  ]
}

/** 周三间歇几组 */
function kindOfDayTold(glance: Glance, { periods, kind }: Meant): string[] | null {
  const [period] = periods
  if (!kind || (period && period.of !== 'day')) return null
  const due = duesMeant(glance).find(kind[1])
  return due
    ? [
        `${dayText(due.day, glance.today)}是${dueInWords(due)}${kmBeside(glance, [due])}。`,
        ...beside(glance, [due]),
      ]
    : null
}

export function daysMeantTold(glance: Glance): string[] | null {
  // Who is ill hears of that, and of no session.
  if (isIll(glance.question)) return null
  // 上个月一共多少公里 has been run.
  const times = periodsIn(glance.question, glance.today, 'future')
  if (
    times.length &&
    times.every(({ to }) => to < glance.today) &&
    /(多少|几)(公里|次)/.test(glance.question) &&
    !/排|课|计划|安排/.test(glance.question)
  )
    return null
  // 我周末一般跑多远 is no plan either.
  if (/(一般|平时|通常).{0,4}[跑练]/.test(glance.question) && !/排|课|计划|安排/.test(glance.question))
    return null
  const beside = dayBeside(glance)
  if (beside) return dayTold(glance, beside)
  const meant = read(glance)
  const { periods } = meant
  const [period] = periods
  const ofKind = kindOfDayTold(glance, meant)
  if (ofKind) return ofKind
  if (meant.kind && period && period.of !== 'day' && daysBetween(glance.today, period.from) <= FAR_DAYS)
    return countTold(glance)
  const isToday = period?.from === glance.today && period.of === 'day'
  // 今天练什么 hangs on more than the plan, 今天有课吗 doesn't.
  if (isToday && glance.question.includes('今'))
    return hasPlan(glance) && /排|有.{0,3}(课|训练|任务)|没.{0,3}课/.test(glance.question)
      ? restTold(glance)
      : null
  if (!hasPlan(glance) && period)
    return (
      stoppedTold(glance) ?? [
        ...(/能跑|跑(多|什么|几)|开始跑/.test(glance.question)
          ? ['慢跑 20 到 30 分钟，喘就走一段。', `${period.name}没有排课，你还没有课表。`]
          : [`${period.name}没有排课，你还没有课表。`, '想跑就慢跑 20 到 30 分钟，喘就走一段。']),
        '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
      ]
    )
  if (!period) return hasPlan(glance) ? daysTold(glance, nextDays(glance)) : null
  if (daysBetween(glance.today, period.from) > FAR_DAYS) return farTold(glance, period)
  // 从明天到三号
  const spans = periods.filter(({ name }) => name.startsWith('到'))
  const told = (spans.length ? spans : periods)
    .slice(0, 3)
    .map((one) => (one.of === 'day' ? dayTold(glance, one) : daysTold(glance, one)))
  return told.length === 1 ? told[0]! : told.map(([first]) => first!)
}
