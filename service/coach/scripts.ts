import library from '../../src/coach/starters/training-questions.json'
import book from './data/scripts.json'
import typedQuestions from './data/typed.json'
import { nameQuoted } from '../figures/question.ts'
import { courseOf, placeNamed } from './reading/body.ts'
import { changeAsked, JUDGES, type Does } from './reading/change.ts'
import { likenessTo } from './reading/likeness.ts'
import { plain } from './reading/plain.ts'

/** What the coach says, and to which question. The texts stand in `data`; nothing here knows their words. */

export interface Answer {
  /**
   * All must be so; `!` negates. Of a question card's answer also hurt=walking and pain>3, and can=changeMyPlan once the
   * coach can draft that card.
   */
  when?: string[]
  /** Paragraphs, with {figures} and {book:intervals/2} */
  say: string[]
  /** The tool whose result is shown under the answer; one that asks has questions, one that drafts may have a week. */
  card?: string | { tool: string; questions?: string; week?: 'comeback' }
}

export interface Script {
  id: string
  /** Pattern of the questions that it answers; {课} stands for what the book's `words` have under that name */
  asks?: string
  /** It answers whoever wants this changed. */
  does?: Does[]
  /** Questions that it answers, as runners type them; what is like them finds it too. */
  examples: string[]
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
  /** Only its own words lead there: it changes or writes down something, or speaks of somebody else. */
  isExact?: boolean
  /** Its words only say what is talked of, 半马 or 心率: a question that is like another script's goes there. */
  isBroad?: boolean
  /** What hurts or is dangerous is heard before anything that is only like it. */
  isFirm?: boolean
  /** Whoever tells of this doesn't run, whatever is asked next: the script that says so */
  stopsAll?: string
  /** It leads to running, which nobody does who is ill. */
  trains?: boolean
  /** It waits where the question says that something hurts. */
  yieldsToBody?: boolean
  /** What it asks for isn't for somebody who is injured. */
  strains?: boolean
  answers: Answer[]
  next?: string[]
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

export const scripts = book.scripts as Script[]
export const questionForms = book.questionCards as Record<string, QuestionForm>
export const { whenHurt, dayWithoutRun, tooFewForPicture } = book
/** Every figure that the texts may name, with an example */
export const figureExamples: Record<string, string> = book.figures

export const scriptWithId = (id: string): Script => {
  const script = scripts.find((one) => one.id === id)
  if (!script) throw new Error(`The coach has no script ${id}`)
  return script
}

// ---- From a question to its script ----

const trainingQuestions = library.flatMap(({ questions }) => questions)

const DRAWING_PREFIX = /^画张图看看：/
export const asksForPicture = (question: string) => DRAWING_PREFIX.test(question)
/** Names, days, white space and punctuation don't count. */
const bare = (text: string) =>
  text.replace(DRAWING_PREFIX, '').replaceAll(/「[^」]*」|\d{4}-\d\d-\d\d|[\s\p{P}]/gu, '')
export const isSameQuestion = (one: string, other: string) => bare(one) === bare(other)

/** In an example … stands for anything. */
const patternOf = (example: string) => new RegExp(`^${example.split('…').map(bare).join('.*')}$`, 'u')

const known = scripts.flatMap((script) => {
  const prompts = trainingQuestions.filter(({ id }) => id === script.id).map(({ prompt }) => prompt)
  return [...script.examples, ...prompts].map((text) => ({ pattern: patternOf(text), script }))
})
const words: Record<string, string> = book.words
const asked = scripts.flatMap((script) => {
  const pattern = script.asks?.replaceAll(/\{(\p{Script=Han}+)\}/gu, (_, name: string) => `(${words[name]})`)
  return pattern ? [{ pattern: new RegExp(pattern, 'iu'), script }] : []
})

/** The patterns know one form of what is typed in several. */
const dense = (question: string) => plain(question).replaceAll(/\s/g, '')

/** The texts of the app's own buttons, and the examples */
export const knownByHeart = (question: string) =>
  known.find(({ pattern, script }) => pattern.test(bare(question)) && !(script.does && JUDGES.test(question)))
    ?.script
const fallback = asked.at(-1)!.script

// ---- What a question is about ----

export const isUrgent = ({ id }: Script) => id.startsWith('danger-')

/** Questions as runners type them, by the script that answers */
const typed: Record<string, string[] | undefined> = typedQuestions
/** A button's long text is like nothing that is typed. */
const LONGEST_TYPED = 30
const likest = likenessTo(
  scripts.flatMap((script) =>
    [...script.examples, ...(typed[script.id] ?? [])]
      .filter((text) => !script.isExact && text.length <= LONGEST_TYPED && !text.includes('…'))
      .map((text) => ({ text: dense(text), of: script })),
  ),
)

/** Less like than this is like nothing. */
const LIKELY = 0.3
/** What a fitting pattern counts for, beside the likeness of known questions */
const FITS = { exact: 1, first: 0.25, others: 0.15, broad: 0.05 }

/** Whoever has patterns that fit and known questions that are like it; the dangerous before all */
function feelsAddressed(question: string): Script {
  const text = dense(question)
  const fitting = asked.flatMap(({ pattern, script }) =>
    script !== fallback && pattern.test(text) ? [script] : [],
  )
  // Sore muscles hurt on both sides.
  const isOneSided = /左|右|一边|一侧/.test(text) && placeNamed(text) && courseOf(text)
  const isOfRunner = !/队员|队友/.test(text)
  if (isOneSided && isOfRunner && !fitting.some(isUrgent)) return scriptWithId('pain')
  const firm = fitting.find(({ isFirm }) => isFirm)
  if (firm) return firm
  if (isOfRunner && placeNamed(text) && courseOf(text)) return scriptWithId('pain')
  const likenesses = new Map(likest(text).map(({ of, likeness }) => [of, likeness]))
  const first = fitting.find(({ isBroad }) => !isBroad)
  const fitOf = (script: Script) => {
    if (script.isBroad) return FITS.broad
    return script.isExact && !script.does ? FITS.exact : FITS[script === first ? 'first' : 'others']
  }
  const scoreOf = (script: Script) =>
    (likenesses.get(script) ?? 0) + (fitting.includes(script) ? fitOf(script) : 0)
  const [best] = [...new Set([...fitting, ...likenesses.keys()])].sort((a, b) => scoreOf(b) - scoreOf(a))
  return best && scoreOf(best) > LIKELY ? best : (fitting[0] ?? fallback)
}

/** Whoever wants something changed gets what changes it; pain and illness are heard before that. */
function changing(question: string): Script | undefined {
  const does = changeAsked(plain(question))
  return does ? scripts.find((script) => script.does?.includes(does)) : undefined
}

const ASKS = /[吗呢几哪]|不[?？]*$|了没[?？]*$|多少|多久|什么|啥|怎么|咋|如何|(要|能|行|是)不\1/

function chosenFor(question: string): Script {
  const script = feelsAddressed(question)
  return isUrgent(script) ? script : (changing(question) ?? script)
}

/** What is known by heart; else what changes what it wants changed; else what it is about */
export function scriptFor(question: string): Script {
  const script = knownByHeart(question) ?? chosenFor(question)
  // Who tells of a run and asks something wants an answer.
  const asking = question.split(/[\s，,。！!；;：:]/).filter((part) => ASKS.test(part))
  if (!script.isReport || !asking.length) return script
  const answering = feelsAddressed(asking.join('，'))
  return answering === fallback ? script : answering
}

/** 明早几点跑合适 and 要吃东西吗; what only leads up to a question belongs to it. */
export function questionsIn(text: string): string[] {
  const questions = ['']
  for (const part of text.split(/(?<=[？?！!。；;，,\n])|(?<=\p{Script=Han})(?= +[\p{Script=Han}\d])/u)) {
    if (ASKS.test(questions.at(-1)!)) questions.push('')
    questions.push(questions.pop() + part)
  }
  return questions.filter((question) => ASKS.test(question))
}

/** What is only like another question doesn't get a second answer. */
export const isSure = (question: string, script: Script) =>
  knownByHeart(question) === script ||
  asked.some((one) => one.script === script && one.pattern.test(dense(question)))

/** What answers a question, and in a few words the one that was asked with it, if that stands by itself. */
export function scriptsFor(question: string): { script: Script; also?: Script } {
  const whole = scriptFor(question)
  const questions = questionsIn(question)
  if (questions.length !== 2 || knownByHeart(question) || isUrgent(whole)) return { script: whole }
  const [script, also] = questions.map(scriptFor) as [Script, Script]
  if (script === also || script === fallback || also === fallback || !isSure(questions[1]!, also))
    return { script: whole }
  // After a run's name the other question may be about that run, and two cards are one too many.
  const standsAlone = !script.ofRun && !also.ofRun && !also.answers.some(({ card }) => card)
  return standsAlone ? { script, also } : { script: whole }
}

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
