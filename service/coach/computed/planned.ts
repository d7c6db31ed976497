import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { formatPaceText } from '../../../src/training/workout/coach-words.ts'
import type { PlannedSession } from '../../../src/training/days/sessions.ts'
import { sessionTimePlaceText } from '../../../src/training/workout/time-place.ts'
import type { RunKind } from '../../figures/parsed-question.ts'
import { bodySituations, injuryFigures } from '../../figures/body.ts'
import { limitSituations } from '../../figures/limits.ts'
import type { Glance } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { adjustedAhead, isOfTeam, plannedAhead, sessionText, type DatedSession } from '../../figures/plan.ts'
import { dayText, secondsPerKm } from '../../figures/words.ts'
import { managesTeam, teamsOf } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'
import { isOfKind } from '../changes/which-sessions.ts'
import { kmText } from './records.ts'
import { KIND_NAMES } from './runs-meant.ts'

/** Answers about what is planned, including the team's sessions: on a day, in a week, the next one of a kind */

// ---- In words ----

/** The session as the calendar shows it; it differs if the body or a race requires an easier one. */
const inCalendar = (glance: Glance, { day, session }: DatedSession): PlannedSession =>
  plannedAhead(glance).find((due) => due.day === day && due.session.plan.id === session.plan.id)?.session ??
  session

/** 长距离 28 公里, 有氧跑 17 公里（课表上是长距离 28 公里）; a team's session also with its time and place */
function dueInWords(glance: Glance, due: DatedSession): string {
  const { session } = due
  const [text, planned] = [session, inCalendar(glance, due)].map(sessionText)
  if (!isOfTeam(due)) return text === planned ? text! : `${text}（课表上是${planned}）`
  const where = sessionTimePlaceText(session.plan.details).replace(' · ', '在')
  return `团课「${session.name}」${where && `，${where}集合`}`
}

/** The coach drafts no changes to a team's session: members decline it, managers edit it. */
function whereOfTeam({ world, userId }: Glance, { session }: DatedSession): string {
  const team = teamsOf(world, userId).find(({ id }) => id === session.plan.teamId)
  return team && managesTeam(team, userId)
    ? '要改时间、地点或内容，打开那堂课点「编辑」，队员会一起看到。'
    : '去不了的话，打开那堂课点「不参加」，队里就知道了。'
}

/** Advice that goes with the runs: about an injury, the team, or the pace if there is only one */
function beside(glance: Glance, dues: readonly DatedSession[]): string[] {
  const [run, another] = dues.filter(({ session }) => session.isRun)
  if (!run) return []
  const { site } = injuryFigures(glance)
  if (limitSituations.stopped(glance))
    return [`${site}还没好，跑步先停着。`, '[做：不疼的话，快走 20 分钟]，骑车、游泳挑不疼的做。']
  if (bodySituations.injured(glance))
    return [`${site}还没好，出门前先走几步，疼就换成骑车，跑着疼过 3 分就停。`]
  if (isOfTeam(run)) return [whereOfTeam(glance, run)]
  const range = another ? null : run.session.plan.details?.paceRange
  const minutes = range ? Math.round((run.session.km * secondsPerKm(range)) / 60) : 0
  return range ? [`配速${formatPaceText(range)}${minutes ? `，全程大约${minutes}分钟` : ''}。`] : []
}

const listed = (dues: readonly DatedSession[], glance: Glance) =>
  dues.map((due) => `${dayText(due.day, glance.today)}的${dueInWords(glance, due)}`).join('、')

// ---- By what is asked ----

function dayAnswer(glance: Glance, { name }: Period, dues: readonly DatedSession[]): string[] {
  return dues.length
    ? [`${name}是${dues.map((due) => dueInWords(glance, due)).join('，还有')}。`, ...beside(glance, dues)]
    : [`${name}没有排课，歇着就好。`]
}

function daysAnswer(glance: Glance, { name, from }: Period, dues: readonly DatedSession[]): string[] {
  if (!dues.length) return [`${name}没有排课。`, '[做：说一句「帮我排一周」]，我按你有空的日子来排。']
  const km = sumOf(dues.map(({ session }) => session.km))
  const count = `${dues.length}堂课`
  // An injured runner trains less than the calendar says.
  const isLess = bodySituations.injured(glance) && !limitSituations.stopped(glance)
  const planned = `${isLess ? '练' : '排了'}${km ? kmText(km) : count}`
  const left = `还剩${count}${km ? `，${kmText(km)}` : ''}`
  const list = dues.map((due) => `- ${dayText(due.day, glance.today)}：${dueInWords(glance, due)}`).join('\n')
  return [`${name}${from < glance.today ? left : planned}。`, list, ...beside(glance, dues).slice(0, 1)]
}

/** 下周有几次强度, 下次间歇是什么时候 */
function kindAnswer(
  glance: Glance,
  kind: RunKind,
  period: Period | undefined,
  dues: readonly DatedSession[],
): string[] {
  const fitting = dues.filter((due) => isOfKind(inCalendar(glance, due), kind) || isOfKind(due.session, kind))
  const [next] = fitting
  const name = KIND_NAMES[kind]
  if (!next) return [`${period?.name ?? '往后四周'}没有排${name}。`]
  return period && period.of !== 'day'
    ? [`${period.name}有${fitting.length}次${name}：${listed(fitting, glance)}。`]
    : [
        `下一次${name}在${dayText(next.day, glance.today)}，${dueInWords(glance, next)}。`,
        ...beside(glance, [next]),
        ...(glance.parsed.turn === 'count' ? [`往后四周一共${fitting.length}次。`] : []),
      ]
}

/** 计划里最长的一次, 哪次最累 */
function longestAnswer(glance: Glance, name: string, dues: readonly DatedSession[]): string[] {
  const { parsed, today } = glance
  const runs = dues
    .filter(({ session }) => session.isRun && (!parsed.kind || isOfKind(session, parsed.kind)))
    .sort((one, other) => other.session.km - one.session.km)
  const found = runs.at(parsed.isLeast ? -1 : 0)
  if (!found) return [`${name}没有排${parsed.kind ? KIND_NAMES[parsed.kind] : '跑步'}。`]
  return [
    `${name}最${parsed.isLeast ? '短' : '长'}的一次在${dayText(found.day, today)}，${dueInWords(glance, found)}。`,
    ...(parsed.measure === 'heart' && !parsed.isLeast
      ? ['最累的多半也是这堂，前一天歇着或者慢跑半小时。']
      : []),
  ]
}

/** For days beyond the four weeks whose sessions the coach knows in detail */
function farAnswer({ world, userId }: Glance, { from, to, name }: Period): string[] {
  const sets = diaryOf(world, userId).trainSets.filter(({ date }) => date >= from && date <= to)
  return sets.length
    ? [`${name}排了${sets.length}堂课。`, '离得还远，到时候会跟着你的身体改。']
    : [`${name}还没有排课。`, '到那时候再看，来得及。']
}

const FAR_DAYS = 27

export function plannedAnswer(glance: Glance): string[] {
  const { parsed, today } = glance
  const periods = parsed.ahead.filter(({ to }) => to >= today)
  const [period] = periods
  const week = mondayOf(today)
  const thisWeek: Period = { from: week, to: shiftDateKey(week, 6), name: '这周', of: 'week' }
  // Runners who mustn't run hear what was planned, and that it has to wait.
  const all = limitSituations.stopped(glance) ? plannedAhead(glance) : adjustedAhead(glance)
  const duesIn = ({ from, to }: Period) => all.filter(({ day }) => day >= from && day <= to)
  if (period && daysBetween(today, period.from) > FAR_DAYS) return farAnswer(glance, period)
  if (parsed.turn === 'most')
    return longestAnswer(glance, period?.name ?? '往后四周', period ? duesIn(period) : all)
  if (parsed.kind) return kindAnswer(glance, parsed.kind, period, period ? duesIn(period) : all)
  const answers = (periods.length ? periods : [thisWeek])
    .slice(0, 3)
    .map((one) => (one.of === 'day' ? dayAnswer : daysAnswer)(glance, one, duesIn(one)))
  return answers.length === 1 ? answers[0]! : answers.map(([first]) => first!)
}
