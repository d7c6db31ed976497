import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { Glance } from '../figures/glance.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { periodsIn } from '../figures/periods.ts'
import { spaced } from '../figures/words.ts'
import { firstDays, firstWeekInWords, MOST } from '../plans/first-weeks.ts'
import type { Answering } from './answering.ts'
import { scriptFor } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import { isStillAhead } from './draft-before.ts'
import { situations } from './figures.ts'
import { distanceName } from './goal-cards.ts'
import { cardAnswers } from './reading/card-answers.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { daysTold } from './reading/week-wish.ts'
import { isUrgent, questionForms, scriptWithId, type Answer, type Script } from './scripts.ts'

/** The first week of somebody whose running nobody knows: from what they press or type, and as they would rather have it */

export const FIRST_WEEK = 'first-week'
const MAKES_PLAN = 'make-plan'

const NAMES_DAY = /(周|礼拜|星期)[一二三四五六日天末]/
export const isMakingPlan = ({ id }: Script): boolean => id === MAKES_PLAN

const WANTS_WEEK =
  /(帮我|给我|替我)(安?排|定(?!.{0,3}目标)|写[一两三四\d]+周)|(怎么|咋)(安?排)[？?]*$|排(一?[个下份]|上|[一两三四五六七八\d]+个?周)|开始排|(给|来|弄|写|做|要)我?一?[个份].{0,8}(计划|课表)/
const WRITES_DAYS = /(写|加|记|放|排)[到进在].{0,3}(日历|课表|计划)/
const OF_OTHERS = /(给|帮|替)我?([他她]|妈|爸|老|孩|娃|儿|女|媳|婆|朋友|同事|对象|队)|团|食谱|菜单|[吃喝]什么/
const ASKS_IF_GOOD = /(行|可以|好|成)(吗|么|不行?)[？?]*$/

/** 不想跑间歇 只想慢慢跑 给我排四周: a plan is wanted, whatever else stands beside it. */
function wantsWeeks(text: string, script: Script): boolean {
  if (script.id === MAKES_PLAN) return true
  const isOfBody = script.isOfBody === true && script.id !== 'pain'
  if (isUrgent(script) || script.stopsAll || isOfBody || script.matter === 'condition') return false
  if (/疼|痛|肿|伤|晕|胸闷/.test(text) || OF_OTHERS.test(text)) return false
  const days = daysTold(text)?.length ?? 0
  // 周五给我排一节力量 wants one session.
  if (script.does === 'add' && days < 2) return /每次|每天|一周/.test(text) && WANTS_WEEK.test(text)
  return WANTS_WEEK.test(text) || (days > 1 && WRITES_DAYS.test(text))
}

/** 周一三五跑 周末休息 可以吗; only at the weekend is a matter of its own. */
function asksForDays(text: string): boolean {
  const days = daysTold(text) ?? []
  const isOfWeek = days.length > 1 && days.length < 5 && days.some((day) => !/sat|sun/.test(day))
  return isOfWeek && /周.*跑/.test(text) && ASKS_IF_GOOD.test(text) && !asksAdvice(text)
}

/** 哪天跑合适 帮我定 */
const LEAVES_DAYS = /帮我定|你[来帮]?定|你看着|哪几?天.{0,4}(合适|好)|每天|天天/

/** 周二周四有空，帮我排一周 asks, and answers the coach's question card in the same breath. */
export function toldAtOnce(glance: Glance, text: string): FormAnswerEntry[] | null {
  const script = scriptFor(text)
  // 我想改成周二周四跑 says it to somebody without a plan, too.
  // 一周只有两天能出门 wishes for none yet.
  const isWanted =
    (script.does === 'only' && NAMES_DAY.test(text)) || wantsWeeks(text, script) || asksForDays(text)
  if (!isWanted || !situations.new!(glance) || situations.injured!(glance)) return null
  // 明天到周日
  const tomorrow = weekdayName(shiftDateKey(glance.today, 1))
  const said = text.replace(/明天(?=[到至]周)/, tomorrow)
  const isLeft = LEAVES_DAYS.test(said) && !/周[一二三四五六日天]/.test(said)
  const answers = cardAnswers(questionForms[FIRST_WEEK]!, isLeft ? `${said} 一周三次` : said)
  return answers.some(({ questionId }) => questionId === 'days') ? answers : null
}

/** What is said of a plan to somebody whose running nobody knows */
export const forNewcomer = (script: Script, glance: Glance): Script =>
  situations.new!(glance) && wantsWeeks(glance.question, script) ? scriptWithId(FIRST_WEEK) : script

/** 周四有事 挪到周五, whatever was asked since */
const MOVES_DAY =
  /[换改挪]到?(早上|中午|下午|晚上)|[换改挪推调].*周[一二三四五六日天]|周[一二三四五六日天].*([换改挪推调]|不行|没空|有事)/
const weekCard = ({ cards }: Conversation) => [...cards].filter(([, { form }]) => form === FIRST_WEEK).at(-1)
/** The card of the first week while that is what is talked of: answered, or with 下雨呢 asked in between */
export function draftedWeek(conversation: Conversation, text: string) {
  const { topic, formerTopics } = conversation
  const isTalkedOf = topic === FIRST_WEEK || (formerTopics.includes(FIRST_WEEK) && MOVES_DAY.test(text))
  return isTalkedOf ? weekCard(conversation) : undefined
}

const IN_ROW = /连着|挨着|连续|挨在一/
/** 周二跑多少, of the week that is only drafted */
export function askedOfWeek(conversation: Conversation, glance: Glance): Answering | null {
  const { question, today } = glance
  // 明天跑啥, much later: it is all that stands there.
  const isOfPlan = !situations.ownPlan!(glance) && scriptFor(question).tells?.startsWith('planned')
  const [, card] = (isOfPlan ? weekCard(conversation) : draftedWeek(conversation, question)) ?? []
  const [day] = periodsIn(question, today, 'future').filter(({ of, to }) => of === 'day' && to >= today)
  if (
    !card?.told ||
    !day ||
    !isStillAhead(conversation, glance) ||
    IN_ROW.test(question) ||
    OF_NO_DAYS.test(question)
  )
    return null
  if (scriptFor(question).isOfBody) return null
  const week = firstDays(card.told, today)
  const own = week.find(({ date }) => date === day.from)
  const next = week.find(({ date }) => date > day.from)
  const say = own
    ? [`${day.name}${own.details.name}，一共 ${own.minutes} 分钟。`, '能整句说话的速度，喘了就走。']
    : [`${day.name}歇着。`, ...(next ? [`下一次是${weekdayName(next.date)}。`] : [])]
  return { script: scriptWithId(FIRST_WEEK), answers: [{ say }] }
}

const ASKS =
  /[吗么呢?？]|(没事|没问题|不要紧)吧|会不会|([够行能会要该算])不\2|几(公里|点|天|次)|多少|多久|怎么|咋|什么|啥|哪|为何|还是.*[好行]$/
const WISHES =
  /[换改挪推调]|提前|延后|周[一二三四五六日天](早上|晚上)?(行不行|(行|可以|成)[吗么不])|(?<!行)不行|没空|没人|不在|(?<!能)不能|有事|别|不要|超过|也(行|可以|有空)/
/** 那周四呢, once another day is out */
const ANOTHER = /^(那么?|要不|换)周[一二三四五六日天]呢?[？?]*$/
const hasRefused = (told: readonly FormAnswerEntry[]) =>
  told.some(({ questionId, optionIds }) => questionId === 'busy' && optionIds?.length)

/** 晚上跑行吗, 下午跑呢 */
const OTHER_HOUR =
  /^(那么?|换成?|改成?|能不能|可以)*(早上|上午|中午|下午|傍晚|晚上)(去|再)?跑?步?(呢|[行可成]以?[吗不么]行?)[？?]*$/

/** 早上跑还是晚上跑好, 周五周六连着跑没事吧: whoever asks for advice has chosen nothing yet. */
export const asksAdvice = (text: string): boolean =>
  /还是.{1,8}(好|行|合适)[些点呢啊呀吗？?]*$|哪(个|天|种|样).{0,6}好/.test(text) ||
  (IN_ROW.test(text) && /[吗么？?]$|没事|没问题|不要紧|[行可能好]不|不?会/.test(text))

/** 还是按原来的吧, of a week that he has drafted anew */
export const wantsFormerWeek = (text: string): boolean =>
  /^(那|算了|嗯+|不|[，,\s])*还是(按|用|要|照)?(着)?(原来|刚才|之前|上一?个|前面)(那个?|的|那[份版样])*(排|来)?[吧呗]*$/.test(
    text,
  )

/** 为什么不能每天, 周日那次改成骑车: the days stay as they are. */
const OF_NO_DAYS = /^(那|可是?|但是?)?(为什么|为啥|凭什么)|骑车|单车|游泳|快走|瑜伽|爬山|打球|逛街/
/** 周日那次改成骑车, 爬山算不算: asked of the week that he has drafted, and of no other plan */
export const asksBesideWeek = (text: string): boolean => OF_NO_DAYS.test(text)
/** 周四能跑几公里 asks about the draft and changes nothing. */
export const changesWeek = (text: string, told: readonly FormAnswerEntry[] = []) =>
  !OF_NO_DAYS.test(text) &&
  (WISHES.test(text) || OTHER_HOUR.test(text) || !ASKS.test(text) || (ANOTHER.test(text) && hasRefused(told)))

/** From the first step to a distance, by how long it takes most */
const WAYS: [upTo: number, takes: string][] = [
  [5, '八周左右'],
  [10, '四个月左右'],
  [22, '半年多'],
  [43, '一年多'],
]

/** 五公里的计划: where the first week leads */
function wayTo(question: string, isFirst: boolean): string {
  if (isFirst && /每天|天天/.test(question)) return '先别每天跑，隔天一次'
  if (isFirst && ASKS_IF_GOOD.test(question)) return '可以，排好了'
  const km = distanceIn(question)
  const takes = km && WAYS.find(([upTo]) => km <= upTo)?.[1]
  return takes ? `先排第一周，${takes}跑到${distanceName(km)}` : '排好了'
}

/** Which days it has become comes first. */
export function weekAnswers(
  answers: readonly Answer[],
  told: readonly FormAnswerEntry[],
  { question, today }: Glance,
  isFirst: boolean,
): readonly Answer[] {
  if (!told.some(({ questionId }) => questionId === 'days'))
    return told.some(({ questionId }) => questionId === 'slot')
      ? [{ say: ['好，就放在那个时候，还差一周哪几天能跑。', '在上面的表里点一下，或者直接说周几。'] }]
      : answers
  const week = firstWeekInWords(told, today)
  if (!week) return [{ say: ['那就没剩能跑的日子了，哪天能空出 20 分钟？', '一周跑一两次也算开始。'] }]
  const days = firstDays(told, today).map(({ date }) => date)
  const times = told.find(({ questionId }) => questionId === 'times')?.value ?? 0
  const way = times > MOST ? `先别跑 ${times} 天，第一周 ${days.length} 天就够` : wayTo(question, isFirst)
  const isInRow = days.some((day) => days.includes(shiftDateKey(day, 1)))
  return answers.map((answer) => {
    const [, ...rest] = answer.say
    const why = isInRow
      ? ['有两天挨着，后一天腿酸就只快走；能隔开一天更好，说一声换哪天。', ...rest.slice(1)]
      : rest
    return answer.card && !answer.when?.includes('hurt=walking')
      ? { ...answer, say: [spaced(`${way}：${week}。`), ...why] }
      : answer
  })
}
