import { shiftDateKey } from '../../src/lib/time.ts'
import type { ParsedQuestion, WishAction } from '../figures/parsed-question.ts'
import type { Period } from '../figures/periods.ts'
import { isAboutOthers, isForOthers } from './parsing/whose.ts'
import {
  asksAnotherFigure,
  asksFigure,
  fillFromPrevious,
  isAboutPlan,
  isFragment,
  readQuestion,
  withoutPlanPageFrame,
  type Asker,
} from './parsing/read.ts'
import { withoutSupposed } from './parsing/reported.ts'
import { asksForChange, forbidsChange, isClearRequest, reviseWish, wishIn } from './parsing/wish.ts'
import type { Conversation } from './conversation.ts'
import { findFollowUp, mostSimilarScript } from './texts/choose.ts'
import { dangerIn } from './texts/dangers.ts'
import { scriptForExactText, scriptWithId, type FollowUp, type Script } from './texts/scripts.ts'

/**
 * Finds out what a message means. Dangers, questions whose exact text is known and follow-up questions come first, then
 * similar wording.
 */

export interface Meaning {
  parsed: ParsedQuestion
  script: Script
  /** A follow-up question whose answer is given instead of the script's */
  more?: FollowUp | null
  /** The message varies the previous question: 那半马呢, 哪次最累 */
  goesOn?: boolean
  /** The message asks for other changes, too. */
  hasMore?: boolean
  /** Somebody else's danger or dizziness */
  danger?: NonNullable<PreviousQuestion>['danger']
}

export type PreviousQuestion = Conversation['before']

/** Changes that runners may want because they are hurt or ill */
const SPARES: readonly WishAction[] = ['free', 'ease', 'less', 'move', 'keep', 'race', 'replace']

/** The script for what the coach can't answer */
export const FALLBACK_SCRIPT_ID = 'cannot-here'

const isHurt = ({ course }: ParsedQuestion) => course === 'hurts' || course === 'returns'

/** Changes that the coach makes to the runner's own sessions, but not to a team's */
const OF_ONE: readonly WishAction[] = ['free', 'move', 'less', 'more', 'replace', 'time', 'ease']

const LATE_DAYS = 14

/**
 * Checks whether the script that was found by the wording really fits. Another one answers if, for example, the question
 * is about an earlier time or a team, or asks for no change.
 */
function settled(parsed: ParsedQuestion, script: Script, { today }: Asker): Meaning {
  if (script.tells === 'records' && isAboutPlan(parsed, today))
    return { parsed, script: scriptWithId('planned') }
  // A script about the last weeks doesn't answer questions about an earlier time.
  const { past } = parsed
  if (script.ofLate && past.length && past.every(({ to }) => to < shiftDateKey(today, -LATE_DAYS)))
    return {
      parsed: { ...parsed, turn: 'sum', kind: null, measure: null },
      script: scriptWithId('own-figures'),
    }
  if (!script.does) return { parsed, script }
  // A plan based on the runner's own weeks suits nobody else, least of all a child.
  if (isForOthers(parsed.text)) return { parsed, script: scriptWithId(FALLBACK_SCRIPT_ID) }
  // 春季马拉松改到 5 月 9 号 changes a race, not a session of the plan.
  if (parsed.kind === 'race' && script.does.some((does) => does === 'move' || does === 'free'))
    return settled(parsed, scriptWithId('race-change'), { today })
  if (parsed.isOfTeam && script.does.some((does) => OF_ONE.includes(does)))
    return { parsed, script: scriptWithId('team-change') }
  const isSure = isClearRequest(parsed.text)
  // 春马是不是取消了 is answered, but removes no race.
  if (script.does.includes('race') && !isSure) return { parsed, script }
  // 听说, 要不要 and 别删 ask for no change, so none is drafted.
  if (
    !asksForChange(parsed.text) ||
    (!isSure && script.does.some((does) => does === 'goal' || does === 'enter'))
  )
    return { parsed, script: scriptWithId(forbidsChange(parsed.text) ? 'drop-draft' : FALLBACK_SCRIPT_ID) }
  return { parsed: { ...parsed, wish: wishIn(parsed.text, today, script.does) }, script }
}

/** 那半马呢, 还是周六吧: the same question or change, with another detail */
function followUpTo(before: NonNullable<PreviousQuestion>, named: ParsedQuestion, { today }: Asker): Meaning {
  const script = scriptWithId(before.script)
  const { wish } = before.parsed
  if (wish) return { parsed: reviseWish({ ...before.parsed, wish }, named, today), script }
  // 那明天呢 after 今天练什么: a written answer only fits the day that was asked about.
  const isAhead = named.ahead.some(({ from }) => from > today)
  const other = !script.tells && !script.ofRun && isAhead ? scriptWithId('planned') : script
  return { parsed: fillFromPrevious(before.parsed, named), script: other, goesOn: true }
}

/** 比 11 月多还是少, 哪次最累: another figure from the same records or the same plan */
function anotherFigure(before: NonNullable<PreviousQuestion>, named: ParsedQuestion): Meaning | null {
  const script = scriptWithId(before.script)
  if (!script.tells || !asksAnotherFigure(named)) return null
  // 哪年多 compares years, so the year that was named before doesn't count.
  const [first] = before.parsed.past.filter(({ of }) => named.turn !== 'top' || of !== named.unit)
  const past = [...(first ? [first] : []), ...named.past]
  const measure = named.measure ?? (named.turn === 'sum' ? before.parsed.measure : null)
  return { parsed: { ...fillFromPrevious(before.parsed, named), past, measure }, script, goesOn: true }
}

/** Questions that the previous answer may have answered already: 哪天跑的, 配速多少 */
const STANDS_IN: readonly [asked: RegExp, stands: RegExp][] = [
  [/^(那|是|在)*(哪[天年]|几号|什么时候)跑?的/, /\d+ 月 \d+ 日|[昨前今]天|周[一二三四五六日]/],
  [/^那?(平均)?心率(是|有)?多少/, /心率 \d/],
  [/^那?(平均)?配速(是|有)?多少/, /\/公里/],
]

function saidAlready({ said }: NonNullable<PreviousQuestion>, { text }: ParsedQuestion): FollowUp | null {
  const [, stands] = STANDS_IN.find(([asked]) => asked.test(text)) ?? []
  const sentence = stands && said.split(/(?<=。)|\n/).find((one) => stands.test(one) && !one.includes('|'))
  return sentence ? { asked: [], say: [sentence] } : null
}

/** Longer messages aren't follow-up questions. */
const LONGEST_NEXT = 14

/** 他的腿好了吗 is about the person from the previous question. */
const OF_THEM = /^(那)?(他|她)(?!们)/

function namedFor(said: string, asker: Asker, before: PreviousQuestion): string {
  const [mate] = before?.parsed.mates ?? []
  const known = mate !== undefined && asker.known?.find(({ id }) => id === mate)
  return known ? said.replace(OF_THEM, `$1${known.names[0]}`) : said
}

/** A question that resembles no example may still forbid a change, or ask for a figure that can be calculated. */
function computedFor(named: ParsedQuestion): Script | null {
  if (forbidsChange(named.text)) return scriptWithId('drop-draft')
  if (!asksFigure(named)) return null
  return scriptWithId(named.mates.length ? 'mate-records' : named.isOfTeam ? 'team-ranking' : 'own-figures')
}

/** In 最近太累了，这周轻松点, 最近 isn't when something should change. */
const isLately = ({ from, to, of }: Period, { today }: Asker) => of === 'days' && from < today && to === today

/** 周一的课删了，周三改成 3 公里: only the first of several changes is drafted. */
function firstWish(question: string, asker: Asker): Meaning | null {
  const parts = question
    .split(/[，,；;。\s]+/)
    .map((part) => readQuestion(part, asker))
    .filter(({ ahead }) => ahead.some((period) => !isLately(period, asker)))
  const wishes = parts.flatMap((part) => mostSimilarScript(part) ?? [])
  if (parts.length < 2 || wishes.length < parts.length || !wishes.every(({ does }) => does)) return null
  return { ...settled(parts[0]!, wishes[0]!, asker), hasMore: true }
}

/** If a message resembles no example, the coach still recognises pain, recovery and drinking. */
function fallbackFor({ text, own, course }: ParsedQuestion): string {
  if (course === 'better' || course === 'healed') return 'doctor-cleared'
  if (/喝[大醉]/.test(text)) return 'dinner-drinks'
  return own && course === 'hurts' ? 'for-today' : FALLBACK_SCRIPT_ID
}

/** Advice for somebody else leads this runner nowhere. 老公说膝盖疼很正常 may be about the runner. */
const adviceForOthers = (script: Script, { text }: ParsedQuestion): Script =>
  text.includes('说') ? script : { ...script, leadsOut: false }

/** 烧退了 resembles 发烧了, and 医生让我少喝奶茶 resembles 医生说可以跑了. */
function likeInFact(like: Script | null, { text, course }: ParsedQuestion): Script | null {
  if (like?.id === 'ill' && (course === 'better' || course === 'healed'))
    return scriptWithId('doctor-cleared')
  return like?.id === 'doctor-cleared' && !/好|没|能|可以|正常|恢复/.test(text) ? null : like
}

function meaningAlone(said: string, asker: Asker, before: PreviousQuestion): Meaning {
  const question = namedFor(withoutPlanPageFrame(said), asker, before)
  const named = readQuestion(question, asker)
  const danger = dangerIn(question)
  if (danger) return { parsed: named, script: danger }
  const isNext = named.text.length <= LONGEST_NEXT
  const talkedOf = before && isNext ? scriptWithId(before.script) : null
  const more = talkedOf && (findFollowUp(talkedOf, named) ?? saidAlready(before!, named))
  const byHeart = scriptForExactText(question)
  // 已经好了, right after a danger: the follow-up answer about that danger comes first.
  if (byHeart && !(more && talkedOf?.hears)) return settled(named, byHeart, asker)
  if (more) return { parsed: before!.parsed, script: talkedOf!, more }
  if (talkedOf && isFragment(named)) {
    // 下周长距离多少 after a change only asks.
    if (talkedOf.does && /多少|几公里/.test(named.text))
      return { parsed: named, script: scriptWithId('planned') }
    return followUpTo(before!, named, asker)
  }
  const like = likeInFact(mostSimilarScript(named), named)
  // 喝多少水 asks for no figure of a run, 配速多少 does.
  const isFigure = !like || like.tells || (named.measure && named.measure !== 'time')
  const goesOn = before && isNext && isFigure ? anotherFigure(before, named) : null
  if (goesOn) return goesOn
  const chosen = like ?? computedFor(named)
  const comesSecond = !chosen?.does?.some((does) => SPARES.includes(does))
  if (named.isIll && comesSecond) return { parsed: named, script: scriptWithId('ill') }
  if (named.site && named.course && comesSecond && !named.mates.length) {
    const script = scriptWithId('pain')
    if (!isHurt(named) || !isAboutOthers(named)) return { parsed: named, script }
    // 我妈膝盖疼: the runner's injuries say nothing about hers, so the advice is general.
    const more = findFollowUp(script, { ...named, shape: '要看医生吗' })
    return { parsed: named, script: adviceForOthers(script, named), more }
  }
  if (chosen?.does) return firstWish(question, asker) ?? settled(named, chosen, asker)
  if (chosen) return settled(named, chosen, asker)
  return { parsed: named, script: scriptWithId(question === said ? fallbackFor(named) : 'ask-change') }
}

// ---- Somebody else in danger ----

/** No danger, but the dizzy person shouldn't run any more that day, even if they feel well again. */
const DIZZY = { script: 'headache', words: /头晕|发晕|有点晕|晕(了|乎)/ }

/** After somebody else's danger, 他吐了, 吐了 and 还要做什么 are about that person, 感冒了能跑吗 is about the runner. */
function isStillOfThem({ parsed, script }: Meaning, danger: string) {
  if (isAboutOthers(parsed)) return script.isOfBody || script.leadsOut
  if (script.hears || /我|跑|感冒/.test(parsed.text)) return false
  if (danger === DIZZY.script) return script.id === 'doctor-cleared'
  return script.id === FALLBACK_SCRIPT_ID || script.stops || parsed.isIll
}

/** Somebody else's danger is remembered for the rest of the day. */
export function meaningOf(said: string, asker: Asker, before: PreviousQuestion): Meaning {
  const meant = meaningAlone(said, asker, before)
  const { parsed, script, more } = meant
  const { today: day } = asker
  const known = before?.danger?.day === day ? before.danger : null
  const isDizzy = !known && DIZZY.words.test(withoutSupposed(parsed.text))
  const reported = isAboutOthers(parsed) && (script.hears ? script.id : isDizzy && DIZZY.script)
  const danger = reported ? { script: reported, day } : known
  if (!danger || more || !isStillOfThem(meant, danger.script)) return { ...meant, danger }
  // The message may be about the runner after all, so it keeps the `stops` of its own script.
  const advice = adviceForOthers(scriptWithId(danger.script), parsed)
  return { parsed, script: { ...advice, stops: script.stops }, danger }
}
