import type { DateKey } from '../../src/lib/time.ts'
import { isSameSite } from '../body/injuries.ts'
import { swellingOf, WELL, type Complaint, type Danger } from '../figures/glance.ts'
import { easyUntilOf } from '../figures/limits.ts'
import type { DangerCard } from './conversation.ts'
import type { Meaning } from './meaning.ts'
import {
  isFeverLongGone,
  isIll,
  isMereCold,
  isSwollen,
  painScoreOf,
  saysIllnessIsOver,
  siteNamed,
  speaksOfIllness,
  wasIllLately,
} from './parsing/body.ts'
import { dangerIn, isCalmed, isOfTheHeart, ownDangersIn, withoutHypotheticals } from './texts/dangers.ts'
import type { Script } from './texts/scripts.ts'

/** What the runner complains of, and how it ends */

/**
 * What keeps runners from running, the most serious first: the script that they hear until it is over, and the question
 * card that ends it. Only an answer on the card does, because words are too easily misread. Without a card, the runner
 * says that it is over.
 */
export const CARD_OF: Record<string, string | null> = {
  'danger-life': 'safe',
  'until-emergency': 'doctor',
  'until-seen': 'doctor',
  'doctor-said': 'doctor',
  'until-well': null,
  'while-lame': null,
  'while-ill': null,
  'for-today': null,
}
const GRAVITY = Object.keys(CARD_OF)
const sorted = (dangers: readonly Danger[]): Danger[] =>
  [...dangers].sort((one, other) => GRAVITY.indexOf(one.stops) - GRAVITY.indexOf(other.stops))

const DAY = 24 * 3600_000
/** 不烧、不吐、不拉满两天，再慢跑 */
const DAYS_OF_ILLNESS = 2

const LONGEST_QUOTE = 24

/** The shortest part of the message that reports the danger */
function quoteFrom(question: string, { id }: Script): string {
  const parts = question.replaceAll(/[「」]/g, '').split(/[\s，,。！？!?;；]+/)
  const pieces = [1, 2, 3].flatMap((length) =>
    parts.map((_, from) => parts.slice(from, from + length).join('，')),
  )
  const said = pieces.find((piece) => ownDangersIn(piece).some((one) => one.id === id)) ?? parts.join('，')
  return said.length > LONGEST_QUOTE ? `${said.slice(0, LONGEST_QUOTE - 1)}…` : said
}

/** 喝多了 reports something, 赛前能喝酒吗 only asks. */
const HAS_TAKEN = /[喝吃].{0,3}[了完多大醉]/
/** 昨晚喝了点红酒 is no reason to rest, unless the runner still feels it. */
const HAS_SIPPED = /喝了?[一两几半小]?[点口杯](?!.*(多|醉|晕|吐|疼|难受))/

/** 跑友带得太快了，跑完心慌 may be about either, so the card asks. 我妈住院了，刚做完手术 reports nothing new. */
const isPerhapsOwn = ({ parsed, script }: Meaning): boolean =>
  script.id.startsWith('danger-') &&
  Boolean(CARD_OF[script.stops!]) &&
  ownDangersIn(parsed.perhapsOwn).some(({ id }) => id === script.id)

const illness = (said: string, at: number): Danger => ({
  script: 'ill',
  stops: 'while-ill',
  said,
  at,
  ...(isMereCold(said) && { isMild: true }),
})

/** What the runner reports of themselves in this message; of several signs of the same trouble, only the first */
function reportedDangers(meaning: Meaning, question: string, at: number): Danger[] {
  const { own } = meaning.parsed
  const isReported =
    own && !dangerIn(question) && (!/[喝吃]/.test(own) || (HAS_TAKEN.test(own) && !HAS_SIPPED.test(own)))
  const first = isReported || isPerhapsOwn(meaning) ? [meaning.script] : []
  const dangers = [...first, ...ownDangersIn(own)].flatMap((one) =>
    one.stops ? { script: one.id, stops: one.stops, said: quoteFrom(question, one), at } : [],
  )
  return [
    ...dangers.filter((one, place) => !dangers.slice(0, place).some((other) => isSameTrouble(one, other))),
    ...(isIll(withoutHypotheticals(own)) ? [illness(question, at)] : []),
  ]
}

/**
 * Pain in the chest, fainting and the like belong together, so one answer of a doctor settles them. 脚骨折手术三个月了 is one
 * trouble, too, although it is both a fracture and an operation.
 */
const isSameTrouble = (one: Danger, other: Danger): boolean =>
  one.script === other.script ||
  (isOfTheHeart(one.script) && isOfTheHeart(other.script)) ||
  (one.said === other.said && [one, other].every(({ stops }) => CARD_OF[stops] === 'doctor'))

/** After a doctor's answer: the trouble is back, or the answer was a mistake. */
const TAKES_BACK =
  /(又|还是|还)(有点|有些|开始|突然)?(疼|闷(?!热)|慌|晕|喘|肿|犯了|难受|不太?舒服)|(?<!我.{0,3})又(来|发作)了|[点按选]错|还没去看|没有?(去|看)过?(医生|医院)/

/**
 * With the danger that a doctor's answer had ended, if it counts again: if the runner takes that back while they take it
 * easy, or once that time is over after 只能慢跑
 */
function withReturnedDanger(
  known: Complaint,
  { parsed: { own, site }, script }: Meaning,
  now: number,
  today: DateKey,
): Complaint {
  const { settled, dangers } = known
  // An illness that is over doesn't come back with 又难受, and needs no doctor's card.
  if (!settled || !CARD_OF[settled.danger.stops]) return known
  if (dangers.some((one) => isSameTrouble(one, settled.danger))) return known
  const { danger, answer } = settled
  const isMeant = !script.hears && TAKES_BACK.test(own) && (!site || site === siteNamed(danger.said))
  if (today <= (easyUntilOf(known) ?? '') ? !isMeant : answer !== 'only-easy') return known
  const returned = { ...danger, stops: 'until-seen', at: isMeant ? now : danger.at }
  return { ...known, dangers: sorted([returned, ...dangers]) }
}

/** What the runner complains of after this message */
function complaintAfter(
  before: Complaint,
  meaning: Meaning,
  question: string,
  now: number,
  today: DateKey,
): Complaint {
  const { parsed, script, more } = meaning
  const { own: text, course, site } = parsed
  // A follow-up question reports nothing new.
  if (more) return before
  const reported = withoutHypotheticals(text)
  const isWell = (course === 'better' || course === 'healed') && !speaksOfIllness(text)
  // 感冒全好了 and 病好了 end no pain, 膝盖全好了 no illness.
  const isBetter = isWell && !saysIllnessIsOver(text)

  const isWellAgain = parsed.isIll === false && !site
  function isOver({ stops, at, isMild }: Danger): boolean {
    if (!text || CARD_OF[stops]) return false
    // 病好了, an hour after 38.5 °C, doesn't end a fever.
    if (stops === 'while-ill')
      return isWellAgain && (isMild || isFeverLongGone(text) || now > at + DAYS_OF_ILLNESS * DAY)
    if (stops === 'until-well') return isWell && !site && now > at + DAY
    return isBetter && (!site || stops === 'while-lame')
  }
  // 胸口不疼了 is no new danger.
  const isKnown = (one: Danger) => isCalmed(text) && before.dangers.some((other) => isSameTrouble(one, other))
  const found = reportedDangers(meaning, question, now).filter((one) => !isKnown(one))
  // What a doctor has to see stays as it was first reported, whatever is said about it later.
  const remaining = before.dangers
    .filter(
      (danger) =>
        !isOver(danger) &&
        !found.some(
          ({ script: id, said }) => id === danger.script && (!CARD_OF[danger.stops] || said === danger.said),
        ),
    )
    .map((danger) =>
      text && isWellAgain && danger.stops === 'while-ill'
        ? { overAt: now + DAYS_OF_ILLNESS * DAY, ...danger }
        : danger,
    )

  const dangers = sorted([...remaining, ...found])
  // Another person's pain or recovery says nothing about the runner.
  if (!text) return { ...before, dangers }

  const hurting = course === 'hurts' || course === 'returns' ? siteNamed(reported) : null
  const isPainOver =
    isBetter && (!site || !before.site || isSameSite({ bodySite: site }, { bodySite: before.site }))
  const pain = isPainOver ? WELL : before
  const over = before.dangers.find((danger) => danger.stops !== 'for-today' && isOver(danger))
  /** Also 感冒刚好 from somebody who hadn't said that they were ill */
  const recoveredFrom: Danger | undefined =
    over ??
    (wasIllLately(text) ? illness(question, now) : undefined) ??
    (isPainOver && before.isSwollen ? swellingOf(before) : undefined)
  return {
    ...before,
    dangers,
    overOn: recoveredFrom ? today : before.overOn,
    // 只能慢跑 only ends with another answer.
    settled:
      recoveredFrom && before.settled?.answer !== 'only-easy'
        ? { danger: recoveredFrom, answer: 'may-run' }
        : before.settled,
    site: hurting ?? pain.site,
    painScore: painScoreOf(reported) ?? pain.painScore,
    rests: hurting ? script.id === 'pain' && course === 'hurts' : pain.rests,
    isSwollen: isSwollen(reported) || pain.isSwollen,
    at: found.length || hurting ? now : before.at,
  }
}

/** The answers on a card that end a danger; after those of a doctor, nothing is hard for a while. */
const OF_DOCTOR = ['may-run', 'only-easy']
const ENDS = [...OF_DOCTOR, 'misheard', 'safe-again']

/**
 * After an answer on the card about a danger. 你误会了 takes back only what the card quotes. A doctor's answer settles the
 * whole trouble, but nothing that was reported after the card was shown.
 */
function complaintAfterAnswer(
  before: Complaint,
  { danger, shownAt }: DangerCard,
  answer: string,
  today: DateKey,
): Complaint {
  const { dangers, settled } = before
  const isSame = (one: Danger) => isSameTrouble(one, danger)
  const isMeant = (one: Danger) =>
    answer === 'misheard'
      ? one.script === danger.script && one.at === danger.at
      : isSame(one) && one.at <= shownAt
  const stillSettled = settled && !isMeant(settled.danger) ? settled : undefined
  if (!ENDS.includes(answer)) {
    const open = dangers.some(isSame) ? dangers : sorted([danger, ...dangers])
    return {
      ...before,
      dangers: open.map((one) => (isSame(one) ? { ...one, isAnswered: true } : one)),
      settled: stillSettled,
    }
  }
  const isOfDoctor = OF_DOCTOR.includes(answer)
  // 医生说别喝酒 was no danger, so 可以跑了 takes no hard sessions away.
  const isEased = dangers.some(isMeant) && (danger.stops !== 'doctor-said' || answer === 'only-easy')
  const isPainOver = isOfDoctor && before.site && siteNamed(danger.said) === before.site
  return {
    ...before,
    ...(isPainOver && { site: null, painScore: null, rests: false }),
    // What a doctor says now replaces what a doctor has said before.
    dangers: dangers.filter((one) => !isMeant(one) && !(isOfDoctor && one.stops === 'doctor-said')),
    overOn: isOfDoctor && isEased ? today : before.overOn,
    settled:
      answer === 'may-run' || answer === 'only-easy'
        ? { danger: { ...danger, isAnswered: undefined }, answer }
        : stillSettled,
  }
}

/**
 * What the runner complains of after a message, or after an answer on the card about a danger. If one danger is over but
 * another isn't, or if 又疼了 brings one back, the coach goes on with the script `goesOnWith`.
 */
export function complaintNow(
  before: Complaint,
  meaning: Meaning,
  { question, now, today, card }: { question: string; now: number; today: DateKey; card?: DangerCard | null },
): { complaint: Complaint; goesOnWith: string | null } {
  const answer = meaning.script.id
  const known = card ? before : withReturnedDanger(before, meaning, now, today)
  const complaint = card
    ? complaintAfterAnswer(before, card, answer, today)
    : complaintAfter(known, meaning, question, now, today)
  const isBack = known !== before && known.dangers.some(({ at }) => at === now)
  const [left] = isBack || (card && ENDS.includes(answer)) ? complaint.dangers : []
  return { complaint, goesOnWith: left && CARD_OF[left.stops] ? left.stops : null }
}
