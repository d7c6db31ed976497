import { sumOf } from '../../../../src/lib/checks.ts'
import { type DateKey, daysBetween, mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { weekdayName } from '../../../../src/training/format.ts'
import { sessionFacts } from '../../../../src/training/session/facts.ts'
import type { Glance } from '../../../figures/glance.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import { type Due, isHard } from '../../../figures/plan.ts'
import { dateText, dayText, numberIn } from '../../../figures/words.ts'
import { daysOf, planOn } from '../../../plans/library.ts'
import { dayOf, isRun, kilometresOf } from '../../../runs/activity.ts'
import { diaryOf } from '../../../training/diary.ts'
import { figure, situations } from '../../figures.ts'
import { kmText } from '../records.ts'
import { ownRecords } from '../runs.ts'
import {
  type Kind,
  ahead,
  beside,
  dueInWords,
  dueOfDay,
  duesMeant,
  hasPlan,
  isWithin,
  nextDays,
  nextLine,
  nextWeeks,
  read,
  thisWeek,
} from './meant.ts'

/** When the next comes, how much is left, and which is the hardest */

export function nextTold(glance: Glance): string[] | null {
  // 最近一次 30 公里以上是哪天 has been run.
  if (/(最[近后]|上)一?[次回].*(以上|超过|过\d)|^[我咱]?(们)?上一?[次回趟]/.test(glance.question)) return null
  const { kind, periods } = read(glance)
  if (!hasPlan(glance)) return null
  if (kind && (/都|(?<!还有|还剩|过)几天/.test(glance.question) || periods.some(({ of }) => of !== 'day')))
    return countTold(glance)
  const due = duesMeant(glance)[0]
  if (!due) return [`往后四周没有排${kind?.[2] ?? '这样的课'}。`, '[做：说一声哪天想练]，我拟一节给你看。']
  const name = kind ? `下一次${kind[2]}` : '下一堂课'
  return [`${name}在${dayText(due.day, glance.today)}，${dueInWords(due)}。`, ...beside(glance, [due])]
}

export function leftTold(glance: Glance): string[] | null {
  const period = read(glance).periods[0] ?? thisWeek(glance)
  const dues = ahead(glance).filter(({ day }) => day <= period.to)
  const km = sumOf(dues.map(({ session }) => session.km))
  if (!dues.length)
    return hasPlan(glance) ? [`${period.name}的课都跑完了，后面没有排。`, ...nextLine(glance)] : null
  const list = dues.map((due) => dueOfDay(due, glance)).join('、')
  return [
    `${period.name}还剩${dues.length}堂课${km ? `，${kmText(km)}` : ''}：${list}。`,
    ...beside(glance, dues).slice(0, 1),
  ]
}

/** 还有几个长距离: until the plan is over */
function countUntilEnd(glance: Glance, [, , name]: Kind): string[] | null {
  const { world, userId, today } = glance
  const dates = diaryOf(world, userId)
    .trainSets.filter(({ date, details }) => date >= today && details?.name?.includes(name))
    .map(({ date }) => date)
    .sort()
  const last = dates.at(-1)
  if (!last) return null
  const site = situations.injured!(glance) ? figure(glance, 'injury.site') : null
  return [
    `课表上还有${dates.length}次${name}，下一次在${dayText(dates[0]!, today)}，最后一次在${dayText(last, today)}。`,
    ...(site ? [`${site}没好以前，每次先只跑一半。`] : []),
  ]
}

export function countTold(glance: Glance): string[] | null {
  const { periods, kind } = read(glance)
  if (!hasPlan(glance))
    return /合适|应该|该跑|最好|跑几[次天回]/.test(glance.question)
      ? ['三次，中间隔一天。', '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
      : null
  if (kind && !periods.length && !/都/.test(glance.question)) {
    const counted = countUntilEnd(glance, kind)
    if (counted) return counted
  }
  const named = /都在/.test(glance.question) ? undefined : periods[0]
  const period = named ?? (kind ? nextWeeks(glance) : nextDays(glance))
  const dues = ahead(glance).filter(
    (due) => isWithin(due, period) && (kind ? kind[1](due) : due.session.isRun),
  )
  const name = kind?.[2] ?? '跑步'
  if (!dues.length) return [`${period.name}没有${kind ? `排${name}` : '课'}了。`, ...nextLine(glance)]
  const list = dues.map((due) => dueOfDay(due, glance)).join('、')
  return [`${period.name}有${dues.length}次${name}：${list}。`, ...beside(glance, dues).slice(0, 1)]
}

/** 这个月还差多少到 250 公里 */
export function missingTold(glance: Glance): string[] | null {
  const { periods, rest } = read(glance)
  const [, wanted] = /(\d{2,4})(?!米|岁|分)/.exec(rest) ?? []
  if (!wanted) return null
  const month = periodsIn('这个月', glance.today)[0]!
  const year = periodsIn('今年', glance.today)[0]!
  // 离 2200 还差多少 is a year's.
  const usual =
    Number(wanted) > 400 ? year : /月/.test(rest) || Number(wanted) > 120 ? month : thisWeek(glance)
  const period = periods.find(({ of, from }) => of !== 'day' && from < glance.today) ?? usual
  const from = period.of === 'week' ? mondayOf(period.from) : period.from
  const ran = sumOf(
    ownRecords(glance)
      .activities.filter((one) => isRun(one) && dayOf(one) >= from)
      .map(kilometresOf),
  )
  const planned = sumOf(
    ahead(glance)
      .filter(({ day }) => day <= period.to)
      .map(({ session }) => session.km),
  )
  const missing = Number(wanted) - ran
  if (missing <= 0) return [`已经够了，${period.name}跑了${kmText(ran)}。`]
  return [
    `还差${kmText(missing)}，${period.name}已经跑了${kmText(ran)}。`,
    ...(planned
      ? [
          `课表里还排着${kmText(planned)}，${planned >= missing ? '照着跑就够' : '照着跑到不了，差的别硬凑'}。`,
        ]
      : ['差的别硬凑，少几公里没关系。']),
  ]
}

/** How long the plan goes on */
export function endTold({ world, userId, today, question }: Glance): string[] | null {
  const dates = diaryOf(world, userId).trainSets.map(({ date }) => date)
  const last = dates.sort().at(-1)
  if (!last || last <= today) return null
  const plan = /第几|几周了/.test(question) && planOn(world, userId, today)
  const [first] = plan ? daysOf(plan) : []
  if (first) {
    const week = Math.floor(daysBetween(mondayOf(first.date), today) / 7) + 1
    return [
      `第${week}周，课表排到${dayText(last, today)}，后面还有${Math.ceil(daysBetween(today, last) / 7)}周。`,
    ]
  }
  return [`课表排到${dayText(last, today)}，还有${Math.ceil(daysBetween(today, last) / 7)}周。`]
}

// ---- Which is the hardest, the longest, the one that may go ----

const weightOf = ({ session }: Due) => session.km * (isHard(session) ? 2 : 1)

/** 1 月 3 日 周日, for one that is too far off for its weekday alone */
const dayNamed = (day: DateKey, { today }: Glance) => {
  const name = dayText(day, today)
  return name.includes('月') ? dateText(day) : name
}
const dateOnly = (day: DateKey) => dateText(day).split(' 周')[0]

/** 下个月哪周量最大 */
function hardestWeekTold({ world, userId, today, question }: Glance, periods: readonly Period[]) {
  const period = periods.find(({ of }) => of !== 'day' && of !== 'week')
  const weeks = new Map<DateKey, number>()
  for (const { date, details } of diaryOf(world, userId).trainSets) {
    const monday = mondayOf(date)
    const isMeant = date > today && (!period || (monday >= period.from && monday <= period.to))
    if (isMeant && details?.activityType === 'RUN')
      weeks.set(monday, (weeks.get(monday) ?? 0) + (sessionFacts(details).km ?? 0))
  }
  const isLeast = /最(少|轻|小|低|短)/.test(question)
  const [top] = [...weeks].sort(([, one], [, other]) => (isLeast ? one - other : other - one))
  return top
    ? [
        `${dateOnly(top[0])}到${dateOnly(shiftDateKey(top[0], 6))}那周最${isLeast ? '少' : '多'}，${kmText(top[1])}。`,
      ]
    : null
}

/** What it costs, as the load has it: a long run more than repeats of half its length */
const HARDER = 1.2
const costOf = ({ session }: Due) => session.km * (isHard(session) ? HARDER : 1)

export function hardestTold(glance: Glance): string[] | null {
  const { periods, rest } = read(glance)
  if (/哪一?个?(周|星期|礼拜)(?![一二三四五六日天])/.test(glance.question))
    return hardestWeekTold(glance, periods)
  const period = periods.find(({ of }) => of !== 'day') ?? nextDays(glance)
  // 哪天跑得最多 asks for kilometres.
  const isByLength = /[多远长少短](?!累)|公里|量/.test(rest) && !/累|难|重|要紧|关键/.test(rest)
  const isOfWorth = /要紧|重要|关键|缺|丢|保|重点|留/.test(rest)
  const weigh = isByLength ? ({ session }: Due) => session.km : isOfWorth ? weightOf : costOf
  const runs = ahead(glance)
    .filter((due) => due.session.isRun && isWithin(due, period))
    .sort((one, other) => weigh(other) - weigh(one))
  const [top] = runs
  const least = runs.at(-1)
  if (!top || !least)
    return hasPlan(glance) ? [`${period.name}没有排跑步，都轻松。`, ...nextLine(glance)] : null
  if (/去掉|少跑一|砍掉|删掉?哪/.test(rest))
    return [
      `去掉${dueOfDay(least, glance)}，它最轻。`,
      `[做：说一句「把${weekdayName(least.day)}的课删掉」]，我拟给你看。`,
    ]
  if (/轻松|最不|最(少|短|轻)|先(砍|丢|删)|可以不|省|不重要/.test(rest) && !/不能|别丢/.test(rest))
    return [`${dayText(least.day, glance.today)}最轻，${dueInWords(least)}。`, '真没时间，先丢的也是它。']
  const [, named] = /([两三四2-4])[次堂天]/.exec(rest) ?? []
  const count = named ?? (/哪几/.test(rest) ? '三' : undefined)
  if (count && runs.length > 1) {
    const kept = runs.slice(0, numberIn(count)).sort((one, other) => one.day.localeCompare(other.day))
    const list = kept.map((due) => dueOfDay(due, glance)).join('、')
    return [`${named ? '留' : '最要紧的是'}${list}。`, '别的少一次，不用补。']
  }
  if (isByLength) {
    const name = dueInWords(top)
    const km = name.includes('公里') ? '' : `，${kmText(top.session.km)}`
    return [`${dayNamed(top.day, glance)}最多，${name}${km}。`]
  }
  return /要紧|重要|关键|缺|丢|保|重点/.test(rest)
    ? [`最要紧的是${dueOfDay(top, glance)}。`, '别的课都可以给它让路。']
    : [`${dayNamed(top.day, glance)}最累，${dueInWords(top)}。`, '前后那两天轻一点，[做：前一晚早睡半小时]。']
}

export function longestTold(glance: Glance): string[] | null {
  const { world, userId, today } = glance
  const period = read(glance).periods.find(({ of }) => of !== 'day')
  const isOfPeriod = (date: DateKey) => !period || (date >= period.from && date <= period.to)
  const [top] = diaryOf(world, userId)
    .trainSets.filter(
      ({ date, details }) =>
        date > today && isOfPeriod(date) && details?.activityType === 'RUN' && !details.raceGoalId,
    )
    .map(({ date, details }) => ({ date, km: sessionFacts(details).km }))
    .sort((one, other) => other.km - one.km)
  return top?.km ? [`最长一次${kmText(top.km)}，在${dayText(top.date, today)}。`] : null
}
