import type { DateKey } from '../../../../src/lib/time.ts'
import { formatPaceText } from '../../../../src/training/workout/coach-words.ts'
import { sessionTimePlaceText } from '../../../../src/training/workout/time-place.ts'
import { type Glance } from '../../../figures/glance.ts'
import { bodySituations, injuryFigures } from '../../../figures/body.ts'
import { type Due, inWords, isHard, isOfTeam } from '../../../figures/plan.ts'
import { usualFigures } from '../../../figures/weeks.ts'
import { dayText } from '../../../figures/words.ts'
import { sessionsOfTeam } from '../../../teams/sessions.ts'
import { looksAfter, teamsOf } from '../../../teams/teams.ts'
import { ahead, hasPlan } from './meant.ts'
import { nextDays, read } from './times.ts'

/** What is planned, and what is not, in words */

/** 还剩几次课, 下一节课是啥, 最累的是哪个: what stands there, not whether to run */
const ASKS_WHAT_STANDS = /几[节堂次]|多少|哪|下一?[节堂次]|最|课表|安排/

/** Who has no plan and mustn't run hears both. */
export function stoppedTold(glance: Glance): string[] | null {
  if (!bodySituations.stopped(glance)) return null
  const { site } = injuryFigures(glance)
  if (ASKS_WHAT_STANDS.test(glance.question))
    return ['你自己没有排课，队里的课也先不去。', `${site}还在停练，走路不疼就快走 20 分钟。`]
  return /骑|单车|游泳|椭圆|走路|散步/.test(glance.question)
    ? ['可以，全程不疼就行，先半小时。', `${site}还在停练，跑步先放着。`]
    : [`先不跑，${site}还在停练。`, '[做：不疼的话，快走 20 分钟]。']
}

/** What the team runs meanwhile, of which he hasn't said that he comes */
const ofTeam = ({ world, userId }: Glance, from: DateKey, to: DateKey) =>
  teamsOf(world, userId)
    .flatMap((one) => sessionsOfTeam(world, one, from, to))
    .filter(({ details }) => details?.name)

/** Nothing is planned: that comes first, then what holds for this runner. */
export function emptyTold(glance: Glance): string[] {
  const { question, today } = glance
  const [period] = read(glance).periods
  const none = period ? `${period.name}没有排课` : '你还没有课表'
  if (bodySituations.stopped(glance)) {
    const { from, to } = period ?? nextDays(glance)
    const [team] = ofTeam(glance, from > today ? from : today, to)
    const away = team ? [`队里${dayText(team.date, today)}有「${team.details!.name}」，这次先别去。`] : []
    return [
      `${none}，${injuryFigures(glance).site}还在停练，先不跑。`,
      ...away,
      '[做：不疼的话，快走 20 分钟]。',
    ]
  }
  const usual = usualFigures(glance)
  if ('runs' in usual && usual.runs)
    return [
      `${none}，照平时来就行：一周${usual.runs}次、${usual.weekKm}公里。`,
      '一次长的、一次快的，其余慢跑，别比平时多出一成。',
      '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
    ]
  const advice = /歇|休/.test(question)
    ? '跑一天就歇一天'
    : /哪几?天|周几|几号|什么时候|啥时候/.test(question)
      ? '想跑就周二、周四、周六，中间都隔着一天'
      : period?.of === 'day'
        ? '想跑就慢跑 20 到 30 分钟'
        : '想跑就一周三次慢跑，中间隔一天'
  return [
    `${none}，${advice}。`,
    '每次 25 分钟上下，喘就走一段，能整句说话就对了。',
    '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
  ]
}

/** What was run or lies behind is no plan's matter. */
export const withoutPlan = (glance: Glance): string[] | null =>
  /[跑练骑]了|上[次回]|上一[次回]|最近一次/.test(glance.question) ? null : emptyTold(glance)

export const nothingOn = (glance: Glance): string[] | null => {
  const { periods, kind } = read(glance)
  const [period] = periods
  if (!period) return null
  if (!hasPlan(glance)) return emptyTold(glance)
  const ofKind = kind && ahead(glance).find(kind[1])
  return ofKind
    ? [`${period.name}没有${kind[2]}，下一次是${dueOfDay(ofKind, glance)}。`]
    : [`${period.name}没有${kind?.[2] ?? '排课'}。`, ...nextLine(glance)]
}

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

export function nextLine(glance: Glance, after = glance.today): string[] {
  const next = ahead(glance).find(({ day }) => day > after)
  return next ? [`下一堂是${dueOfDay(next, glance)}。`] : []
}

/** 下一堂是明天的长距离 28 公里, and that the team meets where the runner hasn't signed up */
export function besideFree(glance: Glance, day: DateKey): string[] {
  const [team] = ofTeam(glance, day, day)
  return [
    ...nextLine(glance, day > glance.today ? day : glance.today),
    ...(team ? [`队里那天有「${team.details!.name}」，你没有报名。`] : []),
  ]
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
  const site = injuryFigures(glance).site
  if (bodySituations.stopped(glance))
    return [`${site}还在停练，这堂先不跑。`, '[做：不疼的话，快走 20 分钟]。']
  if (bodySituations.injured(glance))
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
