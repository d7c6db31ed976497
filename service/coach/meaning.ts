import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { MOST_DAYS_LESS } from '../figures/body.ts'
import type { ParsedQuestion, WishAction } from '../figures/parsed-question.ts'
import type { Period } from '../figures/periods.ts'
import type { Complaint } from '../figures/glance.ts'
import { isForOthers, isIll, isOfOthers, painScoreOf, placeNamed } from './parsing/body.ts'
import {
  asksFigure,
  goesOnAsking,
  goneOn,
  isAhead,
  onlyNames,
  readQuestion,
  unwrapped,
  type Reader,
} from './parsing/read.ts'
import { isSurelyWanted, isWanted, leavesAll, wishGoneOn, wishIn } from './parsing/wish.ts'
import type { Conversation } from './conversation.ts'
import { choose, moreOf } from './texts/choose.ts'
import { dangerIn, isCleared, isDenied, withoutSupposed } from './texts/dangers.ts'
import { knownByHeart, scriptWithId, type More, type Script } from './texts/scripts.ts'

/** What a message means: a danger, a question known by heart, what goes on from the one before, else what is like it */

export interface Meant {
  parsed: ParsedQuestion
  script: Script
  /** What was asked next of an answer, in a few words */
  more?: More | null
  /** It asks the same of something else. */
  goesOn?: boolean
  /** Something else is wanted in the same breath. */
  hasMore?: boolean
  /** That somebody else is in */
  danger?: NonNullable<Before>['danger']
}

export type Before = Conversation['before']

/** Of the plan these may be wanted because something hurts. */
const SPARES: readonly WishAction[] = ['free', 'ease', 'less', 'move', 'keep', 'race', 'replace']

/** Where nothing is like a question */
export const CANNOT = 'cannot-here'

const isHurt = ({ course }: ParsedQuestion) => course === 'hurts' || course === 'returns'

/** What a team has planned together nobody changes in his own plan. */
const OF_ONE: readonly WishAction[] = ['free', 'move', 'less', 'more', 'replace', 'time', 'ease']

const LATE_DAYS = 14

/** As far as the record says more than what it is like: the time, the team, whether it is wanted at all */
function settled(parsed: ParsedQuestion, script: Script, { today }: Reader): Meant {
  if (script.tells === 'records' && isAhead(parsed, today)) return { parsed, script: scriptWithId('planned') }
  // 9 月 1 日至 30 日: what holds for the last weeks says nothing of those.
  const { past } = parsed
  if (script.ofLate && past.length && past.every(({ to }) => to < shiftDateKey(today, -LATE_DAYS)))
    return {
      parsed: { ...parsed, turn: 'sum', kind: null, measure: null },
      script: scriptWithId('own-figures'),
    }
  if (!script.does) return { parsed, script }
  // What is reckoned from his own weeks fits nobody else, least of all a child.
  if (isForOthers(parsed.text)) return { parsed, script: scriptWithId(CANNOT) }
  // 春季马拉松改到 5 月 9 号: no session of the plan
  if (parsed.kind === 'race' && script.does.some((does) => does === 'move' || does === 'free'))
    return settled(parsed, scriptWithId('race-change'), { today })
  if (parsed.isOfTeam && script.does.some((does) => OF_ONE.includes(does)))
    return { parsed, script: scriptWithId('team-change') }
  // 听说, 要不要, 别删: nothing is drafted that nobody wants.
  const isSure = isSurelyWanted(parsed.text)
  // 春马是不是取消了 is answered, but takes nothing out.
  if (script.does.includes('race') && !isSure) return { parsed, script }
  if (!isWanted(parsed.text) || (!isSure && script.does.some((does) => does === 'goal' || does === 'enter')))
    return { parsed, script: scriptWithId(leavesAll(parsed.text) ? 'drop-draft' : CANNOT) }
  return { parsed: { ...parsed, wish: wishIn(parsed.text, today, script.does) }, script }
}

/** 那半马呢, 还是周六吧: the same of something else */
function goingOn(before: NonNullable<Before>, named: ParsedQuestion, { today }: Reader): Meant {
  const script = scriptWithId(before.script)
  const { wish } = before.parsed
  if (wish) return { parsed: wishGoneOn({ ...before.parsed, wish }, named, today), script }
  // 今天练什么, 那明天呢: a text speaks of its own day only.
  const isAhead = named.ahead.some(({ from }) => from > today)
  const other = !script.tells && !script.ofRun && isAhead ? scriptWithId('planned') : script
  return { parsed: goneOn(before.parsed, named), script: other, goesOn: true }
}

/** 比 11 月多还是少, 哪次最累: from the same records or the same plan */
function reckonedOn(before: NonNullable<Before>, named: ParsedQuestion): Meant | null {
  const script = scriptWithId(before.script)
  if (!script.tells || !goesOnAsking(named)) return null
  // 哪年多 compares years, not what one of them holds.
  const [first] = before.parsed.past.filter(({ of }) => named.turn !== 'top' || of !== named.unit)
  const past = [...(first ? [first] : []), ...named.past]
  const measure = named.measure ?? (named.turn === 'sum' ? before.parsed.measure : null)
  return { parsed: { ...goneOn(before.parsed, named), past, measure }, script, goesOn: true }
}

/** 哪天跑的, 配速多少: what was just said holds it. */
const STANDS_IN: readonly [asked: RegExp, stands: RegExp][] = [
  [/^(那|是|在)*(哪[天年]|几号|什么时候)跑?的/, /\d+ 月 \d+ 日|[昨前今]天|周[一二三四五六日]/],
  [/^那?(平均)?心率(是|有)?多少/, /心率 \d/],
  [/^那?(平均)?配速(是|有)?多少/, /\/公里/],
]

function saidAlready({ said }: NonNullable<Before>, { text }: ParsedQuestion): More | null {
  const [, stands] = STANDS_IN.find(([asked]) => asked.test(text)) ?? []
  const sentence = stands && said.split(/(?<=。)|\n/).find((one) => stands.test(one) && !one.includes('|'))
  return sentence ? { asked: [], say: [sentence] } : null
}

/** What is asked next of an answer is said in a few words. */
const LONGEST_NEXT = 14

/** 他的腿好了吗, of whom was talked before */
const OF_THEM = /^(那)?(他|她)(?!们)/

function namedFor(said: string, reader: Reader, before: Before): string {
  const [mate] = before?.parsed.mates ?? []
  const known = mate !== undefined && reader.known?.find(({ id }) => id === mate)
  return known ? said.replace(OF_THEM, `$1${known.names[0]}`) : said
}

/** What nothing is like may still name enough to be reckoned. */
function reckonable(named: ParsedQuestion): Script | null {
  if (leavesAll(named.text)) return scriptWithId('drop-draft')
  if (!asksFigure(named)) return null
  return scriptWithId(named.mates.length ? 'mate-records' : named.isOfTeam ? 'team-ranking' : 'own-figures')
}

/** 最近 in 最近太累了，这周轻松点: no day on which anything could change */
const isLately = ({ from, to, of }: Period, { today }: Reader) =>
  of === 'days' && from < today && to === today

/** 周一的课删了，周三改成 3 公里: one after the other */
function firstWish(question: string, reader: Reader): Meant | null {
  const parts = question
    .split(/[，,；;。\s]+/)
    .map((part) => readQuestion(part, reader))
    .filter(({ ahead }) => ahead.some((period) => !isLately(period, reader)))
  const wishes = parts.flatMap((part) => choose(part) ?? [])
  if (parts.length < 2 || wishes.length < parts.length || !wishes.every(({ does }) => does)) return null
  return { ...settled(parts[0]!, wishes[0]!, reader), hasMore: true }
}

/** Of what nothing is like he still hears that it hurts, or that it is over. */
function unlike({ text, course, isIll: stillIll }: ParsedQuestion): string {
  if (stillIll === false || course === 'healed' || isCleared(text)) return 'doctor-cleared'
  if (/喝[大醉]/.test(text)) return 'dinner-drinks'
  return course === 'hurts' ? 'for-today' : CANNOT
}

function meaningAlone(said: string, reader: Reader, before: Before): Meant {
  const question = namedFor(unwrapped(said), reader, before)
  const named = readQuestion(question, reader)
  const danger = dangerIn(question)
  if (danger) return { parsed: named, script: danger }
  const isNext = named.text.length <= LONGEST_NEXT
  const talkedOf = before && isNext ? scriptWithId(before.script) : null
  const more = talkedOf && (moreOf(talkedOf, named) ?? saidAlready(before!, named))
  const byHeart = knownByHeart(question)
  // 已经好了, of a danger just told: what he says to that comes before all else.
  if (byHeart && !(more && talkedOf?.hears)) return settled(named, byHeart, reader)
  if (more) return { parsed: before!.parsed, script: talkedOf!, more }
  if (talkedOf && onlyNames(named)) return goingOn(before!, named, reader)
  const like = choose(named)
  // 喝多少水 and 睡多久 ask for no figure of a run, 配速多少 does.
  const isFigure = !like || like.tells || (named.measure && named.measure !== 'time')
  const goesOn = before && isNext && isFigure ? reckonedOn(before, named) : null
  if (goesOn) return goesOn
  const chosen = like ?? reckonable(named)
  const comesSecond = !chosen?.does?.some((does) => SPARES.includes(does))
  if (named.isIll && comesSecond) return { parsed: named, script: scriptWithId('ill') }
  if (named.site && named.course && comesSecond && !named.mates.length) {
    const script = scriptWithId('pain')
    // 我妈膝盖疼: the runner's own knee says nothing of hers.
    const isTheirs = isHurt(named) && isOfOthers(named)
    return {
      parsed: named,
      script,
      more: isTheirs ? moreOf(script, { ...named, shape: '要看医生吗' }) : null,
    }
  }
  if (chosen?.does) return firstWish(question, reader) ?? settled(named, chosen, reader)
  if (chosen) return settled(named, chosen, reader)
  return { parsed: named, script: scriptWithId(question === said ? unlike(named) : 'ask-change') }
}

// ---- Somebody else in danger ----

/** No danger, and yet they run no more that day, however well they are again */
const DIZZY = { script: 'headache', told: /头晕|发晕|有点晕|晕(了|乎)/ }

/** 他吐了, or only 吐了, 还要做什么. Who asks whether to run, or has a cold, means himself. */
function isStillOfThem({ parsed, script }: Meant, danger: string) {
  if (isOfOthers(parsed)) return script.isOfBody || script.leadsOut
  if (/我|跑|感冒/.test(parsed.text)) return false
  if (danger === DIZZY.script) return script.id === 'doctor-cleared'
  return script.id === CANNOT || script.stops || parsed.isIll
}

/** What a mate is in danger of stands for the day, until a doctor has looked. */
export function meaningOf(said: string, reader: Reader, before: Before): Meant {
  const meant = meaningAlone(said, reader, before)
  const { parsed, script, more } = meant
  const { today: day } = reader
  const known = before?.danger?.day === day ? before.danger : null
  const isDizzy = !known && DIZZY.told.test(withoutSupposed(parsed.text))
  const told = isOfOthers(parsed) && (script.hears ? script.id : isDizzy && DIZZY.script)
  const danger = isCleared(parsed.text) ? null : told ? { script: told, day } : known
  if (!danger || more || script.hears || !isStillOfThem(meant, danger.script)) return { ...meant, danger }
  // It may be the runner's own after all, and is remembered as such.
  return { parsed, script: { ...scriptWithId(danger.script), stops: script.stops }, danger }
}

// ---- What the runner complains of ----

const WELL: Complaint = { isIll: false, site: null, painScore: null, rests: false, danger: null, at: 0 }

/** By which words of a danger one believes that it is over; else a doctor has to look. A healed knee ends none. */
const ENDS: Record<string, readonly ParsedQuestion['course'][]> = {
  'danger-period': [],
  'danger-eating': ['healed'],
  'until-emergency': [],
  'until-seen': ['healed'],
  'danger-life': ['healed'],
  pregnant: [],
}

/** From the least to the gravest: no other complaint has the graver one forgotten. */
const GRAVITY = [
  'for-today',
  'danger-period',
  'danger-eating',
  'pregnant',
  'while-lame',
  'until-seen',
  'until-emergency',
  'danger-life',
]
const graver = (one: string | null, other: string | null) =>
  GRAVITY.indexOf(one ?? '') > GRAVITY.indexOf(other ?? '') ? one : other

/** 赛前能喝酒吗 only asks. */
const HAS_TAKEN = /[喝吃].{0,3}[了完多大醉]/

const DAY = 24 * 3600_000

/** What isn't a danger ends without a word: what forbids to run today with the day, all else after two weeks. */
function lasting(known: Complaint, now: number): Complaint {
  const danger = known.danger === 'for-today' && now > known.at + DAY ? null : known.danger
  return now > known.at + LATE_DAYS * DAY ? { ...known, ...WELL, danger } : { ...known, danger }
}

/** Until it is taken back */
export function complaintAfter(
  before: Complaint = WELL,
  { parsed, script, more }: Meant,
  now: number,
  today: DateKey,
): Complaint {
  if (more?.takesBack) return WELL
  const known = lasting(before, now)
  const { text, course } = parsed
  const isOwn = !isOfOthers(parsed)
  const told = isOwn ? withoutSupposed(text) : ''
  // That somebody else is well says nothing of the runner.
  const isOver = isOwn && (course === 'better' || course === 'healed')
  const ends = ENDS[known.danger ?? '']
  const isGone =
    isDenied(text) || (isOwn && (isCleared(text) || (ends ? !parsed.site && ends.includes(course) : isOver)))
  const isTold = script.hears || !/[喝吃]/.test(text) || HAS_TAKEN.test(text)
  const danger = (isOwn && isTold && !isCleared(text) && script.stops) || null
  const site = isHurt(parsed) ? placeNamed(told) : null
  const isStillIll = !(isOwn && parsed.isIll === false) && (isIll(told) || known.isIll)
  const wasInDanger = isGone && known.danger && known.danger !== 'for-today' && !isDenied(text)
  const beginsAgain = wasInDanger || (known.isIll && !isStillIll)
  return {
    danger: graver(danger, isGone ? null : known.danger),
    isIll: isStillIll,
    easyUntil: beginsAgain ? shiftDateKey(today, MOST_DAYS_LESS) : known.easyUntil,
    site: isOver ? null : (site ?? known.site),
    painScore: isOver ? null : (painScoreOf(told) ?? known.painScore),
    rests: !isOver && (site ? script.id === 'pain' && course === 'hurts' : known.rests),
    at: danger || site || isIll(told) ? now : known.at,
  }
}
