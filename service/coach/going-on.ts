import type { Glance } from '../figures/glance.ts'
import type { Answering } from './answering.ts'
import { questionsIn, scriptsLike, scriptsMeant } from './choosing.ts'
import anywhere from './data/anywhere.json'
import type { Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import type { Wish } from './reading/change.ts'
import type { Meant } from './reading/examples.ts'
import { amountSaid } from './reading/amount-wanted.ts'
import { hasFever } from './reading/body.ts'
import { causeSaid } from './reading/cause-said.ts'
import { isKnownWording } from './reading/figure-wording.ts'
import { tellsFigure, wantsNoFigure } from './reading/asking.ts'
import { inFull, OPENING } from './reading/follow-up.ts'
import {
  asksWhether,
  inOwnWords,
  leaningOf,
  sideAnywhere,
  sideMeant,
  spokenOf,
  whyOfSide,
} from './reading/following.ts'
import { limitSaid } from './reading/limit-said.ts'
import { partSaid } from './reading/part-said.ts'
import {
  isOfMatter,
  isUrgent,
  scriptWithId,
  thingNamed,
  type More,
  type Script,
  isAilment,
  isForRunners,
  writesDown,
} from './scripts.ts'
import { told } from './told/index.ts'

/** What goes on from an answer: a side of the same thing, of what was talked of before it, or a new question */

export interface Read {
  /** With what it leaves to the question before it */
  question: string
  /** What answers it at once: another side, or another figure, of what was just talked of */
  side: Answering | null
  /** What is wanted of the plan by now, where it only changes what was wanted before */
  wishes?: readonly Wish[]
  /** It reads out what stands written, as often as somebody asks. */
  isReadOut?: boolean
  /** What else it may mean, the likeliest first, where that was said already or he has no answer to it */
  others?: readonly Read[]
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
const CERTAIN = 0.9

export const standingOf = ({ leaning, meant: [alone] }: Talk) => (1 - leaning) * (alone?.likelihood ?? 0)

type Said = Pick<More, 'say' | 'own' | 'cases'>
const saying = (question: string, script: Script, { say, own, cases = [] }: Said): Read => ({
  question,
  side: { script, answers: [...cases, ...(own ? [{ say: own }] : []), { say }] },
})

const ASKS_WHAT = /是?什么意思|是什么(东西)?|什么是|什么叫做?|是?指什么/g

/** What only leans on the question before it, read with that */
function together({ text, before, script, answer, glance, leaning, meant }: Talk, standing: number): Read {
  // What is only asked about a draft makes no new one.
  if (leaning <= standing || (script.does && script.does !== 'make') || writesDown(script))
    return asking(text)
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

const SHORT = 12

/** 骑车跟着呢, 先跑多少公里, 就跑半小时: where he has just said it, the part that speaks of it */
function saidBefore({ text, meant: [alone], both: [both], script, answer, leaning }: Talk): string | null {
  if (leaning < SURE || (alone?.likelihood ?? 0) > SURE || script.does) return null
  const said = [answer, ...(script.tells ? [] : script.answers.at(-1)!.say)]
  const isStill = !both || both.likelihood < SURE || both.of === script
  return (
    (text.length < SHORT && both?.of === script && !script.tells ? limitSaid([answer], text) : null) ??
    (isStill && asksWhether(text) ? partSaid([answer], text) : null) ??
    amountSaid(said, text)
  )
}

/** 要跑多久 after 阈值跑是什么: what it asks of the thing itself, of which he may have more to say */
function ofThing({ text, before, script, leaning }: Talk, least: number): Read | null {
  const thing = thingNamed(before)
  if (!thing || leaning < SURE || script.does || (script.tells && script.tells !== 'notion')) return null
  if (thingNamed(text)) return null
  const whole = thing.name + text.replace(OPENING, '')
  const [best] = scriptsMeant(whole)
  return best && best.likelihood > least && !best.of.does && best.of !== script ? asking(whole) : null
}

// ---- Whether it goes on ----

/** What is true after advice on running, 慢慢走 20 分钟, isn't after where to press. */
const isOfApp = ({ matter }: Script) => matter === 'app' || matter === 'setting'
const isAdvice = (script: Script) => !script.tells && !script.does && !script.stopsAll && !isUrgent(script)

export const oddsOf = (likelihood: number) => Math.log((likelihood + 0.01) / (1.01 - likelihood))
/** How much each counts for a side, measured on what people ask next and what they ask first */
const WEIGHTS = { always: 0.2, side: 0.6, alone: -0.35, leaning: 0.6 }
/** What was talked of before the last answer is a little further away, and what is true after any advice much. */
const FURTHER = { akin: 1.2, written: 1.5, former: 1, general: 2 }
/** The less the first question is like another script's, the further away that one is. */
const UNLIKE = 0.4

/** 我半马刚好两小时, after 全马破四怎么练, may stand with another script that answers that, too: only what is its own. */
const sidesAkin = ({ text, before, script: last }: Talk, away: number) =>
  scriptsLike(before)
    .filter(({ of }) => of !== last && isAdvice(of) && of.isOfBody === last.isOfBody)
    .map(({ of, likelihood }) => {
      const more = (of.more ?? []).filter((side) => !isOfMatter(side))
      const further = away + FURTHER.akin - UNLIKE * Math.log(likelihood)
      return { script: last, side: sideMeant(text, { more }), further }
    })

/** 那 and 可是 lead up to a question of its own, too. */
const leaningWithout = (text: string) =>
  leaningOf(text.replace(OPENING, '').replace(/^(可是?|但是?)/, '') || text)

const ONLY_A_DAY = /^那?(明天|后天|大后天|下?周[一二三四五六日天])呢?[？?]*$/

/**
 * What goes on may still be answered better by a script of its own, 会关门吗 after how fast to finish: judged by eye on
 * what people ask next. The reason that an answer gives is none for whatever else is asked.
 */
const BETTER = { always: 1.3, side: 1, alone: -0.35, reason: -1.9, together: -1, unspoken: -1.5 }
/** 楼下会不会投诉, after snow, isn't answered by what any risk of snow is. */
const HARDLY_SPOKEN = 0.25
/** What both questions together are likest to */
const LIKEST = 2
/** No script is taken for less than this. */
const GUESSED = 0.25
/** Below 0 a side is still better than no answer. */
const LEAST_ODDS = -1
const MOST_OTHERS = 3
const FAIRLY_LIKE = 0.15

interface Next {
  script: Script
  side: NonNullable<ReturnType<typeof sideMeant>>
  /** Above 0 it is rather that than a matter of its own. */
  odds: number
}

/**
 * The side that is meant, of what was just talked of, of what was before it (要酸几天 after 泡热水澡有用吗), or what is true
 * after any advice
 */
function sidesNext(talk: Talk, standsAlone: number): Next[] {
  const { conversation, text, script: last, meant } = talk
  const [alone] = meant
  // 比最好那次慢多少, after what a race may bring, asks for a figure.
  // 去年拉过一次, after a sore thigh, asks for none.
  const tellsOfBody = isAilment(last) && questionsIn(text).length === 0
  const asksFigure =
    alone?.of.tells &&
    alone.of !== last &&
    !tellsOfBody &&
    alone.likelihood > (last.tells ? SURE : CERTAIN) &&
    !(isAdvice(last) && tellsFigure(text))
  const isBorrowed =
    last.sidesOf !== undefined && scriptWithId(last.sidesOf).more!.some((one) => one === talk.side?.of)
  const isGuessed = isBorrowed && (talk.side?.likelihood ?? 0) < SURE
  const ofLast = isGuessed || (asksFigure && talk.side?.likelihood !== 1) ? null : talk.side
  const leaning = leaningWithout(text)
  const isWritten = ofLast !== null && last.more?.includes(ofLast.of) && !isOfMatter(ofLast.of)
  const akin = isAdvice(last) && !isAilment(last) ? sidesAkin(talk, isWritten ? FURTHER.written : 0) : []
  const isStopped = situations.stopped!(talk.glance)
  const former = conversation.formerTopics.map((id) => {
    const script = scriptWithId(id)
    return { script, side: sideMeant(text, script), further: FURTHER.former }
  })
  const general =
    isAdvice(last) && !isOfApp(last)
      ? [{ script: last, side: sideAnywhere(text, last), further: FURTHER.general }]
      : []
  return [{ script: last, side: ofLast, further: 0 }, ...akin, ...general, ...former]
    .flatMap(({ script, side, further }) => {
      if (!side || (isStopped && isForRunners(side.of))) return []
      const odds =
        WEIGHTS.always +
        WEIGHTS.side * oddsOf(side.likelihood) +
        WEIGHTS.alone * oddsOf(standsAlone) +
        WEIGHTS.leaning * oddsOf(side.isItsOwn ? 1 : leaning) -
        further
      return { script, side, odds }
    })
    .sort((one, other) => other.odds - one.odds)
}

/** 再慢就成走了 is no farewell, and 减了快的人不高兴 no heartache, where something else is talked of. */
const isOnlyByName = ({ isAside, isExact, matter }: Script) =>
  isAside === true || isExact === true || matter === 'feeling' || matter === 'coach-self'

/** 是不是跑太多了 asks for it. */
const ASKS_CAUSE = /为什么|为啥|是不是|怎么会/
const isOnlyReason = (text: string, { side }: More) =>
  (side === 'why' || side === 'how') && !ASKS_CAUSE.test(text)

/** 能马上洗澡不, after why to walk on for a while */
function isBetterAlone({ glance, text, meant: [alone], both, script: last }: Talk, { side }: Next): boolean {
  const isKnown = side.isItsOwn || side.likelihood === 1
  // 差了300米 tells of what was said, and asks for no 300-metre reps.
  const least = questionsIn(text).length > 0 ? Math.min(GUESSED, side.likelihood) : SURE
  if (isKnown || !alone || alone.of === last || alone.likelihood < least) return false
  if (!isAdvice(alone.of) || isOnlyByName(alone.of)) return false
  // 还能接着跑吗 asks nothing of a pregnancy, and 有糖尿病 tells what it is.
  if (alone.of.matter === 'condition' && questionsIn(text).length > 0) return false
  // 我就慢慢跑一圈, of whoever mustn't, asks for no time of a lap.
  if (situations.stopped!(glance) && text.includes('跑')) return false
  const isReason = isOnlyReason(text, side.of)
  if (!isReason && alone.likelihood < side.likelihood) return false
  const odds =
    BETTER.always +
    BETTER.side * oddsOf(side.likelihood) +
    BETTER.alone * oddsOf(alone.likelihood) +
    (isReason ? BETTER.reason : 0) +
    (side.isCommon && spokenOf(text, side.of.say) < HARDLY_SPOKEN ? BETTER.unspoken : 0) +
    (both.slice(0, LIKEST).some(({ of }) => of === alone.of) ? BETTER.together : 0)
  return odds < 0
}

const sideNamed = ({ more = [] }: Script, name: string) => more.find(({ side }) => side === name) ?? null

/** 可我水喝得挺多的, after why a calf cramps */
function ofCause({ glance, text, before, script, answer, side }: Talk): Read | null {
  // 就跑的时候紧 is of the calf on which nobody may run yet.
  if (situations.stopped!(glance)) return null
  const isOtherSide = side && (side.isItsOwn || (!side.isCommon && side.likelihood > SURE))
  // 发了低烧 is no cause, but how somebody is; and nobody wonders where a cold comes from.
  if (isOtherSide || script.does || script.matter === 'ill' || hasFever(text) || questionsIn(text).length > 0)
    return null
  const why = (script.more ?? []).flatMap(({ side, say }) => (side === 'why' ? say : []))
  const cause = causeSaid(
    text,
    { before, why, said: [answer, ...script.answers.at(-1)!.say] },
    script.isOfBody === true,
  )
  return cause ? saying(before, script, { say: [cause] }) : null
}

/** 那我每天空腹跑 10 公里 and 都躺三天了 wish for nothing in the plan, whatever they are like. */
export const namesChange = (text: string) => /[改换挪加删减排调推补停歇隔少]|取消|不跑/.test(text)

const ASKS_RUN_AGAIN =
  /(什么时候|啥时候|几时|多久|哪天|几天).{0,6}(能|可以|恢复|开始).{0,4}跑(步|了)?[吗呢啊嘛？?]*$/

/** 那啥时候能跑 after advice on cycling, of whoever mustn't run yet */
function untilRunning({ glance, text, before, script }: Talk): Read | null {
  if (script.isOfBody || !situations.stopped!(glance) || !ASKS_RUN_AGAIN.test(text)) return null
  const back = scriptWithId('injury-return')
  const side = sideNamed(back, 'run-again-when')
  return side && saying(before, back, side)
}

// ---- All of it ----

/** 我排第几 after 谁跑得最多 is reckoned from both; else it is said as it is written. */
function sideSaid({ glance, before, text, script: last, answer }: Talk, { script, side: { of } }: Next) {
  const question = script === last ? `${before} ${text}` : text
  const say = of.tells ? told({ ...glance, question, said: answer }, of.tells) : null
  return say ? { say } : inOwnWords(of, script, answer)
}

/** 新人非要跟快的那组, where how to lead newcomers was told already: the next script that it is like */
export const othersLike = (question: string, said: Script): Read[] =>
  scriptsMeant(question)
    .filter(
      ({ of, likelihood }) => of !== said && isAdvice(of) && !isOnlyByName(of) && likelihood > FAIRLY_LIKE,
    )
    .map(({ of }) => ({ question, side: { script: of } }))

function readOf(talk: Talk, next: Next): Read {
  const { inFull: whole } = next.side.of
  if (whole) return asking(whole)
  const question = next.script === talk.script ? talk.before : talk.text
  return saying(question, next.script, sideSaid(talk, next))
}

export function goingOn(talk: Talk, isOfDraft: boolean): Read {
  const { text, before, script, answer, meant, leaning } = talk
  const again = untilRunning(talk)
  if (again) return again
  const [alone] = meant
  // 那明天呢, after today's session, asks what is planned there.
  const isOfToday = script.trains && !script.tells && !script.isOfBody
  if (isOfToday && alone?.of.tells === 'planned' && ONLY_A_DAY.test(text)) return asking(text)
  const why = whyOfSide(text, script, answer)
  if (why) return saying(before, script, { say: [why] })
  const cause = ofCause(talk)
  if (cause) return cause
  // 导出来是什么格式 names what was talked of: its own words say nothing new.
  const standsAlone = !alone || isOfDraft || alone.of === script ? 0 : alone.likelihood
  const sides = sidesNext(talk, standsAlone)
  const others = sides
    .filter(({ odds }) => odds > LEAST_ODDS)
    .slice(0, MOST_OTHERS)
    .map((next) => readOf(talk, next))
  const [next] = sides
  if (next && next.odds > 0)
    return isBetterAlone(talk, next)
      ? { ...asking(text), others }
      : { ...others[0]!, others: others.slice(1) }
  // 我一周 40, after how much to run, asks for no figure that he already has.
  const forThem =
    alone?.of.tells && isAdvice(script) && tellsFigure(text) ? sideNamed(script, 'for-me') : null
  if (forThem) return saying(before, script, forThem)
  const said = saidBefore(talk)
  if (said) return saying(before, script, { say: [said] })
  // What else is told of an ailment is at least heard.
  // 那就慢跑 wants something.
  const isTold =
    isAilment(script) && !script.does && questionsIn(text).length === 0 && !/^(那|就|我?想|我要)/.test(text)
  const isOther =
    alone &&
    alone.likelihood > SURE &&
    (alone.of.isOfBody || alone.of.does || alone.of.isAside || alone.of.isReport)
  if (isTold && !isOther && leaning > SURE) return saying(before, script, anywhere.heard)
  return { ...(ofThing(talk, SURE) ?? together(talk, isOfDraft ? 0 : standingOf(talk))), others }
}
