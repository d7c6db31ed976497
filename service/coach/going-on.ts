import type { Glance } from '../figures/glance.ts'
import type { Answering } from './answering.ts'
import { questionsIn, scriptsMeant } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import anywhere from './data/anywhere.json'
import { courseOf, deniesAll, isIll } from './reading/body.ts'
import type { Meant } from './reading/examples.ts'
import { isKnownWording } from './reading/figure-turn.ts'
import { wantsNoFigure } from './reading/asking.ts'
import { inFull } from './reading/follow-up.ts'
import { graverSide, inOwnWords, sideAnywhere, sideMeant } from './reading/following.ts'
import { limitSaid } from './reading/limit-said.ts'
import { partSaid } from './reading/part-said.ts'
import { isUrgent, scriptWithId, type Script } from './scripts.ts'

/** What goes on from an answer: a side of the same thing, of what was talked of before it, or a new question */

export interface Read {
  /** With what it leaves to the question before it */
  question: string
  /** What answers it at once: another side, or another figure, of what was just talked of */
  side: Answering | null
}

export const asking = (question: string): Read => ({ question, side: null })

/** A message, and what it comes after */
export interface Talk {
  conversation: Conversation
  glance: Glance
  text: string
  /** The question that is talked of, and the script that answered it */
  before: string
  script: Script
  answer: string
  /** What the message would mean by itself, and what it means together with that question */
  meant: readonly Meant<Script>[]
  both: readonly Meant<Script>[]
  /** How much it needs what was before it, and how surely it is a side of that */
  leaning: number
  side: ReturnType<typeof sideMeant>
  sideShare: number
}

const SURE = 0.5
const FAIRLY = 0.3

export const standingOf = ({ leaning, meant: [alone] }: Talk) => (1 - leaning) * (alone?.likelihood ?? 0)

const saying = (question: string, script: Script, say: string[]): Read => ({
  question,
  side: { script, answers: [{ say }] },
})

const ASKS_WHAT = /是?什么意思|是什么(东西)?|什么是|什么叫做?|是?指什么/g

/** What only leans on the question before it, read with that */
function together({ text, before, script, answer, glance, leaning, meant }: Talk, standing: number): Read {
  // What is only asked about a draft makes no new one.
  if (leaning <= standing || (script.does && script.does !== 'make')) return asking(text)
  // Nor does 下次再长两公里行不行 ask for another figure.
  if (script.tells === 'figures' && wantsNoFigure(text, glance.today)) return asking(text)
  // 正常吗 after last night's sleep; a space would part it into two questions.
  if (isKnownWording(text)) return asking(before.replace(/[？?。\s]+$/, '') + text)
  // 什么是 LSD，一次跑多远: asked of the thing itself
  const question = script.id === 'notion' ? before.replaceAll(ASKS_WHAT, '') : before
  const whole = inFull(text, { question, answer }, glance.today)
  const [[alone], [both]] = [meant, scriptsMeant(whole)]
  if (!alone || !both || alone.of.does || both.of === script) return asking(whole)
  // Together they mean a third thing: only where that is likelier than what it says by itself.
  if (alone.likelihood > Math.max(both.likelihood, FAIRLY)) return asking(text)
  // 比赛要不要带手机, and then 放哪不晃, are one question now, not two.
  return asking(both.of.tells || both.of.does ? whole : before.replace(/[？?。\s]+$/, '') + text)
}

/** 酒店有跑步机 means the same by itself and after 周二开始出差: that is no side of the last answer. */
function agreed({ both, script, meant: [alone] }: Talk): number {
  if (!alone || alone.of.does || alone.of === script) return 0
  const same = both.find(({ of }) => of === alone.of)
  return same ? Math.sqrt(alone.likelihood * same.likelihood) : 0
}

const ASKS_WHETHER =
  /^(?!.*(怎么|咋|为什么|为啥|多[久少长快远]|几|哪|啥|什么)).*([行能可要]不[行能可要]|[呢吗不])[？?]*$/

/** 骑车跟着呢, where he has just said 就骑车跟着 */
function partAsked({ text, both: [both], answer, leaning }: Talk, elsewhere: number): string | null {
  const isKnown = elsewhere > SURE || (both && both.likelihood > SURE)
  return leaning > SURE && !isKnown && ASKS_WHETHER.test(text) ? partSaid([answer], text) : null
}

const SHORT = 12

/** 就跑半小时, where he has just said what holds within an hour */
const limitKept = ({ text, both: [both], script, answer }: Talk, elsewhere: number): string | null =>
  text.length < SHORT && elsewhere < SURE && both?.of === script && !script.tells && !script.does
    ? limitSaid([answer], text)
    : null

/** 明天换双鞋跑行不 looks like a question of its own, and may yet go on. */
const LEAST_LEANING = 0.2
/** What was talked of before the last answer is a little further away. */
const FURTHER = 0.7

/** 要酸几天 after 泡热水澡有用吗: of what was talked of before that */
function ofFormer(talk: Talk, least: number): Read | null {
  const { conversation, text, leaning, script: last, both, meant } = talk
  const [alone] = meant
  const isStillOfLast = both[0]?.of === last && both[0].likelihood > SURE
  const [best] = conversation.formerTopics
    .flatMap((id) => {
      const script = scriptWithId(id)
      const side = sideMeant(text, script)
      return side ? { script, side } : []
    })
    .sort((one, other) => other.side.likelihood - one.side.likelihood)
  if (!best || best.side.likelihood < (isStillOfLast ? SURE : FAIRLY)) return null
  const { script, side } = best
  if (side.isCommon && alone && alone.likelihood > side.likelihood) return null
  // What it expects word for word is no further away.
  const share = Math.max(leaning, LEAST_LEANING) * side.likelihood * (side.isItsOwn ? 1 : FURTHER)
  return share > least ? saying(text, script, side.of.say) : null
}

// ---- After advice ----

const isAdvice = (script: Script) => !script.tells && !script.does && !script.stopsAll && !isUrgent(script)

/** How bad it is comes before every other side; what has a script of its own is answered better by that. */
function howBad({ text, before, script, side, meant: [alone] }: Talk): Read | null {
  const isOwnAilment = alone?.of.isOfBody && alone.of !== script && alone.likelihood > SURE
  if (!isAdvice(script) || side?.isItsOwn || isOwnAilment) return null
  // 摸着不肿
  if (script.isOfBody && deniesAll(text)) return saying(before, script, anywhere.milder)
  const worse = graverSide(text, script)
  return worse && saying(before, script, worse.say)
}

/** 三月, 八公里: with these an answer may be another one. */
const AMOUNT =
  /\d|[一二三四五六七八九十两半几](个|点)?(月|天|周|年|公里|分|点|岁|斤|度|块|次|小时)|[今明昨后前]天|周[一二三四五六日天末]/

/** So little is hardly a meaning of its own. */
const HARDLY = 0.2

/** 我精力旺盛, after how many days to rest: what is only told, and says nothing by itself */
const addsNothing = ({ text, leaning, meant: [alone] }: Talk) =>
  leaning > SURE &&
  (alone?.likelihood ?? 0) < HARDLY &&
  questionsIn(text).length === 0 &&
  !AMOUNT.test(text) &&
  courseOf(text) === null &&
  !isIll(text)

/** 那我每天空腹跑 10 公里 wishes for nothing in the plan. */
const changesNothing = ({ text, meant: [alone] }: Talk) =>
  alone?.of.does !== undefined && !/[改换挪加删减排调推补停歇]|取消|不跑/.test(text)

/** What is true after any advice, or that this one holds all the same */
function afterAdvice(talk: Talk): Read | null {
  const { text, before, script, answer, both, meant } = talk
  if (!isAdvice(script)) return null
  const [alone] = meant
  const general = sideAnywhere(text, script)
  // 改晚上呢 after advice that speaks of no day moves no session.
  const isWeak = !alone || alone.likelihood < FAIRLY || alone.of.does === 'time'
  if (general && (general.likelihood === 1 || isWeak)) return saying(before, script, general.of.say)
  const holdsOn = both[0]?.of === script && (addsNothing(talk) || changesNothing(talk))
  return holdsOn ? saying(before, script, [`那也一样，${answer.split(/(?<=。)|\n/)[0]}`]) : null
}

// ---- All of it ----

/** So much likelier a matter of its own must be */
const FAR = 0.4
const CLEARLY = 0.1
const CERTAIN = 0.9
/** So likely a side is meant even by what stands by itself, where it is of the same matter. */
const SURE_SIDE = 0.4

export function goingOn(talk: Talk, is: { isOfDraft: boolean; isSameMatter: boolean }): Read {
  const { before, script, side, both } = talk
  const [alone] = talk.meant
  const likelyAlone = alone?.likelihood ?? 0
  const bad = howBad(talk)
  if (bad) return bad
  // 喝杯黑咖啡再出门呢 after 空腹跑行不行: a sure side of what both together are still about
  const stillOf = both.find(({ of }) => of === script)?.likelihood ?? 0
  // So is 没有冰袋 after 冰敷多久, which by itself speaks of ice on the road.
  // 间歇我该跑多快 says all of it, even after 节奏跑我该跑多快.
  const isWhole = talk.leaning < LEAST_LEANING && likelyAlone > CERTAIN
  const isStill = stillOf > likelyAlone + CLEARLY || (!isWhole && (side?.likelihood ?? 0) > SURE)
  const leaning = Math.max(talk.leaning, isStill ? stillOf : 0)
  const standing = is.isOfDraft ? 0 : (1 - leaning) * likelyAlone
  const share = Math.max(leaning, LEAST_LEANING) * (side?.likelihood ?? 0)
  const elsewhere = Math.max(standing, agreed(talk))
  const former = ofFormer(talk, Math.max(share, elsewhere))
  if (former) return former
  // 要补吗 is word for word what is asked after many things; what is only like it must be likelier than a matter of
  // its own: 比赛前多少天别喝 asks for no 什么时候.
  const isKnown = side?.likelihood === 1
  const isMatter = alone && !alone.of.does && !alone.of.tells
  const mayBeOther = side?.isCommon && !isKnown && isMatter && alone.likelihood > side.likelihood + FAR
  const least = isKnown || !(side?.isCommon || share < FAIRLY) ? standing : elsewhere
  if (side && !mayBeOther && (share > least || (is.isSameMatter && side.likelihood > SURE_SIDE)))
    return saying(before, script, [...inOwnWords(side.of, script, talk.answer)])
  const part = limitKept(talk, elsewhere) ?? partAsked(talk, elsewhere)
  if (part) return saying(before, script, [part])
  return afterAdvice(talk) ?? together(talk, is.isOfDraft ? 0 : standingOf(talk))
}
