/*
 * Turns a question about the sessions still ahead into ready lines of text: when the next one
 * comes, how many are left, how far a goal is, which run weighs most or may go. Each answer works
 * from the glance, reads which period or kind the question means, filters what lies ahead, and
 * words the result. Null means that the question isn't one for this answer or that there is
 * nothing to tell, so the caller must be ready for it. The answers hand over to each other where
 * the wording shows that another fits better, so the order of the early tests matters.
 */
import { sumOf } from '../../../../src/lib/checks.ts'
import { type DateKey, daysBetween, mondayOf, shiftDateKey, weekdayIndex } from '../../../../src/lib/time.ts'
import { weekdayName } from '../../../../src/training/format.ts'
import type { Glance } from '../../../figures/glance.ts'
import { bodySituations, injuryFigures } from '../../../figures/body.ts'
import { periodsIn } from '../../../figures/periods.ts'
import { type Due, isHard, isOfTeam } from '../../../figures/plan.ts'
import { gapFigures, hoped, nextRace } from '../../../figures/races.ts'
import { dateText, dayText, numberIn, secondsPerKm } from '../../../figures/words.ts'
import { daysOf, planOn } from '../../../plans/library.ts'
import { dayOf, isRun, kilometresOf } from '../../../runs/activity.ts'
import { kmText } from '../records.ts'
import { ownRecords } from '../runs.ts'
import { thingsAsked } from './facts.ts'
import { beside, dueInWords, dueOfDay, nextLine, paceInWords, paceOf, withoutPlan } from './in-words.ts'
import { KINDS } from './kinds.ts'
import { ahead, type Asked, chosenOf, hasPlan, kmCalled, sessionsAsked } from './meant.ts'
import { dayToldBefore, isWithin, LAST, nextDays, read, spanMeant, thisWeek } from './times.ts'
import { comparedTold, timeTold } from './session.ts'

/** When the next comes, how much is left, and which is the hardest */

const ASKS_ALL = /都|分别|具体|(?<!还有|还剩|过|离.{0,9})几天/

/**
 * The patterns at the top turn away questions about runs already done and about races before any
 * session is looked up. They have to stay first, since words such as 下次 would otherwise be
 * answered with a session.
 */
export function nextTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // 最近一次 30 公里以上是哪天 has been run.
  if (/(最[近后]|上)一?[次回].*(以上|超过|过\d)|^[我咱]?(们)?上一?[次回趟]/.test(question)) return null
  // 下次比赛什么时候 asks for no session, 下次减量周 for none either.
  if (/下一?[次场个](比赛(?!配速)|半马|全马|马拉松(?!配速))/.test(question)) return null
  if (/(减量|恢复|调整)周/.test(question)) return weeksTold(glance)
  const asked = sessionsAsked(glance)
  const { dues, name, kind } = asked
  // Where the runner's own has none, the team's calendar may.
  if (kind?.[2] === '团课' && !dues.length) return null
  if (!hasPlan(glance)) return null
  if (/最[长远]/.test(question)) return longestTold(glance)
  const { due, which } = chosenOf(glance, asked)
  const isOfSpan = read(glance).periods.some(({ of }) => of !== 'day')
  // A kind asked for over a week or month, or with words such as 都 or 几天, wants all of its dates,
  // so the single next one would be too little.
  if (which === '下一次' && kind && (ASKS_ALL.test(question) || isOfSpan)) return countTold(glance)
  if (!due && which !== '下一次') return [`后面没有${kind?.[2] ?? '课'}了，课表只排到这里。`]
  if (!due)
    return [`课表上没有排${name === '跑步' ? '这样的课' : name}。`, '[做：说一声哪天想练]，我拟一节给你看。']
  // 哪天跑 35, where none is so long
  const km = kmCalled(question)
  // Less than one kilometre off still counts as the length asked for: 35 finds a run of 34.5, but
  // 32 is 3 off and gets the nearest run instead. Of two equally near, the stable sort keeps the
  // one that comes first in the list ahead.
  if (which === '下一次' && km && Math.abs(due.session.km - km) >= 1) {
    const [nearest] = [...ahead(glance)]
      .filter(({ session }) => session.isRun && !session.isRace)
      .sort((one, other) => Math.abs(one.session.km - km) - Math.abs(other.session.km - km))
    return nearest ? [`课表上没有${km}公里的，最接近的是${dueOfDay(nearest, glance)}。`] : null
  }
  // 下一个 30 公里 needn't be the next session.
  const isNext = due === ahead(glance)[0]
  // The most telling name wins: the kind, then the position asked for, then the length. Only the
  // first entry of all that lies ahead may be called 下一堂课; anything later is just 下一次.
  const called = kind
    ? `${which}${name}`
    : which !== '下一次'
      ? which
      : km
        ? `下一个${km}公里`
        : isNext
          ? '下一堂课'
          : '下一次'
  // Only a question for the last one needs the warning that the plan stops well before the race;
  // when it applies, the sentence also opens with 排好的里面.
  const open = which === '最后一次' ? openEnd(glance) : []
  return [
    `${open.length ? '排好的里面，' : ''}${called}在${dayText(due.day, today)}，${dueInWords(due)}${thingsAsked(glance, due)}。`,
    ...open,
    ...beside(glance, [due]),
  ]
}

export function leftTold(glance: Glance): string[] | null {
  // The earlier answer is cleared, so that the period is looked for without it.
  const own = { ...glance, said: null }
  // With no period found, words such as 计划 or 后面 leave it undefined, which means everything ahead;
  // without them this week is taken.
  const period =
    spanMeant(own) ??
    read(own).periods[0] ??
    (/计划|课表|后面/.test(glance.question) ? null : thisWeek(glance))
  const name = period?.name ?? '课表上'
  const dues = ahead(glance).filter((due) => !due.session.isRace && (!period || isWithin(due, period)))
  const km = sumOf(dues.map(({ session }) => session.km))
  if (!dues.length) return hasPlan(glance) ? [`${name}的课都跑完了，后面没有排。`, ...nextLine(glance)] : null
  // A sum of 0 km is dropped by the filter below, so sessions without a distance are told by their
  // number alone.
  const amounts = [`${dues.length}堂课`, km && kmText(km)]
  // 这周跑了几次，还剩几次
  const from = mondayOf(glance.today)
  const ran = ownRecords(glance).activities.filter((one) => isRun(one) && dayOf(one) >= from)
  // The runs are counted from this Monday on, so the number is told only where the period is 这周
  // too, and only if the question has 跑了 or 练了.
  const already = /[跑练]了/.test(glance.question) && name === '这周' ? `跑了${ran.length}次，` : ''
  // Whatever was asked for comes first: kilometres before sessions for 还剩多少公里, the other way round
  // for 还剩几堂.
  if (/公里|多少(?!堂|次|节|课)|跑量/.test(glance.question)) amounts.reverse()
  // Up to four sessions are named one by one. Beyond that the list is empty, and the line from
  // beside is left out with it.
  const list = dues.length > MOST_NAMED ? '' : `：${dues.map((due) => dueOfDay(due, glance)).join('、')}`
  return [
    `${name}${already}还剩${amounts.filter(Boolean).join('，')}${list}。`,
    ...(list ? beside(glance, dues).slice(0, 1) : []),
  ]
}

const WEEKS_OPEN = 3
/** 课表只排到 2 月 7 日: the last that stands there isn't the last before the race. */
function openEnd(glance: Glance): string[] {
  // Races and team sessions don't count as the end of his own plan. Only whole weeks count: 22
  // days between the last session and the race make 3 weeks and are told, 20 days make 2 and are
  // not. Without a race or a session the result is 0, so the non-null marks below are reached only
  // when both exist.
  const race = nextRace(glance)
  const last = ahead(glance)
    .filter((due) => !due.session.isRace && !isOfTeam(due))
    .at(-1)
  const weeks = race && last ? Math.floor(daysBetween(last.day, race.date) / 7) : 0
  return weeks >= WEEKS_OPEN
    ? [`课表只排到${dayText(last!.day, glance.today)}，离${race!.name}还有${weeks}周没排，后面还会有。`]
    : []
}

const MOST_NAMED = 4
/** 1 月 3 日 30 公里、1 月 24 日 31 公里; of many the first and the last */
function datesNamed({ dues, kind }: Asked, { today }: Glance): string {
  // The long runs are already named as such by the caller's sentence, so the distance alone tells
  // them apart; other kinds need their full wording.
  const isLong = kind?.[2] === '长距离'
  const named = (due: Due) =>
    `${dayText(due.day, today)}${isLong ? kmText(due.session.km) : `的${dueInWords(due)}`}`
  if (dues.length <= MOST_NAMED) return dues.map(named).join('、')
  // Two sessions on one day give one date here. Five sessions on four days are told as four dates;
  // from eight different days on, only the first and last are told, in the order in which dues
  // holds them.
  const days = [...new Set(dues.map(({ day }) => dayText(day, today)))]
  return days.length < 8 ? days.join('、') : `第一次在${days[0]}，最后一次在${days.at(-1)}`
}

const ASKS_WHETHER = /有没有|[有要].{0,12}[吗么不没嘛]|没有?.{0,6}吧/

/** How many there are, and when; 有 or 没有 first where that was asked */
export function countTold(glance: Glance): string[] | null {
  const { question } = glance
  // 下周第一节呢
  if (/第[一二三四五\d][次个堂节回]|头一[次堂节]/.test(question) && hasPlan(glance)) return nextTold(glance)
  // 28 公里那个要跑几个小时
  if (/几个?(小时|钟头)/.test(question)) return timeTold(glance)
  // Without a plan there is nothing to count. A question for what would be sensible still gets a
  // general amount; any other gets the usual answer for having no plan.
  if (!hasPlan(glance))
    return /合适|应该|该跑|最好|跑几[次天回]/.test(question)
      ? ['三次，每次 25 分钟，中间隔一天。', '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
      : withoutPlan(glance)
  // 这是最后一次间歇吗
  const asked = sessionsAsked(glance)
  const { dues, span, name, kind } = asked
  const where = span?.name ?? '课表上'
  // 几次间歇几次长跑 asks for two kinds at once, while sessionsAsked gives back only one. With fewer than
  // two kinds found, the normal count below takes over.
  const several = /各|几.{1,5}几/.test(question) ? KINDS.filter(([words]) => words.test(question)) : []
  if (several.length > 1) {
    const among = ahead(glance).filter((due) => !span || isWithin(due, span))
    // Each kind is filtered on its own from the same list, so a session that fits two kinds is
    // counted under both.
    const each = several.map(([, fits, called]) => `${called}${among.filter(fits).length}次`)
    return [`${where}${each.join('，')}。`]
  }
  if (!dues.length && kind?.[2] === '团课') return null
  // A race is told only when none of the sessions asked for are there, so that a race week isn't
  // called empty.
  const race = span && ahead(glance).find((due) => due.session.isRace && isWithin(due, span))
  if (!dues.length && race) return [`${where}只有${dueOfDay(race, glance)}，别的没有排。`]
  if (!dues.length) return [`没有，${where}没有排${name}。`, ...nextLine(glance)]
  // One of the sessions is the one he asks about, so with 4 ahead the answer says that 3 more
  // follow. If just one is left, the normal answer below confirms it.
  if (LAST.test(question) && /[吗不吧]/.test(question) && dues.length > 1)
    return [`不是，后面还有${dues.length - 1}次${name}。`, `${datesNamed(asked, glance)}。`]
  if (/周几(?![节次堂个])/.test(question) && dues.length > MOST_NAMED) {
    // The default sort compares as text, which is right here because the indexes are single
    // digits; 0 stands for Monday, as the string they point into shows. The set then keeps each
    // weekday once.
    const weekdays = new Set(dues.map(({ day }) => weekdayIndex(day)).sort())
    return [
      `${name}在${[...weekdays].map((day) => `周${'一二三四五六日'[day]}`).join('、')}，${where}还有${dues.length}次。`,
    ]
  }
  const km = sumOf(dues.map(({ session }) => session.km))
  // 下周有间歇吗 gets 有 in front, 下周有几次间歇 doesn't: a question with 几 or 哪 wants the number or the day,
  // not a yes.
  const isAsked = ASKS_WHETHER.test(question) && !/几|多少|啥|什么|哪/.test(question)
  // The total is told only if kilometres were asked for, no single kind was named and the sum
  // isn't 0.
  const total = kind || !km || !/(多少|几)公里|跑量/.test(question) ? '' : `，一共${kmText(km)}`
  // The advice to run half is held back when a team session is among those counted; these get the
  // line from beside instead.
  const site = bodySituations.injured(glance) ? injuryFigures(glance).site : null
  return [
    `${isAsked ? '有，' : ''}${where}${span ? '有' : '还有'}${dues.length}次${name}${total}：${datesNamed(asked, glance)}。`,
    ...(!span || span.name === '赛前' ? openEnd(glance) : []),
    ...(dues.some(isOfTeam) ? beside(glance, dues).slice(0, 1) : []),
    ...(site && !dues.some(isOfTeam) ? [`${site}没好以前，每次先只跑一半。`] : []),
  ]
}

/** 这个月还差多少到 250 公里 */
export function missingTold(glance: Glance): string[] | null {
  const { periods, rest } = read(glance)
  const [, wanted] = /(\d{2,4})(?!米|岁|分)/.exec(rest) ?? []
  if (!wanted) return null
  // 离 310 还差多少 is a race's time.
  if (!/公里|跑量|里程|[周月年]/.test(glance.question) && hoped(glance)) return [gapFigures(glance).text]
  const month = periodsIn('这个月', glance.today)[0]!
  const year = periodsIn('今年', glance.today)[0]!
  // 离 2200 还差多少 is a year's.
  const usual =
    Number(wanted) > 400 ? year : /月/.test(rest) || Number(wanted) > 120 ? month : thisWeek(glance)
  // A period counts only if it is longer than a day and began before today. One that starts today
  // or later falls back to the guess by size.
  const period = periods.find(({ of, from }) => of !== 'day' && from < glance.today) ?? usual
  // A week is drawn back to its Monday, so that runs from its first days are counted even if the
  // period itself starts later.
  const from = period.of === 'week' ? mondayOf(period.from) : period.from
  const ran = sumOf(
    ownRecords(glance)
      .activities.filter((one) => isRun(one) && dayOf(one) >= from)
      .map(kilometresOf),
  )
  // What is planned doesn't lower the gap. It only decides whether following the plan is said to
  // be enough.
  const planned = sumOf(
    ahead(glance)
      .filter(({ day }) => day <= period.to)
      .map(({ session }) => session.km),
  )
  const missing = Number(wanted) - ran
  if (missing <= 0) return [`已经够了，${period.name}跑了${kmText(ran)}。`]
  const site = bodySituations.injured(glance) ? injuryFigures(glance).site : null
  // 12 月目标 300 还差多少 每天要跑几公里
  if (/每天|一天|平均/.test(glance.question)) {
    // Both ends count. On the 10th of a month with 31 days, 21 days lie between and 22 are left to
    // run, so 110 km missing make 5 a day. On the last day the divisor is 1.
    const days = daysBetween(glance.today, period.to) + 1
    return [
      `每天${kmText(missing / days)}，还剩${days}天，差${kmText(missing)}。`,
      site ? `${site}没好，别去凑，差着就差着。` : '比平时多出一成以上就别凑，少几公里没关系。',
    ]
  }
  if (site)
    return [
      `还差${kmText(missing)}，${period.name}已经跑了${kmText(ran)}。`,
      `${site}没好，先跑一半，凑不满就算了。`,
    ]
  return [
    `还差${kmText(missing)}，${period.name}已经跑了${kmText(ran)}。`,
    ...(planned
      ? [
          `课表里还排着${kmText(planned)}，${planned >= missing ? '照着跑就够' : '照着跑到不了，差的别硬凑'}。`,
        ]
      : ['差的别硬凑，少几公里没关系。']),
  ]
}

/** How long the plan goes on, and in which of its weeks he is; the race alone at its end is none of them */
export function endTold(glance: Glance): string[] | null {
  const { world, userId, today, question } = glance
  const last = ahead(glance)
    .filter((due) => !due.session.isRace && !isOfTeam(due))
    .at(-1)?.day
  // Team sessions were filtered out above, so a plan may exist and still give no day here; the
  // wording tells the two cases apart.
  if (!last)
    return [
      `${/空的/.test(question) ? '对，' : ''}${hasPlan(glance) ? '你自己没有课表，日历上只有团课' : '你还没有课表'}。`,
      '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
    ]
  // Counts calendar weeks, with the week of the start and that of the last session both included.
  // From any day of a week to its Sunday is 6 + 1 days, so 1 week; to the Monday after it is 8
  // days, so 2.
  const weeksUntil = (from: DateKey) => Math.ceil((daysBetween(mondayOf(from), last) + 1) / 7)
  const plan = planOn(world, userId, today)
  const [first] = plan ? daysOf(plan) : []
  const left = `课表排到${dayText(last, today)}，还有${Math.ceil(daysBetween(today, last) / 7)}周`
  // The current week comes from the difference of two counts: with 12 weeks in all and 5 from
  // today on, he is in week 12 - 5 + 1 = 8. Without a first day in the plan only the rest is told.
  if (!first || !/第几|几周了|一共|总共|从头|一半|走到|阶段|进度/.test(question)) return [`${left}。`]
  return [
    `一共${weeksUntil(first.date)}周，现在是第${weeksUntil(first.date) - weeksUntil(today) + 1}周。`,
    `${left}。`,
  ]
}

// ---- Which is the hardest, the longest, the one that may go ----

const weightOf = ({ session }: Due) => session.km * (isHard(session) ? 2 : 1)

/** 1 月 3 日 周日, for one that is too far off for its weekday alone */
const dayNamed = (day: DateKey, { today }: Glance) => {
  const name = dayText(day, today)
  return name.includes('月') ? dateText(day) : name
}
const dateOnly = (day: DateKey) => dateText(day).split(' 周')[0]

/** Below the one before it */
const EASIER_WEEK = 0.85
const weekNamed = (monday: DateKey) => `${dateOnly(monday)}到${dateOnly(shiftDateKey(monday, 6))}那周`

/** 下个月哪周量最大, 哪几周是恢复周 */
export function weeksTold(glance: Glance): string[] | null {
  const { question, today } = glance
  if (read(glance).periods.some(({ of }) => of === 'day')) return null
  // Kilometres by the Monday of their week. The map keeps weeks outside the span too, because the
  // first week inside it is compared with the one before.
  const kmOf = new Map<DateKey, number>()
  for (const { day, session } of ahead(glance)) {
    const monday = mondayOf(day)
    // What is left of this week is no week's amount.
    if (monday > today && session.isRun && !session.isRace)
      kmOf.set(monday, (kmOf.get(monday) ?? 0) + session.km)
  }
  const span = spanMeant(glance)
  const weeks = [...kmOf].filter(([monday]) => !span || (monday >= span.from && monday <= span.to))
  if (/恢复周|减量周|调整周|[休歇]|哪几|轻松|松口气|[降减掉]/.test(question) && !question.includes('最')) {
    // A week is easier if it stays below 85% of the week before: after 60 km the bound is 51, so
    // 50 counts and 52 doesn't. With no week before it the bound is 0 and nothing falls below, so
    // the first week in the map is never called easier.
    const easier = weeks.filter(
      ([monday, km]) => km < EASIER_WEEK * (kmOf.get(shiftDateKey(monday, -7)) ?? 0),
    )
    const [next] = easier
    if (next && /下一?[个次]|什么时候|啥时候|几号|多久|哪[天周]|有没有/.test(question))
      return [
        `下一个减量周是${dateOnly(next[0])}到${dateOnly(shiftDateKey(next[0], 6))}，${kmText(next[1])}。`,
        `前一周是${kmText(kmOf.get(shiftDateKey(next[0], -7))!)}，这几天就让腿缓过来。`,
      ]
    const list = easier.map(([monday, km]) => `${weekNamed(monday)}${kmText(km)}`).join('，')
    return easier.length ? [`${list}。`, '别的几周都比它多，这几天就让腿缓过来。'] : null
  }
  if (/每个?周|列|各周|周跑量|怎么走/.test(question) && !question.includes('最'))
    return [
      `${weeks.map(([monday, km]) => `${dateOnly(monday)}起${kmText(km)}`).join('，')}。`,
      ...openEnd(glance),
    ]
  const isLeast = /最(少|轻|小|低|短)/.test(question)
  // This sorts weeks in place, so it has to stay behind the answers above, which list them in
  // their own order.
  const [top] = weeks.sort(([, one], [, other]) => (isLeast ? one - other : other - one))
  return top ? [`${weekNamed(top[0])}最${isLeast ? '少' : '多'}，${kmText(top[1])}。`] : null
}

/** What it costs, as the load has it: a long run more than repeats of half its length */
const HARDER = 1.2
/**
 * Ranks differently from weightOf on purpose of the question: 10 hard kilometres cost 12 here and
 * lose to an easy 16, but weigh 20 there and win.
 */
const costOf = ({ session }: Due) => session.km * (isHard(session) ? HARDER : 1)

/**
 * Sorts the runs that are meant from heaviest to lightest and lets the wording pick from either
 * end. What heavy means depends on the question: length, worth or cost.
 */
export function hardestTold(glance: Glance): string[] | null {
  const { rest, periods } = read(glance)
  // 下周和这周比哪个多
  if (periods.filter(({ of }) => of !== 'day').length > 1) return comparedTold(glance)
  // 最难的是哪个 after so many 强度课
  const kind =
    /哪[个堂次]/.test(glance.question) && /\d ?次/.test(glance.said ?? '')
      ? sessionsAsked(glance).kind
      : undefined
  if (/哪[一几]?个?(周|星期|礼拜)(?![一二三四五六日天])/.test(glance.question)) return weeksTold(glance)
  const isOfAll = /后面|以后|往后|整个|课表|计划/.test(glance.question)
  // 周四周五哪天轻松
  const isOfBoth = /更|比/.test(glance.question) && dayToldBefore(glance)
  const days = [...read(glance).periods, ...(isOfBoth ? [isOfBoth] : [])].filter(({ of }) => of === 'day')
  const period = spanMeant(glance) ?? (isOfAll ? undefined : nextDays(glance))
  // Two or more different days named restrict the choice to just those days. Otherwise the period
  // decides, and without one every run ahead is meant.
  const isMeant = (due: Due) =>
    new Set(days.map(({ from }) => from)).size > 1
      ? days.some((day) => isWithin(due, day))
      : !period || isWithin(due, period)
  // 哪天跑得最多 asks for kilometres.
  const isByLength = /[多远长少短](?!累)|公里|量/.test(rest) && !/累|难|重|要紧|关键/.test(rest)
  const isOfWorth = /要紧|重要|关键|缺|丢|保|重点|留/.test(rest)
  const weigh = isByLength ? ({ session }: Due) => session.km : isOfWorth ? weightOf : costOf
  const runs = ahead(glance)
    .filter((due) => due.session.isRun && !due.session.isRace && isMeant(due) && (!kind || kind[1](due)))
    .sort((one, other) => weigh(other) - weigh(one))
  // With a single run left, top and least are the same one.
  const [top] = runs
  const least = runs.at(-1)
  if (!top || !least)
    return hasPlan(glance) ? [`${period?.name ?? '后面'}没有排跑步，都轻松。`, ...nextLine(glance)] : null
  // While hurt, the heaviest hard run goes first; if there is none, or he isn't hurt, the lightest
  // run goes.
  if (/去掉|少跑一|砍掉|删掉?哪/.test(rest)) {
    // Whoever is hurt leaves out what is fast.
    const fast = bodySituations.injured(glance) ? runs.find(({ session }) => isHard(session)) : undefined
    const why = fast ? `${injuryFigures(glance).site}没好，快的先不跑` : '它最轻'
    return [
      `去掉${dueOfDay(fast ?? least, glance)}，${why}。`,
      `[做：说一句「把${weekdayName((fast ?? least).day)}的课删掉」]，我拟给你看。`,
    ]
  }
  if (/轻松|最不|[最更得](少|短|轻)|先(砍|丢|删)|可以不|省|不重要/.test(rest) && !/不能|别丢/.test(rest))
    return [`${dayText(least.day, glance.today)}最轻，${dueInWords(least)}。`, '真没时间，先丢的也是它。']
  const [, named] = /([两三四2-4])[次堂天]/.exec(rest) ?? []
  const count = named ?? (/哪几/.test(rest) ? '三' : undefined)
  if (count && runs.length > 1) {
    // The heaviest are cut off first and only then put in order of date. Of runs of 12, 30 and 16
    // km, all easy, 留两次 keeps the 30 and the 16. Asking for more than there are keeps them all.
    const kept = runs.slice(0, numberIn(count)).sort((one, other) => one.day.localeCompare(other.day))
    const list = kept.map((due) => dueOfDay(due, glance)).join('、')
    return [`${named ? '留' : '最要紧的是'}${list}。`, '别的少一次，不用补。']
  }
  // 只能跑一天，留哪堂
  if (/留哪/.test(rest)) return [`留${dueOfDay(top, glance)}。`, '别的少一次，不用补。']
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
  const { question, today } = glance
  // A two-digit number after 有, 会, 要 or 是 turns the question into yes or no: with 32 km as the
  // longest, 会有 30 吗 is answered with 会. 几 in the question switches this off.
  const [, verb, wanted] =
    (/几/.test(question) ? null : /(有|会|要|是).{0,6}?(\d{2})(?!\d)/.exec(question)) ?? []
  const { dues, span } = sessionsAsked(glance)
  const [top] = [...dues].sort((one, other) => other.session.km - one.session.km)
  if (!top?.session.km) return null
  const answer = wanted
    ? top.session.km >= Number(wanted)
      ? `${verb === '会' ? '会' : '有'}，`
      : `${verb === '会' ? '不会' : '没有'}，`
    : ''
  return [
    `${answer}${span?.name ?? ''}最长一次${kmText(top.session.km)}，在${dayText(top.day, today)}。`,
    ...beside(glance, [top]).slice(0, 1),
  ]
}

/** 后面最快要跑到多少配速 */
export function fastestTold(glance: Glance): string[] | null {
  const runs = sessionsAsked(glance).dues.filter((due) => paceOf(due) && !isOfTeam(due))
  // The filter above has dropped sessions without a pace, which the non-null mark relies on. Fewer
  // seconds per kilometre are faster, so the smallest comes first.
  const paceFrom = (due: Due) => secondsPerKm(paceOf(due)!)
  const [top] = [...runs].sort((one, other) => paceFrom(one) - paceFrom(other))
  return top
    ? [`最快${paceInWords(top)}，${dueOfDay(top, glance)}按这个跑。`, ...beside(glance, [top]).slice(0, 1)]
    : null
}
