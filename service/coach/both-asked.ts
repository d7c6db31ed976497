import type { World } from '../world.ts'
import { questionsIn, scriptsMeant } from './choosing.ts'
import { newMessageId, type Conversation } from './conversation.ts'
import { exchangeFor, type Exchange } from './exchange.ts'
import { plain } from './reading/plain.ts'
import { isUrgent, scriptWithId } from './scripts.ts'

/** 上周跑了多少 完成率几成: two questions in one message, the second asked as it would be after the first answer */

type Request = Parameters<typeof exchangeFor>[2]

/** As it stands, so that whatever is tried leaves it alone */
const copyOf = (conversation: Conversation): Conversation => ({
  ...conversation,
  messages: [...conversation.messages],
  turns: new Map(conversation.turns),
  cards: new Map(conversation.cards),
})

const SAYS_NOTHING = new Set(['fallback', 'not-caught', 'not-answered', 'complaint', 'may-i-look'])

/** 阈值配速多少 对应心率: a figure that is only named is asked for, too. */
const NAMES_FIGURE =
  /^(?:和|跟|还有)?(.{0,8}(?:PB|成绩|纪录|配速|心率|跑量|爬升|步频|占比|时长|名次|完成率))$/i

function questionsOf(question: string): string[] {
  const asked = questionsIn(question)
  if (asked.length > 1) return asked
  const parts = question.split(/[\s，,、]+/).filter(Boolean)
  const named = parts.map((part) => NAMES_FIGURE.exec(part)?.[1])
  // 今年跑量 目标 4000 还差多少 is one question: its first part only says of what.
  const areAll =
    named[1] !== undefined && parts.every((part, place) => named[place] ?? questionsIn(part).length)
  return parts.length === 2 && areAll ? parts.map((part, place) => named[place] ?? part) : asked
}

/** Two that each ask for words alone: no draft, no danger, nothing to be written down */
function twoIn(question: string): [string, string] | null {
  const [first, second, ...more] = questionsOf(question).map((part) => part.trim())
  if (!first || !second || more.length) return null
  // 今年一共多少公里 by itself may look like a wish; what drafts something is left alone later.
  const changesNothing = !scriptsMeant(question)[0]?.of.does
  const isTalk = [question, first, second].every((part) => {
    const script = scriptsMeant(part)[0]?.of
    return !script || !(script.isReport || script.stopsAll || isUrgent(script))
  })
  return isTalk && changesNothing ? [first, second] : null
}

/** 超了没, 算低吗: the first answer says so already where it begins with its verdict. */
const ASKS_VERDICT = /^(算|是不是|那)?.{0,4}([高低多少快慢够行好]|正常|合适|超|太.)(了|不)?[没吗不]$/
const IS_VERDICT = /^(不|够|正常|有点|太|高|低|多|少|差不多|在)/
/** 我这里没有你的这个数 is no answer beside one. */
const KNOWS_NOTHING = /(这里|记录里)没有|看不到|没有记录|还没有传/

/** 跑多少 after 哪周跑得最多, which was told with its kilometres, and 哪天 after what was told with its day */
const TOLD_WITH_IT: [asks: RegExp, has: RegExp][] = [
  [/^(一共|总共|大概)?[跑练有]?了?(多少|多长|多远|几公里)(公里)?$/, /公里/],
  [/^占(几成|多少|比|百分之几)/, /成|%/],
  [/^(是|在|放)?(哪天|几号|周几|什么时候)$/, /\d 日|周[一二三四五六日]|[今明昨]天/],
]

/** 今天不练 holds, whatever is said to the rest: 娃发烧传染给我咋办 明天还去跑团吗 */
const HOLDS_BACK = /(?<!要)不[跑练去]|别[跑练去]|先歇/
const SENDS_OUT = /^(去|能|行|可以|照)/

/** 我比他少多少, 这段时间跑了多少 */
const LEANS_ON_FIRST = /[他她]|这(段时间|[几些]天)/

const surelyMeant = (question: string) => scriptsMeant(question)[0]?.likelihood ?? 0

/** What a shorter answer may not leave out */
const MUST_BE_SAID = /\[停：|医生|急诊|没好/

const paragraphs = ({ reply }: Exchange) => reply.text.split('\n\n')
/** What a sentence tells, whatever stands around its figures */
const figuresOf = (text: string) => text.replaceAll(/^[-|].*$/gm, '').match(/\d[\d:.]*/g) ?? []
const isSaidIn = (sentence: string, text: string) => {
  const figures = figuresOf(sentence)
  const known = new Set(figuresOf(text))
  return text.includes(sentence) || (figures.length > 0 && figures.every((one) => known.has(one)))
}

export function exchangeForAll(
  world: World,
  conversation: Conversation,
  request: Request,
  now = world.now(),
): Exchange {
  const before = copyOf(conversation)
  before.messages = before.messages.filter(({ id }) => id !== request.message.id)
  const whole = exchangeFor(world, conversation, request, now)
  const two = request.formAnswer || whole.desk ? null : twoIn(plain(request.message.content ?? ''))
  if (!two || whole.reply.card || whole.reply.holdsBack) return whole
  const ask = (content: string) => {
    const message = { ...request.message, id: newMessageId(world), content }
    before.messages.push({ ...message, role: 'USER', createdAt: now.toISOString() })
    const exchange = exchangeFor(world, before, { ...request, message }, now)
    before.messages.push({
      id: newMessageId(world),
      role: 'ASSISTANT',
      content: exchange.text,
      createdAt: now.toISOString(),
    })
    const isAnswer = !SAYS_NOTHING.has(before.topic ?? '') && !isLost(exchange)
    return isAnswer && !exchange.reply.card && !exchange.reply.holdsBack ? exchange : null
  }
  const isToldWithIt = (said: string) =>
    TOLD_WITH_IT.some(([asks, has]) => asks.test(two[1]) && has.test(said))
  const [begun = ''] = paragraphs(whole)
  // 程远山上周跑了多少 我比他少多少 is understood only one after the other.
  if (whole.reply.isOfBoth && !isToldWithIt(begun) && !LEANS_ON_FIRST.test(two[1])) return whole

  const first = ask(two[0])
  // 最后一次长距离几公里 哪天: whatever was said to its end alone is too much.
  if (first && whole.reply.isOfBoth && isToldWithIt(begun))
    return { ...whole, reply: { ...whole.reply, ...first.reply }, text: first.text }
  const second = first && ask(two[1])
  if (!first || !second) return whole
  const [one, other] = [first, second].map((exchange) => paragraphs(exchange)[0]!) as [string, string]
  const said = whole.reply.text
  if (isToldWithIt(one) || (HOLDS_BACK.test(begun) && SENDS_OUT.test(other))) return whole
  if (KNOWS_NOTHING.test(other) || (ASKS_VERDICT.test(two[1]) && IS_VERDICT.test(one))) return whole
  const isLostAsWhole = isLost(whole)
  const tellsFirst = isSaidIn(one, said)
  const tellsSecond = isSaidIn(other, said)
  if (tellsFirst && tellsSecond) return whole
  // 半马还有几周 能跑多少 as a whole is like many things, and its parts are clear.
  const isThird = !tellsFirst && !tellsSecond
  const isClearer =
    /[他她]/.test(two[1]) || surelyMeant(two[0]) > surelyMeant(plain(request.message.content ?? ''))
  if (isThird && !isLostAsWhole && !isClearer) return whole
  // What is talked of from now on is what was answered.
  if (isThird) Object.assign(conversation, { ...before, messages: conversation.messages })
  const isMisread = isThird || (begun !== one && begun !== other)
  const rest = isMisread
    ? []
    : paragraphs(whole)
        .filter((part) => part !== one && part !== other)
        .filter((part, place) => !place || MUST_BE_SAID.test(part))
  const text = [one, other, ...rest].join('\n\n')
  return {
    ...whole,
    reply: {
      ...whole.reply,
      text,
      passages: [...new Set([...first.reply.passages, ...whole.reply.passages])],
    },
    text: text + (isThird ? '' : whole.text.slice(said.length)),
  }
}

const lost = ['fallback', 'not-caught', 'not-answered'].map((id) => scriptWithId(id).answers.at(-1)!.say[0]!)
const isLost = ({ reply }: Exchange) => lost.some((sentence) => reply.text.startsWith(sentence))
