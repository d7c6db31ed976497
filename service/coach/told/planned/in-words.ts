import type { DateKey } from '../../../../src/lib/time.ts'
import { formatPaceText } from '../../../../src/training/workout/coach-words.ts'
import { sessionTimePlaceText } from '../../../../src/training/workout/time-place.ts'
import { type Glance } from '../../../figures/glance.ts'
import { type Due, inWords, isHard, isOfTeam } from '../../../figures/plan.ts'
import { dayText } from '../../../figures/words.ts'
import { sessionsOfTeam } from '../../../teams/sessions.ts'
import { looksAfter, teamsOf } from '../../../teams/teams.ts'
import { figure, situations } from '../../figures.ts'
import { ahead, hasPlan } from './meant.ts'
import { read } from './times.ts'

/** What is planned, and what is not, in words */

/** 还剩几次课, 下一节课是啥, 最累的是哪个: what stands there, not whether to run */
const ASKS_WHAT_STANDS = /几[节堂次]|多少|哪|下一?[节堂次]|最|课表|安排/

/** Who has no plan and mustn't run hears both. */
export function stoppedTold(glance: Glance): string[] | null {
  if (!situations.stopped!(glance)) return null
  const site = figure(glance, 'injury.site')
  if (ASKS_WHAT_STANDS.test(glance.question))
    return ['你自己没有排课，队里的课也先不去。', `${site}还在停练，走路不疼就快走 20 分钟。`]
  return /骑|单车|游泳|椭圆|走路|散步/.test(glance.question)
    ? ['可以，全程不疼就行，先半小时。', `${site}还在停练，跑步先放着。`]
    : [`先不跑，${site}还在停练。`, '[做：不疼的话，快走 20 分钟]。']
}

export function withoutPlan(glance: Glance): string[] | null {
  const { question } = glance
  if (/[跑练骑]了|上[次回]|上一[次回]|最近一次/.test(question)) return null
  const first = /歇|休/.test(question)
    ? '跑一天就歇一天。'
    : /哪几?天/.test(question)
      ? '周二、周四、周六，中间都隔着一天。'
      : '一周三次慢跑，中间隔一天。'
  return (
    stoppedTold(glance) ?? [
      first,
      '你还没有课表，每次 25 分钟就够，喘就走一段。',
      '[做：说一句「帮我排一周」]，我按你有空的日子来排。',
    ]
  )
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
  const team = teamsOf(glance.world, glance.userId)
    .flatMap((one) => sessionsOfTeam(glance.world, one, day, day))
    .find(({ details }) => details?.name)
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
