import { sumOf } from '../../../src/lib/checks.ts'
import anywhere from '../data/anywhere.json'
import sides from '../data/sides.json'
import { scripts, type More, type Script } from '../scripts.ts'
import { withoutDenied } from './body.ts'
import { learner } from './examples.ts'
import { basisOfSigns, dense, signsOf } from './signs.ts'

/** Whether a question goes on from the one before it, and which side of the same thing it asks for */

/** A side's name means the same in every script, so that each learns from all; what several share counts once. */
const mores = [...new Set(scripts.flatMap(({ more = [] }) => more))]
const ofSides = [
  ...Object.entries<string[]>(sides).flatMap(([side, texts]) => texts.map((text) => ({ text, of: side }))),
  ...new Map(
    mores.flatMap(({ side, asked = [] }) =>
      asked.map((text) => [`${side} ${text}`, { text, of: side }] as const),
    ),
  ).values(),
]

/** So many scripts have a side that others may be asked for it, too. */
const MANY = 6
const ofMany = new Set([
  ...Object.keys(sides),
  ...mores.map(({ side }) => side).filter((side, _, all) => all.filter((one) => one === side).length >= MANY),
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
const whichSide = learner(() => ofSides, signsOf, basisOfSigns)

export const sidesLearned = () => Promise.all([leaning.prepare(), whichSide.prepare()])

/** From 0 to 1: how much it needs the question before it */
export const leaningOf = (text: string): number =>
  leaning.meaningOf(text).find(({ of }) => of === 'leans')!.likelihood

/** The likeliest of the script’s own sides must have this share of them all, */
const CLEAR = 0.35
/** and be this likely beside those that it hasn't: 要紧吗 finds risk where there is no matter. */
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

const spelled = new WeakMap<readonly More[], Map<string, More>>()
/** 正常吗 asks of a figure whether it is usual, and of an ache whether it matters. */
const common = new Map<string, string[]>()
for (const [side, texts] of Object.entries<string[]>(sides))
  for (const text of texts.map(dense)) common.set(text, [...(common.get(text) ?? []), side])

/** 还能跑吗 word for word, as this script has it or as all do */
function sideKnown(text: string, more: readonly More[], own: ReadonlyMap<string, More>) {
  let known = spelled.get(more)
  if (!known) {
    known = new Map(more.flatMap((one) => (one.asked ?? []).map((asked) => [dense(asked), one] as const)))
    spelled.set(more, known)
  }
  const asked = dense(text)
  const itself = known.get(asked)
  if (itself) return { of: itself, isItsOwn: true }
  const alike = common.get(asked)?.flatMap((side) => own.get(side) ?? [])[0]
  return alike && { of: alike, isItsOwn: false }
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
export const inOwnWords = (side: More, script: Script, answer: string): readonly string[] =>
  ofAnswer(script).includes(side)
    ? (whyAndHow(answer.split('\n\n')).find((one) => one.side === side.side)?.say ?? side.say)
    : side.say

interface Side {
  of: More
  likelihood: number
  /** It is word for word what this script expects next, whatever it would ask by itself. */
  isItsOwn?: boolean
  /** Of many things the same may be asked: how long, why, which. */
  isCommon: boolean
}

/** Null where it is no side of this thing, or one of which nothing is written */
export function sideMeant(text: string, script: Partial<Script>): Side | null {
  const { more = [] } = script
  const own = new Map([...ofAnswer(script), ...more].map((one) => [one.side, one]))
  for (const [one, other] of ALIKE) {
    const known = own.get(one) ?? own.get(other)
    if (known) own.set(one, own.get(one) ?? known).set(other, own.get(other) ?? known)
  }
  const exactly = sideKnown(text, more, own)
  if (exactly) return { ...exactly, likelihood: 1, isCommon: !exactly.isItsOwn }
  const all = own.size
    ? whichSide.meaningOf(withoutDenied(text) || text).filter(({ of }) => own.has(of) || ofMany.has(of))
    : []
  const has = all.filter(({ of }) => own.has(of))
  const [best] = has
  if (!best) return null
  const of = own.get(best.of)!
  const sum = (some: typeof all) => sumOf(some.map(({ likelihood }) => likelihood))
  const speakFor = sum(has.filter((one) => own.get(one.of) === of))
  return speakFor / sum(has) > CLEAR && speakFor / sum(all) > LEAST
    ? { of, likelihood: speakFor / sum(all), isCommon: ofMany.has(of.side) }
    : null
}

const SURE = 0.5

/** 第一天疼得直不起腰: what makes it graver, in this script's own words where it has some */
export function graverSide(text: string, { more = [] }: Pick<Script, 'more'>): More | null {
  const sides = anywhere.graver.map((one) => more.find(({ side }) => side === one.side) ?? one)
  const side = sideMeant(text, { more: sides })
  return side && side.likelihood > SURE ? side.of : null
}

const CERTAIN = 0.7

const ofAdvice = anywhere.after
const ofAilments = [...anywhere.ofBody, ...ofAdvice]

/** 那走走行吗: what is true after any advice, where the script itself says nothing of it */
export function sideAnywhere(text: string, { isOfBody }: Script): Side | null {
  const side = sideMeant(text, { more: isOfBody ? ofAilments : ofAdvice })
  return side && side.likelihood > CERTAIN ? side : null
}
