import library from '../../src/coach/starters/training-questions.json'
import common from './data/common.json'
import allFacts from './data/facts.json'
import { matters as allMatters } from './data/matters.json'
import { nameQuoted } from '../figures/question.ts'
import type { Does } from './reading/change.ts'
import { plain } from './reading/plain.ts'
import type { Leaves } from './own-day.ts'

/** What the coach says, and to which question. The texts stand in `data`; nothing here knows their words. */

export interface Answer {
  /**
   * All must be so; `!` negates. Of a question card's answer also hurt=walking and pain>3, and can=changeMyPlan once the
   * coach can draft that card.
   */
  when?: string[]
  /** Paragraphs, with {figures} and {book:intervals/2} */
  say: string[]
  /** Where it leaves more or less than the script's others */
  leaves?: Leaves
  /** The tool whose result is shown under the answer; one that asks has questions, one that drafts may have a week. */
  card?: string | { tool: string; questions?: string; week?: 'comeback' }
}

export interface Script {
  id: string
  /** What must be heard whatever else the question says: a danger */
  asks?: string
  /** It answers whoever wants this changed. */
  does?: Does
  /** The texts of the app's own buttons, and others that it answers word for word; in them … stands for anything. */
  examples: string[]
  /** Questions that it answers, as runners type them: what is like them finds it too. */
  asked?: string[]
  /** What may be asked next about the same thing */
  more?: More[]
  /** What it speaks of, as many do: what may be asked next of all of them stands in `data/matters.json`. */
  matter?: string
  /** What it says is reckoned, read off the calendar or looked up; where that says nothing, another script answers. */
  tells?: string
  reads?: { tool: string; purpose?: string }[]
  chart?: string
  /** The fitting answers take turns. */
  inTurn?: boolean
  /** Nobody can say it who hasn't seen the runner's records. */
  needsRecords?: boolean
  /** It speaks of one run, the one that the question names if it can. */
  ofRun?: boolean
  /** It takes down what the runner tells. */
  isReport?: boolean
  /** It changes or writes down something, or speaks of somebody else: only who surely means it gets there. */
  isExact?: boolean
  /** Of what hurts or ails somebody: it comes before what would send them running. */
  isOfBody?: boolean
  /** Whoever tells of this doesn't run, whatever is asked next: the script that says so */
  stopsAll?: string
  /** Said beside the matter, as thanks are: what was talked of goes on after it. */
  isAside?: boolean
  /** It leads to running, which nobody does who is ill. */
  trains?: boolean
  /** How much running that of which it speaks leaves: on it hangs what becomes of the day that is asked of. */
  leaves?: Leaves
  /** It waits where the question says that something hurts. */
  yieldsToBody?: boolean
  /** What it asks for isn't for somebody who is injured. */
  strains?: boolean
  answers: Answer[]
  /** It says what that one says. */
  sameAs?: string
  /** After it, what is asked next after that one may be asked, too. */
  sidesOf?: string
  next?: string[]
}

/** One side of what a script speaks of: how long, why, what instead */
export interface More {
  /** It is for whoever may run. */
  runs?: boolean
  /** One of the sides that many things have, whose wordings stand in `data/sides.json`, or a name of its own */
  side: string
  /** How this one is asked for, beside that */
  asked?: string[]
  /** The same in full, where another script answers it: 团课分几组合适 for 分几个组好 */
  inFull?: string
  /** What it says is reckoned, as a script's may be; where that says nothing, `say` holds. */
  tells?: string
  say: string[]
  /** In its place for whom its {figures} are known */
  own?: string[]
  /** What is said instead to whom it fits, as a script's answers are chosen */
  cases?: Answer[]
}

export interface Matter {
  /** The words for it, by which whoever only asked for their meaning goes on */
  named?: string
  /** What is said of it is for whoever may run. */
  runs?: boolean
  more: More[]
  /** What comes before these, and before a script's own, for whoever has nothing to lose */
  forSlim?: More[]
}

export interface QuestionForm {
  kind: 'CONFIRM' | 'CHOICE' | 'FORM'
  purpose?: string
  title?: string
  footnote?: string
  questions: {
    id: string
    label: string
    type: 'SINGLE' | 'MULTI' | 'SCALE' | 'TEXT'
    options?: { id: string; label: string }[]
    [more: string]: unknown
  }[]
  /** What the runner's answers are met with */
  then?: Answer[]
}

const files = import.meta.glob<Script[]>('./data/scripts/*.json', { eager: true, import: 'default' })
const written = Object.values(files).flat()
const matters: Record<string, Matter> = allMatters
const ofMatters = new Set(Object.values(matters).flatMap(({ more }) => more))
/** It is written for all that speak of a matter, not for one of them. */
export const isOfMatter = (side: More) => ofMatters.has(side)
const forRunners = new Set([
  ...Object.values(matters).flatMap(({ runs, more }) => (runs ? more : more.filter((side) => side.runs))),
  ...written.flatMap(({ more = [] }) => more.filter(({ runs }) => runs)),
])
export const isForRunners = (side: More) => forRunners.has(side)

const things = Object.values(matters).flatMap(({ named, more }) =>
  named ? { named: new RegExp(named, 'i'), more } : [],
)

/** The thing that a question names, and what may be asked next of it */
export function thingNamed(question: string): { name: string; more: readonly More[] } | null {
  for (const { named, more } of things) {
    const [name] = named.exec(question) ?? []
    if (name) return { name, more }
  }
  return null
}

/** Its own sides, asked for in the words of its matter, too; then those of its matter that it hasn't */
export function withSides(script: Script, ofMatter: readonly More[]): Script {
  const { more = [] } = script
  const known = new Set(more.map(({ side }) => side))
  // 跟不上怎么办 asks for the side that has it itself, not for another that only its matter calls so.
  const own = new Set(more.flatMap(({ asked = [] }) => asked))
  const asOfMatter = (one: More): More => {
    const { asked = [] } = ofMatter.find(({ side }) => side === one.side) ?? {}
    const others = asked.filter((text) => !own.has(text))
    return others.length ? { ...one, asked: [...(one.asked ?? []), ...others] } : one
  }
  return {
    ...script,
    more: [...more.map(asOfMatter), ...ofMatter.filter(({ side }) => !known.has(side))],
  }
}

/** Who is slim and asks how to lose weight hears that there is none to lose, whichever side they ask for. */
export function forSlim(script: Script): Script {
  const { forSlim: more } = matters[script.matter ?? ''] ?? {}
  return more ? withSides({ ...script, more }, script.more ?? []) : script
}

/** Those first, and of the others what doesn't ask for the same in the same words */
export function withSidesFirst(script: Script, first: readonly More[]): Script {
  const known = new Set(first.flatMap(({ asked = [] }) => asked))
  const others = (script.more ?? []).map((side) =>
    side.asked?.some((text) => known.has(text))
      ? { ...side, asked: side.asked.filter((text) => !known.has(text)) }
      : side,
  )
  return withSides({ ...script, more: [...first] }, others)
}

interface Fact {
  /** The scripts that tell it */
  of: string[]
  /** The words by which it is known among what they tell */
  named?: string
  more: More[]
}

const facts = (allFacts as Fact[]).flatMap(({ of, named, more }) =>
  of.map((id) => ({ id, named: new RegExp(named ?? '', 'i'), more })),
)
/** What may be asked next of a weight, a threshold, a night or a load */
export const ofFacts: readonly More[] = [...new Set(facts.flatMap(({ more }) => more))]
const withFacts = new Map<readonly More[], Map<string, Script>>()

/** With what may be asked of the fact that was just told, before what holds for all that this script tells */
export function withFact(script: Script, told: string): Script {
  const fact = facts.find(({ id, named }) => id === script.id && named.test(told))
  if (!fact) return script
  const known = withFacts.get(fact.more) ?? new Map<string, Script>()
  withFacts.set(fact.more, known)
  const whole = known.get(script.id) ?? withSidesFirst(script, fact.more)
  known.set(script.id, whole)
  return whole
}

const withMatter = (script: Script): Script =>
  script.matter ? withSides(script, matters[script.matter]!.more) : script

const writtenAs = (id: string | undefined) => written.find((script) => script.id === id)

function whole(script: Script): Script {
  const same = writtenAs(script.sameAs)
  // What asks for the one doesn't ask for the other.
  const own = { ...same, asked: [], ...script }
  return withMatter(withSides(withSides(own, same?.more ?? []), writtenAs(own.sidesOf)?.more ?? []))
}
export const scripts = written.map(whole)
export const questionForms = common.questionCards as Record<string, QuestionForm>
export const { dayWithoutRun, tooFewForPicture } = common
/** Every figure that the texts may name, with an example */
export const figureExamples: Record<string, string> = common.figures

export const scriptWithId = (id: string): Script => {
  const script = scripts.find((one) => one.id === id)
  if (!script) throw new Error(`The coach has no script ${id}`)
  return script
}

export const isUrgent = ({ id }: Script) => id.startsWith('danger-')

/** It speaks of what hurts, ails or tires somebody. */
export const isAilment = ({ isOfBody, matter }: Script) => isOfBody === true || matter === 'short-of-sleep'

/** It keeps what it is told: nothing else goes together with that. */
export const writesDown = ({ id }: Script) => ['log-activity', 'log-strength', 'remember'].includes(id)

const writtenForOthers = new Set(
  ['team', 'leading'].flatMap((name) => files[`./data/scripts/${name}.json`]!.map(({ id }) => id)),
)
/** It speaks of somebody else than who asks. */
export const isForOthers = ({ id }: Script) => writtenForOthers.has(id)

// ---- The questions that are known by heart ----

const trainingQuestions = library.flatMap(({ questions }) => questions)

const DRAWING_PREFIX = /^画张图看看：/
export const asksForPicture = (question: string) => DRAWING_PREFIX.test(question)
/** Names, days, white space and punctuation don't count, nor how a number is written. */
const bare = (text: string) =>
  plain(text.replace(DRAWING_PREFIX, '').replaceAll(/「[^」]*」|\d{4}-\d\d-\d\d|[\s\p{P}]/gu, ''))
export const isSameQuestion = (one: string, other: string) => bare(one) === bare(other)

/** In an example … stands for anything. */
const patternOf = (example: string) => new RegExp(`^${example.split('…').map(bare).join('.*')}$`, 'u')

const offered = new Set(scripts.flatMap(({ next = [] }) => next))
const known = scripts.flatMap((script) => {
  const prompts = trainingQuestions.filter(({ id }) => id === script.id).map(({ prompt }) => prompt)
  const ownOffered = (script.asked ?? []).filter((text) => offered.has(text))
  return [...script.examples, ...prompts, ...ownOffered].map((text) => ({ pattern: patternOf(text), script }))
})

/** The texts of the app's own buttons, what he himself offers to be asked next, and the examples */
export const knownByHeart = (question: string) =>
  known.find(({ pattern }) => pattern.test(bare(question)))?.script

const LONGEST_TITLE = 16

/** What a conversation is called after its first question. */
export function titleFor(question: string): string {
  const fromLibrary = trainingQuestions.find(({ prompt }) => isSameQuestion(prompt, question))
  if (fromLibrary) return fromLibrary.title.replace(/？$/, '')
  const text = question.replace(DRAWING_PREFIX, '').replaceAll(/\s+/g, ' ').trim()
  const [sentence = ''] = text.split(/[。！？!?\n]/)
  const title = sentence.length > LONGEST_TITLE ? sentence.split(/[，,、：:]/)[0]! : sentence
  if (title.length <= LONGEST_TITLE) return title || '图片'
  return nameQuoted(title) ?? `${title.slice(0, LONGEST_TITLE - 1)}…`
}
