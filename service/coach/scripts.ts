import library from '../../src/coach/starters/training-questions.json'
import book from './data/scripts.json'
import { nameQuoted } from '../figures/question.ts'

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
const plain = (question: string) =>
  question
    .replaceAll(/\s/g, '')
    .replaceAll('咋', '怎么')
    .replaceAll('啥', '什么')
    .replaceAll(/(?<=\d)km?(?![a-z])/gi, '公里')

/** The texts of the app's own buttons, and the examples */
const knownByHeart = (question: string) => known.find(({ pattern }) => pattern.test(bare(question)))?.script
const fallback = asked.at(-1)!.script
const feelsAddressed = (question: string) =>
  asked.find(({ pattern }) => pattern.test(plain(question)))?.script ?? fallback

const ASKS = /[吗呢几哪]|多少|多久|什么|啥|怎么|咋|如何|(要|能|行|是)不\1/

/** What is known by heart; else the first that feels addressed */
export function scriptFor(question: string): Script {
  const script = knownByHeart(question) ?? feelsAddressed(question)
  // Who tells of a run and asks something wants an answer.
  const asking = question.split(/[\s，,。！!；;：:]/).filter((part) => ASKS.test(part))
  if (!script.isReport || !asking.length) return script
  const answering = feelsAddressed(asking.join('，'))
  return answering === fallback ? script : answering
}

/** 明早几点跑合适 and 要吃东西吗; what only leads up to a question belongs to it. */
function questionsIn(text: string): string[] {
  const questions = ['']
  for (const part of text.split(/(?<=[？?！!。；;，,\n])|(?<=\p{Script=Han})(?= +\p{Script=Han})/u)) {
    if (ASKS.test(questions.at(-1)!)) questions.push('')
    questions.push(questions.pop() + part)
  }
  return questions.filter((question) => ASKS.test(question))
}

/** What answers a question, and in a few words the one that was asked with it, if that stands by itself. */
export function scriptsFor(question: string): { script: Script; also?: Script } {
  const whole = scriptFor(question)
  const [script, also, more] = questionsIn(question).map(scriptFor)
  const isOneQuestion = !script || !also || more || script === also || knownByHeart(question)
  if (isOneQuestion || whole.id.startsWith('danger-') || [script, also].includes(fallback))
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
