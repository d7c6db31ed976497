import { daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { allowanceOf } from '../../src/training/body/injury.ts'
import { injuriesOf, isSameSite } from '../body/injuries.ts'
import {
  complaintMeant,
  isLasting,
  isTrouble,
  lasting,
  needsDoctor,
  openComplaints,
  TROUBLES,
  worstFirst,
  type Complaint,
  type Trouble,
} from '../figures/complaint.ts'
import type { Glance } from '../figures/glance.ts'
import type { DangerCard } from './conversation.ts'
import type { Meaning } from './meaning.ts'
import { hurts, isBack, isSwollen, painScoreOf, siteNamed, speaksOfIllness } from './parsing/body.ts'
import { normalizeQuestion } from './parsing/plain.ts'
import { wordsOfNow } from './parsing/reported.ts'
import { dangerIn, isOfTheHeart, ownDangersIn } from './texts/dangers.ts'
import type { Script } from './texts/scripts.ts'

/**
 * What the runner complains of: a message only adds to it, and only an answer on a question card ends it. So the coach may
 * hear too much, and needs no rule for any sentence that says that something is over.
 */

// ---- What a message adds ----

const LONGEST_QUOTE = 24

/** The shortest part of the message that reports it */
function quoteFrom(question: string, reports: (part: string) => boolean): string {
  const parts = question.replaceAll(/[「」]/g, '').split(/[\s，,。！？!?;；]+/)
  const pieces = [1, 2, 3].flatMap((length) =>
    parts.map((_, from) => parts.slice(from, from + length).join('，')),
  )
  const said = pieces.find(reports) ?? parts.join('，')
  return said.length > LONGEST_QUOTE ? `${said.slice(0, LONGEST_QUOTE - 1)}…` : said
}

type Reported = Pick<Complaint, 'trouble' | 'script' | 'said' | 'site'>

/** 昨晚喝多了 reports something; 赛前能喝酒吗 and 喝了点红酒 don't. */
const ONLY_MENTIONS_DRINKING = /^(?!.*[喝吃](多|大|醉|完|了(?!一?[点口杯]))).*[喝吃]/

/** The script that answers the message reports something, too, if the message is about the runner. */
function ofScript({ parsed: { perhapsOwn }, script }: Meaning, question: string, own: string): Script[] {
  const isOwn = own.trim() && !dangerIn(question) && !ONLY_MENTIONS_DRINKING.test(own)
  // 跑友带得太快了，跑完心慌 may be about either, so the card asks.
  const isPerhapsOwn = ownDangersIn(perhapsOwn).some(({ id }) => id === script.id)
  return isOwn || isPerhapsOwn ? [script] : []
}

function dangersIn(meaning: Meaning, question: string, own: string): Reported[] {
  const found = [...ofScript(meaning, question, own), ...ownDangersIn(meaning.parsed.own)]
  return found.flatMap(({ id, stops }) => {
    if (!isTrouble(stops)) return []
    const said = quoteFrom(question, (part) => ownDangersIn(part).some((one) => one.id === id))
    return { trouble: stops, script: id, said, site: siteNamed(normalizeQuestion(said)) }
  })
}

/** More pain than this rules out running. */
const MILD_PAIN = 3
const isSevere = (own: string): boolean => isSwollen(own) || (painScoreOf(own) ?? 0) > MILD_PAIN

function painIn({ world, userId }: Glance, { parsed, script }: Meaning, own: string): Reported[] {
  const site = siteNamed(own)
  // 膝盖又犯了 names a site, and 疼 7 分 none.
  const isReport = site ? hurts(own) || isBack(own) : hurts(own) && (painScoreOf(own) || script.id === 'pain')
  if (!isReport) return []
  // If a record limits training because of this injury, the coach advises no rest for mild pain.
  const isLimited = injuriesOf(world, userId).some(
    (one) => site && isSameSite({ bodySite: site }, one) && allowanceOf([one]).allowed !== 'all',
  )
  if (isLimited && !isSevere(own)) return []
  const said = quoteFrom(parsed.own, (part) => hurts(part) && siteNamed(part) === site)
  return [{ trouble: isSevere(own) ? 'while-stopped' : 'while-hurting', script: 'pain', said, site }]
}

function illnessIn(question: string, own: string): Reported[] {
  const said = quoteFrom(question, (part) => speaksOfIllness(normalizeQuestion(part)))
  return speaksOfIllness(own) ? [{ trouble: 'while-ill', script: 'ill', said, site: null }] : []
}

const LATELY_DAYS = 14
const PAINLESS: readonly Trouble[] = ['danger-life', 'until-well', 'while-ill', 'for-today']
/** Pain without a place: 疼 7 分, 肚子疼 */
const isVague = ({ script, site }: Reported): boolean =>
  !site && (script === 'pain' || script === 'for-today')

/**
 * What a message brings back if it names nothing: 又疼了 and 疼 7 分 are about the latest pain, 又犯了 about the latest
 * trouble of any kind.
 */
function repeatedIn({ complaints, today }: Glance, own: string): Reported | undefined {
  if (siteNamed(own) || !(hurts(own) || isBack(own))) return undefined
  const meant = complaints.filter(
    ({ trouble, over }) =>
      (!over || daysBetween(over, today) <= LATELY_DAYS) && !(hurts(own) && PAINLESS.includes(trouble)),
  )
  const last = Math.max(...meant.map(({ at }) => at))
  const [worst] = worstFirst(meant.filter(({ at }) => at === last))
  // It may have become worse, but never milder.
  return worst && isSevere(own) ? worstFirst([worst, { ...worst, trouble: 'while-stopped' }])[0] : worst
}

/** Pain in the chest, fainting and the like belong together, so one answer of a doctor settles them. */
const isSameTrouble = (one: Reported, other: Reported): boolean =>
  one.site && other.site
    ? isSameSite({ bodySite: one.site }, { bodySite: other.site })
    : one.script === other.script || (isOfTheHeart(one.script) && isOfTheHeart(other.script))

/** 脚骨折手术三个月了 is both a fracture and an operation, but only one question for the doctor. */
const isSameQuestion = (one: Reported, other: Reported): boolean =>
  one.said === other.said && TROUBLES[one.trouble].card === TROUBLES[other.trouble].card

/** With what the runner reports of themselves in this message. Nothing else changes. */
export function complaintsAfter(glance: Glance, meaning: Meaning, question: string): readonly Complaint[] {
  const { complaints, now, today } = glance
  const { parsed, more } = meaning
  // A follow-up question reports nothing new.
  if (more) return complaints
  const own = wordsOfNow(parsed.own)
  const named = [
    ...dangersIn(meaning, question, own),
    ...illnessIn(question, own),
    ...painIn(glance, meaning, own),
  ]
  const repeated = named.every(isVague) && repeatedIn(glance, own)
  // 胸口不疼了 reports nothing new about a trouble that he asks about anyway.
  const isBetter = parsed.course === 'better' || parsed.course === 'healed'
  const known: Reported[] = isBetter
    ? openComplaints(glance).filter((one) => isLasting(one, glance) && !one.isSettled)
    : []
  const added = worstFirst([...known, ...(repeated ? [repeated] : named)]).filter(
    (one, place, all) =>
      !known.includes(one) &&
      !all.slice(0, place).some((other) => isSameTrouble(one, other) || isSameQuestion(one, other)),
  )
  return [
    ...complaints,
    ...added.map(({ trouble, script, said, site }) => ({
      trouble,
      script,
      said,
      site,
      at: now.getTime(),
      from: today,
      ...lasting(trouble, today),
    })),
  ]
}

// ---- What a press changes ----

const nowAtLatest = (over: DateKey | null, today: DateKey): DateKey => (over && over < today ? over : today)

/** What each answer on a question card does to a complaint. After any other answer, it lasts as if it had just begun. */
const ANSWERS: Record<string, (one: Complaint, today: DateKey) => Partial<Complaint>> = {
  'may-run': ({ over }, today) => ({ over: nowAtLatest(over, today), isSettled: true }),
  'safe-again': ({ over }, today) => ({ over: nowAtLatest(over, today), isSettled: true }),
  'just-well': (_, today) => ({ over: shiftDateKey(today, 2), isSettled: true }),
  'mere-cold': (_, today) => ({ over: today, wayBack: 'cold', isSettled: true }),
  // He asks again before anything hard.
  'only-easy': (_, today) => ({ over: today, wayBack: 'onlyEasy' }),
}

/** After an answer on the card about a complaint */
export function complaintsAfterPress(
  glance: Glance,
  { danger, shownAt }: DangerCard,
  answer: string,
): readonly Complaint[] {
  const { complaints, today } = glance
  const isQuoted = (one: Complaint) => one.at === danger.at && isSameTrouble(one, danger)
  // 你误会了 takes back only what was reported then.
  if (answer === 'misheard') return complaints.filter((one) => !isQuoted(one))
  const isOfDoctor = TROUBLES[danger.trouble].card === 'doctor'
  /** Other answers are about the whole trouble, as far as it wasn't settled before or reported since the card was shown. */
  const isMeant = (one: Complaint) =>
    isQuoted(one) ||
    (one.at <= shownAt &&
      (isLasting(one, glance) || !one.isSettled) &&
      // What a doctor says now replaces what a doctor has said before.
      ((isOfDoctor && one.trouble === 'doctor-said') ||
        (isSameTrouble(one, danger) && (needsDoctor(danger.trouble) || !needsDoctor(one.trouble)))))
  // Once a doctor has seen the runner, 现在就打 120 is out of place.
  const troubleOf = ({ trouble }: Complaint): Trouble =>
    trouble === 'until-emergency' && answer !== 'not-seen' ? 'until-seen' : trouble
  return complaints.map((one) =>
    isMeant(one)
      ? { ...one, trouble: troubleOf(one), ...lasting(one.trouble, today), ...ANSWERS[answer]?.(one, today) }
      : one,
  )
}

/** After an answer that ends something: what still rules out running, so that he goes on with it */
export function leftAfter(glance: Glance, answer: string): Trouble | undefined {
  const meant = complaintMeant(glance)
  const endsSomething = answer === 'misheard' || answer in ANSWERS
  return meant && endsSomething && isLasting(meant, glance) && !meant.isSettled ? meant.trouble : undefined
}
