import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import { bodySituations, injuryFigures, openInjuries } from '../figures/body.ts'
import { once, runsOfDays, type Glance } from '../figures/glance.ts'
import { ahead, inWords, isHard } from '../figures/plan.ts'
import { dayText, spaced } from '../figures/words.ts'
import texts from './data/own-day.json'
import { hurtsElsewhere } from './injury-cards.ts'
import { courseOf, isTooSore, NAMED, painTold, placeNamed } from './reading/body.ts'
import { daysMeant, sessionsMeant } from './which-session.ts'

/** What becomes of the runner's own day, wherever an answer tells somebody to run or to leave it */

/**
 * How much running that of which an answer speaks leaves; `today` is over by the next day, as a hangover is, and so is
 * `rest`, which leaves nothing until then.
 */
export type Leaves = 'nothing' | 'easy' | 'half' | 'all' | 'indoors' | 'today' | 'rest'

const DAY = '今天|今晚|今早|明天|明早|明晚|后天|周末|周[一二三四五六日天末]'
const WHAT = '\\d+公里|课|间歇|长距离|长跑|强度|训练|力量|节奏跑|跑步'
/** 还跑不跑, 今天的课怎么办, 明天呢, 算了吧; neither 跑多久 nor 能跑的鞋 */
const ASKS_TO_GO = new RegExp(
  [
    String.raw`[跑练]步?(行|可以|成)[吗不么]|(?<verb>[跑练上去做])不\k<verb>|(^|[\s，。])还?[跑练上去做][吗不么]`,
    String.raw`(?<![才不只])(还|能|可以|要不要|该不该|用不用|要|敢)(不能|不要|按计划|照(计划|原来|着)|再|接着|继续|照常|出去|去|慢慢?|上|${DAY}|${WHAT})*[跑练上去做](步|课|全程|满|完|强度|间歇|速度|节奏|长距离|长跑|力量|长的|快的|\d+公里|一会儿?|一下|试试|跑)*([吗么不嘛呢]|行|$|[\s，。？?])`,
    String.raw`(${WHAT}|${DAY})(的?课|[那这]一?[堂节次]课?)?(呢|(有|会)?影响[吗不]|(该|要)?怎么(办|弄|整)|还(行|成)吗|(要|能)?取消)`,
    String.raw`(${DAY})还?[跑练][吗么]`,
    // 嗓子疼 明天有间歇
    String.raw`[\s，。](${DAY})(还|可是|得)?有(一?[堂节次])?(${WHAT})$`,
    String.raw`(^那?|[\s，。])(${DAY})的?(${WHAT})$|(${DAY})(要不要|用不用|该不该|需不需要)(歇|休息|停)`,
    '(按计划|照(计划|常|原来|旧)的?)[来走练跑]?[吗不么]|照[跑上练][吗不么吧?？]|算了(吧|吗|行)|歇(着|了|一天)(吧|行吗|算了)|不(跑|去|练)了?(行吗|吧|行不行|可以吗)',
  ].join('|'),
)
const ASKS_ELSE =
  /怎么[跑练穿吃]|多久|多少|几点|几[天周个公]|为什么|(?<!没有?)什么(?!事)|哪|穿|[补挪改调]|换(?!.{0,5}鞋)|(完|长距离|长跑|间歇|强度课?|力量).{0,3}(第二天|之后|以后)/
/** 睡了四个小时 今天练啥 */
const ASKS_WHAT_THEN = /(今天|今晚|明天|明早)(还|该|能|要|应该)*[跑练]点?(啥|什么)/
export const asksToGo = ({ question }: Pick<Glance, 'question'>): boolean =>
  ASKS_WHAT_THEN.test(question) || (ASKS_TO_GO.test(question) && !ASKS_ELSE.test(question))

/** 今天能跑吗, 就跑三公里; 跑步戴耳机行不行 asks for no leave. */
const OF_NOW =
  /[今明昨后]|周[一二三四五六日天末]|现在|这几天|待会|就|一下|一会|试|想|[两三五\d]公里|比赛|跑团|队里|团[课练跑]|还[能可跑练去]/
export const isOfNow = ({ question }: Pick<Glance, 'question'>): boolean => OF_NOW.test(question)

const LONG_KM = 16

interface OwnDay {
  day: DateKey
  /** Null where nothing is planned */
  session: PlannedSession | null
}

/** 最近 and 这几天 name no day. */
const NAMES_DAY = new RegExp(String.raw`${DAY}|\d[月号日-]`)

/** 能慢跑吗 is of no session. */
const NAMES_KIND = /间歇|长|强度|节奏|坡|\d/

/** 今天的力量不做了 跑步还跑 is of that day, and not of what is left out. */
const GIVEN_UP = /不[做练跑上去]了/

/** 今天没啥感觉 明天长距离照常吗: of what is asked, else of the last day that is named */
function askedPart(glance: Glance): Glance {
  const parts = glance.question
    .split(/[\s，,。；;！!？?]+/)
    .map((question): Glance => ({ ...glance, question }))
  const last = (told: RegExp) => parts.filter(({ question }) => told.test(question)).at(-1)
  const asked = last(ASKS_TO_GO)
  const isWhole = (part: Glance) =>
    NAMES_DAY.test(part.question) || (NAMES_KIND.test(part.question) && sessionsMeant(part).length > 0)
  if (asked && isWhole(asked)) return asked
  const dated = last(NAMES_DAY)
  const [day] = (dated && GIVEN_UP.test(dated.question) && NAMES_DAY.exec(dated.question)) || []
  return asked && asked !== dated && day ? { ...glance, question: `${day}还跑吗` } : (dated ?? glance)
}

/** 昨晚只睡了四个小时 课还上吗 is of today. */
const AFTER_NIGHT = /^[^今明后周]*昨[晚夜][^今明后周]*$/

/** The day that is asked of, with what stands on it; null where none is */
const dayAsked = once((whole): OwnDay | null => {
  const glance = askedPart(whole)
  const { question, today } = glance
  const isToday =
    (/今[天晚早]|现在|待会|一会儿?[去跑]|算了吧/.test(question) || AFTER_NIGHT.test(whole.question)) &&
    !/[明后][天早晚]/.test(question)
  // 这周长距离照跑吗 is of no other run of that week.
  const isOfLong = /长距离|长跑/.test(question) && !NAMES_DAY.test(question)
  const long = isOfLong && ahead(glance).find(({ session }) => session.km >= LONG_KM)
  const named = long || sessionsMeant(glance).find(({ day }) => !isToday || day === today)
  if (named) return named
  const day = isToday ? today : NAMES_DAY.test(question) ? daysMeant(glance)[0] : undefined
  if (!day) return null
  return { day, session: ahead(glance).find((due) => due.day === day)?.session ?? null }
})

const filled = (text: string, words: Record<string, string | number | undefined>): string =>
  spaced(text.replaceAll(/\{(\w+)\}/g, (_, name: string) => String(words[name] ?? '')))

const siteOf = (glance: Glance) => injuryFigures(glance).site ?? ''

function wordsFor(
  leaves: Exclude<Leaves, 'today' | 'rest'>,
  session: PlannedSession,
  isHurt: boolean,
): string {
  if (!session.isRun) return leaves === 'nothing' || leaves === 'easy' ? texts.strengthOff : texts.strength
  if (leaves !== 'half' && !(isHurt && leaves === 'all')) return texts[leaves]
  const isOnlyHurt = leaves === 'all'
  if (isHard(session)) return isOnlyHurt ? texts.easyHurt : texts.easy
  if (session.km >= LONG_KM || isHurt) return isOnlyHurt ? texts.halfHurt : texts.half
  return texts.slow
}

/** 有氧跑 + 6 × 100 米: what is fast at its end isn't for whoever is sore. */
const STRIDES = / \+ (\d+ × 1\d\d 米)$/

/** 来例假能跑间歇吗, of no day: what else keeps nobody from it, a sore knee does. */
export function hardWhileHurt(glance: Glance, given: Leaves): string | null {
  const isAsked = given !== 'nothing' && asksToGo(glance) && NAMED.asksHard.test(glance.question)
  return isAsked && openInjuries(glance).length > 0 ? filled(texts.notHard, { site: siteOf(glance) }) : null
}

/** A cold or a short night may be over by then, a sore knee isn't. */
const isSoon = (day: DateKey, { today }: Glance) => day <= shiftDateKey(today, 1)

/** Null where no day is asked of, or nobody plans the runner's days */
export function verdictOn(glance: Glance, given: Leaves): string | null {
  const asked = asksToGo(glance) ? dayAsked(glance) : null
  if (!asked || !ahead(glance).length) return null
  const { day, session } = asked
  const { today } = glance
  const isOver = (given === 'today' || given === 'rest') && day > today
  const isFeverish = glance.complaint?.hasFever === true
  const score = painTold(glance.question) ?? glance.complaint?.score
  // A sore wrist needs no hop.
  const isNew =
    courseOf(glance.question) === 'hurts' && hurtsElsewhere(glance) && !NAMED.atArm.test(glance.question)
  const isHurt = openInjuries(glance).length > 0 || Boolean(glance.complaint?.site) || isNew
  // By then a cold or a drink is over, and only the sore knee is left.
  const isOnlyHurt = isOver || (given === 'easy' && isHurt && !isSoon(day, glance))
  const now = given === 'today' ? 'easy' : given === 'rest' ? 'nothing' : given
  const left = isOnlyHurt ? 'all' : now
  const isSpent = Boolean(glance.complaint?.night) && day === today
  const isWorse = NAMED.doublesUp.test(glance.question) || (isHurt && NAMED.worsens.test(glance.question))
  const leaves =
    (isWorse && isSoon(day, glance)) ||
    isFeverish ||
    isSpent ||
    isTooSore(score) ||
    glance.complaint?.failsHop
      ? 'nothing'
      : left
  const isFar =
    !isSoon(day, glance) && !(isHurt && (leaves === 'half' || (leaves === 'all' && session?.isRun)))
  if (isFar && (!session?.isRun || leaves === 'all')) return null
  const site = (isNew && placeNamed(glance.question)) || siteOf(glance) || (glance.complaint?.site ?? '')
  const words = { day: dayText(day, today), site }
  if (!session) {
    if (day === today && runsOfDays(glance, 1).length) return texts.done
    const next = ahead(glance).find((due) => due.day === shiftDateKey(today, 1))?.session
    const isMuch = next && leaves !== 'all' && (isHard(next) || next.km >= LONG_KM)
    const before = isHurt && leaves === 'half' ? texts.freeBeforeHurt : texts.freeBefore
    return day === today && isMuch
      ? filled(before, { ...words, next: inWords(next) })
      : filled(texts.free, words)
  }
  if (session.isRace) return null
  if (isFar)
    return filled(isFeverish ? texts.afterFever : isHurt ? texts.laterHurt : texts.later, {
      ...words,
      session: inWords(session),
    })
  const half = Math.round(session.km / 2)
  const isSore = isHurt && session.isRun && leaves !== 'nothing'
  const [, strides] = (isSore && STRIDES.exec(session.name)) || []
  const verdict =
    wordsFor(leaves, session, isHurt) +
    (strides ? texts.noStrides : '') +
    (isSore ? texts.sore : '') +
    (isOver && session.isRun ? texts.unlessStill : '')
  const whole = inWords(session)
  return filled(verdict, { ...words, session: strides ? whole.replace(STRIDES, '') : whole, strides, half })
}

/** What holds of tomorrow for whoever left today out */
export function tomorrowFigures(glance: Glance): Record<string, string | undefined> {
  if (bodySituations.stopped(glance)) return { run: stopInWords(glance) }
  const verdict = verdictOn({ ...glance, question: '明天还跑吗' }, 'all')
  return { run: verdict?.replace('能跑，不过', '') }
}

/** Of whoever mustn't run at all */
export const stopInWords = (glance: Glance): string => filled(texts.stopped, { site: siteOf(glance) })
