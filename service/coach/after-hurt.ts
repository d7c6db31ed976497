/*
 * Answers somebody who is hurt with a few lines of text, or puts a clearer question in place of
 * his own, and gives null where none of its checks fit. ofHurt tries them one after another and
 * the first that fits wins, so their order decides what he hears. They weigh the question, the
 * coach's last answer and whether his running is stopped for now. mayRunAgain stands apart: it
 * reads the whole conversation for a leave to run that no later pain has undone.
 */
import type { MessageRecord } from '../../src/lib/api/coach.ts'
import { injuryFigures } from '../figures/body.ts'
import type { Glance } from '../figures/glance.ts'
import { periodsIn } from '../figures/periods.ts'
import { spaced } from '../figures/words.ts'
import texts from './data/after-hurt.json'
import { lastAnswer, type Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import { asking, type Read } from './going-on.ts'
import { questionsIn } from './choosing.ts'
import { courseOf, failsHop, isCleared, isTooSore, painTold, scoreTold } from './reading/body.ts'
import { isUrgent, scriptWithId, type Script } from './scripts.ts'
import { whetherTold } from './told/planned/session.ts'

/** What somebody who is hurt says next, whatever was talked of: how his test went, whether it is too much, when he may run */

/** Muscles heal sooner than tendons and joints. */
const MUSCLE = /小腿|大腿|腘绳/

/**
 * Without a known site the name is left blank and the longer span is given, since an empty text
 * matches no muscle: 小腿 gives 一到三周, 膝盖 gives 三到六周.
 */
function filled(say: readonly string[], glance: Glance): string[] {
  const { site = '' } = injuryFigures(glance)
  const weeks = MUSCLE.test(site) ? '一到三周' : '三到六周'
  return say.map((text) => spaced(text.replaceAll('{site}', site).replaceAll('{weeks}', weeks)))
}

// ---- The test that he set ----

const SETS_TEST = /单腿跳/
/**
 * Words like these make the message a question or turn it to another sport, so it is not taken as
 * the outcome of a test.
 */
const ASKS_ELSE = /怎么|多久|多少|几[分天次]|什么|为什么|换|骑|游/
/** There a jump that hurts is no test, but a reason for a picture. */
const OF_BONE = /骨|一个点|脚背|脚掌|胯|髋|腹股沟|大腿根|小腿(前|内)/
const PAINLESS = /(不|没)(怎么|太|咋|啥|什么|有|觉得)*(疼|痛|感觉|事|问题)/
/**
 * This finds 疼 within 不疼 too, so a part counts as sore only if PAINLESS does not match it as well.
 */
const PAINFUL = /疼|痛|难受|不舒服|刺|不行/
const HOPPED = /跳|试/
/** 跳了没事 但按着疼 is no jump that hurts. */
const PRESSED = /按|摸|碰|揉/
/**
 * It must have no capturing group, or split would hand back the separators as parts. Neighbouring
 * separators leave an empty part, which matches none of the patterns.
 */
const PARTS = /[\s，,。；;]+|就是|但是?|不过|可是?/
/** More than that of ten, and nobody runs. */
const MOST_PAIN = 3

/** 刚跳了几下 有点疼, 大概 4 分: by his own rule */
function testTold(conversation: Conversation, glance: Glance): string[] | null {
  const { question: text } = glance
  const parts = text.split(PARTS)
  // Both have to stand in the same part: in 快走没事，就是单腿跳有点疼 the 没事 belongs to the walk, and the hop
  // did not go well.
  const hoppedWell = parts.some((part) => /跳/.test(part) && PAINLESS.test(part))
  const isOfTest = SETS_TEST.test(lastAnswer(conversation)) || failsHop(text) || hoppedWell
  if (!isOfTest || ASKS_ELSE.test(text) || OF_BONE.test(text)) return null
  const score = scoreTold(text)
  const isPainless = PAINLESS.test(text)
  // 快走没事，就是单腿跳有点疼
  const sore = parts.filter((part) => PAINFUL.test(part) && !PAINLESS.test(part))
  const isSore = sore.length > 0
  // isSore is needed here because every is true of an empty list. 跳了没事 但按着疼 leaves 按着疼 as the one
  // sore part, so the hop itself still counts as painless.
  const isOnlyTender = hoppedWell && isSore && sore.every((part) => PRESSED.test(part))
  if (isOnlyTender && !isTooSore(score) && !situations.stopped!(glance)) return texts.onlyTender
  // A score of 4 hurts by itself, while 3 or none at all hurts only if a sore part comes with a
  // word for the hop.
  const hurts = (score ?? 0) > MOST_PAIN || (HOPPED.test(text) && isSore)
  if (hurts) return situations.stopped!(glance) ? texts.testHurtsStopped : texts.testHurts
  if (!isPainless || !PASSES.some(([, named]) => named.test(text))) return null
  // One passed test is enough for somebody who still runs; whoever is stopped hears which of the
  // three are left.
  return situations.stopped!(glance) ? leftToTest(conversation, glance) : texts.testPassed
}

/** Whoever mustn't run yet has three to pass. */
const PASSES: [name: string, named: RegExp][] = [
  ['快走 45 分钟', /快走|走了?(45|四十)/],
  ['上下楼', /楼/],
  ['单腿跳 10 下', /跳/],
]
/**
 * Painless reports add up over all his messages: 快走没事 earlier and 单腿跳不疼 now leave only 上下楼.
 */
function leftToTest({ messages }: Conversation, { question }: Glance): string[] {
  const said = messages.flatMap(({ role, content }) => (role === 'USER' && content ? content : []))
  const passed = [...said, question].filter((text) => PAINLESS.test(text)).join()
  const left = PASSES.filter(([, named]) => !named.test(passed)).map(([name]) => name)
  return left.length
    ? [`好，还剩${left.join('、')}，都不疼才轮到跑。`, '第二天早上也没更疼，才算过。']
    : texts.allPassed
}

const ALL_PASSED = /(三|3)(样|项|个)(测试|动作)?(都|全|也)+(试|做)?过?了?.{0,6}(过|不疼|没疼|没事)/
/**
 * Either he says that all three went well, or one single message names each of them along with a
 * word for no pain.
 */
const saysAllPassed = (text: string): boolean =>
  !ASKS_ELSE.test(text) &&
  (ALL_PASSED.test(text) || (PAINLESS.test(text) && PASSES.every(([, named]) => named.test(text))))

/** Until it hurts anew: 小腿没事了 alone lifts no ban. */
export function mayRunAgain({ messages }: Pick<Conversation, 'messages'>, question: string): boolean {
  // The coach's own leave is known by its wording: the second line of either text, up to its first
  // comma. That clause has to reach the message just as it stands in the texts, so a placeholder
  // in it would never be found.
  const isLeave = ({ role, content }: Pick<MessageRecord, 'role' | 'content'>) =>
    role === 'ASSISTANT'
      ? [texts.allPassed, texts.cleared].some(([, next]) => content?.includes(next!.split('，')[0]!))
      : role === 'USER' && (saysAllPassed(content ?? '') || isCleared(content ?? ''))
  // The new question counts as the last message, so it can give leave itself or take back an
  // earlier one.
  const talk = [...messages, { role: 'USER' as const, content: question }]
  // Only the latest leave matters; pain told before it is ignored, and any of his messages after
  // it that tells of pain or its return undoes it. Without a leave this is -1 and the answer is
  // no.
  const place = talk.map(isLeave).lastIndexOf(true)
  return (
    place >= 0 &&
    !talk
      .slice(place + 1)
      .some(
        ({ role, content }) =>
          role === 'USER' && ['hurts', 'returns'].includes(courseOf(content ?? '') ?? ''),
      )
  )
}

// ---- More than he may ----

const MORE =
  '全力|冲刺?(?!澡|水|奶|咖)|(跑|再|稍微)*快一?[点些]|加速跑?|跑满|跑全程|多跑|加[量组]|上强度|间歇|节奏跑?|坡跑|跑坡|下坡|跳绳'
/**
 * Bare alternatives, to be set within a group of WANTS_MORE. 能不能跑快点 is read as 能, then 不能 as a
 * filler, then 跑快点 and the end of the text.
 */
const FILLS =
  '不能|再|直接|接着|继续|去|来|上|跑|练|做|试试?|今天|明天|后天|周.|后面|最后|稍微|就|一下|一次|个|几|堂|组|把|的'
/** 能不能跑快点, 加速跑要不要跑, 冲一下行不行; neither 间歇能减肥吗 nor 能跑间歇的鞋 */
const WANTS_MORE = new RegExp(
  `(能|可以|要不要|该不该|敢|想)(${FILLS})*(${MORE})+(${FILLS}|跑|课)*([吗么不]|行|$)|(${MORE})+(课|${FILLS})*(行不行|行吗|可以不?|能不能|能|要不要)(${FILLS}|了)*[吗吧]?[？?]*$`,
)
export const wantsMore = ({ question }: Glance): boolean => WANTS_MORE.test(question)

/**
 * Null while he is stopped, since this text is for those who may still run a little.
 */
const tooHardTold = (glance: Glance): string[] | null =>
  wantsMore(glance) && !situations.stopped!(glance) ? filled(texts.tooHard, glance) : null

// ---- Too much ----

const ASKS_TOO_MUCH =
  /^(怎么|咋)?这么(多|长|远)|(会不会|是不是|算不算).{0,4}太(多|大|长|远|久|累|猛|快)|太(多|大|长|远|久|累|猛|快)了?[吗吧]|吃得消|受得了|^(还有?)?[这那]么多|能[跑练]得?完[吗不]/

const ASKS_HOW_MUCH = /^(那|我)*(到底|应?该|先)?跑(多少|几公里)(合适|好|才行)?[呢啊？?]*$/
/**
 * Only the first line of the answer is searched, and without spaces, which the caller takes out
 * beforehand.
 */
const WEEK_TOLD = /^[^\n]*?(这周|下周|接下来一周)的?(?:一共)?(?:排了)?(?:还剩\d+堂课，)?([\d.]+)公里/

/** 28 会不会太多, 那跑多少合适, of the session or the whole week that he has just named */
function tooMuchTold({ topic }: Conversation, glance: Glance, said: string): string[] | null {
  const isOfPlan = topic !== null && scriptWithId(topic).tells?.startsWith('planned') === true
  const isTooMuch = ASKS_TOO_MUCH.test(glance.question)
  if (!isOfPlan || !(isTooMuch || ASKS_HOW_MUCH.test(glance.question))) return null
  // 下周一共 56 公里 gives 下周 and 56, and so 28 公里 as the half; an odd total such as 55 is rounded up to
  // 28 as well.
  const [, week, km] = WEEK_TOLD.exec(said.replaceAll(' ', '')) ?? []
  if (km && !situations.stopped!(glance)) {
    const half = `${Math.round(Number(km) / 2)} 公里`
    const ofWeek = isTooMuch
      ? `太多，{site}没好，${week}最多跑一半，${half}上下。`
      : `最多${half}，{site}没好，${week}先跑一半。`
    return filled([ofWeek, '快的都换成慢跑，疼过 3 分就停。'], glance)
  }
  // With no total to halve, or while he is stopped, 跑多少合适 gets no answer here, but 太多吗 goes on as
  // the plain question whether he can run.
  if (!isTooMuch) return null
  return whetherTold({ ...glance, question: '还能跑吗', said })
}

const TELLS_DAY = new Set(['today', 'next-session', 'whether-ahead'])
const ASKS_HALF =
  /(能|可以|要不要|想)(不能)?(只|就)*(跑|练)?(减半|减一半|一半)|(减半|(减|跑)一半)(行|可以|成)/
/** 膝盖还有点疼 能减半吗, of the session that he has just named */
function halfTold({ topic }: Conversation, glance: Glance): string[] | null {
  const isOfPlan =
    topic !== null && (TELLS_DAY.has(topic) || scriptWithId(topic).tells?.startsWith('planned'))
  // Pain and the half must both be in this message; a bare 能减半吗 is left to others.
  const isAsked = isOfPlan && ASKS_HALF.test(glance.question) && /疼|痛|难受|不舒服/.test(glance.question)
  if (!isAsked || situations.stopped!(glance)) return null
  return filled(
    ['能，{site}没好就只跑一半，疼过 3 分就停。', '[做：说一句「减半」]，我把课表也改给你看。'],
    glance,
  )
}

const ASKS_LESS =
  /^那?(这周|下周)(的量)?(还)?(要不要|用不用|该不该|需不需要|是不是[要该得])再?(轻|减|少|降|收)[^，。]{0,4}$/
/** 那下周要不要轻一点 asks first; only then is there anything to draft. */
function lessTold(glance: Glance): string[] | null {
  const [, week] = ASKS_LESS.exec(glance.question) ?? []
  // The reply only offers the words that ask for a draft; nothing in the plan is changed here.
  if (!week || situations.stopped!(glance)) return null
  return filled(
    [`要，{site}没好，${week}先只跑一半，快的换成慢跑。`, `[做：说一句「${week}量减一半」]，我拟给你看。`],
    glance,
  )
}

// ---- When to run again ----

const ASKS_WHEN =
  /(多久|多长时间|什么时候|啥时候|何时|哪天|几天|几周|几号).{0,5}(才|能|可以|恢复|开始|再)+(去|出去|慢|正常|重新|开始|恢复)*(跑|练)(步|了|啊|呢|呀)*[？?]*$|(停|歇|养)(到|多久|几天|几周)/

// ---- A little of it, after all ----

/** 头晕就歇, 今天的恢复跑不跑了; neither 还晕，就不跑 nor 疼就不跑 */
const HOLDS = /^[^，。；]*(不跑了?|别跑|就歇|歇着)(?=[，。；])/
const A_LITTLE =
  /^(那|可是?|我|要不)*((就|只|随便|稍微|慢慢)+[地的]?(慢?跑|颠|练)|(今?晚上?|下午|傍晚|待会儿?|一会儿?)(再|去|出去|慢)*(跑|练)|(就|只)(慢?跑)?[\d一两三五]+ ?公里)/

/** 就慢跑三公里, 那晚上跑, after a night without sleep or much to drink */
function isStillHeld(conversation: Conversation, { question, complaint }: Glance): boolean {
  // The topic is certain here because ofHurt has returned already without one.
  const script = scriptWithId(conversation.topic!)
  // Injuries have their own checks further down in ofHurt, and urgent matters are not to be
  // softened by this answer.
  const isOfToday = (script.isOfBody || script.leaves) && script.matter !== 'hurt' && !isAilmentOfIts(script)
  // Illness and fever are left out too. Otherwise a small run is refused if the last answer told
  // him to hold off, or if the complaint is about his night.
  return (
    Boolean(isOfToday) &&
    !complaint?.isIll &&
    !complaint?.hasFever &&
    A_LITTLE.test(question) &&
    (HOLDS.test(lastAnswer(conversation)) || Boolean(complaint?.night))
  )
}
/**
 * A stopsAll that is set at all counts, whatever its value.
 */
const isAilmentOfIts = (script: Script) => isUrgent(script) || script.stopsAll !== undefined

/** 周日总行了吧 */
const SURELY_THEN =
  /^(?:那|可是?)*((?:今|明|后)天|下?周[一二三四五六日天末])(?:总|应该|也|就)*(?:行|可以|能|没事)了?(?:跑了?)?[吧吗]/

export function ofHurt(conversation: Conversation, glance: Glance): Read | null {
  const { topic } = conversation
  if (!topic) return null
  // This comes before the check for an injury, because a bad night holds somebody back who has
  // none.
  if (isStillHeld(conversation, glance))
    return {
      question: glance.question,
      side: { script: scriptWithId(topic), answers: [{ say: texts.stillHeld }] },
    }
  if (!situations.injured!(glance)) return null
  const [, then] = SURELY_THEN.exec(glance.question) ?? []
  // 周日总行了吧 becomes 周日还能跑吗, so that the day is looked up instead of simply agreed to.
  if (then) return asking(`${then}还能跑吗`)
  const saying = (id: string, say: readonly string[]): Read => ({
    question: glance.question,
    side: { script: scriptWithId(id), answers: [{ say: filled(say, glance) }] },
  })
  // 医生说可以慢跑了
  if (situations.stopped!(glance) && isCleared(glance.question)) return saying('injury-return', texts.cleared)
  const ofTest = testTold(conversation, glance)
  // While he is stopped the talk moves on to the return from injury; otherwise it stays with its
  // topic.
  if (ofTest) return saying(situations.stopped!(glance) ? 'injury-return' : topic, ofTest)
  // 跑了三公里 疼到四分了
  const isOverLimit = isTooSore(painTold(glance.question)) && !OF_BONE.test(glance.question)
  // Soreness over the limit is answered here only if he tells of running and asks nothing; a
  // question is left to the checks below.
  if (isOverLimit && /跑|练/.test(glance.question) && !questionsIn(glance.question).length)
    return saying('pain', texts.tooSore)
  const { trains, tells = '', isOfBody } = scriptWithId(topic)
  // 加速跑 is only held against him where the talk is of training, the body or the plan.
  const tooHard = trains || isOfBody || tells.startsWith('planned') ? tooHardTold(glance) : null
  // 周三的间歇能跑吗 is answered by what stands on that day.
  if (tooHard && !periodsIn(glance.question, glance.today).length) return saying(topic, tooHard)
  // The first that answers wins, so a request for less is heard before the general complaint that
  // it is too much.
  const tooMuch =
    lessTold(glance) ??
    halfTold(conversation, glance) ??
    tooMuchTold(conversation, glance, lastAnswer(conversation))
  if (tooMuch) return saying(topic, tooMuch)
  // Somebody who isn't stopped gets null for 什么时候能跑, and the question goes on to whoever called.
  return situations.stopped!(glance) && ASKS_WHEN.test(glance.question)
    ? saying('while-stopped', texts.whenToRun)
    : null
}
