import { mondayOf, shiftDateKey, type DateKey } from '../../../../src/lib/time.ts'
import { formatPaceText } from '../../../../src/training/workout/coach-words.ts'
import { sessionTimePlaceText } from '../../../../src/training/workout/time-place.ts'
import type { Glance } from '../../../figures/glance.ts'
import { type Period, periodsIn, withoutPeriods } from '../../../figures/periods.ts'
import {
  type Due,
  ahead as aheadInCalendar,
  aheadAsDrafted as allAhead,
  inWords,
  isHard,
  isOfTeam,
} from '../../../figures/plan.ts'
import { dayText } from '../../../figures/words.ts'

import { looksAfter, teamsOf } from '../../../teams/teams.ts'
import { figure, situations } from '../../figures.ts'
import { untilThen } from '../../which-session.ts'

/** Which of what is planned a question means, and how it is named */

// ---- Which of it is meant ----

/** 我自己有课吗 leaves the team's out. */
export function ahead(glance: Glance): Due[] {
  // 二号本来有啥, after a draft for that day
  const all = /本来|原来|原先/.test(glance.question) ? aheadInCalendar(glance) : allAhead(glance)
  return /自己(的|有|这|下)|我自己/.test(glance.question) ? all.filter((due) => !isOfTeam(due)) : all
}

export type Kind = [asked: RegExp, fits: (due: Due) => boolean, name: string]
export const KINDS: readonly Kind[] = [
  [
    /间歇/,
    ({ session }) =>
      (isHard(session) && /^(?!.*坡).*×/.test(session.name)) || /间歇|重复跑/.test(session.name),
    '间歇',
  ],
  [/长距离|长跑|拉练|跑长的/, ({ session }) => /长距离|长跑/.test(session.name), '长距离'],
  [/团课|团训|队里.*(课|练)|跑团.*(课|练)|集体/, isOfTeam, '团课'],
  [
    /力量|深蹲|核心|下肢|臀|稳定/,
    ({ session }) => !session.isRun && /力量|下肢|臀|核心/.test(session.name),
    '力量课',
  ],
  [/坡/, ({ session }) => session.name.includes('坡'), '坡跑'],
  [/节奏|阈值/, ({ session }) => /节奏|阈值|乳酸/.test(session.name), '节奏跑'],
  [/恢复跑|慢跑|轻松跑/, ({ session }) => /恢复|轻松|慢跑/.test(session.name), '恢复跑'],
  [/有氧/, ({ session }) => session.name.includes('有氧'), '有氧跑'],
  [/强度|硬课|硬的|重的|快的(?!话)/, ({ session }) => isHard(session), '强度课'],
]

export interface Meant {
  /** What the question names of the days to come */
  periods: Period[]
  kind: Kind | undefined
  rest: string
}

/** 到 1 月 10 号的课 */
const fromToday = (period: Period, today: DateKey): Period =>
  period.from > today ? { from: today, to: period.to, name: `到${period.name}`, of: 'days' } : period

export function read({ question: asked, today }: Glance): Meant {
  // 课表上周四 isn't last Thursday.
  const question = asked.replaceAll(/(课表|计划)上(?=周)/g, '$1')
  const rest = withoutPeriods(question, today)
  const named = periodsIn(question, today, 'future').filter(
    ({ to, name }) => to >= today && !name.startsWith('最近'),
  )
  const kindIn = (text: string) => KINDS.find(([words]) => words.test(text))
  return {
    periods: named.map((period) =>
      question[period.at - 1] === '到' ? fromToday(period, today) : untilThen(period, question, today),
    ),
    // 昨天的间歇没跑完，明天长跑怎么办
    kind: kindIn(question.slice(named[0]?.end ?? 0)) ?? kindIn(rest),
    rest,
  }
}

export const isWithin = ({ day }: Due, { from, to }: Pick<Period, 'from' | 'to'>) => day >= from && day <= to

/** 4×2500 and 28 公里 are names, too. */
function isCalled({ session }: Due, question: string): boolean {
  const [, times, metres] = /(\d+)\s*[×xX*乘个组]\s*(\d{3,4})/.exec(question) ?? []
  if (times) return session.name.replaceAll(' ', '').includes(`${times}×${metres}`)
  const [, alone] = /(?<![\d.])(\d{3,4})(?![\d年]|公里)/.exec(question) ?? []
  if (alone) return session.name.includes(`× ${alone} `)
  const [, km] = /(\d+(?:\.\d+)?)公里/.exec(question) ?? []
  return Boolean(km) && Math.abs(session.km - Number(km)) < 0.5
}

/** The sessions of which it speaks: of the days, the kind or the name that it says, else the next one */
export function duesMeant(glance: Glance): Due[] {
  const { question } = glance
  const { periods, kind } = read(glance)
  const all = ahead(glance)
  const onDays = periods.length ? all.filter((due) => periods.some((period) => isWithin(due, period))) : all
  const called = onDays.filter((due) => isCalled(due, question) || question.includes(due.session.name))
  const ofKind = kind ? onDays.filter(kind[1]) : []
  const found = called.length ? called : kind ? ofKind : onDays
  return periods.length ? found : found.slice(0, 1)
}

/** A run, where there is one */
export const runMeant = (glance: Glance): Due | undefined => {
  const all = duesMeant(glance)
  // 明天跑完，周一还跑吗
  const dues = /完.{0,6}(还|再)/.test(glance.question) ? [...all].reverse() : all
  return dues.find(({ session }) => session.isRun) ?? dues[0]
}

/** Somebody without a plan gets the advice that holds for everybody. */
export const hasPlan = (glance: Glance) => allAhead(glance).length > 0

/** Who mustn't run hears that, plan or none. */
export function stoppedTold(glance: Glance): string[] | null {
  if (!situations.stopped!(glance)) return null
  const site = figure(glance, 'injury.site')
  return /骑|单车|游泳|椭圆|走路|散步/.test(glance.question)
    ? ['可以，全程不疼就行，先半小时。', `${site}还在停练，跑步先放着。`]
    : [`先不跑，${site}还在停练。`, '[做：不疼的话，快走 20 分钟]。']
}

export const nothingOn = (glance: Glance): string[] | null => {
  const [period] = read(glance).periods
  if (period && !hasPlan(glance))
    return (
      stoppedTold(glance) ?? [
        '慢跑 20 到 30 分钟，喘就走一段。',
        `${period.name}没有排课，跑到能整句说话的速度就对了。`,
        '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
      ]
    )
  const { kind } = read(glance)
  if (!period || !hasPlan(glance)) return null
  const ofKind = kind && ahead(glance).find(kind[1])
  return ofKind
    ? [`${period.name}没有${kind[2]}，下一次是${dueOfDay(ofKind, glance)}。`]
    : [`${period.name}没有${kind?.[2] ?? '排课'}。`, ...nextLine(glance)]
}

/** As far as he looks day by day */
export const FAR_DAYS = 27

export const thisWeek = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(mondayOf(today), 6),
  name: '这周',
  of: 'week',
})
export const nextDays = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(today, 6),
  name: '接下来一周',
  of: 'days',
})

export const nextWeeks = ({ today }: Glance): Period => ({
  from: today,
  to: shiftDateKey(today, FAR_DAYS),
  name: '往后四周',
  of: 'days',
})

// ---- In words ----

/** 长距离 28 公里, or of a team's its time and place too */
export function dueInWords(due: Due): string {
  const { session } = due
  if (!isOfTeam(due)) return inWords(session)
  const where = sessionTimePlaceText(session.plan.details).replace(' · ', '在')
  return `团课「${session.name}」${where && `，${where}集合`}`
}

export const listOf = (dues: readonly Due[], { today }: Glance) =>
  dues.map((due) => `- ${dayText(due.day, today)}：${dueInWords(due)}`).join('\n')

/** 周日的长距离 28 公里 */
export const dueOfDay = (due: Due, { today }: Glance) =>
  `${dayText(due.day, today)}的${isOfTeam(due) ? `团课「${due.session.name}」` : inWords(due.session)}`

export function nextLine(glance: Glance): string[] {
  const next = ahead(glance).find(({ day }) => day > glance.today)
  return next ? [`下一堂是${dueOfDay(next, glance)}。`] : []
}

/** His drafts leave a team's session alone: a member signs off, who looks after the team changes it. */
export function whereOfTeam({ world, userId }: Glance, { session }: Due): string {
  const team = teamsOf(world, userId).find(({ id }) => id === session.plan.teamId)
  return team && looksAfter(team, userId)
    ? '要改时间、地点或内容，打开那堂课点「编辑」，队员会一起看到。'
    : '去不了的话，打开那堂课点「不参加」，队里就知道了。'
}

export const paceOf = ({ session }: Due) => session.plan.details?.paceRange
/** 5:00–5:00 is one pace. */
export const paceInWords = (due: Due) => formatPaceText(paceOf(due)).replace(/(\d+:\d\d)–\1/, '$1')

/** What a sore place or the session itself asks for */
export function beside(glance: Glance, dues: readonly Due[]): string[] {
  const run = dues.find(({ session }) => session.isRun)
  if (!run) return []
  const site = figure(glance, 'injury.site')
  if (situations.stopped!(glance)) return [`${site}还在停练，这堂先不跑。`, '[做：不疼的话，快走 20 分钟]。']
  if (situations.injured!(glance))
    return isHard(run.session)
      ? [`${site}还没好，快的先换成慢跑，疼过 3 分就停。`]
      : [
          `${site}还没好，出门前原地单腿跳十下：疼就换成骑车，不疼也只跑一半。`,
          '[做：早上下床走几步，把疼几分记上]。',
        ]
  const pace = paceInWords(run)
  return [
    ...(pace && !isOfTeam(run) ? [`配速${pace}，开头宁可慢三秒。`] : []),
    ...(isOfTeam(run) ? [whereOfTeam(glance, run)] : []),
  ]
}
