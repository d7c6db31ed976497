import library from '../../../src/coach/starters/training-questions.json'
import type { WishAction } from '../../figures/parsed-question.ts'
import { nameQuoted } from '../../figures/question.ts'
import { plain } from '../parsing/plain.ts'
import figures from './data/figures.json'
import forms from './data/forms.json'

/** What the coach says, and to which question. The texts stand in `data`; nothing here knows their words. */

/** After a long break, or as usual in place of four */
export type Week = 'comeback' | 'next'

export interface Answer {
  /** All must be so; `!` negates. Of a question card's answers also hurt=walking and pain>3. */
  when?: string[]
  /** Paragraphs, with {figures} and {book:intervals/2} */
  say: string[]
  /** The tool whose result is shown under the answer; one that asks has questions, one that drafts may be of one week. */
  card?: string | { tool: string; questions?: string; week?: Week }
}

export interface Script {
  id: string
  /** Questions that it answers, as runners type them: what is like them finds it, too. In them … stands for anything. */
  asked: string[]
  /** It answers whoever wants this of the plan. */
  does?: WishAction[]
  /** Who reckons the answer; where he has nothing to say, the texts hold. */
  tells?: Teller
  /** It leads to running: whoever mustn't run hears what is written for `stopped`, else why not. */
  runs?: boolean
  /** It leads to what is fast, long or more: for who is hurt that waits. */
  strains?: boolean
  /** Whoever tells of this doesn't run, whatever is asked next, until it is taken back: the script that says so */
  stops?: string
  /** It may send somebody out: whoever is in danger or ill hears of that instead. */
  leadsOut?: boolean
  /** A danger, heard by its words wherever they stand: see `dangers.ts` */
  hears?: string[]
  /** It speaks of the body, or can't say: so it ends with whom to call. */
  isOfBody?: boolean
  /** Nobody can say it who hasn't seen the runner's records. */
  needsRecords?: boolean
  /** It speaks of one run, the one that the question names if it can. */
  ofRun?: boolean
  /** It speaks of the last weeks. */
  ofLate?: boolean
  /** The fitting answers take turns. */
  inTurn?: boolean
  reads?: { tool: string; purpose?: string }[]
  /** The picture that is drawn with it */
  chart?: string
  /** The first that fits; the last always does. */
  answers: Answer[]
  /** What may be asked next, as buttons */
  next?: string[]
  /** What is asked next in a few words, and only makes sense after this */
  more?: More[]
  /** The script after which the same is asked next */
  moreOf?: string
}

export interface More {
  asked: string[]
  say: string[]
  /** It takes back what was told of the body. */
  takesBack?: boolean
}

export type Teller =
  | 'records'
  | 'planned'
  | 'teamNext'
  | 'teamComing'
  | 'teamRanking'
  | 'teamFastest'
  | 'teamHurt'
  | 'mateRecords'
  | 'mateBody'
  | 'mateComing'
  | 'invited'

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
/** Of the app, of what was, of teams, and his own moments */
const LEADS_NOWHERE = /(app|moments|records|talk|team)\.json$/
/** Nothing more is run. */
const LEAVES: readonly WishAction[] = ['free', 'race', 'keep']

export const scripts: readonly Script[] = Object.entries(files).flatMap(([path, all]) =>
  all.map((script) => {
    const { hears, does, runs, strains, stops = hears && !runs ? 'until-seen' : undefined } = script
    const isHarmless = does?.some((one) => LEAVES.includes(one)) ?? LEADS_NOWHERE.test(path)
    const leadsOut = !stops && Boolean(runs || strains || !isHarmless)
    return { ...script, stops, leadsOut, isOfBody: /(body|dangers)\.json$/.test(path) }
  }),
)
export const questionForms = forms as Record<string, QuestionForm>
/** Every figure that the texts may name, with an example */
export const figureExamples: Readonly<Record<string, string>> = figures

const byId = new Map(scripts.map((script) => [script.id, script]))

export function scriptWithId(id: string): Script {
  const script = byId.get(id)
  if (!script) throw new Error(`The coach has no script ${id}`)
  return script
}

// ---- The questions that are known by heart ----

const trainingQuestions = library.flatMap(({ questions }) => questions)

const DRAWING_PREFIX = /^画张图看看：/
/** Names, days, white space and punctuation don't count, nor how a number is written. */
const bare = (text: string) =>
  plain(text.replace(DRAWING_PREFIX, '').replaceAll(/「[^」]*」|\d{4}-\d\d-\d\d|[\s\p{P}]/gu, ''))
export const isSameQuestion = (one: string, other: string) => bare(one) === bare(other)

const patternOf = (example: string) => new RegExp(`^${example.split('…').map(bare).join('.*')}$`, 'u')

const whole = new Map<string, Script>()
const withGaps: { pattern: RegExp; script: Script }[] = []
for (const script of scripts) {
  const ofLibrary = trainingQuestions.filter(({ id }) => id === script.id)
  for (const text of [...script.asked, ...ofLibrary.flatMap(({ title, prompt }) => [title, prompt])]) {
    if (text.includes('…')) withGaps.push({ pattern: patternOf(text), script })
    else whole.set(bare(text), script)
  }
}

/** The texts of the app's own buttons, what he himself offers to be asked next, and the examples */
export function knownByHeart(question: string): Script | null {
  const text = bare(question)
  return whole.get(text) ?? withGaps.find(({ pattern }) => pattern.test(text))?.script ?? null
}

const LONGEST_TITLE = 16

/** What a conversation is called after its first question */
export function titleFor(question: string): string {
  const fromLibrary = trainingQuestions.find(({ prompt }) => isSameQuestion(prompt, question))
  if (fromLibrary) return fromLibrary.title.replace(/？$/, '')
  const text = question.replace(DRAWING_PREFIX, '').replaceAll(/\s+/g, ' ').trim()
  const [sentence = ''] = text.split(/[。！？!?\n]/)
  const title = sentence.length > LONGEST_TITLE ? sentence.split(/[，,、：:]/)[0]! : sentence
  if (title.length <= LONGEST_TITLE) return title || '图片'
  return nameQuoted(title) ?? `${title.slice(0, LONGEST_TITLE - 1)}…`
}
