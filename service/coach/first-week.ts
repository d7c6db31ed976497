import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { Glance } from '../figures/glance.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { periodsIn } from '../figures/periods.ts'
import { spaced } from '../figures/words.ts'
import { firstDays, firstWeekInWords } from '../plans/first-weeks.ts'
import type { Answering } from './answering.ts'
import { scriptFor } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import { distanceName } from './goal-cards.ts'
import { cardAnswers } from './reading/card-answers.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { questionForms, scriptWithId, type Answer, type Script } from './scripts.ts'

/** The first week of somebody whose running nobody knows: from what they press or type, and as they would rather have it */

export const FIRST_WEEK = 'first-week'
const MAKES_PLAN = 'make-plan'

const NAMES_DAY = /(周|礼拜|星期)[一二三四五六日天末]/
const ASKED_FOR_DAYS = /一周哪几天能|说一声哪[几两]天/
/** 周二周四吧, where he has just asked for the days */
export const tellsDaysAsked = (text: string, answer = ''): boolean =>
  ASKED_FOR_DAYS.test(answer) && NAMES_DAY.test(text) && !asksAdvice(text) && !/[吗么？?]$/.test(text)

/** 周二周四有空，帮我排一周 asks, and answers the coach's question card in the same breath. */
export function toldAtOnce(glance: Glance, text: string, isAsked = false): FormAnswerEntry[] | null {
  const { id, does } = scriptFor(text)
  // 我想改成周二周四跑 says it to somebody without a plan, too; 一周只有两天能出门 wishes for none yet.
  const isWish = id === MAKES_PLAN || (does === 'only' && NAMES_DAY.test(text))
  if (!(isWish || isAsked) || !situations.new!(glance) || situations.injured!(glance)) return null
  const answers = cardAnswers(questionForms[FIRST_WEEK]!, text)
  return answers.some(({ questionId }) => questionId === 'days') ? answers : null
}

/** What is said of a plan to somebody whose running nobody knows */
export const forNewcomer = (script: Script, glance: Glance): Script =>
  script.id === MAKES_PLAN && situations.new!(glance) ? scriptWithId(FIRST_WEEK) : script

/** The card of the first week while that is what is talked of: answered, or with 下雨呢 asked in between */
export const draftedWeek = ({ cards, topic }: Conversation) =>
  topic === FIRST_WEEK ? [...cards].filter(([, { form }]) => form === FIRST_WEEK).at(-1) : undefined

const IN_ROW = /连着|挨着|连续|挨在一/
/** 周二跑多少, of the week that is only drafted */
export function askedOfWeek(conversation: Conversation, { question, today }: Glance): Answering | null {
  const [, card] = draftedWeek(conversation) ?? []
  const [day] = periodsIn(question, today, 'future').filter(({ of, to }) => of === 'day' && to >= today)
  if (!card?.told || !day || IN_ROW.test(question) || scriptFor(question).isOfBody) return null
  const week = firstDays(card.told, today)
  const own = week.find(({ date }) => date === day.from)
  const next = week.find(({ date }) => date > day.from)
  const say = own
    ? [`${day.name}${own.details.name}，一共 ${own.minutes} 分钟。`, '能整句说话的速度，喘了就走。']
    : [`${day.name}歇着。`, ...(next ? [`下一次是${weekdayName(next.date)}。`] : [])]
  return { script: scriptWithId(FIRST_WEEK), answers: [{ say }] }
}

const ASKS =
  /[吗么呢?？]|(没事|没问题|不要紧)吧|会不会|([够行能会要该])不\2|几(公里|点|天|次)|多少|多久|怎么|咋|什么|啥|哪|为何|还是.*[好行]$/
const WISHES =
  /[换改挪推调]|提前|延后|周[一二三四五六日天]行不行|(?<!行)不行|没空|没人|不在|不能|有事|别|不要|超过|也(行|可以|有空)/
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

/** 周四能跑几公里 asks about the draft and changes nothing. */
export const changesWeek = (text: string, told: readonly FormAnswerEntry[] = []) =>
  WISHES.test(text) || OTHER_HOUR.test(text) || !ASKS.test(text) || (ANOTHER.test(text) && hasRefused(told))

/** From the first step to a distance, by how long it takes most */
const WAYS: [upTo: number, takes: string][] = [
  [5, '八周左右'],
  [10, '四个月左右'],
  [22, '半年多'],
  [43, '一年多'],
]

/** 五公里的计划: where the first week leads */
function wayTo(question: string): string {
  const km = distanceIn(question)
  const takes = km && WAYS.find(([upTo]) => km <= upTo)?.[1]
  return takes ? `先排第一周，${takes}跑到${distanceName(km)}` : '排好了'
}

/** Which days it has become comes first. */
export function weekAnswers(
  answers: readonly Answer[],
  told: readonly FormAnswerEntry[],
  { question, today }: Glance,
): readonly Answer[] {
  if (!told.some(({ questionId }) => questionId === 'days'))
    return told.some(({ questionId }) => questionId === 'slot')
      ? [{ say: ['好，就放在那个时候，还差一周哪几天能跑。', '在上面的表里点一下，或者直接说周几。'] }]
      : answers
  const week = firstWeekInWords(told, today)
  if (!week) return [{ say: ['那就没剩能跑的日子了，哪天能空出 20 分钟？', '一周跑一两次也算开始。'] }]
  const days = firstDays(told, today).map(({ date }) => date)
  const isInRow = days.some((day) => days.includes(shiftDateKey(day, 1)))
  return answers.map((answer) => {
    const [, ...rest] = answer.say
    const why = isInRow
      ? ['有两天挨着，后一天腿酸就只快走；能隔开一天更好，说一声换哪天。', ...rest.slice(1)]
      : rest
    return answer.card && !answer.when?.includes('hurt=walking')
      ? { ...answer, say: [spaced(`${wayTo(question)}：${week}。`), ...why] }
      : answer
  })
}
