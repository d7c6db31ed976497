import { periodsIn } from '../figures/periods.ts'
import { isRace, mainOf, runsOn } from '../figures/which-run.ts'
import { spaced } from '../figures/words.ts'
import { answersSaid } from './conversation.ts'
import { DRIVEN, driveTold } from './drive-home.ts'
import { asking, type Read, type Talk } from './going-on.ts'
import { daysTold } from './reading/figure-times.ts'
import { scriptWithId } from './scripts.ts'
import { wasPlannedTold } from './told/planned/behind.ts'
import { areAlike, whereTold } from './told/two-races.ts'

/** What is asked next of a figure and needs more than that figure: the plan, another race, what was said beside it */

const saying = ({ text }: Talk, say: string[] | null): Read | null =>
  say && { question: text, side: { script: scriptWithId('own-figures'), answers: [{ say }] } }

/** The week or the month that is still going on, where the talk is of one */
function timeGoingOn({ conversation, before, glance: { today } }: Talk): string | null {
  const asked = conversation.figure?.from === before ? conversation.figure.asked : null
  const periods = asked?.periods.length ? asked.periods : periodsIn(before, today, 'future')
  const [time, other] = periods
  const isNow = time && !other && (time.of === 'week' || time.of === 'month') && time.to >= today
  return isNow && time.from <= today ? (time.of === 'week' ? '这周' : '这个月') : null
}

const ASKS_REST =
  /^(那|我|还|离|计划|比|课表|[，,\s])*(差|剩|缺|欠)(下|了)?(多少|几公里|多远)(公里|没跑)?[呢啊？?]*$/
/** A number of his own is what is still missing then. */
const NAMES_GOAL = /\d{2,}|[百千万]|[到够满破超]/
const ASKS_DONE =
  /^(那|我|现在|目前|到现在|已经|[，,\s])*(跑|练|完成)了?(多少|几公里|几次|几堂)(公里|了)?[呢啊？?]*$/

const ASKS_PLANNED =
  /^(那|我|原来|本来|按|[，,\s])*(计划|课表)上?(的?是|的|跑|排了?)?(多少|几公里)(公里)?呢?$/

/** 计划是多少 after what was run in a time that is over */
function plannedThen(talk: Talk): Read | null {
  const { conversation, text, before, script, glance } = talk
  const { today } = glance
  const isBeside = /^(那|跟|和)?(比|跟|和)(计划|课表)/.test(text)
  const isOfRuns = script.tells === 'figures' && (isBeside || ASKS_PLANNED.test(text))
  const asked = conversation.figure?.from === before ? conversation.figure.asked : null
  const [time] = isOfRuns ? (asked?.periods ?? periodsIn(before, today)) : []
  if (!time || time.to >= today) return null
  const question = `${time.name}${isBeside ? '比计划多跑了' : '计划跑了'}多少`
  return saying(talk, wasPlannedTold({ ...glance, question })?.map(spaced) ?? null)
}

const ASKS_TRULY = /^(那|我)?实际上?(跑了?)?(多少|几公里|呢)/

const ASKS_TOTAL = /^(那|加起来|总共|一共|合计)+(有|是|要跑)?(多少|几)公里/

/** 还差多少 after what was run this week, 已经跑了多少 after what is planned for it */
function besidePlan(talk: Talk): Read | null {
  const { text, before, script } = talk
  const isOfPlan = script.tells?.startsWith('planned') === true
  const isOfRuns = script.tells === 'figures' || /^(this-week|month)$/.test(script.id)
  // 实际呢 after what was planned for a week that is over
  const [then] = isOfPlan && ASKS_TRULY.test(text) ? periodsIn(before, talk.glance.today) : []
  if (then) return asking(`${then.name}跑了多少`)
  const time = isOfPlan || isOfRuns ? timeGoingOn(talk) : null
  if (!time) return null
  if (ASKS_REST.test(text) && !NAMES_GOAL.test(before)) return asking(`${time}还剩多少公里没跑`)
  if (isOfPlan && ASKS_TOTAL.test(text)) return asking(`${time}还剩多少公里没跑`)
  return isOfPlan && ASKS_DONE.test(text) ? asking(`${time}${text.replace(/^那/, '')}`) : null
}

/** 坐车那段是哪天的 */
function ofDrive(talk: Talk): Read | null {
  const isOfDrive = /[坐开搭]车|车上|那段车/.test(talk.text)
  const said = isOfDrive && answersSaid(talk.conversation).find((one) => one.includes(DRIVEN))
  return said ? saying(talk, driveTold(talk.glance)) : null
}

const ASKS_WHERE = /([慢快])了?在?(哪里?|什么地方)$/

/** 今年慢在哪 after two races over the same distance */
function besideRace(talk: Talk): Read | null {
  const { conversation, glance, text } = talk
  const [, word] = ASKS_WHERE.exec(text) ?? []
  if (!word) return null
  const raceOn = (day: string) =>
    runsOn(glance, day).filter((run) => isRace(run) || /赛|越野/.test(run.entry.name))
  const days = answersSaid(conversation)
    .slice(0, 2)
    .flatMap((answer) => daysTold(answer, glance.today, (day) => raceOn(day).length > 0))
  const [one, other] = [...new Set(days)].flatMap((day) => mainOf(raceOn(day)) ?? [])
  return one && other && areAlike(one, other)
    ? saying(talk, whereTold(one, other, word === '慢', glance.today))
    : null
}

const THAN_OTHER = /^(?:那|跟|和)*比(?:起)?(去年|前年|上一?次|前一次)的?(?:那?[次场])?呢/

/** 比去年那次呢 after 半马后半程掉速了吗: whether that one faded, too */
function fadedThen({ text, before, answer }: Talk): Read | null {
  const [, when] = THAN_OTHER.exec(text) ?? []
  const [distance] = /半马|全马|半程马拉松|马拉松|10 ?公里/.exec(before + answer) ?? []
  return when?.endsWith('年') && distance && /掉速|后半程|后程/.test(before)
    ? asking(`${when}${distance}后半程掉速了吗`)
    : null
}

export const beyondFigure = (talk: Talk): Read | null =>
  fadedThen(talk) ?? ofDrive(talk) ?? plannedThen(talk) ?? besidePlan(talk) ?? besideRace(talk)
