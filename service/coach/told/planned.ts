/*
 * Answers questions about the training that lies ahead. plannedTold takes the periods out of the
 * question, looks for a kind of session in the rest, and tries its branches in a fixed order, from
 * a session called by name down to a plain list of days; null leaves the question to others. The
 * near branches read the coming sessions through ahead, while the far-off days, the end of the
 * plan and the count of a kind come straight from the diary. Most answers end with a line from
 * beside, which fits the advice to an injury, the pace or the team.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { formatPaceText } from '../../../src/training/workout/coach-words.ts'
import { sessionTimePlaceText } from '../../../src/training/workout/time-place.ts'
import type { Glance } from '../../figures/glance.ts'
import { ahead, inWords, isHard, isOfTeam, type Due } from '../../figures/plan.ts'
import { dayText, secondsPerKm } from '../../figures/words.ts'
import { diaryOf } from '../../training/diary.ts'
import { looksAfter, teamsOf } from '../../teams/teams.ts'
import { situations, figure } from '../figures.ts'
import { periodsIn, withoutPeriods, type Period } from '../../figures/periods.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { kmText } from './records.ts'
import { ownRecords } from './runs.ts'

/** What is planned: for days, for a week, and when the next of a kind comes, the team's sessions among them */

const ASKS =
  /练什么|跑什么|什么课|做什么|配速(是)?多少|重点|(?<!刚|已)(有|排|安排|练|跑|上)的?(什么|哪些|几|多少)|(有|排)(没有|了?)?.{0,4}(课|训练|间歇|长距离|力量|安排)(吗|没有?|呢)|(跑|练)(多远|多久|多长时间|几(公里|次|天))|要?(跑|练).{0,3}多少|多少公里|几点(开始|集合|出发)?|集合|课(呢|是)|安排(呢|是|怎么样)|哪些课|怎么(安排|排)的|(有课|休息|歇)(吗|没有?)|轻松吗|强度大/
/**
 * Words that ask for advice. plannedTold gives such a question only what howTold finds and
 * otherwise leaves it with null, so a word added here takes questions away from all the branches
 * after that.
 */
const COUNSEL =
  /能(恢复|上)|该|带队|领跑|合适|怎么(跑|练|办|吃|穿)|能不能|可以|要不要|需要|建议|好不好|几点(起|吃|睡|跑|出门)|吃|喝|穿|天气|疼|起床|才|多少(配速|心率)|路线/
/** Whether, or how, to run what is planned */
const WHETHER =
  /怎么(办|跑)|还(能|要|跑)|能(不能)?(跑|上|去|练)|要不要(跑|去|上|练)|可以(跑|上|去|练)|跑不跑|行吗|合不合适|去不去|跑多少|跑多快/
/** Who asks for that of a session wants to know how, not what it is. */
const COUNSEL_BESIDE =
  /跑步机|室内|下雨|下雪|大风|霾|降温|高温|配速|心率|吃|喝|穿|疼|伤|带队|领跑|游泳|骑车|喝酒|按摩/
const LEFT = /(还剩|剩下?|还有|还要|还差)(多少|几|什么|哪些)?.{0,6}(公里|课|没有?跑|没有?练|次|堂|跑)/

/**
 * The pattern is tried on the question, the function on a planned session, and the name goes into
 * the answer. countTold searches session names for it as well, so it is more than a label.
 */
type Kind = [asked: RegExp, fits: (due: Due) => boolean, name: string]
/**
 * The first matching pattern wins, so the broad 强度 stands last: a question with both 间歇 and 强度 is
 * taken as one about intervals.
 */
const KINDS: readonly Kind[] = [
  [/间歇/, ({ session }) => isHard(session) && session.name.includes('×'), '间歇'],
  [/长距离|长跑|拉练/, ({ session }) => /长距离|长跑/.test(session.name), '长距离'],
  [/团课|团训|队里.*(课|练)|跑团.*(课|练)|集体/, isOfTeam, '团课'],
  [/力量/, ({ session }) => !session.isRun && /力量|下肢|臀|核心/.test(session.name), '力量课'],
  [/坡/, ({ session }) => session.name.includes('坡'), '坡跑'],
  [/节奏|阈值/, ({ session }) => /节奏|阈值|乳酸/.test(session.name), '节奏跑'],
  [/强度课?/, ({ session }) => isHard(session), '强度课'],
]
/**
 * 周几 asks for a weekday, but 一周几次 asks how often, which the two lookarounds keep out.
 */
const NEXT = /(下一?[次堂节回个]|那[次堂节个]|几组|最近一?[次堂节]|什么时候|哪天|(?<!一)周几(?!次)).*/

// ---- In words ----

/** 长距离 28 公里, or of a team's its time and place too */
function dueInWords(due: Due): string {
  const { session } = due
  if (!isOfTeam(due)) return inWords(session)
  // An empty text for time and place adds nothing, not even the comma. Otherwise the first dot
  // between the two is turned into 在.
  const where = sessionTimePlaceText(session.plan.details).replace(' · ', '在')
  return `团课「${session.name}」${where && `，${where}集合`}`
}

/** His drafts leave a team's session alone: a member signs off, who looks after the team changes it. */
export function whereOfTeam({ world, userId }: Glance, { session }: Due): string {
  const team = teamsOf(world, userId).find(({ id }) => id === session.plan.teamId)
  return team && looksAfter(team, userId)
    ? '要改时间、地点或内容，打开那堂课点「编辑」，队员会一起看到。'
    : '去不了的话，打开那堂课点「不参加」，队里就知道了。'
}

/** What a sore place or the session itself asks for */
function beside(glance: Glance, dues: readonly Due[]): string[] {
  // The advice goes by the first run among the sessions. Days with nothing but strength work get
  // none.
  const run = dues.find(({ session }) => session.isRun)
  if (!run) return []
  const site = figure(glance, 'injury.site')
  // Being stopped is tested before being injured, so the stricter advice wins where both hold.
  if (situations.stopped!(glance)) return [`${site}还在停练，这堂先不跑。`, '[做：不疼的话，快走 20 分钟]。']
  if (situations.injured!(glance))
    return isHard(run.session)
      ? [`${site}还没好，快的先换成慢跑，疼过 3 分就停。`]
      : [
          `${site}还没好，出门前原地单腿跳十下：疼就换成骑车，不疼也只跑一半。`,
          '[做：早上下床走几步，把疼几分记上]。',
        ]
  const pace = formatPaceText(run.session.plan.details?.paceRange)
  // A team's run gets the hint on how to change or decline it instead of a pace, so at most one of
  // the two lines appears.
  return [
    ...(pace && !isOfTeam(run) ? [`配速${pace}，开头宁可慢三秒。`] : []),
    ...(isOfTeam(run) ? [whereOfTeam(glance, run)] : []),
  ]
}

/** How fast, and how long that takes, where it is asked */
function paceSaid({ question }: Glance, dues: readonly Due[]): string[] {
  const run = dues.find(({ session }) => session.isRun)?.session
  const range = run?.plan.details?.paceRange
  if (!run || !range || !/配速|多快|小时|多久|多长时间|跑多少分/.test(question)) return []
  // 28 kilometres at 330 seconds are 9240 seconds, told as 154 minutes. Without a distance only
  // the pace is said.
  const minutes = Math.round((run.km * secondsPerKm(range)) / 60)
  return [`课表上的配速是${formatPaceText(range)}${run.km && minutes ? `，全程大约${minutes}分钟` : ''}。`]
}

function dayTold(glance: Glance, { from, name }: Period): string[] {
  // Looks at the first day of the period alone, so callers pass only periods that are a single
  // day.
  const dues = ahead(glance).filter(({ day }) => day === from)
  return dues.length
    ? [
        `${name}是${dues.map(dueInWords).join('，还有')}。`,
        ...paceSaid(glance, dues),
        ...beside(glance, dues),
      ]
    : [`${name}没有排课，歇着就好。`, '想动一动，慢跑半小时以内，或者做一次力量。']
}

function daysTold(glance: Glance, period: Period): string[] {
  const dues = ahead(glance).filter(({ day }) => day >= period.from && day <= period.to)
  if (!dues.length) return [`${period.name}没有排课。`, '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
  // Strength sessions may add up to no kilometres at all; then the number of sessions is told in
  // place of the distance.
  const km = sumOf(dues.map(({ session }) => session.km))
  const list = dues.map((due) => `- ${dayText(due.day, glance.today)}：${dueInWords(due)}`).join('\n')
  return [
    `${period.name}排了${km ? kmText(km) : `${dues.length}堂课`}。`,
    list,
    ...beside(glance, dues).slice(0, 1),
  ]
}

/** 下周有几次强度 */
function kindTold(glance: Glance, period: Period, [, fits, name]: Kind): string[] {
  const dues = ahead(glance).filter((due) => due.day >= period.from && due.day <= period.to && fits(due))
  if (!dues.length) return [`${period.name}没有排${name}。`]
  const list = dues.map((due) => `${dayText(due.day, glance.today)}的${dueInWords(due)}`).join('、')
  return [`${period.name}有${dues.length}次${name}：${list}。`, ...beside(glance, dues).slice(0, 1)]
}

function leftTold(glance: Glance, period: Period): string[] {
  // Counts from today even if the period began earlier, so days gone by do not appear as still to
  // come.
  const dues = ahead(glance).filter(({ day }) => day >= glance.today && day <= period.to)
  const km = sumOf(dues.map(({ session }) => session.km))
  if (!dues.length) return [`${period.name}的课都跑完了，后面没有排。`]
  const list = dues.map((due) => `${dayText(due.day, glance.today)}的${dueInWords(due)}`).join('、')
  return [
    `${period.name}还剩${km ? kmText(km) : `${dues.length}堂课`}：${list}。`,
    ...beside(glance, dues).slice(0, 1),
  ]
}

function nextTold(glance: Glance, [, fits, name]: Kind): string[] {
  const due = ahead(glance).find((one) => one.day >= glance.today && fits(one))
  if (!due) return [`往后四周没有排${name}。`, '[做：说一声哪天想练]，我拟一节给你看。']
  return [`下一次${name}在${dayText(due.day, glance.today)}，${dueInWords(due)}。`, ...beside(glance, [due])]
}

/** Further off than he looks day by day */
function farTold({ world, userId }: Glance, period: Period): string[] {
  // Dates are year-month-day strings, so comparing them as text keeps both ends of the period
  // included.
  const sets = diaryOf(world, userId).trainSets.filter(({ date }) => date >= period.from && date <= period.to)
  if (!sets.length) return [`${period.name}还没有排课。`, '到那时候再看，来得及。']
  return [
    `${period.name}排了${sets.length}堂课。`,
    '离得还远，到时候会跟着你的身体改。不想练，[做：到那周跟我说哪天歇]。',
  ]
}

// ---- Is it asked? ----

const thisWeek = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(mondayOf(today), 6),
  name: '这周',
  of: 'week',
})

const isWithin = ({ day }: Due, period: Period) => day >= period.from && day <= period.to

/** 周二的课怎么跑, 下次间歇要不要去: what stands there */
function howTold(
  glance: Glance,
  rest: string,
  period: Period | undefined,
  kind: Kind | undefined,
): string[] | null {
  if (!WHETHER.test(rest) || COUNSEL_BESIDE.test(rest)) return null
  // A kind by itself is not enough: a period or a word such as 下次 must say which session is meant.
  const isOfKind = kind && (period || /下一?[次堂节]|那[次堂节个]/.test(rest))
  const due = isOfKind && ahead(glance).find((one) => kind[1](one) && (!period || isWithin(one, period)))
  if (due) return [`${dayText(due.day, glance.today)}是${dueInWords(due)}。`, ...beside(glance, [due])]
  // Today is left out by the strict comparison, in keeping with plannedTold, which does not answer
  // for today from the plan alone.
  const isOfDay = period?.of === 'day' && period.from > glance.today && /课|训练|跑/.test(rest)
  return isOfDay && ahead(glance).some((one) => isWithin(one, period)) ? dayTold(glance, period) : null
}

/** 这个月还差多少到 250 公里 */
function missingTold(
  glance: Glance,
  rest: string,
  period = { ...thisWeek(glance), from: mondayOf(glance.today) },
): string[] | null {
  const [, wanted] = /(\d+)公里/.exec(rest) ?? []
  // Needs both a target in kilometres and words for falling short or getting there. A plain
  // distance in a question is no target.
  if (!wanted || !/还?差(多少|几)|还要(跑|多少)|能(不能)?跑?[到够满上]/.test(rest)) return null
  const { from } = period
  // With no period named, the default starts on Monday and not today, since what was run earlier
  // in the week counts towards the target.
  const ran = sumOf(
    ownRecords(glance)
      .activities.filter((one) => isRun(one) && dayOf(one) >= from)
      .map(kilometresOf),
  )
  const planned = sumOf(
    ahead(glance)
      .filter((due) => due.day >= glance.today && due.day <= period.to)
      .map(({ session }) => session.km),
  )
  // With 250 wanted and 180 run, 70 are missing. The planned kilometres are told beside that and
  // not taken off.
  const missing = Number(wanted) - ran
  return [
    missing > 0
      ? `还差${kmText(missing)}，${period.name}已经跑了${kmText(ran)}。`
      : `已经够了，${period.name}跑了${kmText(ran)}。`,
    ...(missing > 0 ? [`课表里还排着${kmText(planned)}。`, '差的别硬凑，照着课表跑就行。'] : []),
  ]
}

function hardestTold(glance: Glance, period: Period): string[] | null {
  const runs = ahead(glance).filter((due) => due.session.isRun && isWithin(due, period))
  // Hard kilometres count double, so 10 of intervals weigh 20 and outrank an easy run of 18.
  const weightOf = ({ session }: Due) => session.km * (isHard(session) ? 2 : 1)
  // The list comes fresh from filter, so sorting it in place does not disturb what ahead returned.
  const [top] = runs.sort((one, other) => weightOf(other) - weightOf(one))
  return top
    ? [
        `${dayText(top.day, glance.today)}最累，${dueInWords(top)}。`,
        '前后那两天轻一点，[做：前一晚早睡半小时]。',
      ]
    : null
}

/** How long the plan goes on */
function endTold({ world, userId, today }: Glance): string[] | null {
  const dates = diaryOf(world, userId).trainSets.map(({ date }) => date)
  const last = dates.sort().at(-1)
  if (!last || last <= today) return null
  // A begun week counts as a whole one: 10 days are told as 2 weeks. A plan ending today or
  // earlier has given null before.
  return [`课表排到${dayText(last, today)}，还有${Math.ceil(daysBetween(today, last) / 7)}周。`]
}

/** 周三那 4 个 2500 每组跑多少: that day's was run this week. */
function isOver(glance: Glance): boolean {
  // Read without the 'future' that plannedTold passes, as the point is to find a day of this week
  // that has already gone by.
  const [period] = periodsIn(glance.question, glance.today)
  const isNear = period?.of === 'day' && period.from < glance.today && period.from >= mondayOf(glance.today)
  // All three must hold: a past day of this week, words that look back, and a run recorded on that
  // day. Without the run, the question goes on to the plan.
  return (
    isNear &&
    /那|每组|跑得|刚/.test(glance.question) &&
    ownRecords(glance).activities.some((one) => isRun(one) && dayOf(one) === period.from)
  )
}

/** 还有几个长距离: how often it comes until the plan is over */
function countTold({ world, userId, today }: Glance, [, , name]: Kind): string[] | null {
  // Matches by the kind's name inside the session's name and not by its fits function, so the
  // count can differ from what kindTold lists.
  const dues = diaryOf(world, userId)
    .trainSets.filter(({ date, details }) => date >= today && details?.name?.includes(name))
    .map(({ date }) => date)
    .sort()
  const last = dues.at(-1)
  return last
    ? [
        `课表上还有${dues.length}次${name}，下一次在${dayText(dues[0]!, today)}，最后一次在${dayText(last, today)}。`,
      ]
    : null
}

const ASKS_END = /(计划|课表).{0,8}(到什么时候|到哪天|到几号|多长|排到|还有多久|几周)/
const ASKS_WHEN =
  /什么时候|哪天|(?<!一)周几|几号|在哪|几点|是什么|跑什么|练什么|几组|多少公里|还有(几|多少)天/

/** Null where the question is about something else */
export function plannedTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // Periods that ended before today are dropped, since nothing planned can be told of them.
  const periods = periodsIn(question, today, 'future').filter(({ to }) => to >= today)
  const [period] = periods
  const rest = withoutPeriods(question, today)
  const kind = KINDS.find(([asked]) => asked.test(rest))
  // A session called by its full name is the surest sign of what is meant, so it is answered
  // before isOver or any pattern can turn the question away.
  const named = ahead(glance).find(({ session }) => question.includes(session.name))
  if (named && ASKS_WHEN.test(question))
    return [`${dayText(named.day, today)}是${dueInWords(named)}。`, ...beside(glance, [named])]
  if (isOver(glance)) return null
  // Only without a period, as the count runs to the end of the plan. If nothing is left of the
  // kind, the question goes on to the later branches.
  if (kind && !period && /(还|一共|总共|剩).{0,6}几[个次堂]/.test(rest)) {
    const counted = countTold(glance, kind)
    const site = situations.injured!(glance) ? figure(glance, 'injury.site') : null
    if (counted) return [...counted, ...(site ? [`${site}没好以前，每次先只跑一半。`] : [])]
  }
  const how = howTold(glance, rest, period, kind)
  // Null from howTold is returned as well if advice is asked for, which keeps such questions from
  // getting a mere list of sessions.
  if (how || COUNSEL.test(rest)) return how
  if (ASKS_END.test(rest)) return endTold(glance)
  // Has to come before LEFT, which also matches 还差多少公里 and would list the sessions left without a
  // look at the target.
  const missing = missingTold(glance, rest, period)
  if (missing) return missing
  if (LEFT.test(rest) && !/比赛|马拉松/.test(rest)) return leftTold(glance, period ?? thisWeek(glance))
  if (kind && !period && NEXT.test(rest) && ASKS_WHEN.test(rest)) return nextTold(glance, kind)
  // True for 周四呢, where nothing but particles and marks remain once the day is taken out. Naming
  // the day is then question enough.
  const isBareDay = !rest.replaceAll(/[\s，,。？?呢啊]/g, '')
  if (!period && /课表|计划/.test(rest) && /看看|发我|给我看|说说|是什么|什么样/.test(rest))
    return daysTold(glance, { from: today, to: shiftDateKey(today, 6), name: '接下来一周', of: 'days' })
  if (period && period.of !== 'day' && /最(累|难|重|狠)/.test(rest)) return hardestTold(glance, period)
  // 了 tells of something done, so it ends the search here, except in 了吗 and 了没, which can still
  // ask about the plan.
  if (!period || !(ASKS.test(rest) || isBareDay) || /了(?!吗|没)/.test(rest)) return null
  if (daysBetween(today, period.from) > 27) return farTold(glance, period)
  // 今天练什么 hangs on more than the plan.
  if (period.from === today && period.of === 'day' && question.includes('今')) return null
  // For a single day the kind is passed over, and dayTold names whatever stands there.
  if (kind && period.of !== 'day') return kindTold(glance, period, kind)
  const told = periods
    .slice(0, 3)
    .map((one) => (one.of === 'day' ? dayTold(glance, one) : daysTold(glance, one)))
  // One period gets its full answer. Two or three get only their first lines, so lists and advice
  // do not pile up.
  return told.length === 1 ? told[0]! : told.map(([first]) => first!)
}
