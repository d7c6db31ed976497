import { sumOf } from '../../../src/lib/checks.ts'
import anywhere from '../data/anywhere.json'
import { asked as ofMatters } from '../data/matters.json'
import sides from '../data/sides.json'
import { isAilment, isOfMatter, isUrgent, ofFacts, scripts, type More, type Script } from '../scripts.ts'
import { hasAmount } from './amount-wanted.ts'
import { courseOf, withoutDenied } from './body.ts'
import { learner } from './examples.ts'
import { basisOfSigns, dense, signsOf } from './signs.ts'

/** Whether a question goes on from the one before it, and which side of the same thing it asks for */

/** A side's name means the same in every script, so that each learns from all; what several share counts once. */
const mores = [...new Set([...scripts.flatMap(({ more = [] }) => more), ...ofFacts])]
const ofSides = [
  ...Object.entries<string[]>({ ...sides, ...ofMatters }).flatMap(([side, texts]) =>
    texts.map((text) => ({ text, of: side })),
  ),
  ...new Map(
    mores.flatMap(({ side, asked = [] }) =>
      asked.map((text) => [`${side} ${text}`, { text, of: side }] as const),
    ),
  ).values(),
]

/** So many scripts have a side that others may be asked for it, too. */
const MANY = 6
const written = [...new Set(mores)].map(({ side }) => side)
const ofMany = new Set([
  ...Object.keys(sides),
  ...written.filter(
    (side, _, all) => !(side in ofMatters) && all.filter((one) => one === side).length >= MANY,
  ),
])

/** A few of each tell enough. */
const FEW = 4
const standing = scripts.flatMap(({ asked = [] }) =>
  asked.slice(0, FEW).map((text) => ({ text, of: 'stands' as const })),
)

const leaning = learner<'leans' | 'stands'>(
  () => [...ofSides.map(({ text }) => ({ text, of: 'leans' as const })), ...standing],
  signsOf,
  basisOfSigns,
)
/** What is told of family and work may stand anywhere, and says nothing of how much a question leans. */
const toldOfLife = anywhere.ofLife.flatMap(({ side, asked }) => asked.map((text) => ({ text, of: side })))
const MOST_SIDES = 1000
const whichSide = learner(() => [...ofSides, ...toldOfLife], signsOf, basisOfSigns, MOST_SIDES)

export const sidesLearned = () => Promise.all([leaning.prepare(), whichSide.prepare()])

/** From 0 to 1: how much it needs the question before it */
export const leaningOf = (text: string): number =>
  leaning.meaningOf(text).find(({ of }) => of === 'leans')!.likelihood

// ---- Whether an answer speaks of what is asked ----

/** 61 isn't spoken of where 6 组、每组 1 分钟 stands, but 400 米 is where it stands. */
function lettersOf(text: string): Set<string> {
  const own = dense(text)
  return new Set([...own.replaceAll(/\d/g, ''), ...(own.match(/\d+(公里|米)/g) ?? [])])
}
/** In how many questions each letter stands: what few have says most. */
const commonness = new Map<string, number>()
for (const { text } of ofSides)
  for (const letter of lettersOf(text)) commonness.set(letter, (commonness.get(letter) ?? 0) + 1)
const weightOf = (letter: string) => Math.log((1 + ofSides.length) / (1 + (commonness.get(letter) ?? 0)))

const lettersSaid = new WeakMap<readonly string[], Set<string>>()

/** From 0 to 1: 要不要热敷 by 头两天别热敷，会更肿 */
export function spokenOf(text: string, say: readonly string[]): number {
  const said = lettersSaid.get(say) ?? lettersOf(say.slice(0, 2).join())
  lettersSaid.set(say, said)
  const letters = [...lettersOf(text)]
  const whole = sumOf(letters.map(weightOf))
  return whole && sumOf(letters.filter((letter) => said.has(letter)).map(weightOf)) / whole
}

const ASKS_WHAT = /怎么|咋|什么|啥|为何|哪|多[少久快远长高大]|几|谁/
const ASKS_WHETHER = /[吗么呢不]$|([行能可要会该用是有算够好])不\1/
const SAYS_WHETHER =
  /^(不|别|行|能|可以|会|要|有|没|对|是|够|算|好|多半|一样|都|先[不别]|也|真|正常|最好|偶尔|得|用|照|更|差不多|难)/

/** 能吃鸡蛋吗 wants yes or no, 吃几个 neither. */
export const asksWhether = (text: string) => !ASKS_WHAT.test(text) && ASKS_WHETHER.test(dense(text))
const isOtherForm = (text: string, [first]: readonly string[]): boolean =>
  SAYS_WHETHER.test(first!) ? ASKS_WHAT.test(text) : asksWhether(text)

const isAsking = (text: string) =>
  ASKS_WHAT.test(text.replaceAll(/[这前好]几/g, '')) ||
  ASKS_WHETHER.test(dense(text)) ||
  /[吗呢]$/.test(dense(text))
const ofCommon: Readonly<Record<string, string[]>> = { ...sides, ...ofMatters }
const allAsked = new WeakMap<More, readonly string[]>()
/** Its own wordings, and those of all sides of its name */
function askedFor(side: More): readonly string[] {
  const known = allAsked.get(side)
  if (known) return known
  const texts = [...(side.asked ?? []), ...(ofCommon[side.side] ?? [])]
  allAsked.set(side, texts)
  return texts
}
const askingShares = new WeakMap<More, number>()
/** 我才跑了三周 is told, 要多久 is asked: how many of a side's wordings ask */
function askingShare(of: More): number {
  let share = askingShares.get(of)
  if (share === undefined) {
    const texts = askedFor(of)
    share = texts.length ? texts.filter(isAsking).length / texts.length : 0.5
    askingShares.set(of, share)
  }
  return share
}
/** What is said to something told answers no question that only shares its words. */
const OTHER_MOOD = 0.02
const HARDLY_ASKED = 0.2
const moodFits = (text: string, of: More): number =>
  isAsking(text) && askingShare(of) < HARDLY_ASKED ? OTHER_MOOD : 1

/**
 * How much the wordings that he knows count, the one that is most like it, and his answer, and how likely it is that
 * nothing fits: measured on wordings that he hadn't learned
 */
const BY_WORDING = 0.88
const BY_LIKENESS = 4.6
const BY_ANSWER = 3.7
const NOTHING_FITS = 0.05
const OTHER_FORM = 0.47
/** What holds for all of a matter gives way to what is written for this very answer. */
const OF_MATTER = 0.05
const UNKNOWN = 0.003

const SURELY_WORSE = 0.5

/** It must be this likely beside all that he might be asked: 要紧吗 finds risk where there is no matter. */
const LEAST = 0.1

/** Either answers the other: 要紧吗 where only 有危险吗 is written, 慢慢跑呢 where it says whether to run at all */
const ALIKE = [
  ['matter', 'risk'],
  ['race', 'in-race'],
  ['back', 'run-again'],
  ['slow', 'still-run'],
  ['less', 'short'],
  ['hard', 'cancel'],
] as const

/** 那戴口罩跑呢 and 戴口罩跑呢 are the same, word for word, and so are 能换组不 and 能换组吗啊. */
const spelling = (text: string) =>
  dense(text)
    .replace(/^(那么?|可是?|但是?|不过)(?=..)/, '')
    .replace(/(?<=..)[呀啊哦哈啦]+$/, '')
    .replace(/(?<=.)(行不行?|可不可以|可以[不吗])$/, '行吗')
    .replace(/(?<=...)不$/, '吗')
/** 我 58 了 is told like 我 61 了, and 心率到 178 like 心率到 165. */
const withoutFigures = (text: string) => spelling(text).replaceAll(/\d/g, '0')

/** By what is asked, and, where only one is asked so with any figures, by that */
interface Spelled {
  exactly: Map<string, More>
  alike: Map<string, More | null>
}
const spelled = new WeakMap<readonly More[], Spelled>()

function spelledIn(more: readonly More[]): Spelled {
  const known = spelled.get(more)
  if (known) return known
  const exactly = new Map<string, More>()
  const alike = new Map<string, More | null>()
  for (const one of more)
    for (const text of one.asked ?? []) {
      // What is written for this very answer comes before what holds for its matter.
      if (!isOfMatter(one) || !exactly.has(spelling(text))) exactly.set(spelling(text), one)
      if (!/\d/.test(text)) continue
      const other = alike.get(withoutFigures(text))
      alike.set(withoutFigures(text), other === undefined || other === one ? one : null)
    }
  spelled.set(more, { exactly, alike })
  return { exactly, alike }
}

/** 正常吗 asks of a figure whether it is usual, and of an ache whether it matters. */
const common = new Map<string, string[]>()
for (const [side, texts] of Object.entries<string[]>({ ...sides, ...ofMatters }))
  for (const text of texts.map(spelling)) common.set(text, [...(common.get(text) ?? []), side])

/** 还能跑吗 word for word, as this script has it or as all do */
function sideKnown(text: string, more: readonly More[], own: ReadonlyMap<string, More>) {
  const { exactly, alike } = spelledIn(more)
  const asked = spelling(text)
  const itself = exactly.get(asked) ?? alike.get(withoutFigures(text))
  if (itself) return { of: itself, isItsOwn: true }
  const ofAll = common.get(asked)?.flatMap((side) => own.get(side) ?? [])[0]
  return ofAll && { of: ofAll, isItsOwn: false }
}

/** He says what, then why, then what to do. */
function whyAndHow(said: readonly string[]): More[] {
  const [, why = ''] = said
  const how = said.find((text) => text.includes('[做：')) ?? ''
  const plainly = (text: string) => text.replaceAll(/\[做：([^\]]*)\]/g, '$1')
  return [
    ...(/^[[|]|\{(?!book)/.test(why) || !why ? [] : [{ side: 'why', say: [plainly(why)] }]),
    ...(how && !/\{(?!book)/.test(how) ? [{ side: 'how', say: [plainly(how)] }] : []),
  ]
}

/** Of which nothing more is written than the answer itself */
const ofAnswers = new WeakMap<Script['answers'], More[]>()

function ofAnswer({ answers, tells, does }: Partial<Script>): readonly More[] {
  if (!answers?.length || tells || does) return []
  const known = ofAnswers.get(answers)
  const sides = known ?? whyAndHow(answers.at(-1)!.say)
  if (!known) ofAnswers.set(answers, sides)
  return sides
}

/** 为什么, of the answer that this runner got */
export const inOwnWords = (side: More, script: Script, answer: string): More =>
  (ofAnswer(script).includes(side) &&
    whyAndHow(answer.split('\n\n可以接着问')[0]!.split('\n\n')).find((one) => one.side === side.side)) ||
  side

interface Side {
  of: More
  likelihood: number
  /** It is word for word what this script expects next, whatever it would ask by itself. */
  isItsOwn?: boolean
  /** Of many things the same may be asked: how long, why, which. */
  isCommon: boolean
}

/** One question is held against the sides of several scripts. */
let judged: { text: string; meant: ReturnType<typeof whichSide.meaningOf> } | null = null

function sidesLike(text: string) {
  if (judged?.text !== text) judged = { text, meant: whichSide.meaningOf(withoutDenied(text) || text) }
  return judged.meant
}

/** How surely the question asks for each of these, by the wordings of all that he may be asked next */
function sharesOf(text: string, own: ReadonlyMap<string, More>): [of: More, share: number][] {
  const meant = sidesLike(text).filter(({ of }) => own.has(of) || ofMany.has(of))
  const whole = sumOf(meant.map(({ likelihood }) => likelihood)) || 1
  const shares = new Map([...own.values()].map((of) => [of, 0]))
  for (const { of: name, likelihood } of meant) {
    const of = own.get(name)
    if (of) shares.set(of, shares.get(of)! + likelihood / whole)
  }
  return [...shares]
}

const fitsWordings = (text: string, side: More, share: number): number =>
  (share + UNKNOWN) ** BY_WORDING *
  Math.exp(BY_LIKENESS * Math.max(0, ...askedFor(side).map((one) => whichSide.likeness(text, one))))

function fitsAdvice(text: string, side: More, share: number): number {
  const byWording = fitsWordings(text, side, share) * (isOfMatter(side) ? OF_MATTER : 1)
  // 最后一次啥时候 shares its letters with much that is said to many, and asks for none of it.
  if (isOfMatter(side) && share < UNKNOWN) return byWording
  return (
    byWording *
    Math.exp(BY_ANSWER * spokenOf(text, side.say)) *
    (isOtherForm(text, side.say) ? OTHER_FORM : 1)
  )
}

/** 现在完全不疼 */
const NOT_SO = /(不|没有?)(怎么|太|那么|再|发)?(疼|肿|麻|晕|烧|慌|难受|喘)/
const worsened = new Map(anywhere.worse.map((one) => [one.side, { ...one, named: new RegExp(one.named) }]))

/** What holds once a doctor has looked is for nobody who says nothing of it. */
const NAMES_DOCTOR = /医|大夫|[查拍]|片|院/
const NOT_SEEN = /没(说|看|去|问|拍|查)/
/** 白天也疼了 has nearly the words of 白天不疼了. */
const GOOD_NEWS = new Set(['better', 'milder', 'walk-fine', 'feels-fine', 'fine'])
const stillHurts = (text: string): boolean =>
  /^(hurts|returns)$/.test(courseOf(text) ?? '') && /(?<![不没])[疼肿]/.test(withoutDenied(text))

/** 蹲高一点不疼, 没别的不舒服 */
const DENIES = /(?:不|没有?)(?:怎么|太|那么|再|发|别的|什么|啥|觉得|哪里)*(?:疼|不舒服|难受|肿|麻|晕)/g
const AILS = /疼|不舒服|难受|肿|麻|晕/
const ails = (text: string): boolean => AILS.test(text.replaceAll(DENIES, ''))
const deniesAll = (text: string): boolean =>
  text.search(DENIES) >= 0 && !ails(text) && !isAsking(text) && !/又|还是/.test(text)

/** 没生病 就是加班多 speaks of the work alone. */
const ONLY_THAT = /^[^，,\s]*[不没][^，,\s]*[，,\s]+(?:就是|只是|光是)(?=..)/

const MOSTLY = 0.6
const ailing = new WeakMap<More, boolean>()
/** What is said to 蹲着也疼 is for nobody who denies that, though the words are nearly the same. */
function isForAiling(side: More): boolean {
  const known = ailing.get(side)
  if (known !== undefined) return known
  const { asked = [] } = side
  const isSo = asked.length > 0 && asked.filter(ails).length / asked.length >= MOSTLY
  ailing.set(side, isSo)
  return isSo
}

/** Null where it is no side of this thing, or one of which nothing is written */
export function sideMeant(text: string, script: Partial<Script>): Side | null {
  const { more = [], tells, does } = script
  // 一般多久能好 isn't answered by how long to roll a calf.
  const isDenied = deniesAll(text)
  const isFor = (one: More) => {
    const { side } = one
    if (isDenied && isForAiling(one)) return false
    if (side === 'cleared') return NAMES_DOCTOR.test(text) && !NOT_SEEN.test(text)
    if (worsened.has(side)) return !NOT_SO.test(text)
    return !GOOD_NEWS.has(side) || !stillHurts(text)
  }
  const has = [...ofAnswer(script), ...more].filter((one) => hasAmount(text, one.say) && isFor(one))
  const own = new Map(has.map((one) => [one.side, one]))
  for (const [one, other] of ALIKE) {
    const known = own.get(one) ?? own.get(other)
    if (known) own.set(one, own.get(one) ?? known).set(other, own.get(other) ?? known)
  }
  const exactly = sideKnown(text, more, own)
  if (exactly) return { ...exactly, likelihood: 1, isCommon: !exactly.isItsOwn }
  // 一周几次 asks how often, word for word: where what is written of that names no number, no other side answers it.
  const isLeftOut = common.get(spelling(text))?.some((name) => more.some(({ side }) => side === name))
  if (!own.size || isLeftOut) return null
  // After a figure or a draft much is said that only shares its words.
  const isAdvice = !tells && !does
  const said = text.replace(ONLY_THAT, '')
  const fitting = sharesOf(said, own).map(([of, share]) => ({
    of,
    // What is only taken from the answer has no words that were written for this question.
    fits: !isAdvice
      ? share
      : more.includes(of)
        ? fitsAdvice(said, of, share) * moodFits(text, of)
        : fitsWordings(said, of, share),
  }))
  const [best] = fitting.sort((one, other) => other.fits - one.fits) as [(typeof fitting)[number]]
  const whole = isAdvice ? sumOf(fitting.map(({ fits }) => fits)) + NOTHING_FITS : 1
  const likelihood = best.fits / whole
  return likelihood > LEAST ? { of: best.of, likelihood, isCommon: ofMany.has(best.of.side) } : null
}

/** It is word for word what is written to come after this script's answer. */
export const isExpected = (text: string, { more = [] }: Script): boolean =>
  more.some(({ asked = [] }) => asked.some((one) => dense(one) === dense(text)))

/** 为什么, after one of its sides: why that holds */
export function whyOfSide(text: string, { more = [] }: Script, answer: string): string | null {
  if (!common.get(dense(text))?.includes('why')) return null
  const said = more.find(({ say }) => answer.startsWith(say[0]!) && say.length === 1)
  return said ? ((anywhere.why as Record<string, string | undefined>)[said.side] ?? null) : null
}

/** 夜里也疼, 肿了, 发烧了: what makes an ailment worse is heard before all else that the words are like. */
export function worseSaid(text: string, script: Script): More | null {
  const { more = [] } = script
  if (!isAilment(script) || isUrgent(script) || NOT_SO.test(text)) return null
  // 有点干 has half the words of 有点烧.
  const meant = sidesLike(text).filter(({ of }) => worsened.get(of)?.named.test(text))
  const [likeliest] = meant
  if (!likeliest || sumOf(meant.map(({ likelihood }) => likelihood)) < SURELY_WORSE) return null
  return more.find(({ side }) => side === likeliest.of) ?? worsened.get(likeliest.of)!
}

/** Of what is true after many answers only the wordings tell. */
function sideAmong(text: string, all: readonly More[]): Side | null {
  const isDenied = NOT_SO.test(text)
  const isOut = ({ side }: More) =>
    (isDenied && worsened.has(side)) || (stillHurts(text) && GOOD_NEWS.has(side))
  const sides = all.filter((one) => !isOut(one))
  const own = new Map(sides.map((one) => [one.side, one]))
  const known = sideKnown(text, sides, own)
  if (known) return { ...known, likelihood: 1, isCommon: true }
  const [[of, likelihood]] = sharesOf(text, own).sort(([, one], [, other]) => other - one) as [[More, number]]
  return likelihood > LEAST ? { of, likelihood, isCommon: true } : null
}

const ofAdvice = anywhere.after
const ofAilments = [...anywhere.worse, ...anywhere.ofBody, ...ofAdvice]

const ofLife = new Map<string, More>(anywhere.ofLife.map((one) => [one.side, one]))
const SURELY_OF_LIFE = 0.35

/** 可是我都答应人家了, 婆婆会不高兴: what is told of family and work, unless this script has its own word on it */
export function lifeSaid(text: string, { more = [] }: Script): More | null {
  const known = spelledIn(anywhere.ofLife).exactly.get(spelling(text))?.side
  const [likeliest] = isAsking(text) ? [] : sidesLike(text)
  const side = known ?? (likeliest && likeliest.likelihood > SURELY_OF_LIFE ? likeliest.of : '')
  const common = ofLife.get(side)
  return common ? (more.find((one) => one.side === side) ?? common) : null
}

/** 那走走行吗: what is true after any advice, unless this one has its own word on it */
export function sideAnywhere(text: string, { isOfBody, more = [] }: Script): Side | null {
  const side = sideAmong(text, isOfBody ? ofAilments : ofAdvice)
  if (!side) return null
  const own = more.find((one) => one.side === side.of.side)
  return own ? { ...side, of: own } : side
}
