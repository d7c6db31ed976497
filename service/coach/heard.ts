import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import { type Answering } from './answering.ts'
import { replyTo, type Reply } from './answers.ts'
import { isSure, questionsIn, scriptFor, scriptsMeant } from './choosing.ts'
import { type Glance } from '../figures/glance.ts'
import { isOnlyPart } from './reading/figure-follow-up.ts'
import { figureSaid } from './reading/one-figure.ts'
import { periodsIn } from '../figures/periods.ts'
import { isOnlyParts } from './reading/next-said.ts'
import { partSaid } from './reading/part-said.ts'
import { isOfAnother, type Repair } from './reading/repair.ts'
import { scriptWithId } from './scripts.ts'
import { namesChange, type Read, asking, othersLike } from './going-on.ts'

/** How a message was heard, and what else it may mean where that was said already, or refused */

export interface Plan extends Answering {
  question: string
  told?: readonly FormAnswerEntry[]
  mayRead: boolean
}

export interface Heard extends Read {
  glance: Glance
  plan: Plan
  reply: Reply
}

/** What is less likely is like nothing that he knows: 戴个围脖行不行 is no question of running without a watch. */
const GUESSED = 0.13

/** 那喝什么, after advice on drinks, asks for nothing on the calendar. */
const NAMES_SESSION = /[跑练课歇骑游走]|力量|间歇|强度|长距离/
const isGuessOfPlan = ({ question, plan, glance }: Heard) =>
  plan.script.tells?.startsWith('planned') === true &&
  !NAMES_SESSION.test(question) &&
  !periodsIn(question, glance.today, 'future').length

/** 红牛呢 after another drink of its kind */
const ANOTHER = /^(那么?)?\p{Script=Han}{1,6}(呢|也不?[行能]吗|也是吗|[行可]以?吗)[？?]*$/u

/** 带上哪天、哪一堂 answers nothing. */
const isAnAnswer = (said: string) => !said.startsWith(scriptWithId('not-caught').answers[0]!.say[0]!)

/** 行不, 可以吗 may ask for what stands before it. */
const WHETHER = /([吗么呢？?]|[行能可]不[行能]?|行|可以)+$/
/** 早上空腹跑行吗, after a plan, asks something and wants nothing drafted; 换周六行不 does. */
export function draftsUnasked({ reply, plan, glance }: Heard, asked: string): boolean {
  const alone = scriptFor(asked)
  return (
    reply.card !== null &&
    plan.script.does !== undefined &&
    !alone.does &&
    questionsIn(asked).length > 0 &&
    isSure(asked, alone) &&
    !isOnlyParts(asked.replace(WHETHER, ''), glance.today)
  )
}

/** Nobody gets the same words to another question: one figure of them, else what the question means by itself. */
export function otherwise(
  heard: Heard,
  said: readonly string[],
  isSaidAgain: (heard: Heard) => boolean,
  hear: (read: Read) => Heard,
  asked: string,
): Heard {
  const isLost = said.length > 0 && heard.plan.script.id === 'fallback'
  if (!isLost && !isSaidAgain(heard)) return heard
  const other = hear(asking(asked))
  // 都躺三天了 wishes for no change.
  const { script: found } = other.plan
  const isUnderstood =
    !isSaidAgain(other) &&
    found.id !== 'fallback' &&
    (heard.plan.script.tells !== undefined || !isGuessOfPlan(other)) &&
    (!found.does || namesChange(other.question)) &&
    (scriptsMeant(other.question)[0]?.likelihood ?? 0) > GUESSED
  const oneFigure =
    (isLost ? null : figureSaid(heard.reply.text, other.question)) ??
    partSaid(said.filter(isAnAnswer), other.question)
  // 一共多少公里 after how often leaves the matter as it is.
  const goesOn = isOnlyPart(other.question, other.glance.today)
  // 还是不行 once more: what he said to do after that
  const [, ...then] = heard.side ? heard.reply.text.split('\n\n') : []
  if (then.length && !oneFigure && !isSure(other.question, found))
    return { ...heard, reply: { ...heard.reply, text: then.at(-1)!, passages: [] } }
  if (isUnderstood && (!oneFigure || (!goesOn && isSure(other.question, other.plan.script)))) return other
  if (oneFigure) return { ...heard, reply: { ...heard.reply, text: oneFigure, passages: [] } }
  const others = [...(heard.others ?? []), ...othersLike(heard.question, heard.plan.script)]
  const next = others.map(hear).find((one) => !isSaidAgain(one))
  if (next) return next
  const { script: same, answers } = other.plan
  const isSameThing = same === heard.plan.script && !answers && ANOTHER.test(other.question)
  if (isSameThing && isSure(other.question, same)) {
    const [first] = other.reply.text.split('\n')
    return { ...other, reply: { ...other.reply, text: `一样，${first}`, passages: [] } }
  }
  if (isLost) return heard
  // 他说他年轻没事, after 他非要跟快的那组: what was said holds for that, too; so does it where somebody asks once more.
  if (heard.side || (same === heard.plan.script && isSure(other.question, same))) {
    const [first] = heard.reply.text.split('\n')
    return { ...heard, reply: { ...heard.reply, text: `还是那句：${first}`, passages: [] } }
  }
  const script = scriptWithId('not-caught')
  return {
    ...heard,
    reply: { ...replyTo({ glance: heard.glance, script, mayRead: false }), card: null },
  }
}

const SAYS_NOTHING = new Set(['fallback', 'not-caught', 'not-answered', 'complaint'])

/** A part put into another question may make one that nobody asks. */
const LIKELY = 0.2

/** Of what may be meant the first that is understood, and answered otherwise than what was just refused */
export function firstOther(
  repair: Repair,
  readings: readonly (() => Read | null)[],
  hear: (read: Read) => Heard,
  refused: string,
): Heard | null {
  for (const reading of readings) {
    const read = reading()
    const heard = read && hear(read)
    if (!heard || SAYS_NOTHING.has(heard.plan.script.id)) continue
    const isGuess = !read.side && (scriptsMeant(read.question)[0]?.likelihood ?? 0) < LIKELY
    if (isGuess) continue
    const [first] = heard.reply.text.split('\n')
    if (!refused.includes(first!)) return heard
    // 内侧 after all that may ail a knee: what was said of that
    const part = isOfAnother(repair.put) ? `一样，${first}` : partSaid([refused], repair.put)
    if (part && !refused.startsWith(part))
      return { ...heard, reply: { ...heard.reply, text: part, passages: [] } }
  }
  return null
}
